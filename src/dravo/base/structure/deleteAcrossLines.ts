import { flattenElement } from '../dom/changeNodes';
import { contentSelector, isFollowedByContent, zeroWidthSpace } from '../dom/emptiness';
import { inlineStyles } from '../dom/layoutStyle';
import { mendBlanks, showsBlanks } from '../dom/mendBlanks';
import {
  isBlockNode,
  isBr,
  isInlineNode,
  isInlineStyleNode,
  isInlineWrapper,
  isList,
  isWhitespaceNode,
  matches,
  newerCard,
  type Tested,
} from '../dom/nodeKinds';
import {
  closest,
  endContent,
  getAncestor,
  getNodeLeaves,
  inlineAncestors,
  startContent,
} from '../dom/walkNodes';
import { canBeOne } from '../lists/normalizeLists';
import { createParagraph, isParagraph } from '../paragraphs/paragraph';
import { normalize } from '../range/normalize';
import { selectFromInfo, selectRange } from '../range/rangePoints';
import { withWholeCard } from '../range/withWholeCard';

const blockFor = (node: Node) => getAncestor(node, isBlockNode, true)!;

/** A block that holds text and no blocks, shows, and can be written in. */
export const isLine = (node: Node | null | undefined): node is Tested =>
  isParagraph(node) &&
  ![...node.childNodes].some(isBlockNode) &&
  node.isContentEditable &&
  node.offsetHeight > 0;

const isBetweenBlocks = (block: Node) =>
  [...block.childNodes].every(node => !isInlineNode(node) || isWhitespaceNode(node));

const holdsNothing = (node: Node) =>
  !node.textContent?.replaceAll(zeroWidthSpace, '') &&
  !(node as Element).querySelector?.(`br, ${contentSelector}`);

const isBlank = (line: HTMLElement) =>
  !/[^ \t\r\n\u200b]/.test(line.textContent ?? '') && !line.querySelector(`br ~ br, ${contentSelector}`);

/** Whether the range leaves its line. What lies within one table's frame, from cell to cell, doesn't count. */
export function spansLines({ collapsed, startContainer, endContainer }: Range): boolean {
  if (collapsed) return false;
  const [first, last] = [startContainer, endContainer].map(blockFor);
  const frame = closest(first, 'vq-table');
  const cell = closest(first, 'td, th');
  if (frame?.contains(last) && !cell?.contains(last)) return false;
  return first !== last || !isLine(first);
}

/** Whether the range leaves its line, or takes all the text of it. */
export function takesLines(given: Range): boolean {
  const range = withWholeCard(given);
  if (spansLines(range)) return true;
  const line = blockFor(range.startContainer);
  return !range.collapsed && line.textContent !== '' && String(range) === line.textContent;
}

/** Nothing parts the two any more. */
function joinToListBefore(list: Node | null): void {
  const before = list?.previousSibling;
  if (!isList(before) || !isList(list) || !canBeOne(before, list)) return;
  before.append(...list.childNodes);
  list.remove();
}

/** Removes the node, and the lists and other blocks that held nothing else. A list that it parted is one again. */
export function removeBlock(node: Element): void {
  let top = node;
  const isAlone = () => [...top.parentNode!.childNodes].every(each => each === top || isWhitespaceNode(each));
  while (isAlone() && !top.parentElement!.matches('vq-note, td, th, .vq-crypt')) top = top.parentElement!;
  const after = top.nextSibling;
  top.remove();
  joinToListBefore(after);
}

/** Takes the looks from a line that goes into code, or out of it: what is left are its text, its breaks and its comments. */
export function plainContent(line: Element): ChildNode[] {
  for (const hidden of line.querySelectorAll(`${newerCard} > var`)) hidden.remove();
  for (const element of line.querySelectorAll('*'))
    if (!element.matches('br, vq-comment')) flattenElement(element);
  line.normalize();
  // The last break only keeps the line open.
  if (isBr(line.lastChild)) line.lastChild.remove();
  return [...line.childNodes];
}

/** False: the lines stay apart. */
function join(first: HTMLElement, last: HTMLElement): boolean {
  const isCode = closest(first, '.vq-code') !== null;
  if (isCode && last.querySelector(contentSelector)) return false;
  // A list of tasks shares its line with no text.
  if ([endContent(first), startContent(last)].some(leaf => matches(leaf, '.tasklist'))) return false;
  // Elsewhere the line feeds of such text would be blanks.
  if (last.textContent?.includes('\n') && showsBlanks(last) && !showsBlanks(first)) return false;
  // Within a line its check box would stand between the words.
  const [start] = getNodeLeaves(last).filter(leaf => !isWhitespaceNode(leaf));
  if (matches(start, '.vq-todo')) (start as ChildNode).remove();
  const looks = document.createElement('span');
  for (const name of isCode || closest(last, '.vq-code') ? [] : inlineStyles) {
    const value = last.style.getPropertyValue(name);
    if (value && value !== first.style.getPropertyValue(name)) looks.style.setProperty(name, value);
  }
  if (isCode && !closest(last, '.vq-code')) looks.append(...plainContent(last));
  else looks.append(...last.childNodes);
  first.append(...(looks.style.length ? [looks] : looks.childNodes));
  return true;
}

/** Puts the caret at the mark, in a line that shows. An empty line keeps its formatting for what is written next. */
function settleAt(mark: Text): void {
  const line = blockFor(mark);
  const isEmptyLine = holdsNothing(line);
  for (const around of inlineAncestors(mark))
    if (holdsNothing(around) && !(isEmptyLine && isInlineStyleNode(around)))
      around.replaceWith(...around.childNodes);
  const before = mark.previousSibling;
  if ((isEmptyLine || isBr(before)) && !isFollowedByContent(mark)) mark.after(document.createElement('br'));
  if (!closest(line, '.vq-code')) mendBlanks(mark);
  const caret = selectFromInfo({ container: mark, offset: 0 });
  line.normalize();
  selectRange(caret);
}

/**
 * Deletes a range that empties or leaves its line, and joins what is left of its first and its last one. The browser would
 * take rules along that aren't selected, leave blocks without a line, and write the page's styles into the text.
 * False: nothing was done, since the range is none of these, or ends in a layout that only the browser knows.
 */
export function deleteAcrossLines(given: Range): boolean {
  if (!takesLines(given)) return false;
  const range = normalize(withWholeCard(given));
  const { startContainer, endContainer } = range;
  const blocks = [startContainer, endContainer].map(blockFor);
  const [room, otherRoom] = blocks.map(block =>
    closest(block, 'vq-note, vq-table, table, td, th, .vq-crypt'),
  );
  if (room !== otherRoom || !matches(room, 'vq-note, td, th, .vq-crypt')) return false;
  if (!blocks.every(block => isLine(block) || (isBetweenBlocks(block) && !isList(block)))) return false;
  const [first, last] = blocks.map(block => (isLine(block) ? block : null));
  const reached: Node[] = [];
  for (let at: Node = blocks[1]; at !== room; at = at.parentNode!)
    if (!at.contains(blocks[0])) reached.push(at);
  const mark = document.createTextNode('');
  range.insertNode(mark);
  range.setStartAfter(mark);
  range.deleteContents();
  inlineAncestors(endContainer)
    .find(each => isInlineWrapper(each) && holdsNothing(each) && !each.contains(mark))
    ?.remove();
  // Code that is gone leaves no line of code: nothing but text could be pasted back there.
  const leavesCode = closest(first, '.vq-code')?.contains(last) === false;
  if (last && last !== first) {
    if (!first || (holdsNothing(first) && (leavesCode || !isBlank(last)))) {
      // Whole lines are gone: the next one stays what it is.
      last.prepend(mark);
    } else if (isBlank(last) || join(first, last)) removeBlock(last);
  } else if (!first) {
    const line = createParagraph();
    mark.replaceWith(line);
    line.prepend(mark);
  }
  for (const block of blocks)
    if (room.contains(block) && block !== room && !block.contains(mark) && holdsNothing(block))
      removeBlock(block);
  for (const block of reached) joinToListBefore(block);
  settleAt(mark);
  return true;
}
