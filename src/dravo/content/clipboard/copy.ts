import { inertDocument, parseInert } from '../../../common/dom/inertDocument';
import { escapeMarkup } from '../../../common/text/escapeMarkup';
import { isEmptyContent } from '../../base/dom/emptiness';
import { isBlockNode, isCodeBlock, isHeader, isImg, isNoteSection } from '../../base/dom/nodeKinds';
import { plainText } from '../../base/dom/plainText';
import { closest, getAncestor, inlineAncestors } from '../../base/dom/walkNodes';
import type { Editor } from '../../base/editor/Editor';
import type { ResourceDict } from '../../base/editor/EditorContext';
import { createParagraph } from '../../base/paragraphs/paragraph';
import { selectedCells, selectedContent } from '../../base/range/selected';
import { withWholeCard } from '../../base/range/withWholeCard';
import { mergeAttributes } from '../../base/styles/nodeStyle';
import { setStyle } from '../../base/styles/styleText';

export interface CopyOptions {
  html?: boolean;
  plain?: boolean;
  resources?: boolean;
  /** Marks the HTML as this editor's own. */
  addMarker?: boolean;
  /** The range counts even while cells are selected. */
  suppressMultirange?: boolean;
  /** Text of one line leaves the line's own formatting behind. */
  textOnly?: boolean;
  /** What encrypted sections hold is left out, though one has opened them. */
  lockedOnly?: boolean;
}

export interface ClipboardPayload {
  plain: string;
  html: string;
  resources: ResourceDict[];
}

/** They are nothing without the element around them. */
const parts = 'li, td, th, tr, tbody, thead, tfoot, colgroup, vq-adornments, vq-table > *';

function wrapContent(content: HTMLElement, around: Element): void {
  const wrapper = inertDocument.importNode(around, false);
  wrapper.append(...content.childNodes);
  content.append(wrapper);
}

/**
 * A range that ends before a date, or begins behind one, holds an empty copy of its element: for the newer editor that
 * is the whole date.
 */
function dropTouchedChips(content: HTMLElement): void {
  for (const side of ['firstChild', 'lastChild'] as const) {
    let edge: Node = content;
    while (edge[side]) edge = edge[side];
    const chip = closest(edge, 'span[style*="--vq-"]');
    if (chip && !chip.textContent && !chip.firstElementChild) chip.remove();
  }
}

/**
 * Of a line that is selected only with its break the range has an empty element, which no page shows. An empty line
 * takes its place, and stands outside where the others are code. An element that is selected whole stays, such as the
 * coloured bar of a clipped page.
 */
function keepOuterBreaks(content: HTMLElement, range: Range): void {
  const [first, last] = (['firstElementChild', 'lastElementChild'] as const).map(side => {
    const edge = content[side];
    // The only line of code may be text right in its block.
    return isCodeBlock(edge) && isBlockNode(edge![side]) ? edge![side] : edge;
  });
  if (first === last) return;
  const isBreak = (edge: Element | null, container: Node) => {
    if (!isBlockNode(edge) || !isEmptyContent(edge) || edge.querySelector('br, td, th')) return false;
    const line = getAncestor(container, at => at.parentNode === range.commonAncestorContainer, true);
    return !!line && !line.isEqualNode(edge);
  };
  const [begins, ends] = [isBreak(first, range.startContainer), isBreak(last, range.endContainer)];
  const takeOut = (edge: Element) => {
    const around = edge.parentElement!;
    edge.remove();
    if (around !== content && !around.firstChild) around.remove();
  };
  if (begins) takeOut(first!);
  if (ends) takeOut(last!);
  if (begins) content.prepend(createParagraph());
  if (ends) content.append(createParagraph());
}

/** What the range holds, with the formatting, the list, the table or the code block that it is a part of. */
function pastableContent(given: Range): HTMLElement {
  const range = withWholeCard(given);
  const content = inertDocument.createElement('div');
  content.append(range.cloneContents());
  dropTouchedChips(content);
  const container = range.commonAncestorContainer;
  for (const around of inlineAncestors(container).reverse()) wrapContent(content, around);
  let around = getAncestor(container, isBlockNode, true);
  const isCut = (element: Element) =>
    [...content.children].some(child => child.matches(parts)) ||
    element.matches('ul, ol, vq-table, vq-table > *') ||
    isCodeBlock(element);
  for (; around && isCut(around); around = around.parentElement) {
    wrapContent(content, around);
    if (around.matches('ul, ol, vq-table') || isCodeBlock(around)) break;
  }
  keepOuterBreaks(content, range);
  // The widths of the columns stand before the first row.
  const columns = closest(range.startContainer, 'table')?.querySelector(':scope > colgroup');
  const table = content.querySelector('table');
  if (columns && table && !table.querySelector(':scope > colgroup')) table.prepend(columns.cloneNode(true));
  return content;
}

/** The text of one line takes the line's own formatting along. */
function addBlockFormatting(content: HTMLElement, range: Range): void {
  if ([...content.children].some(isBlockNode)) return;
  const line = getAncestor(range.commonAncestorContainer, isBlockNode, true);
  const holder = inertDocument.createElement(isHeader(line) ? line.localName : 'div');
  for (let at = line; at && !isNoteSection(at) && !isCodeBlock(at); at = at.parentElement)
    mergeAttributes(at.cloneNode(false) as HTMLElement, holder, true, {
      allowedAttrs: 'dir|lang',
      disallowedStyles: '--vq-.*|border.*|padding.*|box-sizing|background-.*',
    });
  if (holder.attributes.length || isHeader(holder)) wrapContent(content, holder);
}

function resourceSummaries(content: ParentNode): ResourceDict[] {
  return [...content.querySelectorAll<HTMLElement>('.vq-media')].map(slug => {
    const { hash, type, url, reference, filename, filesize } = slug.dataset;
    return {
      hash: hash || slug.getAttribute('hash'),
      mime: type || slug.getAttribute('type'),
      url,
      rect: { left: 0, top: 0, width: 0, height: 0 },
      reference,
      selected: false,
      ...(filename && { filename }),
      ...(filesize && { filesize }),
    };
  });
}

/** The tile of a file is only a picture that the page drew: the host knows the file by this element. */
function convertAttachmentImgToEmbed(content: ParentNode): void {
  for (const tile of content.querySelectorAll<HTMLElement>('img.vq-media.vq-media-file')) {
    const { url = '', hash = '' } = tile.dataset;
    const embed = inertDocument.createElement('embed');
    const type = 'corvanta/x-attachment';
    for (const [name, value] of Object.entries({ src: url, hash, type, id: `vq-media:${type}:${hash}` }))
      embed.setAttribute(name, value);
    // By these a paste stores the file as it was.
    for (const { name, value } of tile.attributes)
      if (name === 'style' || name.startsWith('data-')) embed.setAttribute(name, value);
    embed.className = 'vq-media vq-media-file';
    tile.replaceWith(embed);
  }
}

function richForm(content: HTMLElement, { addMarker }: CopyOptions): string {
  // Other programs drop what the style of a picture says.
  if (isImg(content.firstChild)) wrapContent(content, inertDocument.createElement('div'));
  const first = content.firstElementChild;
  if (first && addMarker !== false) setStyle(first, '-vq-clipboard', 'true');
  return content.innerHTML;
}

const payloadOf = (html: () => string, plain: () => string, options: CopyOptions): ClipboardPayload => ({
  plain: options.plain ? plain() : '',
  html: options.html ? html() : '',
  resources: [],
});

const formsOf = (markup: string, options: CopyOptions) =>
  payloadOf(
    () => richForm(parseInert(markup), options),
    () => plainText(parseInert(markup)),
    options,
  );

/** What the selection is outside the editor. */
export function copy(editor: Editor, options: CopyOptions, range = editor.getRange()): ClipboardPayload {
  let content = !options.suppressMultirange && selectedCells(editor).length ? selectedContent(editor) : null;
  if (!content) {
    if (!range || range.collapsed) return { plain: '', html: '', resources: [] };
    content = pastableContent(range);
    if (!options.textOnly) addBlockFormatting(content, range);
  }
  if (options.lockedOnly) for (const open of content.querySelectorAll('.vq-crypt-revealed')) open.remove();
  const resources = options.resources ? resourceSummaries(content) : [];
  if (editor.config.isWKWebview) convertAttachmentImgToEmbed(content);
  return { ...formsOf(editor.plugins.getClipboardContent(content), options), resources };
}

/**
 * What of the note is selected where the page's selection goes beyond it: a phone's own "Select all" while the note is
 * only read, and Ctrl+A before one has pressed anywhere, take the whole page.
 */
export function partInNote(editor: Editor): Range | null {
  const { field } = editor;
  const range = editor.getRange();
  const isBeyond = range && !range.collapsed && !field.contains(range.commonAncestorContainer);
  if (!isBeyond || !range.intersectsNode(field) || editor.getFormField()) return null;
  const part = document.createRange();
  part.selectNodeContents(field);
  if (field.contains(range.startContainer)) part.setStart(range.startContainer, range.startOffset);
  if (field.contains(range.endContainer)) part.setEnd(range.endContainer, range.endOffset);
  return part;
}

/** What is selected in a text box of the page, in the lists of tasks, or anywhere else beside the note. */
export function copyOutside(range: Range | null, editor: Editor, options: CopyOptions): ClipboardPayload {
  const box = editor.getFormField();
  const text = box?.value.slice(box.selectionStart ?? 0, box.selectionEnd ?? 0);
  const own = text
    ? { html: escapeMarkup(text), plain: text }
    : editor.plugins.allPluginsInOrder.map(plugin => plugin.getSelectedOutside?.()).find(Boolean);
  if (own)
    return payloadOf(
      () => own.html,
      () => own.plain,
      options,
    );
  return formsOf(range && !range.collapsed ? pastableContent(range).innerHTML : '', options);
}
