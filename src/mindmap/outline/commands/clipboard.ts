import { Editor, Element, Range, Transforms } from 'slate';
import { parseInert } from '../../../common/dom/inertDocument';
import { copyFromPrompt, isInAIDialog, pasteIntoPrompt } from '../../base/ai/promptClipboard';
import { COPY_PLACEHOLDER } from '../../base/copyMarks';
import { catchUpSelection } from '../../base/richText/catchUpSelection';
import { finishComposing } from '../../base/richText/finishComposing';
import type { RichTextEditor, RichTextValue } from '../../base/richText/RichTextEditor';
import { liftOutOfLists } from '../../base/richText/richTextCommands';
import { batchAppendChildNode } from '../store/actions';
import { appStore } from '../store/appStore';
import { asParagraphs } from '../tree/nodeText';
import { neighboursOf } from '../tree/shownNodes';
import { type Clipboard, type Pasted, readPasted } from './readPasted';

const { dispatch, getState } = appStore;

function selectedImage(): string | undefined {
  const focused = document.getSelection()?.focusNode;
  return focused instanceof HTMLImageElement ? focused.dataset.hash : undefined;
}

/** The selected text with our mark, by which a paste knows that it may keep the formats. */
export function selectedText(editor: RichTextEditor): RichTextValue | undefined {
  if (!editor.selection) return;
  const { html, plain } = editor.serializing({ children: Editor.fragment(editor, editor.selection) });
  return { html: COPY_PLACEHOLDER + html, plain };
}

/** What is selected in the item being edited, as the host puts it on the clipboard. */
export function copy(): unknown {
  if (isInAIDialog()) return copyFromPrompt();
  const { editNodeId, editor, noteGuid } = getState();
  if (!editNodeId) return;
  const hash = selectedImage();
  if (hash) return JSON.stringify({ html: '', plain: '', resources: [{ hash }], noteGuid });
  if (!editor) return;
  catchUpSelection(editor);
  return JSON.stringify(selectedText(editor));
}

export function cut(): boolean {
  // What was copied there is the prompt's text, not the node's.
  if (isInAIDialog()) return pasteIntoPrompt('');
  const { editor } = getState();
  if (!editor) return false;
  catchUpSelection(editor);
  Editor.deleteFragment(editor);
  return true;
}

/** A list item that is replaced as a whole leaves its list, so that no empty item stays. */
function freeSelectedItem(editor: RichTextEditor): void {
  const { selection } = editor;
  if (!selection || Range.isCollapsed(selection)) return;
  const [start, end] = Range.edges(selection);
  const [item] = Editor.nodes(editor, {
    at: start,
    match: node => Element.isElement(node) && node.type === 'list-item',
  });
  if (
    item &&
    Editor.isStart(editor, start, item[1]) &&
    (Editor.isEnd(editor, end, item[1]) || start.path[0] !== end.path[0])
  )
    liftOutOfLists(editor);
}

/** Puts text into the item being written; the further names of several nodes become items below it. */
function insert(editor: RichTextEditor, { markup, names }: Pasted): void {
  freeSelectedItem(editor);
  const blocks = editor.deserializing(parseInert(markup));
  if (blocks.length === 1 && blocks[0].type === 'paragraph')
    Transforms.insertNodes(editor, blocks[0].children, { select: true });
  else Transforms.insertFragment(editor, blocks);
  if (names.length === 0) return;
  const { data, editNodeId } = getState();
  const { node, parent } = neighboursOf(data, editNodeId);
  const siblings = (parent ?? data).children ?? [];
  const position = parent && node ? siblings.indexOf(node) + 1 : siblings.length;
  const added = names.map(plain => ({ plain, html: asParagraphs(plain) }));
  dispatch(batchAppendChildNode((parent ?? data).id, position, added));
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
  const { editor } = getState();
  if (!editor) return;
  if (!pasted.markup) return false;
  finishComposing(editor);
  pasteOnce('host', editor, pasted);
  return true;
}

export function pasteFromBrowser(editor: RichTextEditor, data: DataTransfer): void {
  const pasted = readPasted({ html: data.getData('text/html'), plain: data.getData('text/plain') });
  if (pasted.markup) pasteOnce('browser', editor, pasted);
}
