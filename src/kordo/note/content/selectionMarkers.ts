import type { Node } from 'prosemirror-model';
import { type EditorState, NodeSelection, type Selection, TextSelection } from 'prosemirror-state';
import { Transform } from 'prosemirror-transform';
import type { EditorView } from 'prosemirror-view';
import { markExtentAt } from '../../base/document/findMarks';
import { domRectAtPos } from '../../base/geometry/domGeometry';

/**
 * A note can be saved with two marks for its selection, so that another editor shows it at the same place:
 * each keeps how far down the window its end stood.
 */
export function docWithSelectionMarkers({ tr, schema, selection }: EditorState, view: EditorView): Node {
  const { selstart, selend } = schema.nodes;
  const topAt = (pos: number) => domRectAtPos(view, pos)?.top ?? 0;
  const { from, to } = markedRange(selection);
  const [startTop, endTop] = [topAt(from), topAt(to)];
  tr.insert(to, selend.create({ top: endTop }));
  return tr.insert(from, selstart.create({ top: startTop })).doc;
}

/**
 * A mark outside a line gets a paragraph of its own, which can't be told from an empty one of the note's.
 * Only a block that is selected whole is written so: of anything else the text is marked.
 */
function markedRange(selection: Selection): { from: number; to: number } {
  if (selection instanceof NodeSelection && selection.node.isLeaf) return selection;
  const { doc } = selection.$from;
  const from = Math.min(...selection.ranges.map(({ $from }) => $from.pos));
  const to = Math.max(...selection.ranges.map(({ $to }) => $to.pos));
  return TextSelection.between(doc.resolve(from), doc.resolve(to));
}

export interface MarkedDoc {
  doc: Node;
  selection?: Selection;
  /** Where the selection's end stood in the window. */
  top?: number;
}

/**
 * Takes the marks out again, and makes the selection between them. One that stood in code is gone, which holds
 * text only: the other is the caret then.
 */
export function takeSelectionMarkers(doc: Node): MarkedDoc {
  const found: { [type: string]: number } = {};
  const marks: number[] = [];
  let top: number | undefined;
  doc.descendants((node, pos) => {
    const type = node.type.name;
    if (type !== 'selstart' && type !== 'selend') return;
    found[type] = pos;
    marks.push(pos);
    if (type === 'selend') top = Number(node.attrs.top);
  });
  if (!marks.length) return { doc };
  if (!Number.isFinite(top)) top = undefined;
  const { selstart: start = found.selend, selend: end = start } = found;
  const tr = new Transform(doc);
  const block = selectedBlock(doc, start, end);
  if (block !== undefined) {
    tr.delete(block + 1, block + 4).delete(block - 3, block);
    return { doc: tr.doc, selection: NodeSelection.create(tr.doc, block - 3), top };
  }
  for (const mark of marks.reverse()) {
    tr.delete(mark, mark + 1);
    joinLinkAt(tr, mark);
  }
  const [from, to] = [tr.mapping.map(start), tr.mapping.map(end)];
  return { doc: tr.doc, selection: TextSelection.between(tr.doc.resolve(from), tr.doc.resolve(to)), top };
}

/** Written with a mark in it, a link was read as two. */
function joinLinkAt(tr: Transform, pos: number): void {
  const { link } = tr.doc.type.schema.marks;
  const $pos = tr.doc.resolve(pos);
  const before = link.isInSet($pos.nodeBefore?.marks ?? []);
  const after = $pos.nodeAfter && markExtentAt($pos, link);
  if (before && after && after.mark.attrs.href === before.attrs.href) tr.addMark(pos, after.to, before);
}

/** A picture, file or rule that was selected whole stands between two paragraphs, each with nothing but a mark. */
function selectedBlock(doc: Node, start: number, end: number): number | undefined {
  const isAlone = (pos: number) => doc.resolve(pos).parent.childCount === 1;
  if (end - start !== 4 || !isAlone(start) || !isAlone(end)) return;
  const block = doc.nodeAt(start + 2);
  return block?.isLeaf && block.isBlock ? start + 2 : undefined;
}
