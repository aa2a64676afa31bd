import { unflattenElement } from '../dom/changeNodes';
import { contentSelector, isFollowedByContent, isSeeminglyEmpty, zeroWidthSpace } from '../dom/emptiness';
import { isBlockNode, isBr, isHr, isInlineObject, isTextNode, isUneditable, matches } from '../dom/nodeKinds';
import {
  closest,
  contiguousInlineSiblings,
  endContent,
  getAncestor,
  inlineAncestors,
  nextNodeDescendants,
  startContent,
} from '../dom/walkNodes';
import type { Editor } from '../editor/Editor';
import { createParagraph } from '../paragraphs/paragraph';
import { normalize } from '../range/normalize';
import { fromInfo, selectNode, selectRange } from '../range/rangePoints';
import { keepingSelection } from '../range/saveCursor';

/*
 * What stands in a revealed section is stored encrypted, and all else in the clear. The browser takes
 * the section for a quote, and would join its lines with those around it.
 */

const revealed = '.vq-crypt-revealed';

export const revealedSectionFor = (node: Node | null | undefined): HTMLElement | null =>
  closest(node, revealed);

const blockFor = (node: Node) => getAncestor(node, isBlockNode, true);

const shows = (leaf: Node) =>
  isTextNode(leaf)
    ? /[^\t\r\n\u200b]/.test(leaf.data)
    : isHr(leaf) || (isInlineObject(leaf) && leaf.localName !== 'vq-cursor');

function nextLeaf(node: Node, field: Node, forward: boolean): Node | null {
  if (forward) {
    const next = nextNodeDescendants(node, field);
    return next && startContent(next);
  }
  for (let at: Node | null = node; at && at !== field; at = at.parentNode)
    if (at.previousSibling) return endContent(at.previousSibling);
  return null;
}

/** The first thing that one sees from the point on, in that direction. */
function leafBeside(node: Node, offset: number, field: Node, forward: boolean): Node | null {
  if (isTextNode(node)) {
    const rest = forward ? node.data.slice(offset) : node.data.slice(0, offset);
    // A blank at the edge of a line doesn't show.
    if (rest.replaceAll(zeroWidthSpace, '').replace(/[ \t\r\n]/g, '')) return node;
    if (rest.includes(' ') && !revealedSectionFor(node)) return node;
  }
  const child = node.childNodes[forward ? offset : offset - 1];
  let leaf = child ? (forward ? startContent : endContent)(child) : nextLeaf(node, field, forward);
  const holdsLineOpen = (each: Node) =>
    forward && isBr(each) && blockFor(each) === blockFor(node) && !isFollowedByContent(each);
  while (leaf && (!shows(leaf) || holdsLineOpen(leaf))) leaf = nextLeaf(leaf, field, forward);
  return leaf;
}

/** Whether deleting the range would join what is in a section with what is outside it. */
export function crossesSectionEdge(range: AbstractRange, field: Node): boolean {
  const { startContainer, endContainer, endOffset, collapsed } = range;
  if (collapsed) return false;
  const section = revealedSectionFor(startContainer);
  if (section !== revealedSectionFor(endContainer)) return true;
  // What follows the range comes up to its start.
  const next = leafBeside(endContainer, endOffset, field, true);
  if (!section && revealedSectionFor(next)) return true;
  const before = leafBeside(startContainer, range.startOffset, field, false);
  return !section && revealedSectionFor(before) !== null;
}

/** Takes the content away, and leaves every line where it is. */
function deleteWithoutJoining(range: Range, editor: Editor): void {
  const ends = [range.startContainer, range.endContainer];
  const blocks = ends.map(blockFor);
  const caret = fromInfo({ container: range.startContainer, offset: range.startOffset });
  const cells = [...editor.field.querySelectorAll('td, th')].filter(
    cell => range.intersectsNode(cell) && !cell.contains(range.commonAncestorContainer),
  );
  // A table that the range ends in keeps its cells.
  const cut = cells.filter(cell => ends.some(end => cell.closest('table')!.contains(end)));
  if (cut.length) emptyLeaves(range);
  else range.deleteContents();
  for (const block of new Set([...blocks, ...cut]))
    if (block?.isConnected && !block.textContent && !block.querySelector(`br, ${contentSelector}`))
      (getAncestor(endContent(block), isBlockNode, true) ?? block).append(document.createElement('br'));
  // Where nothing is left of the caret's line, the caret would slip into the section.
  if (caret.startContainer === editor.field) {
    const line = createParagraph();
    caret.insertNode(line);
    caret.setEnd(line, 0);
    caret.collapse(false);
  } else if (
    revealedSectionFor(normalize(caret).startContainer) !== revealedSectionFor(caret.startContainer) ||
    isLineGone(caret)
  ) {
    caret.insertNode(document.createElement('br'));
    caret.collapse(true);
  }
  selectRange(caret);
}

const isLineGone = ({ startContainer }: Range) =>
  isTextNode(startContainer) &&
  contiguousInlineSiblings(inlineAncestors(startContainer)[0] ?? startContainer).every(
    node => !node.textContent && !matches(node, 'br, img') && !(node as Element).querySelector?.('br, img'),
  );

function emptyLeaves(range: Range): void {
  const walker = document.createTreeWalker(range.commonAncestorContainer);
  const leaves: Node[] = [];
  while (walker.nextNode()) if (range.intersectsNode(walker.currentNode)) leaves.push(walker.currentNode);
  const { startContainer, startOffset, endContainer, endOffset } = range;
  for (const leaf of leaves)
    if (isTextNode(leaf)) {
      const from = leaf === startContainer ? startOffset : 0;
      leaf.deleteData(from, (leaf === endContainer ? endOffset : leaf.length) - from);
    } else if (isInlineObject(leaf) && leaf.localName !== 'br') leaf.remove();
}

/** The browser takes a selection without width for a caret, and deletes what is beside it: an edge, too. */
const mayShowNothing = (range: Range) =>
  revealedSectionFor(range.commonAncestorContainer) !== null &&
  blockFor(range.startContainer) === blockFor(range.endContainer) &&
  /^[ \t\r\n\u200b]*$/.test(String(range));

/** Does what a deletion means at the edge of a revealed section. False: it is at none, and may go on. */
export function deleteAtSectionEdge(editor: Editor, forward: boolean): boolean {
  const { field } = editor;
  const range = editor.getRange()?.cloneRange();
  if (!range || !field.contains(range.commonAncestorContainer) || !field.querySelector(revealed))
    return false;
  if (!range.collapsed) {
    const isOurs = crossesSectionEdge(range, field) || mayShowNothing(range);
    if (isOurs) deleteWithoutJoining(range, editor);
    return isOurs;
  }
  const own = revealedSectionFor(range.startContainer);
  const beside = revealedSectionFor(leafBeside(range.startContainer, range.startOffset, field, forward));
  if (own === beside) return false;
  if (own) {
    if (isSeeminglyEmpty(own) && own.querySelectorAll('br').length <= 1) removeSection(own);
    return true;
  }
  const line = blockFor(range.startContainer);
  if (line?.matches('div:not(:only-child)') && isSeeminglyEmpty(line)) line.remove();
  if (isUneditable(beside)) selectNode(beside!);
  else editor.selection.selectContent(beside!, forward);
  return true;
}

function removeSection(section: HTMLElement): void {
  const line = blockFor(section.parentNode!);
  const caret = document.createRange();
  caret.setStartBefore(section);
  caret.collapse(true);
  section.remove();
  if (line && isSeeminglyEmpty(line) && !line.querySelector('br'))
    caret.insertNode(document.createElement('br'));
  caret.collapse(true);
  selectRange(caret);
}

/** A line is broken by copying it: text that stands directly in a section gets a line of its own first. */
export function giveSectionLines(editor: Editor): void {
  const range = normalize(editor.getRange());
  const block = range && blockFor(range.startContainer);
  if (!block?.matches(revealed)) return;
  keepingSelection(range!, () => unflattenElement(block));
  for (const line of block.children)
    if (!line.firstChild && !isHr(line)) line.append(document.createElement('br'));
}
