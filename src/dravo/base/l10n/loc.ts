import { Localizer } from '../../../common/text/Localizer';
import { en } from './strings/en';
import { zh_CN } from './strings/zh_CN';

/** The texts of the page's interface, looked up by their English wording. */
const textEntries = { en, zh_CN };

export const loc = new Localizer('dravo.l10n', textEntries);
