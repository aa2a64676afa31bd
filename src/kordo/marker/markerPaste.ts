/*
 * Rewrites a pasted slice before it goes into the document, so that marked passages under the
 * selection keep their summaries and parts. The start of the selection decides: in a marked line,
 * all that is pasted is flattened to paragraphs with that line's summary; otherwise the content
 * stays as it is and pasteBeforePassage looks after a passage at the end. Both add empty marked
 * lines to the slice for parts that the selection would otherwise take away.
 */
import { Fragment, type Node, Slice } from 'prosemirror-model';
import type { EditorState } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { asParagraphs } from '../base/clipboard/asParagraphs';
import { markerGroupFinder, markerRecord, summaryOf } from '../base/schema/markerGroupFinder';
import { markerSummaryCodec } from '../base/schema/markerSummaryCodec';

/** Any content as plain lines with one summary. */
export function flattenToParagraphs(node: Node, summary: string | null): Node[] {
  const { schema } = node.type;
  // A block that holds other blocks vanishes and its text blocks follow in document order; one
  // without children, such as an atom, gives no line at all.
  if (!node.isTextblock) return node.children.flatMap(child => flattenToParagraphs(child, summary));
  return asParagraphs(node, schema).map(line => line.type.create({ ...line.attrs, summary }, line.content));
}

/** What is left of a passage into which the selection reaches stays in its part, below what is pasted. */
function pasteBeforePassage(slice: Slice, { selection: { $to, from, to }, doc, schema }: EditorState): Slice {
  const end = markerRecord($to.parent);
  const payload = markerSummaryCodec.payloadOf(end);
  if (!payload || !slice.size) return slice;
  const { p } = schema.nodes;
  const { content, openStart } = slice;
  const isInline = !!content.firstChild?.isInline;
  const lines = [p.create({ summary: $to.parent.attrs.summary })];
  const first = markerGroupFinder.firstSubgroup(markerGroupFinder.groupsAt(to, doc));
  // The selection began above the first part and ended beyond it, so that part would be gone: an
  // empty line of it goes in front of the line for the end's own part.
  if (first && from < first.from && to > first.to)
    lines.unshift(p.create({ summary: summaryOf(first.module, payload) }));
  const blocks = isInline ? Fragment.from(p.create(null, content)) : content;
  // Inline content is wrapped in a paragraph that is open at the start, so its text can run on in
  // the line where the selection began. The last line is open too, ready to take what followed the
  // selection in its marked line.
  return new Slice(blocks.append(Fragment.from(lines)), isInline ? 1 : openStart, 1);
}

/** What is pasted into a marked passage joins it as lines of the same kind. */
export function transformMarkerPaste(slice: Slice, { state }: EditorView): Slice {
  const { $from, $to, from, to, empty } = state.selection;
  const start = markerRecord($from.parent);
  const payload = markerSummaryCodec.payloadOf(start);
  if (!payload) return pasteBeforePassage(slice, state);
  const { summary } = $from.parent.attrs;
  const { p } = state.schema.nodes;
  const { content } = slice;
  // Flattening works on blocks, so bare inline content gets a paragraph around it first.
  const blocks = content.firstChild?.isInline ? [p.create(null, content)] : content.content;
  const lines = blocks.flatMap(node => flattenToParagraphs(node, summary));

  if (!empty) {
    const { groupsAt, firstSubgroup, lastSubgroup } = markerGroupFinder;
    const end = markerRecord($to.parent);
    const endPayload = markerSummaryCodec.payloadOf(end);
    const lastAtStart = lastSubgroup(groupsAt(from, state.doc));
    const groupAtEnd = groupsAt(to, state.doc);
    const [first, last] = [firstSubgroup(groupAtEnd), lastSubgroup(groupAtEnd)];
    // A selection that begins above the passage's last part and reaches into it would swallow that
    // part's beginning, so an empty line stands in for it.
    if (lastAtStart && from < lastAtStart.from && to >= lastAtStart.from)
      lines.push(p.create({ summary: summaryOf(lastAtStart.module, payload) }));
    // Another passage at the end gets its parts back as far as the selection reached: ending in
    // its first part adds one line, ending in its last part can add both.
    if (endPayload && markerSummaryCodec.kindOf(end) && endPayload.guid !== payload.guid) {
      if (first && to >= first.from && from < first.from)
        lines.push(p.create({ summary: summaryOf(first.module, endPayload) }));
      if (last && to >= last.from) lines.push(p.create({ summary: summaryOf(last.module, endPayload) }));
    } else if (!end) lines.push(p.create());
  }
  // Open by one level at both sides, the first and last lines can merge with the text around the
  // selection.
  return lines.length ? new Slice(Fragment.from(lines), 1, 1) : Slice.empty;
}
