import { changeTagName, flattenElement } from '../dom/changeNodes';
import { isEmpty, isSeeminglyEmpty } from '../dom/emptiness';
import { getTagName, isLi, isList } from '../dom/nodeKinds';
import type { Editor } from '../editor/Editor';
import { indentParagraph, outdentParagraph } from '../paragraphs/indentParagraph';
import { giveBlocksLines } from '../paragraphs/paragraph';
import { splitParagraph } from '../paragraphs/splitParagraph';
import { truncateTrailingOpenTag } from '../range/normalize';
import { keepingSelection } from '../range/saveCursor';
import { createListItem, type ListKind, selectedParagraphs } from './listQueries';

/** Two lists of one kind that now stand side by side are one. */
function joinWithPrevious(list: Element | null): void {
  const before = list?.previousElementSibling;
  if (!list || !isList(list) || getTagName(before) !== getTagName(list)) return;
  before!.append(...list.childNodes);
  list.remove();
}

/** A marker of its own would stay what it is in a list of the other kind: a bullet, or a number. */
function dropMarker(element: HTMLElement): void {
  element.removeAttribute('type');
  element.style.removeProperty('list-style');
  if (!element.getAttribute('style')) element.removeAttribute('style');
}

function changeKind(list: HTMLElement, kind: ListKind): HTMLElement {
  for (const each of [list, ...list.querySelectorAll<HTMLElement>(':scope > li')]) dropMarker(each);
  return changeTagName(list, kind);
}

function indentItem(item: HTMLElement): void {
  const { nextElementSibling: after, previousElementSibling: before, parentNode: list } = item;
  if (isList(after)) after.prepend(item);
  else if (isList(before)) before.append(item);
  else {
    const nested = document.createElement(getTagName(item.parentNode));
    item.replaceWith(nested);
    nested.append(item);
  }
  if (getTagName(item.parentNode) !== getTagName(list)) dropMarker(item);
  if (isList(after)) joinWithPrevious(after);
}

function outdentItem(item: HTMLElement): void {
  const list = item.parentElement!;
  if (item.nextSibling) {
    const rest = list.cloneNode(false) as Element;
    while (item.nextSibling) rest.append(item.nextSibling);
    list.after(rest);
  }
  list.after(item);
  if (!isList(item.parentNode)) flattenElement(item);
  else if (getTagName(item.parentNode) !== getTagName(list)) dropMarker(item);
  if (isEmpty(list) || !list.firstChild) list.remove();
}

/** In selected cells, which a command visits one by one, it would lay out the whole table for each of them. */
function keepingPlace(editor: Editor, change: () => void): void {
  if (editor.multirange.isVisiting()) change();
  else keepingSelection(editor.getRange(), change);
}

/** Moves each selected item once, however many of its paragraphs are selected. */
function moveSelection(
  editor: Editor,
  moveItem: (item: HTMLElement) => void,
  moveParagraph: (paragraph: HTMLElement) => void,
  isLastFirst = false,
): boolean {
  giveBlocksLines(editor.getRange());
  const range = editor.getRange();
  if (!range) return false;
  const paragraphs = selectedParagraphs(truncateTrailingOpenTag(range));
  if (isLastFirst) paragraphs.reverse();
  keepingPlace(editor, () => {
    const moved = new Set<Node>();
    for (const paragraph of paragraphs) {
      const item = paragraph.parentElement;
      if (moved.has(paragraph)) continue;
      if (!isLi(item)) moveParagraph(paragraph);
      else {
        for (const line of item.children) moved.add(line);
        moveItem(item);
      }
    }
  });
  return paragraphs.length > 0;
}

export const indentSelection = (editor: Editor): boolean =>
  moveSelection(editor, indentItem, indentParagraph);

/** The last item first: each takes all that still follows it into a new list. */
export const outdentSelection = (editor: Editor): boolean =>
  moveSelection(editor, outdentItem, outdentParagraph, true) || Boolean(editor.getRange());

function intoList(paragraph: HTMLElement, kind: ListKind): void {
  let list = paragraph.previousElementSibling;
  if (getTagName(list) !== kind) {
    list = document.createElement(kind);
    paragraph.before(list);
  }
  list!.append(createListItem(paragraph));
  joinWithNext(list!);
}

function joinWithNext(list: Element): void {
  const after = list.nextElementSibling;
  if (getTagName(after) === getTagName(list)) joinWithPrevious(after);
}

/** Takes the item's paragraphs out of all lists, which are parted around them. */
function outOfList(item: HTMLElement): void {
  while (isList(item.parentNode)) outdentItem(item);
}

/**
 * Makes the selected paragraphs, or those of the given cell, items of a list, or items paragraphs, or a list one of
 * the other kind.
 */
export function toggleListsInSelection(
  editor: Editor,
  isInList: boolean,
  kind: ListKind,
  cell?: Range,
): true {
  const selected = () => cell ?? editor.getRange();
  giveBlocksLines(selected());
  const paragraphs = selectedParagraphs(selected());
  // What becomes of each is settled before anything changes: a list that has changed its kind is no reason to leave it.
  const isIn = ({ parentElement: item }: Element) => isLi(item) && getTagName(item.parentNode) === kind;
  const others = paragraphs.filter(paragraph => !isIn(paragraph));
  const items = new Set(isInList ? paragraphs.filter(isIn).map(({ parentElement }) => parentElement!) : []);
  keepingPlace(editor, () => {
    for (const paragraph of others) {
      const item = paragraph.parentElement;
      if (!isLi(item)) intoList(paragraph, kind);
      else if (!isIn(paragraph)) joinWithPrevious(changeKind(item.parentElement!, kind));
    }
    // The last one first, so that what follows them is moved once.
    for (const item of [...items].reverse()) outOfList(item);
  });
  return true;
}

/** Breaks the item at the caret into two; an empty one leaves the list instead. */
export function splitListItem(editor: Editor): boolean {
  const paragraph = editor.selection.getSelection()?.start.paragraph;
  const item = paragraph?.parentElement;
  if (!paragraph || !item) return false;
  if (isSeeminglyEmpty(item)) return outdentSelection(editor);
  const halves = splitParagraph(editor);
  if (!halves) return false;
  const next = createListItem(halves.newParagraph);
  while (halves.oldParagraph.nextSibling) next.append(halves.oldParagraph.nextSibling);
  item.after(next);
  editor.selection.selectStart(halves.newParagraph);
  return true;
}
