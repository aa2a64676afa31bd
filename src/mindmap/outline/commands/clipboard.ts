import { Editor, Element, Range, Transforms } from 'slate';
import { parseInert } from '../../../common/dom/inertDocument';
import { escapeMarkup } from '../../../common/text/escapeMarkup';
import { parseJson } from '../../../common/text/parseJson';
import { COPY_MUTI_NODE_TEXT, COPY_PLACEHOLDER } from '../../base/copyMarks';
import type { RichTextEditor } from '../../base/richText/RichTextEditor';
import { liftOutOfLists } from '../../base/richText/richTextCommands';
import { locate } from '../../base/tree/walkTree';
import { storeText } from '../editing/openText';
import { batchAppendChildNode } from '../store/actions';
import { appStore } from '../store/appStore';

const { dispatch, getState } = appStore;

/** The dialog that writes with the AI takes part while the selection is in it. */
function dialogWithSelection(): HTMLElement | null {
  const dialog = document.getElementById('AI-Modal');
  return dialog?.contains(document.getSelection()?.anchorNode ?? null) ? dialog : null;
}

function selectedImage(): string | undefined {
  const { focusNode, focusOffset = 0 } = document.getSelection() ?? {};
  if (!(focusNode instanceof HTMLElement)) return;
  const focused = focusNode.childNodes[focusOffset] ?? focusNode;
  return focused instanceof HTMLImageElement ? focused.dataset.hash : undefined;
}

/** The selected text of the item being written, as the host puts it on the clipboard. */
export function copy(): unknown {
  if (dialogWithSelection()) return { plain: document.getSelection()?.toString() ?? '', html: '' };
  const { editNodeId, editor, noteGuid } = getState();
  if (!editNodeId) return;
  const hash = selectedImage();
  if (hash) return JSON.stringify({ html: '', plain: '', resources: [{ hash }], noteGuid });
  if (!editor?.selection || !document.getSelection()?.rangeCount) return;
  const { html, plain } = editor.serializing({ children: Editor.fragment(editor, editor.selection) });
  return JSON.stringify({ html: COPY_PLACEHOLDER + html, plain });
}

export function cut(): boolean {
  const { editNodeId, editor } = getState();
  if (!editNodeId || !editor) return false;
  Editor.deleteFragment(editor);
  return true;
}

interface Pasted {
  html?: string;
  htmltext?: string;
  plain?: string;
  plaintext?: string;
  type?: string;
  value?: any;
}

function read(given: Pasted | string): Pasted {
  const record: Pasted = typeof given === 'string' ? parseJson(given) : given;
  if (!record.type) return record;
  return record.type === 'html' ? { html: record.value } : { [record.type]: record.value };
}

function pasteIntoDialog(field: HTMLTextAreaElement, plain: string): void {
  field.setRangeText(plain, field.selectionStart, field.selectionEnd, 'end');
  field.value = field.value.slice(0, 200);
  field.dispatchEvent(new Event('input', { bubbles: true }));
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

const asParagraphs = (text: string) =>
  text
    .split(/\r?\n/)
    .map(line => `<p>${escapeMarkup(line)}</p>`)
    .join('');

/** Puts text into the item being written; the further texts of several nodes become items below it. */
export function paste(_name: string, value: Pasted | string): boolean | undefined {
  if (!value) return;
  const { html, htmltext, plain, plaintext = '' } = read(value);
  const dialog = dialogWithSelection();
  const field = dialog?.querySelector('textarea');
  if (field && !field.disabled) {
    pasteIntoDialog(field, plain || plaintext);
    return;
  }
  const { editNodeId, editor, data } = getState();
  if (!editNodeId || !editor) return;

  const markup = html || htmltext || '';
  const pieces = plain?.includes(COPY_MUTI_NODE_TEXT) ? plain.split(COPY_MUTI_NODE_TEXT).filter(Boolean) : [];
  const text = plain?.includes(COPY_MUTI_NODE_TEXT) ? (pieces.pop() ?? '') : plain || plaintext;
  const copied = markup.includes(COPY_PLACEHOLDER) && !isTree(markup);
  const content = copied
    ? markup.replace(`<p>${COPY_PLACEHOLDER}</p>`, '').replace(COPY_PLACEHOLDER, '')
    : asParagraphs(text);
  if (!text && !copied) return false;

  freeSelectedItem(editor);
  const blocks = editor.deserializing(parseInert(content));
  if (blocks.length === 1 && blocks[0].type === 'paragraph')
    Transforms.insertNodes(editor, blocks[0].children, { select: true });
  else Transforms.insertFragment(editor, blocks);

  if (pieces.length) {
    storeText();
    const { parent } = locate(data, editNodeId) ?? {};
    const siblings = (parent ?? data).children ?? [];
    const position = parent ? siblings.findIndex(({ id }) => id === editNodeId) + 1 : siblings.length;
    const added = pieces.map(piece => ({ plain: piece, html: asParagraphs(piece) }));
    dispatch(batchAppendChildNode((parent ?? data).id, position, added));
  }
  return true;
}

/** Nodes copied in a mind map come as their records: here their names are pasted. */
const isTree = (markup: string) => /^\s*[[{]/.test(markup);
