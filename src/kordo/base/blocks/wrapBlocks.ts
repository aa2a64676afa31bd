import { Fragment, type Mark, type Node, type NodeType, type ResolvedPos, Slice } from 'prosemirror-model';
import { type EditorState, Selection, TextSelection, type Transaction } from 'prosemirror-state';
import { findLineHeightMark } from '../document/lineHeightMarks';
import { extendSelectionToBlockEdges } from '../document/placementChecks';
import { changedRanges } from '../document/selectionRanges';
import { isSpareLine } from '../lists/paragraphs';
import { hasRole } from '../schema/nodeRoles';
import { linesOf, textBetween } from './blockLines';

/** A line of the selected text, and the line height that its block had. */
export interface SelectedLine {
  content: Fragment;
  lineHeight?: Mark;
}

export interface WrapOptions {
  type: NodeType;
  create(lines: readonly SelectedLine[]): Node;
  /** Stands as a block of its own; a heading or a box whose text is selected whole goes. */
  isClosed?: boolean;
  /** Attributes of the paragraph that goes on after the new block. */
  trailingAttrs?: Node['attrs'] | null;
}

/** The text as it goes into another block: formats stay behind, what a link or a chip says doesn't. */
function plain(content: Fragment): Fragment {
  const keeps = ({ type }: Mark) => type.name === 'link' || type.name === 'comment';
  return Fragment.fromArray(content.content.map(piece => piece.mark(piece.marks.filter(keeps))));
}

function selectedLines(doc: Node, from: number, to: number): SelectedLine[] {
  const lines = textBetween(doc, from, to).flatMap(({ block, content }) => {
    const lineHeight =
      block.children.map(({ marks }) => findLineHeightMark(marks)).find(Boolean) ?? undefined;
    return linesOf(plain(content)).map(line => ({ content: line, lineHeight }));
  });
  // The selection may only touch the start of its last block.
  if (lines.length > 1 && !lines[lines.length - 1].content.size) lines.pop();
  return lines;
}

const goesWhole = (node: Node) => node.type.name === 'h' || hasRole(node, 'box');

/** Whether the position is the edge of the text of a block that goes whole. */
function atEdge($pos: ResolvedPos, edge: (depth: number) => number): boolean {
  for (let depth = $pos.depth; depth > 0; depth--) {
    if (goesWhole($pos.node(depth)) && edge(depth) === $pos.pos) return true;
  }
  return false;
}

/**
 * Code is torn by no box: it goes in whole, and with no more than the caret in it the box comes behind it. Answers
 * whether that is more than was selected.
 */
function takeWholeCode(tr: Transaction): boolean {
  const { $from, $to, empty } = tr.selection;
  const [from, to] = [$from, $to].map(({ parent }) => hasRole(parent, 'code'));
  if (!from && !to) return false;
  const end = to ? $to.end() : $to.pos;
  const start = from && !empty ? $from.start() : $from.pos;
  tr.setSelection(TextSelection.create(tr.doc, empty ? end : start, end));
  return !empty && (start < $from.pos || end > $to.pos);
}

/** Puts the text of the selected blocks into one new block, and selects it there, unless it is more than before. */
export function wrapBlocks({ tr, schema }: EditorState, options: WrapOptions): Transaction {
  const { type, create, isClosed = false, trailingAttrs } = options;
  const { p } = schema.nodes;
  const isMore = !isClosed && takeWholeCode(tr);
  extendSelectionToBlockEdges(tr);
  const { doc, selection } = tr;
  let { from, to, $from, $to } = selection;
  const content = [create(selectedLines(doc, from, to))];
  if (isClosed && atEdge($from, depth => $from.start(depth))) from--;
  if (isClosed && atEdge($to, depth => $to.end(depth))) to++;
  $from = doc.resolve(from);
  $to = doc.resolve(to);
  if ($from.nodeBefore) content.unshift(p.create());
  if ($to.nodeAfter) content.push(p.create(trailingAttrs));
  else to = Math.min(to + 1, doc.content.size);
  const open = isClosed ? 0 : 1;
  // A heading or code that begins there would stay behind empty, and keep the box from being made.
  const stays = $from.parent.type.name === 'h' || hasRole($from.parent, 'code');
  const takesBlock = !isClosed && stays && !$from.nodeBefore;
  const slice = new Slice(Fragment.fromArray(content), takesBlock ? 0 : open, open);
  tr.replaceRange(takesBlock ? from - 1 : from, to, slice);

  let found: number | undefined;
  const [inserted] = changedRanges(tr);
  tr.doc.nodesBetween(inserted.from, inserted.to, (node, pos) => {
    if (node.type === type) found ??= pos;
    return found === undefined;
  });
  if (found !== undefined) {
    const end = found + (tr.doc.nodeAt(found)?.nodeSize ?? 2) - 1;
    const $end = tr.doc.resolve(end);
    tr.setSelection(
      isMore ? Selection.near($end, -1) : TextSelection.between(tr.doc.resolve(found + 1), $end),
    );
  }
  return tr.scrollIntoView();
}

/** Puts the content of the selected blocks of the type in their place, with the room that was left around them. */
export function unwrapBlocks({ tr, schema, selection, doc }: EditorState, type: NodeType): Transaction {
  const blocks: { node: Node; pos: number }[] = [];
  for (const { $from, $to } of selection.ranges) {
    doc.nodesBetween($from.pos, $to.pos, (node, pos) => {
      if (node.type === type && !blocks.some(block => block.pos === pos)) blocks.unshift({ node, pos });
      return node.type !== type;
    });
  }
  let { anchor, head } = selection;
  for (const { node, pos } of blocks) {
    const $start = tr.doc.resolve(pos);
    const $end = tr.doc.resolve(pos + node.nodeSize);
    const start = pos - (isSpareLine($start.nodeBefore) ? 2 : 0);
    const end = pos + node.nodeSize + (isSpareLine($end.nodeAfter) ? 2 : 0);
    const content = node.isTextblock
      ? Fragment.fromArray(linesOf(node.content).map(line => schema.nodes.p.create(null, line)))
      : node.content;
    const steps = tr.steps.length;
    tr.replaceWith(start, end, content);
    // A place inside the block moves with its text; a line break in code has become the edge of a paragraph.
    const moved = (at: number) => {
      if (at <= pos || at >= pos + node.nodeSize) return tr.mapping.slice(steps).map(at);
      const inside = at - pos - 1;
      if (!node.isTextblock) return start + inside;
      return start + 1 + inside + linesOf(node.content.cut(0, inside)).length - 1;
    };
    anchor = moved(anchor);
    head = moved(head);
  }
  return tr.setSelection(TextSelection.between(tr.doc.resolve(anchor), tr.doc.resolve(head)));
}

/** Whether an end of the selection lies in a block of the type, or the selection holds one. */
export function selectionTouches({ ranges }: Selection, type: NodeType): boolean {
  const isInside = ($pos: ResolvedPos) => {
    for (let depth = $pos.depth; depth > 0; depth--) if ($pos.node(depth).type === type) return true;
    return false;
  };
  return ranges.some(({ $from, $to }) => {
    let found = isInside($from) || isInside($to);
    if (!found) {
      $from.doc.nodesBetween($from.pos, $to.pos, node => {
        found ||= node.type === type;
        return !found && !node.isTextblock;
      });
    }
    return found;
  });
}
