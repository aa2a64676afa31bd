import { Editor, type Element, Range, Transforms } from 'slate';
import { ReactEditor } from 'slate-react';
import { isDesktopClient } from '../../core/platform';
import type { HotkeyHandler } from '../../core/richText/EditorProps';
import type { RichTextEditor } from '../../core/richText/RichTextEditor';
import { isAtEmptyText, isListType, liftOutOfLists, removeMarks } from '../../core/richText/richTextCommands';
import type { MindMapNode } from '../../core/tree/treeRecord';
import {
  appendChildNode,
  editNode,
  editNodeIcon,
  insertAdjacentNode,
  selectAllNodes,
} from '../store/actions';
import { appStore } from '../store/appStore';
import { checkChildrenExist, findNodeById } from '../tree/findNodeById';
import {
  elementOfNode,
  getNextNodeBasedOn,
  getPreviousNodeBasedOn,
  nextSiblingOf,
  parentNodeOf,
} from '../tree/shownNodes';
import { isAtEdgeLine, isAtEnd, isAtStart, isTextEmpty } from './caretPlaces';
import {
  decreaseIndent,
  increaseIndent,
  mergeIntoPrevious,
  removeNode,
  reportStatus,
  stepThroughHistory,
} from './nodeChanges';
import { storeText } from './openText';
import { splitText } from './splitText';

const { dispatch, getState } = appStore;
const emptyContent = { name: '', html: '<p></p>' };

function goOnBehind(node: MindMapNode, data: object, transformChild = false): void {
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

function outdent(id: string): void {
  if (decreaseIndent(id)) setTimeout(() => reportStatus(id));
}

function enterInEmptyText(node: MindMapNode): void {
  const element = elementOfNode(node.id);
  const parent = parentNodeOf(element);
  const hasFollowing = Boolean(nextSiblingOf(element));
  if (!parent || (checkChildrenExist(node) && hasFollowing)) dispatch(appendChildNode(node.id, emptyContent));
  else if (!hasFollowing && parentNodeOf(parent)) outdent(node.id);
  else goOnBehind(node, emptyContent);
}

function enterInText(node: MindMapNode, editor: RichTextEditor): void {
  const isCaret = editor.selection && Range.isCollapsed(editor.selection);
  const isSplit = isCaret && !isAtStart(editor) && !isAtEnd(editor);
  // The text is whole in the step that is recorded with the new node.
  const data = isSplit ? splitText(editor) : emptyContent;
  if (node.id === getState().data.id) dispatch(appendChildNode(node.id, isSplit ? data : undefined));
  else goOnBehind(node, data, checkChildrenExist(node));
  storeText(false);
}

function isAtListStart(editor: RichTextEditor): boolean {
  const { selection } = editor;
  if (!selection || Range.isExpanded(selection) || selection.anchor.offset > 0) return false;
  const [block, item, text] = selection.anchor.path;
  return item === 0 && text === 0 && isListType((editor.children[block] as Element).type);
}

/** A change of the text is taken back first; then come the changes of the tree. */
const stepBack =
  (step: 'undo' | 'redo'): HotkeyHandler =>
  (event, editor) => {
    event.preventDefault();
    event.stopPropagation();
    if (editor.history[step === 'undo' ? 'undos' : 'redos'].length) editor[step]();
    else stepThroughHistory(step);
  };

/** The editor hears of a moved caret late: a key pressed right after must find it where it is. */
function readCaret(editor: RichTextEditor): void {
  const selection = document.getSelection();
  if (!selection?.rangeCount || !ReactEditor.hasDOMNode(editor, selection.anchorNode as Node)) return;
  const range = ReactEditor.toSlateRange(editor, selection, { exactMatch: false, suppressThrow: true });
  if (range && !(editor.selection && Range.equals(range, editor.selection))) Transforms.select(editor, range);
}

/** What the keys do while a node's text is written. */
export function itemKeys(id: string): Record<string, HotkeyHandler> {
  return Object.fromEntries(
    Object.entries(keysOf(id)).map(([key, handle]) => [
      key,
      (event, editor) => {
        readCaret(editor);
        handle(event, editor);
      },
    ]),
  );
}

function keysOf(id: string): Record<string, HotkeyHandler> {
  const current = () => findNodeById(id, getState().data);
  let isTextSelected = false;

  const breakLine: HotkeyHandler = (event, editor) => {
    event.preventDefault();
    if (isAtEmptyText(editor)) {
      const [item] = Editor.nodes(editor, { match: node => (node as Element).type === 'list-item' });
      removeMarks(editor);
      // An empty item leaves its list instead.
      if (item) return;
    }
    Transforms.splitNodes(editor, { always: true });
  };

  const move =
    (edge: 'top' | 'bottom'): HotkeyHandler =>
    (event, editor) => {
      const element = elementOfNode(id);
      if (!isAtEdgeLine(editor, event.currentTarget, edge)) return;
      const target = edge === 'top' ? getPreviousNodeBasedOn(element) : getNextNodeBasedOn(element);
      if (!target) return;
      event.preventDefault();
      dispatch(editNode(target.id));
    };

  return {
    enter(event, editor) {
      event.preventDefault();
      storeText();
      const node = current();
      if (!node) return;
      if (isTextEmpty(editor)) enterInEmptyText(node);
      else enterInText(node, editor);
    },
    'mod+enter': breakLine,
    'shift+enter': breakLine,
    backspace(event, editor) {
      const { platform, selectedGroup, data } = getState();
      const node = current();
      if (!node) return;
      const isStart = isAtStart(editor);
      if (isStart && node.icons?.length && isDesktopClient(platform)) {
        event.preventDefault();
        dispatch(editNodeIcon({ nodeId: id, icons: [] }));
      } else if (isAtListStart(editor)) {
        event.preventDefault();
        liftOutOfLists(editor);
        Transforms.setNodes(editor, { type: 'paragraph' });
      } else if (selectedGroup.size === 0 && id !== data.id && !node.children?.length && isStart) {
        if (isTextEmpty(editor)) {
          event.preventDefault();
          removeNode(id);
        } else if (!node.relatedUrl?.url && !node.relatedImage?.hash) {
          event.preventDefault();
          mergeIntoPrevious(id, editor.serializing());
        }
      }
    },
    tab(event) {
      event.preventDefault();
      if (increaseIndent(id)) setTimeout(() => reportStatus(id));
    },
    'shift+tab'(event) {
      event.preventDefault();
      outdent(id);
    },
    'mod+a'(event, editor) {
      event.preventDefault();
      const isWhole =
        isTextSelected && Editor.string(editor, editor.selection ?? []) === Editor.string(editor, []);
      if (isTextEmpty(editor) || isWhole) {
        isTextSelected = false;
        document.getSelection()?.removeAllRanges();
        dispatch(selectAllNodes());
      } else {
        Transforms.select(editor, []);
        isTextSelected = true;
      }
    },
    'mod+z': stepBack('undo'),
    'shift+mod+z': stepBack('redo'),
    'mod+y': stepBack('redo'),
    arrowup: move('top'),
    arrowdown: move('bottom'),
  };
}
