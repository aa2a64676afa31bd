import { isPrecededByInlineContent } from '../dom/emptiness';
import { getTagName, isLi, isList, isTextNode } from '../dom/nodeKinds';
import { blockAncestor, closest } from '../dom/walkNodes';
import { allInSelection, paragraphFor, prevParagraph } from '../paragraphs/paragraph';
import { normalize } from '../range/normalize';
import { currentRange } from '../range/rangePoints';
import { normalizeListItem } from './normalizeLists';

export type ListKind = 'ol' | 'ul';

export const listFor = (node: Node | null | undefined) => closest(node, 'ul, ol');
export const itemFor = (node: Node | null | undefined) => closest(node, 'li');

export function createListItem(...nodes: Node[]): HTMLElement {
  const item = document.createElement('li');
  item.append(...nodes);
  return item;
}

/** A range lets go of a text that is moved. What this gives puts its ends back into their texts. */
function holdTextEnds(range: Range | null): () => void {
  if (!range) return () => {};
  const { startContainer, startOffset, endContainer, endOffset } = range;
  const isThere = (node: Node, offset: number) =>
    isTextNode(node) && node.isConnected && offset <= node.length;
  return () => {
    if (isThere(startContainer, startOffset)) range.setStart(startContainer, startOffset);
    if (isThere(endContainer, endOffset)) range.setEnd(endContainer, endOffset);
  };
}

/** The paragraphs that the selection touches; items that hold text directly get paragraphs first. */
export function selectedParagraphs(range: Range | null): HTMLElement[] {
  const paragraphs = allInSelection(range);
  const bare = paragraphs.filter(isLi);
  if (!bare.length) return paragraphs;
  const restores = [range, currentRange()].map(holdTextEnds);
  for (const item of bare) normalizeListItem(item);
  for (const restore of restores) restore();
  return allInSelection(range);
}

/** Whether all that is selected stands in lists of the kind. */
export function isSelectionInList(range: Range | null, kind: ListKind | 'all'): boolean {
  const paragraphs = selectedParagraphs(range);
  return (
    paragraphs.length > 0 &&
    paragraphs.every(({ parentNode }) => {
      const list = isLi(parentNode) ? parentNode.parentNode : null;
      return isList(list) && (kind === 'all' || getTagName(list) === kind);
    })
  );
}

function isCursorAtBeginningOfListItem({ collapsed, startContainer, startOffset }: Range): boolean {
  const item = itemFor(startContainer);
  if (!collapsed || startOffset !== 0 || !item) return false;
  // A further line of the item joins the one before it.
  const line = paragraphFor(startContainer);
  if (line && item.contains(prevParagraph(line))) return false;
  return !isPrecededByInlineContent(startContainer, blockAncestor(startContainer));
}

/** Deleting there moves the item out of its list, rather than its text into another. */
export function deleteShouldOutdentListItem(given: Range): boolean {
  const range = normalize(given);
  if (!isCursorAtBeginningOfListItem(range)) return false;
  const item = itemFor(range.startContainer)!;
  const list = item.parentElement;
  return isList(list?.parentNode) || list?.firstElementChild === item || list?.lastElementChild === item;
}
