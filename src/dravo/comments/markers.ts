/*
 * Puts markers around commented text, finds them again and takes them away. The document is the
 * only store: a marker carries its thread's id as an attribute, and each lookup searches for it
 * anew. A thread may have several markers, as none may hold a block, so most work is done on
 * lists. To create them, the texts at the ends of a range are split, its leaves are collected, and
 * the runs between the first and the last are wrapped.
 */
import { flattenElement } from '../base/dom/changeNodes';
import { zeroWidthSpace } from '../base/dom/emptiness';
import { linkFor } from '../base/dom/links';
import {
  isBr,
  isElementNode,
  isInlineNode,
  isTextNode,
  isUneditable,
  isWhitespaceNode,
} from '../base/dom/nodeKinds';
import { blockAncestor, endContent, getNodeLength, inlineAncestors, textsIn } from '../base/dom/walkNodes';
import { normalize } from '../base/range/normalize';
import { fromInfo, selectRange } from '../base/range/rangePoints';
import { createMarker, threadAttribute } from './markerElement';

export type MarkerStyle = 'active' | 'enabled' | 'none';

export const threadOf = (marker: Element): string => marker.getAttribute(threadAttribute) ?? '';

/**
 * Finds the innermost marker around a node, which may be the node itself. A text is looked up from
 * its parent.
 */
export function getMarkerNode(node: Node | null | undefined): HTMLElement | null {
  return (isElementNode(node) ? node : node?.parentElement)?.closest(`[${threadAttribute}]`) ?? null;
}

/** By thread, in the order of the note. */
export function markersIn(root: ParentNode): Map<string, HTMLElement[]> {
  // A thread's place in the map is that of its first marker. As push answers the new length, the
  // part after ?? runs only for a thread not yet in the map.
  const markers = new Map<string, HTMLElement[]>();
  for (const marker of root.querySelectorAll<HTMLElement>(`[${threadAttribute}]`))
    markers.get(threadOf(marker))?.push(marker) ?? markers.set(threadOf(marker), [marker]);
  return markers;
}

export function setMarkerStyle(style: MarkerStyle, markers: readonly Element[]): void {
  // Writing an equal class would still count as a mutation for an observer, so it is skipped.
  for (const marker of markers) if (marker.className !== style) marker.className = style;
}

/** Whoever is done with a comment writes on behind the words that it is about. */
export function goOnBehind(threadId: string): boolean {
  // The last marker ends the commented words. Without one, or outside a note, the answer is false
  // and the caller must place the focus otherwise.
  const words = markersIn(document).get(threadId)?.at(-1);
  const field = words?.closest<HTMLElement>('vq-note');
  if (!words || !field) return false;
  selectRange(normalize(fromInfo({ container: words, offset: words.childNodes.length })));
  field.focus({ preventScroll: true });
  return true;
}

/** Markers without a highlight, as a resolved thread's, stay so. */
export function setMarkerActive(threadId: string | undefined, root: ParentNode): void {
  // With no thread id, all highlighted markers become merely enabled.
  for (const [id, markers] of markersIn(root))
    setMarkerStyle(
      id === threadId ? 'active' : 'enabled',
      markers.filter(marker => marker.matches('.active, .enabled')),
    );
}

export function removeMarkers(given: string | readonly HTMLElement[], root: ParentNode = document): void {
  const markers = typeof given === 'string' ? (markersIn(root).get(given) ?? []) : given;
  const selection = document.getSelection();
  // Read before the markers are taken apart, because moving their nodes changes the selection. It
  // is put back only if it touched a marker and both of its nodes are still in the document.
  const { anchorNode, anchorOffset = 0, focusNode, focusOffset = 0 } = selection ?? {};
  const holdsSelection = markers.some(
    marker => marker.contains(anchorNode ?? null) || marker.contains(focusNode ?? null),
  );
  for (const marker of markers) flattenElement(marker);
  // What moves loses the selection.
  if (holdsSelection && anchorNode?.isConnected && focusNode?.isConnected)
    selection?.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset);
}

/** A line that is begun at the end of commented text isn't commented. */
export function leaveEmptyMarker(): void {
  const marker = getMarkerNode(document.getSelection()?.focusNode);
  if (
    !marker ||
    marker.textContent?.replaceAll(zeroWidthSpace, '') ||
    marker.querySelector('img, object, embed')
  )
    return;
  removeMarkers([marker]);
  // Markers can be nested, so the next one around the caret is tried. This ends at a marker with
  // content, or where there is none.
  leaveEmptyMarker();
}

/** The outermost marker that ends at a caret. None within a link: what is written at its end stands behind that. */
export function markerEndingAt(caret: Range | null): HTMLElement | undefined {
  if (!caret?.collapsed) return;
  // Between two elements the browser writes into the first.
  const before = caret.startContainer.childNodes[caret.startOffset - 1];
  const last = before && endContent(before);
  const { startContainer: text, startOffset } = last
    ? fromInfo({ container: last, offset: getNodeLength(last) })
    : normalize(caret);
  // Only the very end of a text counts: in "abc" offset 3, not 2.
  if (!isTextNode(text) || startOffset < text.length) return;
  const markersAround = (node: Node) =>
    inlineAncestors(node).filter(each => each.hasAttribute(threadAttribute));
  // Within a link the search starts from the link itself, so markers inside it are passed over.
  const markers = markersAround(linkFor(text) ?? text);
  if (!markers.length) return;
  const texts = textsIn(blockAncestor(text)!);
  // Empty texts are skipped, as they can't show whether the comment goes on.
  const next = texts.slice(texts.indexOf(text) + 1).find(({ length }) => length);
  const threads = markers.map(threadOf);
  // If the next text belongs to one of the same threads, the caret is in the middle of commented
  // words, as between a plain and a bold part, and no marker ends there.
  return next && markersAround(next).some(each => threads.includes(threadOf(each))) ? undefined : markers[0];
}

/** In page coordinates. */
export function getRangePoint(range: Range): { x: number; y: number } {
  const { startContainer, startOffset } = range;
  const beside = startContainer.childNodes[startOffset] ?? startContainer;
  const element = isElementNode(beside) ? beside : beside.parentElement!;
  // A collapsed range may have no rectangle, and neither may an element that isn't laid out. The
  // bounding rectangle always exists, if only as zeros.
  const { left, top } =
    range.getClientRects()[0] ?? element.getClientRects()[0] ?? element.getBoundingClientRect();
  return { x: left + window.scrollX, y: top + window.scrollY };
}

/** Gives each run of inline content from one node to another a marker; none holds a block. */
function wrapMarkerRuns(start: Node, end: Node, threadId: string): HTMLElement[] {
  const range = document.createRange();
  range.setStartBefore(start);
  range.setEndAfter(end);
  // All runs are collected before any is wrapped, since moving nodes during the walk would change
  // the child lists being walked.
  const runs: ChildNode[][] = [];
  // A node is taken whole only if it is inline, has only inline children and holds neither edge
  // inside. When just "two" of a bold "one two" is commented, the bold element contains the edge,
  // so it is visited and only "two" gets a marker.
  const isWhole = (node: Node) =>
    isInlineNode(node) &&
    [start, end].every(edge => edge === node || !node.contains(edge)) &&
    [...node.childNodes].every(isInlineNode);
  const visit = (parent: Node) => {
    let run: ChildNode[] | undefined;
    for (const child of parent.childNodes) {
      // What already carries this thread's marker isn't wrapped again, and it ends the run.
      const isOwn = isElementNode(child) && child.getAttribute(threadAttribute) === threadId;
      const counts = range.intersectsNode(child) && !isOwn && child.nodeName !== 'VQ-ADORNMENTS';
      if (counts && isWhole(child)) {
        // As push answers the new length, minus 1 gives the run just added.
        run ??= runs[runs.push([]) - 1];
        run.push(child);
      } else {
        run = undefined;
        // A block or a partly covered element is entered instead, and its content forms runs of
        // its own.
        if (counts && !isUneditable(child)) visit(child);
      }
    }
  };
  visit(range.commonAncestorContainer);
  return runs
    .filter(run => run.some(node => !isBr(node) && !isWhitespaceNode(node)))
    .map(run => {
      // The marker goes in front of the run first, to hold its place, and then takes in the nodes.
      // Runs of nothing but line breaks and whitespace have been dropped before.
      const marker = createMarker(threadId);
      run[0].before(marker);
      marker.append(...run);
      return marker;
    });
}

/** The texts and objects that a range holds, once its ends lie between nodes. */
function leavesIn(range: Range): Node[] {
  const walker = document.createTreeWalker(range.commonAncestorContainer);
  const leaves: Node[] = [];
  while (walker.nextNode()) {
    const node = walker.currentNode;
    // Tests only the start of each leaf. That is enough because no end lies within a text; a range
    // beginning at offset 3 would miss its first text. Childless elements such as images count as
    // leaves.
    if (!node.firstChild && range.comparePoint(node, 0) === 0) leaves.push(node);
  }
  return leaves;
}

/** Answers a range at the start of the markers; null where the range holds nothing to comment on. */
export function createMarkers(given: Range, threadId: string): Range | null {
  // The caller's range object isn't moved by the calls below, but the texts it points to may be
  // split in the document.
  const range = given.cloneRange();
  const { startContainer, startOffset, endContainer, endOffset } = range;
  // The end is split before the start. In "one two three" with 4 to 7, this cuts off " three" and
  // leaves offset 4 valid; the start then cuts "one " from "two". Splitting at the start first
  // would move the end's characters into another node. At end offset 0 the text isn't part of the
  // range at all.
  if (isTextNode(endContainer)) {
    if (endOffset && endOffset < endContainer.length) endContainer.splitText(endOffset);
    if (endOffset) range.setEndAfter(endContainer);
    else range.setEndBefore(endContainer);
  }
  if (isTextNode(startContainer)) {
    if (startOffset === startContainer.length) range.setStartAfter(startContainer);
    else if (!startOffset) range.setStartBefore(startContainer);
    else range.setStartBefore(startContainer.splitText(startOffset));
  }
  // A collapsed range leaves no leaves, and one with only whitespace yields no marker; both answer
  // null.
  const leaves = leavesIn(range);
  const [first] = leaves.length ? wrapMarkerRuns(leaves[0], leaves[leaves.length - 1], threadId) : [];
  if (!first) return null;
  range.setStart(first, 0);
  range.collapse(true);
  return range;
}
