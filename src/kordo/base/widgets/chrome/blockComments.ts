import { commentHooks } from '../../editor/commentHooks';
import { kordoL10n } from '../../l10n/localizer';
import { storeSelectors } from '../../store/storeSelectors';
import { type BlockPlace, blockAt } from '../../views/blockActions';
import type { HoverMenuItem } from './HoverMenu';
import { hoverMenuIcons } from './hoverMenuIcons';

/** The hover menu's item for it; only notes that are edited in real time have comments. */
export function commentMenuItem(place: BlockPlace): HoverMenuItem[] {
  if (!storeSelectors.isNoteShared()) return [];
  return [
    {
      id: 'comment',
      tip: kordoL10n.t('hover menu comment'),
      icon: hoverMenuIcons.comment,
      disabled: !commentHooks.canCreateThread(),
      action() {
        const found = blockAt(place);
        if (found) commentHooks.selectNodeForComment(place.view, found.pos);
      },
    },
  ];
}
