/*
 * Runs the host's commands that change the tree, its history, the mode or a node's icons, mostly
 * on the node in `editNodeId`. Indenting, undo, redo and the mode switch run their change inside
 * `whenComposed`, so it doesn't cut into a composition. Afterwards the toolbar's state is reported
 * and the use counted where that applies.
 */
import { isMobile } from '../../base/platform';
import { whenComposed } from '../../base/richText/typing/finishComposing';
import { handleDecreaseIndent, handleIncreaseIndent, removeNode, undoTree } from '../editing/nodeChanges';
import * as actions from '../store/actions';
import { appStore, openEditor } from '../store/appStore';
import { report, reportStatus, track, trackInNote } from '../store/report';

const { dispatch, getState } = appStore;

export function deleteNode(): boolean {
  const { editNodeId, module } = getState();
  // A refused removal ends here, so the toolbar stays and nothing is counted.
  if (!removeNode(editNodeId)) return false;
  report('toolbarStatus', { hidden: true });
  if (module) trackInNote('tab_with_delete');
  else track('click_delete_note', 'mode_outline');
  return true;
}

/**
 * Builds both indent commands. The node is read before the wait, so the change meets the one that
 * was being written when the command came.
 */
const indent = (change: (id: string) => boolean, action: string, inNote: string) => (): boolean => {
  const { editNodeId, module, life } = getState();
  return whenComposed({ editor: openEditor(), life }, () => {
    if (!editNodeId || !change(editNodeId)) return false;
    reportStatus(editNodeId);
    if (module) trackInNote(inNote);
    else track(action, 'mode_outline');
    return true;
  });
};
export const indentNode = indent(handleIncreaseIndent, 'click_indent_right', 'tab_with_indent');
export const outdentNode = indent(handleDecreaseIndent, 'click_indent_lift', 'tab_with_outdent');

const step = (change: () => void, label: string) => (): boolean => {
  const { life } = getState();
  return whenComposed({ editor: openEditor(), life }, () => {
    change();
    // Read after the change, unlike in `indent`, so the report is about the node being edited by
    // then.
    reportStatus(getState().editNodeId);
    trackInNote(label);
    return true;
  });
};
export const undo = step(() => undoTree(), 'tab_with_repeal');
export const redo = step(() => dispatch(actions.redo()), 'tab_with_back');

export function switchMode(_name: string, mode: string): boolean {
  const { eventManager, platform, isOpenNodeIconSelector, life } = getState();
  if (!eventManager) return false;
  return whenComposed({ editor: openEditor(), life }, () => {
    if (isMobile(platform)) {
      eventManager.dispatch('toolbarStatus', { hidden: true });
      // Closed directly, not by `closeIconSelector`, which would report the row's status again
      // after the toolbar was hidden.
      if (isOpenNodeIconSelector) dispatch(actions.openNodeIconSelector(false));
    }
    eventManager.dispatch('changeMode', mode);
    return true;
  });
}

export function deleteNodeIcon(): boolean {
  const { editNodeId } = getState();
  // The empty list replaces all icons of the node at once.
  if (editNodeId) dispatch(actions.editNodeIcon({ nodeId: editNodeId, icons: [] }));
  return Boolean(editNodeId);
}

/** The host's tools had made room for the icons: they come back for the row that is being written. */
export function closeIconSelector(): void {
  // Read before the dispatch below, which resets the flag that decides whether to report.
  const { editNodeId, isOpenNodeIconSelector } = getState();
  dispatch(actions.openNodeIconSelector(false));
  if (isOpenNodeIconSelector && editNodeId)
    reportStatus(editNodeId, { canEditRichText: Boolean(openEditor()) });
}

export function toggleIconSelector(_name: string, value: unknown): boolean {
  // Takes booleans and their text alike: true and 'true' open, false and 'false' close, and a
  // value such as '1' changes nothing and returns false.
  const isOpen = String(value) === 'true';
  if (!isOpen && String(value) !== 'false') return false;
  if (isOpen) {
    dispatch(actions.openNodeIconSelector(true));
    report('toolbarStatus', { hidden: true });
  } else closeIconSelector();
  return true;
}
