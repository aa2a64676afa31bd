/*
 * Draws the button that opens and closes the insert menu, whose visibility is kept in the store.
 * The same test dims the button and guards the press, because a dimmed button still receives
 * clicks.
 */
import type { MouseEvent } from 'react';
import { EventAction, EventLabel } from '../../../common/analytics/vocabulary';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { hideInsertMenu, showInsertMenu, type TopMenuState } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { editorIcons } from '../../base/widgets/editorIcons';
import { closeSubmenu } from './runToolbarItem';
import { ToolbarButton } from './ToolbarButton';
import classes from './toolbar.module.css';
import type { ToolbarState } from './toolbarState';

/** Where the caret stands, a new block has no place. */
function isDimmed(topMenu: TopMenuState): boolean {
  const { isInTable, isInCodeblock, isInTovrasil, isInCalloutContent, isInList, isInHead } = topMenu;
  const { hasRange, isInBlockquote, titleFocused, nodeSelectionNodeType } = topMenu;
  // A single flag is enough to dim the button: a caret in a list item does it even with nothing
  // selected.
  const isInBlock = isInTable || isInCodeblock || isInTovrasil || isInCalloutContent || isInList || isInHead;
  return hasRange || isInBlock || isInBlockquote || titleFocused || Boolean(nodeSelectionNodeType);
}

function toggleMenu(event: MouseEvent): void {
  // Keeps the click from handlers further up, such as the one for the whole toolbar.
  event.stopPropagation();
  analyticsHelper(EventLabel.TopbarInsertBlock, EventAction.ToolbarTop);
  // Comes before the test below, so even a press on the dimmed button is counted and closes an
  // open submenu.
  closeSubmenu();
  const view = getEditorInstance()?.view;
  // Read at the time of the press, as this function stands outside the component and has no access
  // to its `state`.
  const { topMenu, insertMenu } = editorStore.getState();
  if (isDimmed(topMenu) || !view) return;
  dispatchToStore(
    insertMenu.show
      ? hideInsertMenu()
      : showInsertMenu({
          nodeHeight: 33,
          from: view.state.selection.to,
          // Lets the menu give the focus back to the note.
          callback: () => view.focus(),
          isFromTopMenu: true,
        }),
  );
}

/** Opens the menu of all blocks at the caret. */
export function InsertBlockButton({ state }: { state: ToolbarState }) {
  return (
    <ToolbarButton
      tabIndex={0}
      label="SelectMenu.InsertBlock"
      icon={editorIcons.insert}
      className={classes.insert}
      disabled={isDimmed(state.topMenu)}
      selected={state.isInsertMenuOpen}
      onClick={toggleMenu}
    />
  );
}
