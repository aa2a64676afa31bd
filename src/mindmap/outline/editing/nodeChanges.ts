import type { RichTextValue } from '../../base/richText/RichTextEditor';
import { locate } from '../../base/tree/walkTree';
import {
  cancelAllSelectedNodes,
  decreaseIndent as decrease,
  deleteNode,
  editNode,
  increaseIndent as increase,
  redo,
  supplyNodeContent,
  undo,
} from '../store/actions';
import { appStore } from '../store/appStore';
import { toolbarStatusOf } from '../store/toolbarStatus';
import { findNodeById } from '../tree/findNodeById';
import {
  elementOfNode,
  getNextNodeBasedOn,
  getNextSiblingNodeBasedOn,
  getPreviousNodeBasedOn,
  nextSiblingOf,
  parentNodeOf,
  previousSiblingOf,
} from '../tree/shownNodes';
import { dropText, storeText } from './openText';

const { dispatch, getState } = appStore;

export function reportStatus(id: string): void {
  const state = getState();
  state.eventManager?.dispatch('toolbarStatus', toolbarStatusOf(state, id));
}

/** Moves a node below the one before it. */
export function increaseIndent(id: string): boolean {
  storeText();
  const element = elementOfNode(id);
  const sibling = previousSiblingOf(element);
  const parent = parentNodeOf(element);
  if (!sibling || !parent) return false;
  dispatch(increase({ baseNodeId: id, siblingNodeId: sibling.id, parentNodeId: parent.id }));
  return true;
}

/** Moves the last node of its parent out behind the parent. */
export function decreaseIndent(id: string): boolean {
  storeText();
  const element = elementOfNode(id);
  const parent = parentNodeOf(element);
  const grandParent = parentNodeOf(parent);
  if (nextSiblingOf(element) || !parent || !grandParent) return false;
  dispatch(decrease({ baseNodeId: id, parentNodeId: parent.id, grandParentNodeId: grandParent.id }));
  return true;
}

/** The status belongs to the place where the node then stands. */
export function outdent(id: string): void {
  if (decreaseIndent(id)) setTimeout(() => reportStatus(id));
}

/** Deletes a node with all below it; writing goes on in the node above, else in the one that follows. */
export function removeNode(id: string, withChildren = false): boolean {
  const element = elementOfNode(id);
  const parent = parentNodeOf(element);
  if (!parent) return false;
  const following = withChildren ? getNextSiblingNodeBasedOn(element) : getNextNodeBasedOn(element);
  const next = getPreviousNodeBasedOn(element) ?? following;
  dropText();
  dispatch(deleteNode(id, parent.id));
  dispatch(editNode(next?.id ?? ''));
  return true;
}

/** Joins a text to the one above, as one step. The central topic takes nothing in. */
export function mergeIntoPrevious(id: string, content: RichTextValue): boolean {
  const element = elementOfNode(id);
  const previous = getPreviousNodeBasedOn(element);
  const parent = parentNodeOf(element);
  if (!previous || !parent || previous.id === getState().data.id) return false;
  storeText();
  dropText();
  dispatch(supplyNodeContent(previous.id, content));
  dispatch(deleteNode(id, parent.id, false));
  dispatch(editNode(previous.id));
  return true;
}

/** Takes back the last change, or makes it again; writing goes on where it was, or above it. */
export function stepThroughHistory(step: 'undo' | 'redo'): void {
  storeText();
  dropText();
  const { editNodeId, selectedGroup, isAllNodesSelected } = getState();
  const above = getPreviousNodeBasedOn(elementOfNode(editNodeId))?.id;
  if (editNodeId || selectedGroup.size || isAllNodesSelected) dispatch(cancelAllSelectedNodes());
  dispatch(step === 'undo' ? undo() : redo());
  if (!editNodeId) return;
  // The node's text is read anew once the page has let go of the old one.
  setTimeout(() => {
    const { data } = getState();
    const id = [editNodeId, above].find(candidate => findNodeById(candidate, data));
    if (id) dispatch(editNode(id));
  });
}

export const linkOf = (id: string) => locate(getState().data, id)?.record.relatedUrl;
