import type { Node, ResolvedPos } from 'prosemirror-model';
import type { EditorState, Transaction } from 'prosemirror-state';
import { TableMap } from 'prosemirror-tables';
import { parseInert } from '../../../common/dom/inertDocument';
import type { ResolvedRange } from '../document/findNodes';
import { removeZeroWidthSpaces, replaceElementTag } from '../page/domNodes';
import { syncColumnWidths } from '../tables/columnWidths';
import { missingCells } from '../tables/missingCells';
import { simplifyDoc } from './markupNormalizer';
import { normalizeMarkup } from './readMarkup';
import { textNodes } from './staging/layoutSpace';
import { spreadBlockStyles } from './staging/spreadBlockStyles';
import { setUnknownAside } from './staging/stageNote';
import { isUnknownElement } from './unknownElements';
import { VqmlParser } from './vqmlParser';

/** Cells from elsewhere hold plain lines. */
function simplifyCells(container: Element): void {
  for (const rule of container.querySelectorAll('td hr, th hr')) rule.remove();
  for (const heading of container.querySelectorAll(':is(td, th) :is(h1, h2, h3, h4, h5, h6)'))
    replaceElementTag(heading, 'p');
}

/** Whether only the place of a table is said around it: its lines stand at the left, then. */
function isOnlyPlaced(cell: Element, table: Element): boolean {
  const aligned = cell.closest('center, [style*="text-align"]');
  if (!aligned || table.contains(aligned)) return false;
  return aligned.localName === 'center' || aligned.getAttribute('style')!.includes('-webkit-');
}

/** A table in a cell gives what its own cells hold. */
function dissolveInnerTables(container: Element): void {
  for (const table of Array.from(container.querySelectorAll('td table, th table')).reverse()) {
    const lines = Array.from(table.querySelectorAll('td, th, caption'), cell => {
      const line = container.ownerDocument.createElement('div');
      const style = cell.getAttribute('style');
      if (style) line.setAttribute('style', style);
      if (isOnlyPlaced(cell, table)) line.style.textAlign = 'left';
      line.append(...cell.childNodes);
      return line;
    });
    table.replaceWith(...lines);
  }
}

/** Code and quotes of other sources are blocks of those kinds here, where they hold lines only. */
function markCodeAndQuotes(container: Element): void {
  const mark = (element: Element, property: string) =>
    (replaceElementTag(element, 'div') as HTMLElement).setAttribute('style', `${property}:true;`);
  for (const code of container.querySelectorAll('pre:not(td pre, th pre, li pre)'))
    mark(code, '--vq-codeblock');
  for (const quote of container.querySelectorAll('blockquote:not(td *, th *, li *, blockquote *)'))
    if (
      !quote.querySelector(
        'ul, ol, table, h1, h2, h3, h4, h5, h6, hr, img, vq-media, [style*="-vq-codeblock"]',
      )
    )
      mark(quote, '--vq-blockquote');
  for (const quote of container.querySelectorAll('[style^="--vq-blockquote"]'))
    if (!quote.querySelector('p, div')) {
      const line = container.ownerDocument.createElement('p');
      line.append(...quote.childNodes);
      quote.append(line);
    }
}

/** A weight is a looks of its source, and taken off with those: what it makes bold stays bold. */
function keepBold(container: Element): void {
  for (const text of textNodes(container)) {
    const styled = text.parentElement!.closest<HTMLElement>('[style*="font-weight"]');
    if (!/^(?:bold|[6-9]00)/.test(styled?.style.fontWeight ?? '') || !text.data.trim()) continue;
    if (text.parentElement!.closest('h1, h2, h3, h4, h5, h6')) continue;
    const bold = container.ownerDocument.createElement('b');
    text.replaceWith(bold);
    bold.append(text);
  }
}

/** What was set aside, as elements of the kinds that the editor has. A note's own keep all their looks. */
export function regularElements(vqml: string | null, fromNote: boolean): Element {
  const container = parseInert(vqml ?? '');
  removeZeroWidthSpaces(container);
  if (fromNote) setUnknownAside(container);
  else {
    keepBold(container);
    simplifyCells(container);
  }
  dissolveInnerTables(container);
  markCodeAndQuotes(container);
  container.replaceChildren(normalizeMarkup(container, simplifyDoc));
  if (fromNote) spreadBlockStyles(container);
  return container;
}

/** Puts ordinary blocks in the place of a block of foreign markup; null where there is none. */
export function foreignContentToBlocks(
  transaction: Transaction | null | undefined,
  pos: number | null | undefined,
  fromNote = false,
): Transaction | null {
  if (!transaction || pos === null || pos === undefined) return null;
  const at = transaction.mapping.map(pos, -1);
  const node = transaction.doc.nodeAt(at);
  if (node?.type.name !== 'foreigncontent') return null;
  const elements = regularElements(node.attrs.vqml, fromNote);
  const { content } = VqmlParser.fromSchema(node.type.schema).parse(elements, {
    strict: !fromNote,
    preserveWhitespace: 'full',
  });
  return transaction.replaceWith(at, at + node.nodeSize, content);
}

/** In a long note it takes a while to resolve a place: only those of what is found are. */
export function foreignContentPositions({ $from, $to }: ResolvedRange): ResolvedPos[] {
  const found: ResolvedPos[] = [];
  $from.doc.nodesBetween($from.pos, $to.pos, ({ type }, pos) => {
    if (type.name === 'foreigncontent' && pos >= $from.pos) found.push($from.doc.resolve(pos));
    return !type.inlineContent;
  });
  return found;
}

/** Foreign blocks at the top of a loaded note become ordinary ones with all their formats, unless that would lose something. */
export function simplifyForeignContent(state: EditorState): EditorState {
  const { tr } = state;
  state.doc.forEach((node, pos) => {
    if (
      node.type.name !== 'foreigncontent' ||
      isUnknownElement(parseInert(node.attrs.vqml ?? '').firstElementChild)
    )
      return;
    foreignContentToBlocks(tr, pos, true);
  });
  return tr.docChanged ? fixTables(state.apply(tr)) : state;
}

/** What the rows of a table lack comes behind their cells. */
function completeRows(tr: Transaction, table: Node, pos: number): void {
  const missing = missingCells(table);
  let end = pos + table.nodeSize - 1;
  // From below, so that the places above still hold.
  for (let row = table.childCount - 1; missing.size && row >= 0; row--) {
    const cells = missing.get(row);
    if (cells) tr.insert(end - 1, cells);
    end -= table.child(row).nodeSize;
  }
}

/** The cells and columns of every table agree; tables inside others keep what they have. */
export function fixTables(state: EditorState): EditorState {
  const { tr } = state;
  state.doc.descendants((node, pos) => {
    if (node.type.spec.tableRole !== 'table') return !node.isTextblock;
    if (!TableMap.get(node).width) return false;
    const now = tr.mapping.map(pos);
    completeRows(tr, node, now);
    if (node.type.name === 'table') syncColumnWidths(tr, tr.doc.resolve(now));
    return false;
  });
  return tr.docChanged ? state.apply(tr) : state;
}
