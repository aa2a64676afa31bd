/*
 * Decides whether dragged content may be dropped at a passage, and makes dropped lines part of it.
 * The pointer is turned into a document position, and that position into the passage on both sides
 * of it. The refusal is checked before a new slice is built, so only plain lines ever receive a
 * passage's summary.
 */
import { Fragment, type Node, type ResolvedPos, Slice } from 'prosemirror-model';
import type { EditorView } from 'prosemirror-view';
import { dropPointAt } from '../base/clipboard/dropPointAt';
import type { DragRecord, DropAnswer } from '../base/editor/viewHooks';
import { markerRecord } from '../base/schema/markerGroupFinder';
import { type MarkerSummary, markerSummaryCodec } from '../base/schema/markerSummaryCodec';

/** Where the content would go. */
export function markerDropPoint(view: EditorView, event: MouseEvent, slice: Slice | null): number | null {
  const at = view.posAtCoords({ left: event.clientX, top: event.clientY });
  if (!at) return null;
  return slice ? dropPointAt(view, event, at.pos, slice) : at.pos;
}

const enclosingParagraph = ($pos: ResolvedPos): Node | null => {
  for (let depth = $pos.depth; depth > 0; depth--)
    if ($pos.node(depth).type.name === 'p') return $pos.node(depth);
  return null;
};

/** The passage that a drop would come to stand in. */
function groupAround({ doc }: { doc: Node }, pos: number): MarkerSummary | null {
  const $pos = doc.resolve(pos);
  // Between two paragraphs the neighbours themselves are looked at. Inside a line the neighbour is
  // text or nothing, so both sides fall back to the paragraph around the position and agree.
  const beside = (node: Node | null) =>
    markerRecord(node?.type.name === 'p' ? node : enclosingParagraph($pos));
  const before = beside($pos.nodeBefore);
  const guid = markerSummaryCodec.payloadOf(before)?.guid;
  // Both sides must share a guid, so the border between two passages belongs to neither. Between
  // the last book line and the first thought the record before wins, and the dropped line becomes
  // book text.
  return guid && markerSummaryCodec.payloadOf(beside($pos.nodeAfter))?.guid === guid ? before : null;
}

function scan({ content }: Slice): { hasMarker: boolean; isPlainText: boolean } {
  let hasMarker = false;
  let isPlainText = true;
  content.descendants(node => {
    if (node.isInline) return false;
    if (node.type.name !== 'p') isPlainText = false;
    else {
      if (markerRecord(node)) hasMarker = true;
      // A paragraph with any other kind of summary is not plain either, since joining a passage
      // would overwrite that summary.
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
  // Marked paragraphs are refused wherever they would land, so no position is needed; for other
  // content the position is worked out only if it is not plain.
  if (hasMarker) return true;
  const pos = isPlainText ? null : markerDropPoint(view, event, slice);
  return pos !== null && groupAround(view.state, pos) !== null;
}

/** True refuses the drop. Lines that are dropped into a passage belong to it. */
export function handleMarkerDrop(
  view: EditorView,
  event: DragEvent,
  slice: Slice,
  dragging: Partial<DragRecord>,
): boolean | DropAnswer {
  if (dragging.preventingDrop || isMarkerDropBlocked(view, event, slice)) return true;
  const pos = markerDropPoint(view, event, slice);
  const summary = markerSummaryCodec.encode(pos === null ? null : groupAround(view.state, pos));
  // Outside a passage there is no summary to hand on, and the slice is left as it is.
  if (!summary) return false;
  const lines = slice.content.content.map(node =>
    node.isTextblock ? node.type.create({ ...node.attrs, summary }, node.content) : node,
  );
  // Only attributes changed and the nesting is the same, so the open depths still fit.
  return { slice: new Slice(Fragment.from(lines), slice.openStart, slice.openEnd) };
}
