import { Localizer } from '../../../common/text/Localizer';
import { english } from './strings/english.carried';
import { traditional } from './strings/traditional.carried';
import { zh_CN } from './strings/zh_CN';

export { Localizer };

/** Every text that the editor shows comes from here. */
export const kordoL10n = new Localizer('kordo.l10n', {
  get en() {
    return english().en;
  },
  zh_CN,
  get zh_TW() {
    return traditional().zh_TW;
  },
});
