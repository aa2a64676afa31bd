/*
 * Recognises paragraphs that belong to a marked passage by the summary in their attributes. The
 * decoded summary gives a kind and, under that kind, a guid; neighbouring top-level blocks with
 * the same guid form one group, whatever their kinds.
 */
import type { Node, ResolvedPos } from 'prosemirror-model';
import type { Selection } from 'prosemirror-state';
import { decodeSummary, summaryKind } from '../../../base/schema/markerSummaryCodec';

export type MarkerKind = 'bookFragment' | 'userExperience';

export function markerKindOf(node: Node | null | undefined): MarkerKind | null {
  return node?.attrs.summary ? summaryKind(decodeSummary(node.attrs.summary)) : null;
}

/** Whether the selection touches a passage of a book note, or the reader's notes on one. */
export function selectionInMarkers({ ranges }: Selection, kind?: MarkerKind): boolean {
  const matches = (node: Node) => {
    const found = markerKindOf(node);
    return found !== null && (!kind || found === kind);
  };
  return ranges.some(({ $from, $to }) => {
    let found = matches($from.parent) || matches($to.parent);
    // When both ends share a parent, it has already been tested; otherwise the nodes between are
    // searched, down to text blocks.
    if (!found && !$from.sameParent($to)) {
      $from.doc.nodesBetween($from.pos, $to.pos, node => {
        found ||= matches(node);
        return !found && !node.isTextblock;
      });
    }
    return found;
  });
}

/** The paragraphs of one passage: its text and the reader's notes on it, which stand together. */
export function markerGroupAround($pos: ResolvedPos): { from: number; to: number } | null {
  const { doc } = $pos;
  const guidAt = (index: number): unknown => {
    const summary = doc.maybeChild(index)?.attrs.summary;
    const record = summary && decodeSummary(summary);
    const kind = record && summaryKind(record);
    return kind ? record[kind]?.guid : undefined;
  };
  let first = $pos.index(0);
  const guid = guidAt(first);
  // Blocks without a guid give undefined, as does an index past the end; since the guid is set
  // from here on, the loops below stop at either.
  if (!guid) return null;
  let last = first;
  while (first > 0 && guidAt(first - 1) === guid) first--;
  while (guidAt(last + 1) === guid) last++;
  // If children 3 to 5 share the guid, the range runs from before child 3 to the start of index 6,
  // just after child 5.
  return { from: $pos.posAtIndex(first, 0), to: $pos.posAtIndex(last + 1, 0) };
}
