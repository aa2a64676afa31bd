import { Localizer } from '../../../common/text/Localizer';
import { en } from './strings/en';
import { zh_CN } from './strings/zh_CN';
import { zh_TW } from './strings/zh_TW';

export { Localizer };

/** Every text that the editor shows comes from here. */
export const kordoL10n = new Localizer('kordo.l10n', { en, zh_CN, zh_TW });
