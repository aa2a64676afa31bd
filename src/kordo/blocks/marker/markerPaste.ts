/*
 * Turns pasted content into paragraphs that carry the summary of the marked passage where the
 * selection starts. transformMarkerPaste has flattenToParagraphs rebuild the pasted nodes, then
 * adds closing lines for marked groups whose beginnings the paste would replace. Where the
 * selection starts outside a passage with a payload, the slice goes through unchanged.
 */
import { Fragment, type Node, Slice } from 'prosemirror-model';
import type { EditorView } from 'prosemirror-view';
import { summaryKind, summaryPayload } from '../../base/schema/markerSummaryCodec';
import { markerGroupFinder, markerRecord } from './markerGroupFinder';
import { summaryOf } from './markerKeys';

/** Any content as plain lines with one summary. */
export function flattenToParagraphs(node: Node, summary: string | null): Node[] {
  const { p } = node.type.schema.nodes;
  if (node.type === p) return [p.create({ ...node.attrs, summary }, node.content)];
  if (node.isText) return [p.create({ summary }, node)];
  // A node without children, such as an image outside a paragraph, gives an empty list and so
  // drops out.
  return node.children.flatMap(child => flattenToParagraphs(child, summary));
}

/** What is pasted into a marked passage joins it as lines of the same kind. */
export function transformMarkerPaste(slice: Slice, { state }: EditorView): Slice {
  const { $from, $to, from, to, empty } = state.selection;
  const start = markerRecord($from.parent);
  const payload = summaryPayload(start);
  if (!payload) return slice;
  const { summary } = $from.parent.attrs;
  const lines = slice.content.content.flatMap(node => flattenToParagraphs(node, summary));

  if (!empty) {
    const { groupsAt, firstSubgroup, lastSubgroup } = markerGroupFinder;
    const end = markerRecord($to.parent);
    const endPayload = summaryPayload(end);
    const { p } = state.schema.nodes;
    const lastAtStart = lastSubgroup(groupsAt(from, state.doc));
    const groupAtEnd = groupsAt(to, state.doc);
    const [first, last] = [firstSubgroup(groupAtEnd), lastSubgroup(groupAtEnd)];
    // With from 5, a subgroup starting at 9 and to 12, its start is about to go, so an empty line
    // with its module is added back.
    if (lastAtStart && from < lastAtStart.from && to > lastAtStart.from)
      lines.push(p.create({ summary: summaryOf(lastAtStart.module, payload) }));
    if (endPayload && summaryKind(end) && endPayload.guid !== payload.guid) {
      if (first && to >= first.from && from < first.from)
        lines.push(p.create({ summary: summaryOf(first.module, endPayload) }));
      if (last && to >= last.from) lines.push(p.create({ summary: summaryOf(last.module, endPayload) }));
    } else if (!end) lines.push(p.create());
  }
  // Open depth 1 at both ends joins the first and last line with the text left around the
  // selection; an empty fragment has no such depth to open.
  return lines.length ? new Slice(Fragment.from(lines), 1, 1) : Slice.empty;
}
