import { Range } from 'slate';
import { settleFormat } from '../../base/richText/caretFormat';
import type { RichTextEditor, RichTextValue } from '../../base/richText/RichTextEditor';
import type { MindMapNode } from '../../base/tree/treeRecord';
import { appendChildNode, editNode, insertAdjacentNode, updateNodeContent } from '../store/actions';
import { appStore } from '../store/appStore';
import { reportStatus } from '../store/report';
import { checkChildrenExist } from '../tree/findNodeById';
import { neighboursOf } from '../tree/shownNodes';
import { isAtEnd, isAtStart, isTextEmpty } from './caretPlaces';
import { handleDecreaseIndent } from './nodeChanges';
import { splitText } from './splitText';

const { dispatch, getState } = appStore;
export const emptyContent: RichTextValue = { plain: '', html: '<p></p>' };

/** Goes on in a new node beside this one; below it, if this is the central topic. */
export function goOnBeside(
  { id, direction }: MindMapNode,
  data: RichTextValue,
  { position = 'after' as 'before' | 'after', transformChild = false } = {},
): void {
  const { parent } = neighboursOf(getState().data, id);
  if (!parent) dispatch(appendChildNode(id, data === emptyContent ? undefined : data));
  else
    dispatch(
      insertAdjacentNode({
        position,
        baseNodeId: id,
        insertedNodeId: parent.id,
        data,
        transformChild,
        direction,
      }),
    );
}

/** The text behind the caret goes to a new node, as one step: the step before it has the text whole. */
export function splitNode(node: MindMapNode, editor: RichTextEditor): void {
  settleFormat(editor);
  const { kept, moved } = splitText(editor);
  goOnBeside(node, moved, { transformChild: checkChildrenExist(node) });
  dispatch(updateNodeContent(node.id, kept, false));
}

/** An empty last node moves out; others go on in a new one. */
function handleContentIsEmpty(node: MindMapNode): void {
  const { nextSibling } = neighboursOf(getState().data, node.id);
  if (checkChildrenExist(node) && nextSibling) dispatch(appendChildNode(node.id, emptyContent));
  else if (handleDecreaseIndent(node.id)) reportStatus(node.id);
  else goOnBeside(node, emptyContent);
}

/** What Enter does: the rule is for texts that aren't empty. */
export function enteringWith(handleContentIsNotEmpty: (node: MindMapNode, editor: RichTextEditor) => void) {
  return (id: string, editor: RichTextEditor): void => {
    const { node } = neighboursOf(getState().data, id);
    if (!node) return;
    if (isTextEmpty(editor)) handleContentIsEmpty(node);
    else handleContentIsNotEmpty(node, editor);
  };
}

export const pressEnter = enteringWith((node, editor) => {
  const isCaret = editor.selection && Range.isCollapsed(editor.selection);
  if (isCaret && !isAtStart(editor) && !isAtEnd(editor)) {
    splitNode(node, editor);
    dispatch(editNode(getState().editNodeId, 'start'));
  } else goOnBeside(node, emptyContent, { transformChild: checkChildrenExist(node) });
});
