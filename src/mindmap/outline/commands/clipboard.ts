import { flushSync } from 'react-dom';
import { Editor } from 'slate';
import { copyFromPrompt, isInAIDialog, pasteIntoPrompt } from '../../base/ai/promptClipboard';
import { copySelection, pasteText } from '../../base/richText/clipboardText';
import type { RichTextEditor } from '../../base/richText/RichTextEditor';
import { catchUpSelection } from '../../base/richText/typing/catchUpSelection';
import { whenComposed } from '../../base/richText/typing/finishComposing';
import { readTree } from '../../base/tree/nodeRecords';
import { renewNode } from '../../base/tree/renewNode';
import type { MindMapNode } from '../../base/tree/treeRecord';
import { isTextEmpty } from '../editing/caretPlaces';
import {
  batchAppendChildNode,
  deleteNode,
  editNode,
  paste as pasteNodes,
  updateNodeContent,
} from '../store/actions';
import { appStore, openEditor } from '../store/appStore';
import { isTextAlone } from '../tree/nodeText';
import { neighboursOf } from '../tree/shownNodes';
import { atEnd, behind } from '../tree/treeEdits';
import { type Clipboard, type Pasted, readPasted } from './readPasted';

const { dispatch, getState } = appStore;

function selectedImage(): string | undefined {
  const focused = document.getSelection()?.focusNode;
  return focused instanceof HTMLImageElement ? focused.dataset.hash : undefined;
}

/** What is selected in the item being edited, as the host puts it on the clipboard. */
export function copy(): unknown {
  if (isInAIDialog()) return copyFromPrompt();
  const { editNodeId, noteGuid } = getState();
  const editor = openEditor();
  if (!editNodeId) return;
  const hash = selectedImage();
  if (hash) return JSON.stringify({ html: '', plain: '', resources: [{ hash }], noteGuid });
  if (!editor) return;
  catchUpSelection(editor);
  return JSON.stringify(copySelection(editor));
}

export function cut(): boolean {
  // What was copied there is the prompt's text, not the node's.
  if (isInAIDialog()) return pasteIntoPrompt('');
  const editor = openEditor();
  if (!editor) return false;
  catchUpSelection(editor);
  Editor.deleteFragment(editor);
  return true;
}

/** Whole rows come behind the one being written, or in its place if it is empty. */
function insertRows(editor: RichTextEditor, rows: MindMapNode[]): void {
  const { data, editNodeId } = getState();
  const { node, parent } = neighboursOf(data, editNodeId);
  const to = parent ?? data;
  const isEmpty = isTextEmpty(editor) && node && isTextAlone(node);
  const added = rows.map(row => renewNode(readTree(row), to.id));
  dispatch(pasteNodes(to.id, added, parent ? behind(editNodeId) : atEnd));
  if (parent && isEmpty) dispatch(deleteNode(editNodeId, parent.id, { undoable: false }));
  dispatch(editNode(added.at(-1)!.id));
}

/** Puts text into the item being written; the further texts of several nodes become items below it. */
function insert(editor: RichTextEditor, { markup, others, rows }: Pasted): void {
  if (rows.length > 0) {
    insertRows(editor, rows);
    return;
  }
  pasteText(editor, markup);
  if (others.length === 0) return;
  const { data, editNodeId } = getState();
  const { node, parent } = neighboursOf(data, editNodeId);
  const siblings = (parent ?? data).children ?? [];
  const position = parent && node ? siblings.indexOf(node) + 1 : siblings.length;
  // The text that was pasted here comes and goes with the new items, as one step.
  const text = editor.serializing();
  editor.undo();
  flushSync(() => editor.onChange());
  dispatch(batchAppendChildNode((parent ?? data).id, position, others));
  dispatch(updateNodeContent(editNodeId, text, false));
}

const echoTime = 500;
let last: { by: string; text: string; time: number } | undefined;

/** Some hosts answer the key for pasting with their command, although the browser pastes too. */
function pasteOnce(by: 'host' | 'browser', editor: RichTextEditor, pasted: Pasted): void {
  const now = { by, text: pasted.text, time: performance.now() };
  const isEcho = last && last.by !== by && last.text === now.text && now.time - last.time < echoTime;
  last = isEcho ? undefined : now;
  if (!isEcho) insert(editor, pasted);
}

export function paste(_name: string, value?: Clipboard | string): boolean | undefined {
  if (!value) return;
  const pasted = readPasted(value);
  if (isInAIDialog() && pasteIntoPrompt(pasted.text)) return;
  const editor = openEditor();
  if (!editor) return;
  if (!pasted.markup) return false;
  return whenComposed({ editor, life: getState().life }, () => {
    pasteOnce('host', editor, pasted);
    return true;
  });
}

export function pasteFromBrowser(editor: RichTextEditor, data: DataTransfer): void {
  const pasted = readPasted({ html: data.getData('text/html'), plain: data.getData('text/plain') });
  if (pasted.markup) pasteOnce('browser', editor, pasted);
}
