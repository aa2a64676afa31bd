import { removeWithWrappers } from '../../base/dom/changeNodes';
import { isEmptyContent, isFollowedByContent, isSeeminglyEmpty } from '../../base/dom/emptiness';
import { getLeadingTodo } from '../../base/dom/getLeadingTodo';
import { liftOutOf, twinOf } from '../../base/dom/liftOutOf';
import { atLinkBoundary, dissolveLink, linkFor } from '../../base/dom/links';
import { mendBlanks } from '../../base/dom/mendBlanks';
import {
  isBlockNode,
  isBr,
  isCodeBlock,
  isHeader,
  isInlineNode,
  isInlineWrapper,
  isLi,
  isList,
  isNoteSection,
  isTextNode,
  matches,
} from '../../base/dom/nodeKinds';
import {
  blockAncestor,
  contiguousInlineSiblings,
  getAncestor,
  index,
  inlineAncestors,
  textsIn,
} from '../../base/dom/walkNodes';
import { createListItem } from '../../base/lists/listQueries';
import { hasVisibleContent, paragraphFor } from '../../base/paragraphs/paragraph';
import { normalize } from '../../base/range/normalize';
import { fromInfo, selectRange } from '../../base/range/rangePoints';
import { besideCard } from '../../base/range/withWholeCard';
import { formattingAt, wrapInFormatting } from '../../base/styles/CaretFormat';

const holdsBlocks = (node: Node) => [...node.childNodes].some(isBlockNode);

/** One line of text, which can become a part of another. */
const isLine = (block: HTMLElement): boolean =>
  block.matches('div, p') && !isCodeBlock(block) && !holdsBlocks(block) && block.style.display !== 'none';

/** The caret finds no place at its edges. */
const isClosed = (block: Element | null): boolean => matches(block, 'vq-table, table, hr, .vq-code');

const isBlank = (line: HTMLElement) => isSeeminglyEmpty(line) && !/[ \u00a0]/.test(line.textContent ?? '');

/** Where content goes that comes in at the range's start: in a line, wherever there is one. */
export function pastePoint({ startContainer, startOffset }: Range): Range {
  const caret = besideCard(fromInfo({ container: startContainer, offset: startOffset }));
  const { startContainer: container, startOffset: offset } = caret;
  const isBesideText = [offset - 1, offset].some(at => isInlineNode(container.childNodes[at]));
  return isTextNode(container) || isBesideText ? caret : normalize(caret);
}

/** What comes in behind commented words goes on in their formatting, and isn't commented. */
export function behindComment(caret: Range): Range {
  const { startContainer: text, startOffset } = caret;
  const comment = inlineAncestors(text).find(each => each.matches('vq-comment'));
  if (!comment || !isTextNode(text) || !text.length || startOffset < text.length) return caret;
  const texts = textsIn(blockAncestor(text)!);
  const next = texts.slice(texts.indexOf(text) + 1).find(({ length }) => length);
  const rest = fromInfo(
    { container: text, offset: text.length },
    { container: comment, offset: comment.childNodes.length },
  );
  const goesOn =
    !isSeeminglyEmpty(rest.cloneContents()) ||
    (next && inlineAncestors(next).some(each => each.dataset.vqComment === comment.dataset.vqComment));
  if (goesOn) return caret;
  const place = document.createTextNode('');
  comment.after(wrapInFormatting(place, formattingAt(text).slice(formattingAt(comment).length)));
  return fromInfo({ container: place, offset: 0 });
}

/** Words that come in over a task's line leave its check box, as those that are written there do. */
export function spareBox(range: Range, [first]: HTMLElement[]): void {
  const line = paragraphFor(range.startContainer);
  const box = line && getLeadingTodo(line);
  if (!box || !line.contains(range.endContainer) || !range.intersectsNode(box) || !String(range)) return;
  if (!isLine(first) || getLeadingTodo(first)) return;
  const words = range.cloneRange();
  words.setStartAfter(box);
  selectRange(words);
}

/** A task that comes into another brings no second check box, but its tick where that has no words yet. */
function shareBox(source: HTMLElement, line: HTMLElement, place: Node): void {
  const [own, brought] = [getLeadingTodo(line), getLeadingTodo(source)];
  if (!own || !brought || !(own.compareDocumentPosition(place) & Node.DOCUMENT_POSITION_FOLLOWING)) return;
  removeWithWrappers(hasVisibleContent(line, { excluding: own }) ? brought : own);
}

/** The line that holds the mark and nothing but text around it; one is made where text stands loose. */
function getTarget(mark: ChildNode): HTMLElement {
  const rule = mark.parentElement?.closest('hr');
  rule?.after(mark);
  const block = getAncestor(mark, isBlockNode)!;
  if (!isNoteSection(block) && !isCodeBlock(block) && !isList(block) && !holdsBlocks(block)) return block;
  let top: Node = mark;
  while (top.parentNode !== block) top = top.parentNode!;
  const run = contiguousInlineSiblings(top);
  const line = document.createElement('div');
  block.insertBefore(line, run[0]);
  line.append(...run);
  return line;
}

function wrapContentIn(line: HTMLElement, wrappers: HTMLElement[]): void {
  if (isEmptyContent(line) || isCodeBlock(line)) return;
  for (const wrapper of [...wrappers].reverse()) {
    const twin = twinOf(wrapper);
    twin.append(...line.childNodes);
    line.append(twin);
  }
}

/** The line break that only kept a line open. */
function dropLastBreak(line: Element): void {
  const br = [...line.querySelectorAll('br')].at(-1);
  if (br && !isFollowedByContent(br) && getAncestor(br, isBlockNode) === line) br.remove();
}

function keepOpen(line: HTMLElement): void {
  if (isEmptyContent(line) && !line.querySelector('br')) line.append(document.createElement('br'));
}

/** Formatting that was parted for the content, and that the content has too, is one element again. */
function joinTwins(seam: Text): void {
  const { previousSibling: first, nextSibling: second } = seam;
  if (!isInlineWrapper(first) || !second || !first.cloneNode().isEqualNode(second.cloneNode())) return;
  first.append(seam, ...second.childNodes);
  second.remove();
  joinTwins(seam);
}

/** Two empty texts: the content goes between them. */
interface Seams {
  start: Text;
  end: Text;
}

function insertInLine(source: HTMLElement, { start, end }: Seams, keepsLine: boolean): void {
  const block = getAncestor(start, isBlockNode)!;
  const line = isNoteSection(block) && !block.matches('.vq-crypt-revealed') ? getTarget(start) : block;
  shareBox(source, line, start);
  const wasBlank = isBlank(line);
  if (!isEmptyContent(source)) dropLastBreak(source);
  else source.replaceChildren();
  const hasOwnLooks = source.attributes.length > 0 || isHeader(source);
  start.after(...source.childNodes, end);
  if (wasBlank) dropLastBreak(line);
  keepOpen(line);
  if (!wasBlank || keepsLine || !hasOwnLooks || !isLine(line)) return;
  source.append(...line.childNodes);
  line.replaceWith(source);
}

/** A name out of code goes on in a line of text, and is code on an empty one. */
function withoutCode(blocks: HTMLElement[], place: Node): HTMLElement[] {
  const [code] = blocks;
  const line = getAncestor(place, isBlockNode) as HTMLElement;
  const isName = blocks.length === 1 && isCodeBlock(code) && code.childElementCount === 1;
  return isName && !isNoteSection(line) && !isBlank(line) ? ([...code.children] as HTMLElement[]) : blocks;
}

/** The innermost block at its end: its last line, unless a table or a rule ends it. */
function endOf(block: Element): Element {
  const last = block.lastElementChild;
  return last && isBlockNode(last) && !isClosed(block) ? endOf(last) : block;
}

/** The caret's place at the end of the line. */
function placeAtEnd(line: Element, mark: Text): void {
  const last = line.lastChild;
  if (isBr(last)) last.before(mark);
  else line.append(mark);
}

/** Each block becomes an item after the one that the caret was in; the items of a list become its neighbours. */
function spreadOverItems(item: HTMLElement, blocks: HTMLElement[], tail: Node[]): void {
  const items = blocks.flatMap(block => {
    block.remove();
    return isList(block) ? [...block.children] : createListItem(block);
  });
  item.after(...items);
  // The last one may stand in a list below another.
  const [last = item] = items
    .flatMap((each): Element[] => (isLi(each) ? [each] : [...each.querySelectorAll('li')]))
    .reverse();
  last.append(...tail);
  if (!item.firstElementChild) item.remove();
}

/** The last block meets what followed the caret. */
function joinEnd(last: HTMLElement, rest: HTMLElement, end: Text): void {
  const isRestBlank = isBlank(rest);
  const lastLine = endOf(last);
  if (isLine(last) && !isRestBlank) {
    dropLastBreak(last);
    rest.prepend(...last.childNodes, end);
    last.remove();
  } else if (isClosed(lastLine) || last.style.display === 'none') {
    const next = rest.nextElementSibling as HTMLElement | null;
    const line = isRestBlank && next && isLine(next) && isBlank(next) ? next : rest;
    if (line !== rest) rest.remove();
    line.prepend(end);
    keepOpen(line);
  } else {
    placeAtEnd(lastLine, end);
    if (isRestBlank) rest.remove();
    else mendBlanks(rest.insertBefore(document.createTextNode(''), rest.firstChild));
  }
}

/** The first block meets what came before the caret, which ends in the mark. */
function joinStart(head: HTMLElement, first: HTMLElement, start: Text, keepsLine: boolean): void {
  if (isLine(first)) shareBox(first, head, start);
  const isHeadBlank = isBlank(head);
  if (isHeadBlank) head.replaceChildren(start);
  const before = head.previousElementSibling;
  if (isLine(first) && (!isHeadBlank || keepsLine)) {
    dropLastBreak(first);
    head.append(...first.childNodes);
    first.remove();
  } else if (isHeadBlank && !(isClosed(first) && (!before || isClosed(before)))) {
    head.remove();
    first.before(start);
  }
  keepOpen(head);
}

function insertBlocks(given: HTMLElement[], { start, end }: Seams, keepsLine: boolean): void {
  const head = getTarget(start);
  const [outermost] = inlineAncestors(start);
  if (outermost) liftOutOf(outermost, start);
  const rest = twinOf(head);
  while (start.nextSibling) rest.append(start.nextSibling);
  const blocks = given.map(block => {
    // As after Enter, what follows a heading is none.
    if (!keepsLine || !isLine(block) || isHeader(head)) return block;
    const line = twinOf(head);
    line.append(...block.childNodes);
    return line;
  });
  const item = head.parentElement;
  const tail = isLi(item) ? [...item.childNodes].slice(index(head) + 1) : [];
  head.after(...blocks, rest);
  joinEnd(blocks.at(-1)!, rest, end);
  joinStart(head, blocks[0], start, keepsLine);
  if (isLi(item))
    spreadOverItems(
      item,
      [...blocks, rest].filter(block => block.parentNode === item),
      tail,
    );
}

/**
 * Puts the blocks at the caret, which ends up after them. With `matchStyle` they take the formatting that is
 * there. The range of what came in.
 */
export function paste(given: HTMLElement[], caret: Range, matchStyle: boolean): Range {
  const link = linkFor(caret.startContainer);
  const isInLink = link !== null && !atLinkBoundary(caret);
  const seams = { start: document.createTextNode(''), end: document.createTextNode('') };
  const { start, end } = seams;
  caret.insertNode(start);
  const blocks = withoutCode(given, start);
  const around = inlineAncestors(start);
  const kept = around.filter(element => (element === link ? isInLink : matchStyle));
  const [first] = blocks;
  const isOneLine = blocks.length === 1 && (isLine(first) || (isHeader(first) && !holdsBlocks(first)));
  const lines = isOneLine ? blocks : blocks.filter(isLine);
  // These become a part of the link. Lists and tables stand between its halves, and keep their own.
  if (isInLink)
    for (const inner of lines.flatMap(line => [...line.querySelectorAll('a')])) dissolveLink(inner);
  if (isOneLine) {
    const left = around.find(element => !kept.includes(element));
    if (left && !isInLink) liftOutOf(left, start);
    insertInLine(first, seams, matchStyle);
  } else {
    for (const line of lines) wrapContentIn(line, kept);
    insertBlocks(blocks, seams, matchStyle);
    for (const seam of [start, end]) joinTwins(seam);
  }
  mendBlanks(start);
  mendBlanks(end);
  const pasted = document.createRange();
  pasted.setStartBefore(start);
  pasted.setEndAfter(end);
  const after = fromInfo({ container: end, offset: 0 });
  for (const parent of new Set([start.parentNode, end.parentNode])) parent?.normalize();
  selectRange(after);
  return pasted;
}
