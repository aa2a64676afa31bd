import type { NoteLife } from '../../../common/note/NoteLife';
import { localStore } from '../../../common/storage/localStore';
import { escapeMarkup } from '../../../common/text/escapeMarkup';
import { COPY_MUTI_NODE_TEXT, COPY_PLACEHOLDER } from '../../../common/text/mindMapMarks';
import { copyFromPrompt, isInAIDialog, pasteIntoPrompt } from '../../base/ai/promptClipboard';
import { copySelection, pasteText } from '../../base/richText/clipboardText';
import type { RichTextEditor } from '../../base/richText/RichTextEditor';
import { whenComposed } from '../../base/richText/typing/finishComposing';
import { copiedMarkup, readNodeRecords, textOfMarkup } from '../../base/tree/copiedNodes';
import { isNodeRecord, textRecord } from '../../base/tree/nodeRecords';
import { getResourcesList } from '../../base/tree/treeImages';
import type { MindMapNode } from '../../base/tree/treeRecord';
import { walkTree } from '../../base/tree/walkTree';
import { HISTORY_ACTION_TYPE } from '../history/historyTypes';
import { store } from '../store';
import type { TreeLayout } from '../TreeLayout';
import { type CoreCommand, layoutOf, readRecord, readText } from './CoreCommand';
import { pasteNode } from './pasteNode';

export interface MindMapClipboardPayload {
  plain: string;
  html: string;
  resources?: { hash?: string }[];
  noteGuid?: string;
}

/** The picture that was clicked. Who selects all that is on the page has others selected, too. */
function selectedImage({ singleNode, renderer }: TreeLayout): string | undefined {
  const { focusNode } = document.getSelection() ?? {};
  const isOnImage = focusNode instanceof Element && focusNode.matches('.node__image-wrap');
  return isOnImage && renderer.viewOf(singleNode?.data.id ?? '')?.group.contains(focusNode)
    ? focusNode.querySelector('img')?.dataset.hash
    : undefined;
}

/** What one has selected of a remark, or of a link, on its card. The node below is selected as well. */
function wordsOnCard(): string {
  const selection = document.getSelection();
  return selection?.anchorNode?.parentElement?.closest('.mindmap__card') ? selection.toString() : '';
}

/** A selected node stands for all below it: what is selected there, too, would come twice. */
function withoutNested(nodes: MindMapNode[]): MindMapNode[] {
  const below = new Set(nodes.flatMap(node => [...walkTree(node)].slice(1)));
  return nodes.filter(node => !below.has(node));
}

function selectedNodes(layout: TreeLayout): MindMapClipboardPayload | undefined {
  const { clickedNode } = layout;
  if (!clickedNode) return;
  const several = Array.isArray(clickedNode);
  const nodes = several ? clickedNode.map(({ data }) => data) : [clickedNode.data];
  const resources = nodes.reduce<{ hash?: string }[]>((known, node) => getResourcesList(node, known), []);
  return {
    plain: several
      ? nodes.map(({ name = '' }) => COPY_MUTI_NODE_TEXT + name).join('')
      : (nodes[0].name ?? ''),
    html: JSON.stringify(several ? withoutNested(nodes) : nodes[0]),
    ...(resources.length > 0 && { resources, noteGuid: layout.configs.noteGuid }),
  };
}

/** A paste without a value takes what was kept last. */
function keepSelectedNodes(layout: TreeLayout): string {
  const payload = JSON.stringify(selectedNodes(layout));
  localStore.setItem(COPY_PLACEHOLDER, payload);
  return payload;
}

/** What the selection holds, as the host puts it on the clipboard; false when there is nothing. */
export const queryCopy: CoreCommand = core => {
  const layout = layoutOf(core);
  if (isInAIDialog()) return copyFromPrompt();
  const words = wordsOnCard();
  if (words) return JSON.stringify({ plain: words, html: '' });
  const { richTextEditor: editor } = store.getState();
  const text = editor && copySelection(editor);
  if (text) return JSON.stringify(text);
  if (!layout.clickedNode) return false;
  const hash = selectedImage(layout);
  if (hash)
    return JSON.stringify({ html: '', plain: '', resources: [{ hash }], noteGuid: layout.configs.noteGuid });
  return keepSelectedNodes(layout);
};

/** Puts the text on the system's clipboard, by the one way that every web view has. */
function copyText(text: string): void {
  const field = document.createElement('textarea');
  field.value = text || '  ';
  field.style.cssText = 'position:fixed;top:0;opacity:0';
  const focused = document.activeElement as HTMLElement | null;
  const selection = document.getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined;
  document.body.append(field);
  field.select();
  document.execCommand('copy');
  field.remove();
  focused?.focus?.({ preventScroll: true });
  if (range && !(focused instanceof HTMLTextAreaElement))
    selection?.setBaseAndExtent(range.startContainer, range.startOffset, range.endContainer, range.endOffset);
}

export const copy: CoreCommand = core => {
  const answer = queryCopy(core, undefined);
  if (!answer) return;
  const payload = readRecord(answer);
  copyText(readText(payload?.plain));
  localStore.setItem(COPY_PLACEHOLDER, JSON.stringify(payload));
  return true;
};

export const cut: CoreCommand = core => {
  if (isInAIDialog()) {
    const { plain } = copyFromPrompt();
    if (plain) copyText(plain);
    return pasteIntoPrompt('');
  }
  if (store.getState().richTextEditor) {
    document.execCommand('cut');
    return true;
  }
  const layout = layoutOf(core);
  if (!layout.clickedNode) return;
  // The whole node, also when its image was clicked: the whole node is about to go.
  copyText(COPY_PLACEHOLDER + readText(readRecord(keepSelectedNodes(layout))?.html));
  return true;
};

interface Pasted {
  /** Markup, or records as they are. */
  html?: unknown;
  plain?: string;
  plaintext?: string;
}

function readPasted(given: unknown): Pasted {
  const { type, value, html, htmltext, plain, plaintext } = readRecord(given) ?? { plain: given };
  if (type === 'html') return { html: value };
  if (type === 'plain') return { plain: readText(value), plaintext: readText(value) };
  return type ? {} : { html: html || htmltext, plain: readText(plain), plaintext: readText(plaintext) };
}

/** A clipboard that takes only text has the names of several copied nodes. */
const namedNodes = (words = ''): MindMapNode[] =>
  words.includes(COPY_MUTI_NODE_TEXT)
    ? words.split(COPY_MUTI_NODE_TEXT).flatMap(name => (name ? { id: name, ...textRecord(name) } : []))
    : [];

/** Some hosts hand the records over as they are. */
const recordsIn = ({ html, plain, plaintext }: Pasted): unknown =>
  html && typeof html !== 'string'
    ? html
    : (readNodeRecords(readText(html), plaintext || plain) ?? namedNodes(plaintext || plain));

const nodesIn = (pasted: Pasted): MindMapNode[] => [recordsIn(pasted)].flat().filter(isNodeRecord);

/** In a text, copied or cut nodes come as their names. */
const namesOf = (nodes: MindMapNode[]): string => nodes.map(({ name }) => name).join('\n');

/** For a field without formats. */
const wordsIn = (pasted: Pasted): string =>
  namesOf(nodesIn(pasted)) ||
  pasted.plain ||
  pasted.plaintext ||
  textOfMarkup(readText(pasted.html).replaceAll(COPY_PLACEHOLDER, ''));

function pasteIntoTree(layout: TreeLayout, pasted: Pasted): boolean {
  if (pasteNode(layout, recordsIn(pasted))) return true;
  const { html, plain, plaintext } = pasted;
  const words = plaintext || plain || textOfMarkup(readText(html));
  // Only what was copied here may come with its markup: elsewhere people write about paragraphs, too.
  const isOurs = words.includes(COPY_PLACEHOLDER);
  const text = (isOurs ? words.replaceAll(COPY_PLACEHOLDER, '').replace(/<\/?p>/g, '') : words)
    .trim()
    .replace(/\s*\n\s*/g, '\n');
  if (text) layout.changes.handleNodeAdd({ type: HISTORY_ACTION_TYPE.ADD_CHILD_NODE, openEdit: false, text });
  return text !== '';
}

function pasteIntoText(editor: RichTextEditor, life: NoteLife, pasted: Pasted): void {
  const { html, plain, plaintext } = pasted;
  const nodes = nodesIn(pasted);
  const fromMap = nodes.length === 0 && readText(html).includes(COPY_PLACEHOLDER) && readText(html);
  const text = nodes.length > 0 ? namesOf(nodes) : plain || plaintext || '';
  if (nodes.length > 0 && !text) return;
  const markup = fromMap
    ? copiedMarkup(fromMap)
    : text
      ? text
          .replaceAll(COPY_PLACEHOLDER, '')
          .split(/\r\n?|\n/)
          .map(line => `<p>${escapeMarkup(line)}</p>`)
          .join('')
      : readText(html);
  whenComposed({ editor, life }, () => {
    pasteText(editor, markup);
    return true;
  });
}

export const paste: CoreCommand = (core, given) => {
  const value = given || localStore.getItem(COPY_PLACEHOLDER);
  if (!value) return;
  const pasted = readPasted(value);
  if (isInAIDialog() && pasteIntoPrompt(wordsIn(pasted))) return;
  const layout = layoutOf(core);
  if (!layout.clickedNode && layout.canWrite) layout.template.textBox.goOn();
  const { richTextEditor } = store.getState();
  if (richTextEditor) pasteIntoText(richTextEditor, layout.life, pasted);
  else if (!layout.singleNode || !layout.canWrite || !pasteIntoTree(layout, pasted)) return false;
  return true;
};
