import { flushSync } from 'react-dom';
import type { RichTextEditor } from '../../base/richText/RichTextEditor';
import { lengthOf } from '../../base/richText/textOffsets';
import { whenComposed } from '../../base/richText/typing/finishComposing';
import * as actions from '../store/actions';
import { appStore, openEditor } from '../store/appStore';
import { writtenSteps } from '../store/writtenText';
import { findNodeById } from '../tree/findNodeById';
import { getPreviousNodeBasedOn, neighboursOf } from '../tree/shownNodes';

const { dispatch, getState } = appStore;

/** Moves a node below the one before it. */
export function handleIncreaseIndent(id: string): boolean {
  const { parent, previousSibling } = neighboursOf(getState().data, id);
  if (!previousSibling || !parent) return false;
  dispatch(
    actions.increaseIndent({ baseNodeId: id, siblingNodeId: previousSibling.id, parentNodeId: parent.id }),
  );
  return true;
}

/** Moves the last node of its parent out behind the parent. */
export function handleDecreaseIndent(id: string): boolean {
  const { parent, grandParent, nextSibling } = neighboursOf(getState().data, id);
  if (nextSibling || !parent || !grandParent) return false;
  dispatch(
    actions.decreaseIndent({ baseNodeId: id, parentNodeId: parent.id, grandParentNodeId: grandParent.id }),
  );
  return true;
}

/** Deletes a node with all below it; never the central topic. */
export function removeNode(id: string, deletion?: actions.Deletion): boolean {
  const { parent } = neighboursOf(getState().data, id);
  if (parent) dispatch(actions.deleteNode(id, parent.id, deletion));
  return Boolean(parent);
}

/** Deletes a node; writing goes on in the one above. */
export function handleDeleteNode(id: string, { keepsRemark = false } = {}): boolean {
  const above = getPreviousNodeBasedOn(getState().data, id)?.id;
  if (!above || !removeNode(id, { heirId: keepsRemark ? above : undefined })) return false;
  dispatch(actions.editNode(above));
  return true;
}

/** Joins a text to the one above, as one step. The central topic takes nothing in. */
export function handleBackspaceContentNotEmpty(id: string, editor: RichTextEditor): boolean {
  const { data } = getState();
  const above = getPreviousNodeBasedOn(data, id)?.id;
  if (!above || above === data.id) return false;
  // The caret stays at the seam: the next Backspace must not take the letters that stood behind it.
  const length = lengthOf(editor);
  dispatch(actions.supplyNodeContent(above, editor.serializing()));
  removeNode(id, { undoable: false, heirId: above });
  dispatch(actions.editNode(above, { lettersBehind: { anchor: length, focus: length } }));
  return true;
}

/** A button leaves the focus where it is, and so finds words that are still being composed. */
export function byButton(change: () => void): void {
  whenComposed({ editor: openEditor(), life: getState().life }, () => {
    change();
    return true;
  });
}

/** Who steps back in a text by keys goes on there. */
export function undoTree(endWriting?: () => void): void {
  const editor = openEditor();
  let undone = 0;
  if (editor?.history.redos.length) {
    if (editor.history.undos.length) {
      editor.undo();
      return;
    }
    // The text's own history ends with a step of the tree: what it could have redone, the tree's can.
    while (editor.history.redos.length) editor.redo();
    // The page's caret tells where the writing was.
    flushSync(() => editor.onChange());
    undone = writtenSteps(getState()).length;
  }
  endWriting?.();
  for (let i = 0; i <= undone; i += 1) dispatch(actions.undo());
}

/** A toolbar's undo or redo ends the editing, unless it redoes what keys have undone there. */
export const stepByToolbar = (step: 'undo' | 'redo'): void =>
  byButton(() => {
    const endWriting = () => dispatch(actions.cancelAllSelectedNodes());
    if (step === 'undo') undoTree(endWriting);
    else {
      if (!openEditor()?.history.redos.length) endWriting();
      dispatch(actions.redo());
    }
  });

/** For controls that act on the node being edited, and do nothing without one. */
export const onEdited = (change: (id: string) => unknown) => (): void =>
  byButton(() => {
    const { editNodeId } = getState();
    if (editNodeId) change(editNodeId);
  });

export const linkOf = (id: string) => findNodeById(id, getState().data)?.relatedUrl;
