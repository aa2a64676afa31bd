import { Editor } from 'slate';
import { localStore } from '../../../common/storage/localStore';
import { escapeMarkup } from '../../../common/text/escapeMarkup';
import { COPY_MUTI_NODE_TEXT, COPY_PLACEHOLDER } from '../../base/copyMarks';
import type { RichTextBlock, RichTextEditor } from '../../base/richText/RichTextEditor';
import { getResourcesList } from '../../base/tree/treeImages';
import type { MindMapNode } from '../../base/tree/treeRecord';
import { HISTORY_ACTION_TYPE } from '../history/historyTypes';
import { store } from '../store';
import type { TreeLayout } from '../TreeLayout';
import { type CoreCommand, layoutOf, toRecord } from './CoreCommand';
import { pasteNode } from './pasteNode';

export interface MindMapClipboardPayload {
  plain: string;
  html: string;
  resources?: { hash?: string }[];
  noteGuid?: string;
}

const withoutSizes = (nodes: MindMapNode | MindMapNode[]): string =>
  JSON.stringify(nodes, (key, value) => (key === 'size' ? undefined : value));

function dialogWithSelection(): Element | undefined {
  const dialog = document.getElementById('AI-Modal');
  return dialog?.contains(document.getSelection()?.anchorNode ?? null) ? dialog : undefined;
}

function selectedImage(layout: TreeLayout): string | undefined {
  const { focusNode, focusOffset = 0 } = document.getSelection() ?? {};
  const focused = focusNode instanceof Element ? (focusNode.childNodes[focusOffset] ?? focusNode) : undefined;
  return focused instanceof HTMLImageElement && layout.treeContainer.contains(focused)
    ? focused.dataset.hash
    : undefined;
}

function selectedNodes(layout: TreeLayout): MindMapClipboardPayload | undefined {
  const { clickedNode } = layout;
  if (!clickedNode) return;
  const several = Array.isArray(clickedNode);
  const nodes = several ? clickedNode.map(({ data }) => data) : [clickedNode.data];
  const resources = several
    ? nodes.flatMap(({ relatedImage }) => (relatedImage?.hash ? [{ hash: relatedImage.hash }] : []))
    : getResourcesList(nodes[0]);
  return {
    plain: several
      ? nodes.map(({ name = '' }) => COPY_MUTI_NODE_TEXT + name).join('')
      : (nodes[0].name ?? ''),
    html: withoutSizes(several ? nodes : nodes[0]),
    ...(resources.length > 0 && { resources, noteGuid: layout.configs.noteGuid }),
  };
}

/** What the selection holds, as the host puts it on the clipboard; false when there is nothing. */
export const queryCopy: CoreCommand = core => {
  const layout = layoutOf(core);
  const selected = document.getSelection()?.toString() ?? '';
  if (dialogWithSelection()) return { plain: selected, html: '' };
  const { richTextEditor: editor } = store.getState();
  if (editor?.selection) {
    const { html, plain } = editor.serializing({ children: Editor.fragment(editor, editor.selection) });
    return JSON.stringify({ html: COPY_PLACEHOLDER + html, plain });
  }
  if (!layout.clickedNode) return false;
  const hash = selectedImage(layout);
  if (hash)
    return JSON.stringify({ html: '', plain: '', resources: [{ hash }], noteGuid: layout.configs.noteGuid });
  const payload = JSON.stringify(selectedNodes(layout));
  localStore.setItem(COPY_PLACEHOLDER, payload);
  return payload;
};

/** Puts the text on the system's clipboard, by the one way that every web view has. */
function copyText(text: string): void {
  const field = document.createElement('textarea');
  field.value = text || '  ';
  field.style.cssText = 'position:fixed;top:0;opacity:0';
  const focused = document.activeElement as HTMLElement | null;
  document.body.append(field);
  field.select();
  document.execCommand('copy');
  field.remove();
  focused?.focus?.();
}

export const copy: CoreCommand = core => {
  const answer = queryCopy(core, undefined);
  if (!answer) return;
  const payload: MindMapClipboardPayload = toRecord(answer);
  copyText(payload.plain);
  localStore.setItem(COPY_PLACEHOLDER, JSON.stringify(payload));
  return true;
};

export const cut: CoreCommand = core => {
  if (store.getState().richTextEditor) {
    document.execCommand('cut');
    return true;
  }
  if (!layoutOf(core).clickedNode) return;
  const answer = queryCopy(core, undefined);
  if (answer) copyText(COPY_PLACEHOLDER + toRecord(answer).html);
  return true;
};

interface Pasted {
  html?: unknown;
  plain?: string;
  plaintext?: string;
}

function readPasted(value: any): Pasted {
  if (typeof value === 'string') {
    const { html, htmltext, plain, plaintext } = toRecord(value) ?? { plain: value };
    return { html: html || htmltext, plain, plaintext };
  }
  if (value.type === 'html') return { html: value.value };
  if (value.type === 'plain') return { plain: value.value, plaintext: value.value };
  return value.type ? {} : { ...value, html: value.html || value.htmltext };
}

/** The records that a copy or cut of nodes has left in the clipboard's texts. */
function readRecords({ html, plaintext = '' }: Pasted): unknown {
  if (html && typeof html !== 'string') return html;
  const written = /\[?\{.*\}\]?/.exec(String(html ?? ''))?.[0];
  const text =
    written ?? (plaintext.includes(COPY_PLACEHOLDER) ? plaintext.replaceAll(COPY_PLACEHOLDER, '') : '');
  // Some clients hand the text over with its quotes escaped once more.
  return toRecord(text) ?? toRecord(text.replaceAll('\\"', '"'));
}

const textOfMarkup = (html: string) =>
  new DOMParser().parseFromString(html, 'text/html').body.textContent ?? '';

function pasteIntoTree(layout: TreeLayout, pasted: Pasted): boolean {
  if (pasteNode(layout, readRecords(pasted))) return true;
  const { html, plain, plaintext } = pasted;
  const text = (plaintext || plain || (typeof html === 'string' ? textOfMarkup(html) : ''))
    .replaceAll(COPY_PLACEHOLDER, '')
    .replace(/<\/?p>/g, '')
    .trim();
  if (!text) return false;
  const name = text.replace(/\s*\n\s*/g, ' ');
  layout.changes.handleNodeAdd({
    type: HISTORY_ACTION_TYPE.ADD_CHILD_NODE,
    openEdit: false,
    data: { name, html: `<p>${escapeMarkup(name)}</p>` },
  });
  return true;
}

function pasteIntoText(editor: RichTextEditor, { html, plain, plaintext }: Pasted): void {
  const fromMap = typeof html === 'string' && html.includes(COPY_PLACEHOLDER) ? html : undefined;
  const text = plain || plaintext || '';
  const markup = fromMap
    ? fromMap.replaceAll(`<p>${COPY_PLACEHOLDER}</p>`, '').replaceAll(COPY_PLACEHOLDER, '')
    : text
      ? text
          .replaceAll(COPY_PLACEHOLDER, '')
          .split('\n')
          .map(line => `<p>${escapeMarkup(line)}</p>`)
          .join('')
      : String(html ?? '');
  const { body } = new DOMParser().parseFromString(markup, 'text/html');
  const fragment: RichTextBlock[] = editor.deserializing(body);
  if (fragment.length) editor.insertFragment(fragment);
}

/** The AI dialog takes plain text, as much as its field holds. */
function pasteIntoDialog(dialog: Element, { plain, plaintext }: Pasted): void {
  const field = dialog.querySelector('textarea');
  if (!field || field.disabled) return;
  field.setRangeText(plain || plaintext || '', field.selectionStart, field.selectionEnd, 'end');
  const write = Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, 'value')!.set!;
  write.call(field, field.value.slice(0, 200));
  field.dispatchEvent(new Event('input', { bubbles: true }));
}

export const paste: CoreCommand = (core, given) => {
  const value = given || localStore.getItem(COPY_PLACEHOLDER);
  if (!value) return;
  const pasted = readPasted(value);
  const dialog = dialogWithSelection();
  if (dialog) {
    pasteIntoDialog(dialog, pasted);
    return;
  }
  const { richTextEditor } = store.getState();
  const layout = layoutOf(core);
  if (richTextEditor) pasteIntoText(richTextEditor, pasted);
  else if (!layout.singleNode || layout.configs.readonly || !pasteIntoTree(layout, pasted)) return false;
  return true;
};
