import type { Node as DocNode, Schema } from 'prosemirror-model';
import { inertDocument, parseInert } from '../../../common/dom/inertDocument';
import { getLogger } from '../log/logging';
import { ResourceManager } from '../resources/ResourceManager';
import { replaceElementTag } from '../utils/domUtils';
import { unknownElements } from './foreignMarkup';
import { markupStructureSchema } from './htmlStructureSchema';
import { normalizeDoc } from './markupNormalizer';
import { isInCodeBlock, normalizeCodeblockDivs } from './normalizeCodeblockDivs';
import { isRegularBlock } from './regularMarkup';
import { activeElements } from './safeAttributes';
import { spreadBlockStyles } from './spreadBlockStyles';
import { getStyleProperty, removeStyleProperty, setStyleProperty } from './styleUtils';
import { VqmlParser } from './vqmlParser';
import { VqmlSerializer } from './vqmlSerializer';
import { vqmlWriter } from './vqmlWriter';

const log = getLogger('generateNoteDoc');

const hiddenStart = /<center\b[^<>]*\sstyle\s*=\s*["'][^<>"']*display\s*:\s*none[^<>]*>/gi;

/** Takes out the elements that carry a service's data unseen; they are saved again as they came. */
export function cutHiddenElements(markup: string): { markup: string; hidden: string } {
  let visible = '';
  let hidden = '';
  let at = 0;
  hiddenStart.lastIndex = 0;
  for (let start = hiddenStart.exec(markup); start; start = hiddenStart.exec(markup)) {
    const end = start[0].endsWith('/>') ? hiddenStart.lastIndex : closingEnd(markup, hiddenStart.lastIndex);
    if (end < 0) continue;
    visible += markup.slice(at, start.index);
    hidden += markup.slice(start.index, end);
    at = end;
    hiddenStart.lastIndex = end;
  }
  return { markup: visible + markup.slice(at), hidden };
}

/** Where the `center` element ends whose content starts here; -1 when it never does. */
function closingEnd(markup: string, from: number): number {
  const tag = /<(\/?)center\b[^<>]*?(\/?)>/gi;
  tag.lastIndex = from;
  let depth = 1;
  for (let match = tag.exec(markup); match; match = tag.exec(markup)) {
    if (match[1]) depth--;
    else if (!match[2]) depth++;
    if (!depth) return tag.lastIndex;
  }
  return -1;
}

const voidTags = /^(?:area|base|br|col|command|embed|hr|img|input|keygen|link|meta|param|source|track|wbr)$/i;

/** Notes are XML, the browser's parser reads HTML: there only void elements close themselves. */
function openEmptyElements(markup: string): string {
  return markup.replace(
    /<([a-z][\w:.-]*)(?![\w:.-])((?:[^"'<>]|"[^"]*"|'[^']*')*?)\/>/gi,
    (tag, name, attributes) =>
      voidTags.test(name) || /=[^\s"']*$/.test(attributes) ? tag : `<${name}${attributes}></${name}>`,
  );
}

const blockTags =
  /^(?:address|article|aside|blockquote|center|details|div|dl|dd|dt|fieldset|figcaption|figure|footer|form|h[1-6]|header|hgroup|hr|li|main|nav|ol|p|pre|section|summary|table|caption|tbody|thead|tfoot|tr|td|th|colgroup|col|ul|vq-note|vq-media)$/i;
const isBlock = (node: Node | null) => !!node && blockTags.test(node.nodeName);

function nodesOf<T extends Node>(root: Node, kind: number): T[] {
  const walker = inertDocument.createTreeWalker(root, kind);
  const found: T[] = [];
  while (walker.nextNode()) found.push(walker.currentNode as T);
  return found;
}

const textNodes = (root: Node) => nodesOf<Text>(root, NodeFilter.SHOW_TEXT);

/** White space that lays the markup out, between blocks or alone in one, is no line of the note. */
function removeLayoutSpace(container: Node): void {
  for (const text of textNodes(container)) {
    if (/[^ \t\r\n\f]/.test(text.data)) continue;
    const { previousSibling: before, nextSibling: after, parentElement } = text;
    if ((before && !isBlock(before)) || (after && !isBlock(after))) continue;
    if (!before && !after && !(isBlock(parentElement) && /[\r\n]/.test(text.data))) continue;
    if (isInCodeBlock(parentElement)) continue;
    text.remove();
    if (parentElement?.matches('div, p') && !parentElement.firstChild && parentElement !== container)
      parentElement.remove();
  }
}

/** Writes a text so that its spaces and lines show without preformatting. */
function writePreformatted(text: Text): void {
  if (text.data === ' ') {
    text.data = '\u00a0';
    return;
  }
  const lines = text.data.split(/\r?\n/).map(line => line.replace(/\t/g, '\u00a0'.repeat(4)));
  const parts = lines.flatMap((line, i) => {
    const written = line.replace(/ {2}/g, '\u00a0 ');
    return i ? [inertDocument.createElement('br'), written] : [written];
  });
  text.replaceWith(...parts.filter(part => part !== ''));
}

function replacePreElements(container: Element): void {
  for (const pre of container.querySelectorAll('pre')) {
    const div = replaceElementTag(pre, 'div') as HTMLElement;
    for (const text of textNodes(div)) {
      const lines = text.data.replace(/\t/g, '\u00a0'.repeat(4)).split(/\r?\n/);
      if (lines.length === 1) text.data = lines[0];
      else
        text.replaceWith(
          ...lines.flatMap((line, i) => (i ? [inertDocument.createElement('br'), line] : [line])),
        );
    }
  }
}

function convertPreformatted(container: Element): void {
  const done = new Set<Element>();
  const convert = (element: Element) => {
    done.add(element);
    // What is written out needs no such style any more; a second read would change it again.
    const style = removeStyleProperty(element.getAttribute('style'), 'white-space');
    if (style) element.setAttribute('style', style);
    else element.removeAttribute('style');
    for (const child of Array.from(element.childNodes)) {
      if (child.nodeType === Node.TEXT_NODE) writePreformatted(child as Text);
      else if (child.nodeType === Node.ELEMENT_NODE) {
        const { whiteSpace } = (child as HTMLElement).style;
        if (!whiteSpace || /^(?:pre|pre-wrap|inherit)$/.test(whiteSpace)) convert(child as Element);
      }
    }
  };
  for (const element of container.querySelectorAll<HTMLElement>('[style*="white-space" i]'))
    if (!done.has(element) && /^pre(?:-wrap)?$/.test(element.style.whiteSpace) && !isInCodeBlock(element))
      convert(element);
}

interface HeadInfo {
  style: object;
  text: string;
  cellStyle: { height?: unknown };
  countType: string;
}

/** A smart table has one head record a column; older notes may lack some. */
function completeHeadInfos(container: Element): void {
  for (const table of container.querySelectorAll('table[style*="-vq-headInfos"]')) {
    const style = table.getAttribute('style')!.replace(/(^|;)\s*-vq-/g, '$1--vq-');
    const stored = getStyleProperty(style, '--vq-headInfos');
    if (!stored) continue;
    try {
      const infos: HeadInfo[] = JSON.parse(stored);
      const columns = table.querySelector('tr')!.children.length;
      if (infos.length >= columns) continue;
      while (infos.length < columns)
        infos.push({
          style: {},
          text: `列${infos.length + 1}`,
          cellStyle: { height: infos[0].cellStyle.height },
          countType: 'count',
        });
      table.setAttribute('style', setStyleProperty(style, '--vq-headInfos', JSON.stringify(infos)));
    } catch (error) {
      // The parser's message quotes the table's own text.
      log.error('处理列头信息失败', (error as Error).name);
    }
  }
}

/** The note's elements, outside the page, in the shape that the readers expect. */
function stageNote(markup: string): HTMLElement {
  const container = parseInert(openEmptyElements(markup));
  const unread = container.querySelectorAll(activeElements);
  if (unread.length || /<[!?]/.test(markup)) {
    for (const element of unread) element.remove();
    for (const comment of nodesOf<Comment>(container, NodeFilter.SHOW_COMMENT)) comment.remove();
    container.normalize();
  }
  for (const root of container.querySelectorAll('vq-note')) root.replaceWith(...root.childNodes);
  // Empty by definition: what a missing end tag put inside follows them.
  for (const element of Array.from(container.querySelectorAll('vq-media, vq-todo')).reverse())
    if (element.firstChild) element.after(...element.childNodes);
  if (container.querySelector('pre')) replacePreElements(container);
  normalizeCodeblockDivs(container);
  for (const row of container.querySelectorAll<HTMLElement>('table tr[style*="-vq-compatible"]'))
    if (row.style.getPropertyValue('--vq-compatible').trim() === 'true') row.remove();
  completeHeadInfos(container);
  convertPreformatted(container);
  if (/>[ \t\r\n\f]+</.test(markup)) removeLayoutSpace(container);
  spreadBlockStyles(container);
  setUnknownAside(container);
  return container;
}

/** Elements that the editor has no form for are kept as they came, as blocks between the others. */
function setUnknownAside(container: Element): void {
  for (const element of container.querySelectorAll(unknownElements)) {
    if (element.parentElement?.closest(unknownElements)) continue;
    const aside = inertDocument.createElement('foreign-content');
    aside.setAttribute('vqml', element.outerHTML);
    element.replaceWith(aside);
  }
}

/** A line break that ends a line which has other content shows nothing; alone, it is the empty line. */
function removeTrailingBreaks(fragment: DocumentFragment): void {
  for (const br of Array.from(fragment.querySelectorAll('br'))) {
    let node: Node = br;
    while (!node.nextSibling && node.parentNode && !isBlock(node.parentNode) && node.parentNode !== fragment)
      node = node.parentNode;
    const line = node.parentNode;
    if (node.nextSibling || !line || !node.previousSibling || isBlock(node.previousSibling)) continue;
    if (node.previousSibling.nodeName === 'BR') continue;
    if (/[^ \t\r\n\f]/.test(line.textContent!) || (line as Element).querySelector('vq-todo, vq-crypt'))
      br.remove();
    else if (line !== fragment) (line as Element).replaceChildren(br);
  }
}

/** Makes any markup regular. */
export function normalizeMarkup(
  container: Node,
  normalize: (structure: DocNode) => DocNode,
): DocumentFragment {
  const structure = VqmlParser.fromSchema(markupStructureSchema).parse(container, {
    preserveWhitespace: 'full',
  });
  const { content } = normalize(structure);
  const fragment = VqmlSerializer.fromSchema(markupStructureSchema).serializeFragment(content);
  removeTrailingBreaks(fragment);
  removeLayoutSpace(fragment);
  return fragment;
}

/** Reads any markup into the editor's schema. */
export function readMarkup(
  container: Node,
  schema: Schema,
  normalize: (structure: DocNode) => DocNode,
  options: { strict?: boolean } = {},
): DocNode {
  const fragment = normalizeMarkup(container, normalize);
  return VqmlParser.fromSchema(schema).parse(fragment, { ...options, preserveWhitespace: 'full' });
}

/** Normalises the runs of blocks that need it, in place. */
function normalizeIrregularBlocks(container: Element): void {
  let run: ChildNode[] = [];
  const endRun = (next: ChildNode | null) => {
    if (!run.length) return;
    const holder = inertDocument.createElement('div');
    holder.append(...run);
    container.insertBefore(
      normalizeMarkup(holder, structure => normalizeDoc(structure, false, false)),
      next,
    );
    run = [];
  };
  for (let child = container.firstChild; child; ) {
    const next: ChildNode | null = child.nextSibling;
    if (isRegularBlock(child)) endRun(child);
    else run.push(child);
    child = next;
  }
  endRun(null);
}

export interface NoteReadOptions {
  /** The note's resource records, by which its media elements are told apart. */
  resources?: unknown;
  /** Sets every block aside as foreign content: for notes that can't be read otherwise. */
  forceForeign?: boolean;
}

/** The document of a stored note. */
export function generateNoteDoc(
  markup: string,
  schema: Schema,
  { resources, forceForeign = false }: NoteReadOptions = {},
): DocNode {
  const { markup: visible, hidden } = cutHiddenElements(markup);
  vqmlWriter.setHiddenElementString(hidden);
  const container = stageNote(visible);
  ResourceManager.setResourceMap(resources);
  if (forceForeign) return readMarkup(container, schema, structure => normalizeDoc(structure, true, false));
  normalizeIrregularBlocks(container);
  return VqmlParser.fromSchema(schema).parse(container, { preserveWhitespace: 'full' });
}

/** Notes of this length take noticeably long to build. */
const longNote = 100_000;
/** More than fills a screen. */
const firstScreen = 20_000;

/** The first blocks of a long note, to be shown while the rest is built; null for a note that needs none. */
export function readFirstScreen(
  markup: string,
  schema: Schema,
  { resources }: Pick<NoteReadOptions, 'resources'> = {},
): DocNode | null {
  if (markup.length < longNote) return null;
  const { markup: visible } = cutHiddenElements(markup.slice(0, 2 * firstScreen));
  const container = stageNote(visible.slice(0, visible.lastIndexOf('<', firstScreen)));
  // The last block is cut somewhere.
  container.lastChild?.remove();
  if (!container.firstChild) return null;
  ResourceManager.setResourceMap(resources);
  normalizeIrregularBlocks(container);
  return VqmlParser.fromSchema(schema).parse(container, { preserveWhitespace: 'full' });
}
