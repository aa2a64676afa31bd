import { isDarkmodeEnabled } from '../base/store/dravoStoreSelectors';
import { showMenu } from '../base/store/uiHelpers';

interface CommentActions {
  edit: () => void;
  remove: () => void;
}

/** What a writer can do with a comment of their own. */
export function presentCommentMenu(
  { x, y }: { x: number; y: number },
  { edit, remove }: CommentActions,
): void {
  showMenu({
    xPosition: x,
    yPosition: y - 12,
    darkmodeEnabled: isDarkmodeEnabled(),
    items: [
      { type: 'item', label: 'Edit', action: edit },
      { type: 'item', label: 'Delete', action: remove },
    ],
  });
}
