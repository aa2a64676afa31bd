import { textKinds } from '../../base/blocks/textKinds';
import { kordoL10n } from '../../base/l10n/localizer';
import type { ConvertMenuItem } from '../../base/store/actions';

/** What a block can be turned into, in the current language. */
export const convertMenuItems = (): ConvertMenuItem[] =>
  textKinds.blockMenu().map(({ name, labels, menuText }) => ({
    name,
    label: labels.convertMenu,
    icon: name,
    tip: kordoL10n.t(menuText),
  }));
