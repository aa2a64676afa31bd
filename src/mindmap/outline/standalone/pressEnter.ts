/*
 * Decides what Enter does by where the selection's anchor lies: at the start of the text, at its
 * end or in between.
 */
import { Editor, Range, Transforms } from 'slate';
import { isAtStart } from '../editing/caretPlaces';
import { emptyContent, enteringWith, goOnBeside, splitNode } from '../editing/pressEnter';
import { appendChildNode, editNode, updateNodeContent } from '../store/actions';
import { appStore } from '../store/appStore';
import { checkChildrenExist } from '../tree/findNodeById';

const { dispatch, getState } = appStore;

/** What happens depends on where the selection began. */
export const pressEnter = enteringWith((node, editor) => {
  const { id } = node;
  const { selection } = editor;
  if (!selection) return;
  const isRoot = id === getState().data.id;
  const isRange = Range.isExpanded(selection);
  if (isRoot && Editor.isStart(editor, selection.anchor, [])) {
    // Has to be read before the dispatches below empty the text.
    const staysInRoot = isAtStart(editor);
    dispatch(appendChildNode(id, editor.serializing()));
    dispatch(updateNodeContent(id, emptyContent, false));
    // Appending moves the editing to the new child; this brings it back.
    if (staysInRoot) dispatch(editNode(id));
  } else if (Editor.isStart(editor, selection.anchor, [])) {
    if (isRange) Transforms.delete(editor);
    else goOnBeside(node, emptyContent, { position: 'before' });
  } else if (Editor.isEnd(editor, selection.anchor, [])) {
    // A selection drawn backwards from the end lands here: its text goes, except in the root, and
    // a new node follows.
    if (isRange && !isRoot) Transforms.delete(editor);
    if (checkChildrenExist(node)) dispatch(appendChildNode(id, emptyContent));
    else goOnBeside(node, emptyContent);
  } else splitNode(node, editor);
});
