import { Range } from 'slate';
import type { RichTextEditor } from '../../base/richText/RichTextEditor';
import type { MindMapNode } from '../../base/tree/treeRecord';
import { appendChildNode, insertAdjacentNode } from '../store/actions';
import { appStore } from '../store/appStore';
import { checkChildrenExist, findNodeById } from '../tree/findNodeById';
import { elementOfNode, nextSiblingOf, parentNodeOf } from '../tree/shownNodes';
import { isAtEnd, isAtStart, isTextEmpty } from './caretPlaces';
import { outdent } from './nodeChanges';
import { storeText } from './openText';
import { splitText } from './splitText';

const { dispatch, getState } = appStore;
export const emptyContent = { name: '', html: '<p></p>' };

export function goOnBehind(node: MindMapNode, data: object, transformChild = false): void {
  const parentId = parentNodeOf(elementOfNode(node.id))?.id ?? node.parent ?? '';
  const { direction } = node;
  dispatch(
    insertAdjacentNode({
      position: 'after',
      baseNodeId: node.id,
      insertedNodeId: parentId,
      data,
      transformChild,
      direction,
    }),
  );
}

/** An empty last node moves out; others go on in a new one. */
function enterInEmptyText(node: MindMapNode): void {
  const element = elementOfNode(node.id);
  const parent = parentNodeOf(element);
  const hasFollowing = Boolean(nextSiblingOf(element));
  if (!parent || (checkChildrenExist(node) && hasFollowing)) dispatch(appendChildNode(node.id, emptyContent));
  else if (!hasFollowing && parentNodeOf(parent)) outdent(node.id);
  else goOnBehind(node, emptyContent);
}

/** What Enter does: the rule is for texts that aren't empty. */
export function enteringWith(enterInText: (node: MindMapNode, editor: RichTextEditor) => void) {
  return (id: string, editor: RichTextEditor): void => {
    storeText();
    const node = findNodeById(id, getState().data);
    if (!node) return;
    if (isTextEmpty(editor)) enterInEmptyText(node);
    else enterInText(node, editor);
  };
}

/** Goes on in a new node, with the text behind the caret. */
function enterInText(node: MindMapNode, editor: RichTextEditor): void {
  const isCaret = editor.selection && Range.isCollapsed(editor.selection);
  const isSplit = isCaret && !isAtStart(editor) && !isAtEnd(editor);
  // The text is whole in the step that is recorded with the new node.
  const data = isSplit ? splitText(editor) : emptyContent;
  if (node.id === getState().data.id) dispatch(appendChildNode(node.id, isSplit ? data : undefined));
  else goOnBehind(node, data, checkChildrenExist(node));
  storeText(false);
}

export const pressEnter = enteringWith(enterInText);
