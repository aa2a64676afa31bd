import { unflattenElement } from '../dom/changeNodes';
import { contentSelector, zeroWidthSpace } from '../dom/emptiness';
import { isBlockNode, isInlineNode, isTable, isTextNode, isVqnote, matches } from '../dom/nodeKinds';
import { closest, contiguousInlineSiblings, getAncestor } from '../dom/walkNodes';
import { nodesIn } from '../range/nodesIn';
import { truncateTrailingOpenTag } from '../range/normalize';
import { currentRange } from '../range/rangePoints';
import { keepingSelection } from '../range/saveCursor';
import { wrapInFormatting } from '../styles/CaretFormat';

/** A block that holds a run of inline content, or nothing. */
export const isParagraph = (node: Node | null | undefined): node is HTMLElement =>
  !matches(
    node,
    'vq-note, table, tbody, thead, tfoot, tr, colgroup, col, ul, ol, hr, vq-table, magic-drawing',
  ) &&
  isBlockNode(node) &&
  (!node.firstChild || [...node.childNodes].some(isInlineNode));

/** Puts inline content that lies loose in the note into a paragraph. */
function wrapLooseRun(node: Node, note: Node): HTMLElement {
  let child = node;
  while (child.parentNode && child.parentNode !== note) child = child.parentNode;
  const paragraph = document.createElement('div');
  const selection = currentRange();
  keepingSelection(selection && note.contains(selection.commonAncestorContainer) ? selection : null, () => {
    const run = contiguousInlineSiblings(child);
    run[0].parentNode?.insertBefore(paragraph, run[0]);
    paragraph.append(...run);
  });
  return paragraph;
}

/** The paragraph that holds the node; of a table, the table as a whole. */
export function paragraphFor(node: Node | null | undefined): HTMLElement | null {
  const start = isVqnote(node) ? node.firstChild : node;
  const block = start ? getAncestor(start, isBlockNode, true) : null;
  if (isTable(block)) return closest(block, 'vq-table');
  return start && isVqnote(block) ? wrapLooseRun(start, block) : block;
}

/** Every paragraph inside the element, in document order. */
export const allParagraphs = (element: ParentNode): HTMLElement[] =>
  [...element.querySelectorAll<HTMLElement>('*')].filter(isParagraph);

export function createParagraph(): HTMLElement {
  const paragraph = document.createElement('div');
  paragraph.append(document.createElement('br'));
  return paragraph;
}

/** Leaves one empty line, which keeps the formatting that is given for what is written there next. */
export function emptyParagraph(paragraph: HTMLElement, formatting: readonly HTMLElement[] = []): void {
  paragraph.replaceChildren(wrapInFormatting(document.createElement('br'), formatting));
}

function neighbour(paragraph: Node, step: 'previousNode' | 'nextNode'): HTMLElement | null {
  const note = closest(paragraph, 'vq-note');
  if (!note) return null;
  const walker = document.createTreeWalker(note, NodeFilter.SHOW_ELEMENT);
  walker.currentNode = paragraph;
  for (;;) {
    const found = walker[step]();
    if (!found || (isParagraph(found) && !found.contains(paragraph))) return found as HTMLElement | null;
  }
}

export const prevParagraph = (paragraph: Node) => neighbour(paragraph, 'previousNode');
export const nextParagraph = (paragraph: HTMLElement) => neighbour(paragraph, 'nextNode');

/** The child of the paragraph that holds the node. */
export function segment(paragraph: Node | null, node: Node): Node | null {
  let at: Node | null = node;
  while (at && at.parentNode !== paragraph) at = at.parentNode;
  return at;
}

/** Whether it shows anything but white space; `excluding` doesn't count. */
export function hasVisibleContent(node: Node, { excluding }: { excluding?: Node | null } = {}): boolean {
  return [...node.childNodes].some(child => {
    if (child === excluding) return false;
    if (isTextNode(child)) return child.data.replaceAll(zeroWidthSpace, '').trim() !== '';
    return matches(child, contentSelector) || hasVisibleContent(child, { excluding });
  });
}

export function insertParagraphAfter(block: Element): HTMLElement {
  const paragraph = createParagraph();
  block.after(paragraph);
  return paragraph;
}

/** The paragraphs that the selection touches. */
export function allInSelection(selected: Range | null | undefined): HTMLElement[] {
  if (!selected) return [];
  const range = truncateTrailingOpenTag(selected);
  const container = range.commonAncestorContainer;
  if (range.collapsed || isInlineNode(container)) {
    const paragraph = paragraphFor(range.startContainer);
    return paragraph ? [paragraph] : [];
  }
  if (isParagraph(container)) return [container];
  // The handles of a table stand beside its cells, and are no lines.
  return nodesIn(range)
    .filter(isParagraph)
    .filter(paragraph => !closest(paragraph, 'vq-adornments'));
}

const textHolders = 'td, th, blockquote:not(.vq-crypt)';

function giveLinesTo(block: HTMLElement): void {
  unflattenElement(block);
  if (!block.firstElementChild) block.replaceChildren(createParagraph());
}

/**
 * A cell or quote that holds its text directly would itself be taken for the line: the cell would be moved out of
 * its row, the quote be parted, or be lost in a list.
 */
export function giveBlocksLines(range: Range | null): void {
  const blocks = allInSelection(range).filter(block => block.matches(textHolders));
  if (blocks.length) keepingSelection(range, () => blocks.forEach(giveLinesTo));
}
