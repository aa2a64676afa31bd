import { analyticsHelper, EventAction, EventLabel } from '../../base/analytics/analyticsTracker';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { hideInsertMenu, showInsertMenu } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { closeSubmenu } from './runToolbarItem';
import { ToolbarButton } from './ToolbarButton';
import classes from './toolbar.module.css';
import { toolbarIcons } from './toolbarIcons';
import type { ToolbarState } from './toolbarState';

/** Where the caret stands, a new block has no place. */
function isDimmed({ topMenu }: ToolbarState): boolean {
  const { isInTable, isInCodeblock, isInTovrasil, isInCalloutContent, isInList, isInHead } = topMenu;
  const { hasRange, isInBlockquote, titleFocused, nodeSelectionNodeType } = topMenu;
  const isInBlock = isInTable || isInCodeblock || isInTovrasil || isInCalloutContent || isInList || isInHead;
  return hasRange || isInBlock || isInBlockquote || titleFocused || Boolean(nodeSelectionNodeType);
}

/** Opens the menu of all blocks at the caret. */
export function InsertBlockButton({ state }: { state: ToolbarState }) {
  const dimmed = isDimmed(state);
  const toggleMenu = () => {
    analyticsHelper(EventLabel.TopbarInsertBlock, EventAction.ToolbarTop);
    closeSubmenu();
    const view = getEditorInstance()?.view;
    if (dimmed || !view) return;
    dispatchToStore(
      state.isInsertMenuOpen
        ? hideInsertMenu()
        : showInsertMenu({
            nodeHeight: 33,
            from: view.state.selection.to,
            callback: () => view.focus(),
            isFromTopMenu: true,
          }),
    );
  };
  return (
    <ToolbarButton
      tabIndex={0}
      label="SelectMenu.InsertBlock"
      icon={toolbarIcons.insert}
      className={classes.insert}
      disabled={dimmed}
      selected={state.isInsertMenuOpen}
      onClick={event => {
        event.stopPropagation();
        toggleMenu();
      }}
    />
  );
}
