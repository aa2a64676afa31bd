import { Fragment, type Node } from 'prosemirror-model';
import { EditorState, SelectionRange, TextSelection, type Transaction } from 'prosemirror-state';
import { trimSelectionRange } from '../document/selectionRanges';
import { isList, joinListsAt } from '../lists/lists';

/** So many blocks are changed faster than anybody notices. */
export const pieces = { length: 64 };

type Edit = (piece: Transaction, range: SelectionRange, offset: number) => void;

interface Range {
  from: number;
  to: number;
}

interface Piece extends Range {
  blocks: Node[];
}

function piecesOf(doc: Node, { from, to }: Range): Piece[] {
  const found: Piece[] = [];
  let weight = pieces.length;
  doc.nodesBetween(from, to, (block, pos) => {
    if (weight >= pieces.length) {
      found.push({ from: pos, to: pos, blocks: [] });
      weight = 0;
    }
    const piece = found[found.length - 1];
    piece.blocks.push(block);
    piece.to += block.nodeSize;
    weight += isList(block) ? block.childCount : 1;
    return false;
  });
  return found;
}

const within = (doc: Node, from: number, to: number) =>
  new SelectionRange(doc.resolve(Math.max(from, 0)), doc.resolve(Math.min(to, doc.content.size)));

/**
 * Where the long lists of the note itself can be parted within a range: between items of their own that are both
 * changed, or the two parts could become lists of different kinds.
 */
function listSeams(doc: Node, { from, to }: Range): number[] {
  const seams: number[] = [];
  let count = 0;
  doc.nodesBetween(from, to, (node, pos, parent, index) => {
    if (parent === doc) {
      count = 0;
      return isList(node);
    }
    if (++count > pieces.length && !isList(node) && !isList(parent!.child(index - 1))) {
      seams.push(pos);
      count = 1;
    }
    return false;
  });
  return seams;
}

/**
 * Changes every block of a range. Each step copies the note's list of blocks and is mapped by all that
 * follow, so thousands of them take seconds: a long range is changed as short notes of its own, and each of
 * them goes in as one step. `edit` gets such a note, what it holds of the range, and where it starts.
 */
export function editInPieces(tr: Transaction, range: Range, edit: Edit, { joinsLists = false } = {}): void {
  const seams = joinsLists ? listSeams(tr.doc, range) : [];
  if (!seams.length && piecesOf(tr.doc, range).length < 2) {
    edit(tr, within(tr.doc, range.from, range.to), 0);
    return;
  }
  for (const seam of [...seams].reverse()) tr.split(seam);
  const [from, to] = [range.from, range.to + 2 * seams.length];
  const { doc, selection } = tr;
  const ends = [selection.anchor, selection.head];
  const moved = [...ends];
  const edges: number[] = [];
  let grown = 0;
  for (const piece of piecesOf(doc, { from, to })) {
    const part = EditorState.create({ doc: doc.copy(Fragment.from(piece.blocks)) }).tr;
    const offset = piece.from;
    edit(part, within(part.doc, from - offset, to - offset), offset);
    if (part.docChanged) tr.replaceWith(offset + grown, piece.to + grown, part.doc.content);
    for (const [i, end] of ends.entries())
      if (end >= offset) moved[i] = offset + grown + part.mapping.map(end - offset);
    edges.push(offset + grown);
    grown += part.doc.content.size - (piece.to - offset);
    if (piece.to >= to) edges.push(piece.to + grown);
  }
  if (selection instanceof TextSelection)
    tr.setSelection(TextSelection.between(tr.doc.resolve(moved[0]), tr.doc.resolve(moved[1])));
  if (!joinsLists) return;
  for (const edge of edges.reverse()) joinListsAt(tr, edge);
}

/**
 * The same for what is selected. Selected cells are changed one by one, from the last. Where lists are joined, a line
 * that a selection only touches isn't meant.
 */
export function editSelection(tr: Transaction, edit: Edit, options?: { joinsLists: boolean }): void {
  const ranges = options?.joinsLists ? tr.selection.ranges.map(trimSelectionRange) : tr.selection.ranges;
  for (const { $from, $to } of [...ranges].sort((a, b) => b.$from.pos - a.$from.pos))
    editInPieces(tr, { from: $from.pos, to: $to.pos }, edit, options);
}
