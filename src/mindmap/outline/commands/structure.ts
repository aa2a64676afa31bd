import { isMobile } from '../../base/platform';
import { decreaseIndent, increaseIndent, reportStatus, stepThroughHistory } from '../editing/nodeChanges';
import { dropText } from '../editing/openText';
import {
  cancelEditNode,
  deleteNode as deleteAction,
  editNodeIcon,
  openNodeIconSelector,
} from '../store/actions';
import { appStore } from '../store/appStore';
import { track, trackInNote } from '../store/track';
import { elementOfNode, parentNodeOf } from '../tree/shownNodes';

const { dispatch, getState } = appStore;

export function deleteNode(): boolean {
  const { editNodeId, eventManager, module } = getState();
  const parent = parentNodeOf(elementOfNode(editNodeId));
  if (!parent) return false;
  dropText();
  dispatch(deleteAction(editNodeId, parent.id));
  dispatch(cancelEditNode());
  eventManager?.dispatch('toolbarStatus', { hidden: true });
  if (module) trackInNote('tab_with_delete');
  else track('click_delete_note', 'mode_outline');
  return true;
}

const indent = (change: (id: string) => boolean, action: string, inNote: string) => (): boolean => {
  const { editNodeId, module } = getState();
  if (!editNodeId || !change(editNodeId)) return false;
  reportStatus(editNodeId);
  if (module) trackInNote(inNote);
  else track(action, 'mode_outline');
  return true;
};
export const indentNode = indent(increaseIndent, 'click_indent_right', 'tab_with_indent');
export const outdentNode = indent(decreaseIndent, 'click_indent_lift', 'tab_with_outdent');

const step = (direction: 'undo' | 'redo', label: string) => (): boolean => {
  const { editNodeId } = getState();
  stepThroughHistory(direction);
  reportStatus(editNodeId);
  trackInNote(label);
  return true;
};
export const undo = step('undo', 'tab_with_repeal');
export const redo = step('redo', 'tab_with_back');

export function switchMode(_name: string, mode: string): boolean {
  const { eventManager, platform, isOpenNodeIconSelector } = getState();
  if (!eventManager) return false;
  if (isMobile(platform)) {
    eventManager.dispatch('toolbarStatus', { hidden: true });
    if (isOpenNodeIconSelector) dispatch(openNodeIconSelector(false));
  }
  eventManager.dispatch('changeMode', mode);
  return true;
}

export function deleteNodeIcon(): boolean {
  const { editNodeId } = getState();
  if (editNodeId) dispatch(editNodeIcon({ nodeId: editNodeId, icons: [] }));
  return Boolean(editNodeId);
}

export function toggleIconSelector(_name: string, value: unknown): boolean {
  if (value !== 'true' && value !== 'false') return false;
  dispatch(openNodeIconSelector(value === 'true'));
  if (value === 'true') getState().eventManager?.dispatch('toolbarStatus', { hidden: true });
  return true;
}
