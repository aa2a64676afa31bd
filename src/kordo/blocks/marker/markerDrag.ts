/*
 * Decides what a drop may do near marked paragraphs, and marks the lines that land between them. A
 * drop is first tested for being blocked; if it isn't, the passage around the drop point is noted,
 * the editor inserts the content itself, and a later task gives the new paragraphs that passage's
 * record. Returning true from the handler ends the drop, returning false leaves it to the editor.
 */
import type { Node, ResolvedPos, Slice } from 'prosemirror-model';
import { dropPoint } from 'prosemirror-transform';
import type { EditorView } from 'prosemirror-view';
import type { DragRecord } from '../../base/editor/viewHooks';
import { encodeSummary, type MarkerSummary, summaryPayload } from '../../base/schema/markerSummaryCodec';
import { markerRecord } from './markerGroupFinder';

/** Where the content would go. */
export function markerDropPoint(view: EditorView, event: MouseEvent, slice: Slice | null): number | null {
  const at = view.posAtCoords({ left: event.clientX, top: event.clientY });
  if (!at) return null;
  // When dropPoint finds no place where the slice fits, or there is no slice, the place under the
  // pointer serves.
  return (slice && dropPoint(view.state.doc, at.pos, slice)) ?? at.pos;
}

const enclosingParagraph = ($pos: ResolvedPos): Node | null => {
  for (let depth = $pos.depth; depth > 0; depth--)
    if ($pos.node(depth).type.name === 'p') return $pos.node(depth);
  return null;
};

/** The passage that a drop would come to stand in. */
function groupAround({ doc }: { doc: Node }, pos: number): MarkerSummary | null {
  // Inside a paragraph both sides lead to that same paragraph. Between two, each side is its own,
  // and their guids must agree: between A and A the passage is A, between A and B there is none.
  const $pos = doc.resolve(pos);
  const beside = (node: Node | null) =>
    markerRecord(node?.type.name === 'p' ? node : enclosingParagraph($pos));
  const before = beside($pos.nodeBefore);
  const guid = summaryPayload(before)?.guid;
  return guid && summaryPayload(beside($pos.nodeAfter))?.guid === guid ? before : null;
}

function scan({ content }: Slice): { hasMarker: boolean; isPlainText: boolean } {
  let hasMarker = false;
  let isPlainText = true;
  content.descendants(node => {
    if (node.type.name !== 'p') isPlainText = false;
    else {
      if (markerRecord(node)) hasMarker = true;
      // A paragraph with any summary isn't plain, even if markerRecord finds no marker in it.
      if (node.attrs.summary) isPlainText = false;
    }
    return !node.isTextblock;
  });
  return { hasMarker, isPlainText };
}

/** Marked paragraphs go nowhere, and nothing but plain lines goes into a passage. */
export function isMarkerDropBlocked(view: EditorView, event: MouseEvent, slice: Slice | null): boolean {
  if (!slice) return false;
  const { hasMarker, isPlainText } = scan(slice);
  if (hasMarker) return true;
  const pos = isPlainText ? null : markerDropPoint(view, event, slice);
  return pos !== null && groupAround(view.state, pos) !== null;
}

/** Lines that were dropped into a passage belong to it. */
function adopt(view: EditorView, from: number, size: number, record: MarkerSummary): void {
  const { tr, doc } = view.state;
  const end = Math.min(from + size, doc.content.size);
  doc.nodesBetween(Math.max(0, from), end, (node, pos) => {
    // nodesBetween also visits a paragraph that merely reaches into the range; the test on pos
    // leaves it out. Setting attributes moves no positions, so those of the old document stay
    // valid throughout the loop.
    if (node.type.name === 'p' && !node.attrs.summary && pos >= from && pos < end)
      tr.setNodeAttribute(pos, 'summary', encodeSummary(record));
    return !node.isTextblock;
  });
  if (tr.docChanged) view.dispatch(tr);
}

export function handleMarkerDrop(
  view: EditorView,
  event: DragEvent,
  slice: Slice | null,
  dragging: Partial<DragRecord>,
): boolean {
  if (!slice) return false;
  if (dragging.preventingDrop || isMarkerDropBlocked(view, event, slice)) return true;
  const pos = markerDropPoint(view, event, slice);
  const record = pos === null ? null : groupAround(view.state, pos);
  if (pos === null || !record) return false;
  const { from, to } = view.state.selection;
  // A move takes the selection out of its old place, and what stood behind it slides up. With 10
  // to 25 dragged to 40, the content starts at 25. Copies and moves from further down shift
  // nothing.
  const moved = dragging.move && to <= pos ? to - from : 0;
  // The content isn't in the document until this handler has returned, so the marking waits for a
  // later task, by which time the view may be gone.
  setTimeout(() => {
    if (!view.isDestroyed) adopt(view, pos - moved, slice.content.size, record);
  });
  return false;
}
