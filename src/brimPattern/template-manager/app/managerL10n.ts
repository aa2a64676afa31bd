/*
 * Makes the localizer for the manager's Chinese and English texts.
 */
import { Localizer } from '../../../common/text/Localizer';
import { en } from './strings/en';
import { zh_CN } from './strings/zh_CN';

export const managerL10n = new Localizer('template.l10n', { zh_CN, en });
