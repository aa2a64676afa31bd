import { Editor, Range, Transforms } from 'slate';
import type { RichTextEditor } from '../../base/richText/RichTextEditor';
import type { MindMapNode } from '../../base/tree/treeRecord';
import { isAtEnd, isAtStart } from '../editing/caretPlaces';
import { storeText } from '../editing/openText';
import { emptyContent, enteringWith, goOnBehind } from '../editing/pressEnter';
import { splitText } from '../editing/splitText';
import { appendChildNode, editNode, insertAdjacentNode } from '../store/actions';
import { appStore } from '../store/appStore';
import { checkChildrenExist, findNodeById } from '../tree/findNodeById';
import { elementOfNode, parentNodeOf } from '../tree/shownNodes';

const { dispatch, getState } = appStore;

function insertBefore(id: string, parentId: string): void {
  dispatch(
    insertAdjacentNode({ position: 'before', baseNodeId: id, insertedNodeId: parentId, data: emptyContent }),
  );
  const siblings = findNodeById(parentId, getState().data)?.children ?? [];
  dispatch(editNode(siblings[siblings.findIndex(node => node.id === id) - 1].id));
}

/** The text before the caret stays; the rest goes to the new node. */
function enterInText(node: MindMapNode, editor: RichTextEditor): void {
  const { id } = node;
  const parent = parentNodeOf(elementOfNode(id));
  const isRange = Boolean(editor.selection && Range.isExpanded(editor.selection));
  if (parent && isRange && Editor.isStart(editor, editor.selection!.anchor, [])) {
    Transforms.delete(editor);
    return;
  }
  if (isAtStart(editor)) {
    if (parent) {
      insertBefore(id, parent.id);
      return;
    }
    const data = editor.serializing();
    Transforms.select(editor, []);
    Transforms.delete(editor);
    dispatch(appendChildNode(id, data));
    storeText(false);
    dispatch(editNode(id));
    return;
  }
  const isPastEnd = isRange && Editor.isEnd(editor, editor.selection!.anchor, []);
  if (isPastEnd) Transforms.delete(editor);
  const isLast = isPastEnd || isAtEnd(editor);
  if (isRange && !isPastEnd) Transforms.collapse(editor, { edge: 'anchor' });
  const data = isLast ? emptyContent : splitText(editor);
  if (!parent || (isLast && checkChildrenExist(node))) dispatch(appendChildNode(id, data));
  else goOnBehind(node, data, checkChildrenExist(node));
  storeText(false);
}

export const pressEnter = enteringWith(enterInText);
