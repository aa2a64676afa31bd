import { selectTextblockStart } from 'prosemirror-commands';
import type { ResolvedPos } from 'prosemirror-model';
import { type Command, Selection, TextSelection } from 'prosemirror-state';
import { CellSelection, cellAround } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { isAtEnd, isAtStart } from '../../base/document/places';
import { takeInSelection } from '../../base/editor/frameworkInternals';
import { hasRole } from '../../base/schema/nodeRoles';
import { spareBox } from '../../base/writer/spareBox';
import {
  edgeBehindBlock,
  elementAt,
  isApple,
  lineFrom,
  nodeAt,
  outside,
  type Side,
  select,
} from './caretSteps';

/** A block without text is the framework's to select. */
function toNextLine(view: EditorView, side: Side): boolean {
  const head = lineFrom(view, outside(view.state.selection.$head, side), side, false);
  return head !== null && select(view, head, head);
}

/** Out of a line, and of the list or box that ends with it. */
function besideBlock($head: ResolvedPos, side: Side): ResolvedPos {
  let $pos = outside($head, side);
  while (hasRole($pos.parent, 'item', 'list', 'box') && !nodeAt($pos, side)) $pos = outside($pos, side);
  return $pos;
}

/** Takes in all up to the next line, or to the note's edge; or gives it back. */
function extend(view: EditorView, side: Side): boolean {
  const { doc, selection } = view.state;
  const { $head, anchor } = selection;
  let $from = $head.parent.inlineContent ? besideBlock($head, side) : $head;
  const block = nodeAt($from, side);
  // A selection that ends in a table would take it in again.
  if (block && hasRole(block, 'table') && Math.sign(anchor - $head.pos) === side)
    $from = doc.resolve($from.pos + side * block.nodeSize);
  const head = lineFrom(view, $from, side, true) ?? edgeBehindBlock(view, side);
  // Beside a block the web view would put the selection's end anywhere.
  return head === null ? !$head.parent.inlineContent : select(view, anchor, head);
}

/** Whether the next text on that side is code, or only blocks without a line are left there. */
function hasNoLineNext(view: EditorView, $head: ResolvedPos, side: Side): boolean {
  const next = Selection.findFrom(outside($head, side), side, true);
  return next ? hasRole(next.$head.parent, 'code') : edgeBehindBlock(view, side) !== null;
}

/** The web view finds no way out past a check box or a date, and extends no selection over a block of ours. */
function isBarred(view: EditorView, $head: ResolvedPos, side: Side, extendsSelection: boolean): boolean {
  const last = side < 0 ? $head.nodeAfter : $head.nodeBefore;
  if (last && !last.isText) return true;
  // Its way through a long folded section takes seconds.
  const next = side > 0 && view.nodeDOM($head.after());
  if (next instanceof Element && next.classList.contains('hiddenBlock')) return true;
  if (!extendsSelection) return false;
  if (hasNoLineNext(view, $head, side)) return true;
  const block = nodeAt(besideBlock($head, side), side);
  return block !== null && !hasRole(block, 'line', 'list', 'box');
}

/** Who selects the last words of a cell with a key too many doesn't mean the whole cell. */
function leavesCell({ $anchor, $head }: Selection, side: Side): boolean {
  const cell = cellAround($head)?.pos;
  const next = Selection.findFrom(outside($head, side), side, true);
  return (
    cell !== undefined && cellAround($anchor)?.pos === cell && cell !== (next && cellAround(next.$head)?.pos)
  );
}

/** The table's own keys have found no further cell: the web view would put a caret somewhere beside them. */
const isAtTableEdge = (selection: Selection): boolean => selection instanceof CellSelection;

/**
 * Out of a line by its start or its end. Going back, the web view would stop beside what only decorates the
 * line, which is the same place in the note, and never get further.
 */
const stepOut =
  (arrow: 'left' | 'right', { extendsSelection = false, byWord = false } = {}): Command =>
  ({ selection }, _dispatch, view) => {
    const { $head, empty } = selection;
    if (extendsSelection && isAtTableEdge(selection)) return true;
    if (!view || !(selection instanceof TextSelection)) return false;
    const isWhole = !empty && !extendsSelection;
    if (isWhole && !byWord) return false;
    const isLine = hasRole($head.parent, 'line');
    if ($head.parent.isTextblock && !(isLine && (isAtStart($head) || isAtEnd($head)))) return false;
    const isLeftToRight = getComputedStyle(elementAt(view, $head.pos)).direction === 'ltr';
    const side = isLeftToRight === (arrow === 'left') ? -1 : 1;
    if (!isLine) return extendsSelection && extend(view, side);
    if (!(side < 0 ? isAtStart : isAtEnd)($head)) return false;
    if (extendsSelection && byWord && leavesCell(selection, side)) return true;
    // At the note's edge the web view would leave the text selected, and the next letter would replace it.
    if (isWhole) return !Selection.findFrom(outside($head, side), side) && select(view, $head.pos, $head.pos);
    const isStuck =
      (side < 0 && (!byWord || isAtEnd($head))) || isBarred(view, $head, side, extendsSelection);
    return isStuck && (extendsSelection ? extend : toNextLine)(view, side);
  };

/**
 * Apple's keys to a row's edge. Beside a picture the framework would select that, for the next letter to replace, and
 * beside a chip or a check box no more than this.
 */
const toRowEdge =
  (arrow: 'left' | 'right', alter = 'move'): Command =>
  ({ selection }, _dispatch, view) => {
    if (!view || !(selection instanceof TextSelection)) return false;
    document.getSelection()!.modify(alter, arrow, 'lineboundary');
    takeInSelection(view);
    view.dispatch(view.state.tr.scrollIntoView());
    return true;
  };

/** A selection takes in code as a whole: the code's own editor has no place for one of its ends. */
const extendByRow =
  (side: Side): Command =>
  ({ selection }, _dispatch, view) => {
    const { $head } = selection;
    if (isAtTableEdge(selection)) return true;
    if (!view || !(selection instanceof TextSelection)) return false;
    if (!$head.parent.inlineContent) return extend(view, side);
    if (!hasRole($head.parent, 'line')) return false;
    return hasNoLineNext(view, $head, side) && isOnOuterRow(view, $head, side) && extend(view, side);
  };

/** The web view goes as far as the paragraph's own edge. */
const extendByParagraph =
  (side: Side): Command =>
  (state, dispatch, view) =>
    (side < 0 ? isAtStart : isAtEnd)(state.selection.$head) && extendByRow(side)(state, dispatch, view);

/** A wrapped line has more than one row. */
function isOnOuterRow(view: EditorView, $head: ResolvedPos, side: Side): boolean {
  const here = view.coordsAtPos($head.pos);
  const edge = view.coordsAtPos(side < 0 ? $head.start() : $head.end());
  return here.top < edge.bottom - 1 && edge.top < here.bottom - 1;
}

/** Behind a task's box: from before it, Apple's key that deletes the rest of the line does nothing. */
const toWords: Command = (state, dispatch, view) =>
  selectTextblockStart(state, dispatch) && !!view && spareBox(view);

const word = isApple ? 'Alt' : 'Ctrl';

export const lineEdgeKeymap: Record<string, Command> = {
  ...(isApple && { 'Ctrl-a': toWords }),
  ArrowLeft: stepOut('left'),
  ArrowRight: stepOut('right'),
  'Shift-ArrowLeft': stepOut('left', { extendsSelection: true }),
  'Shift-ArrowRight': stepOut('right', { extendsSelection: true }),
  [`${word}-ArrowLeft`]: stepOut('left', { byWord: true }),
  [`${word}-ArrowRight`]: stepOut('right', { byWord: true }),
  [`Shift-${word}-ArrowLeft`]: stepOut('left', { extendsSelection: true, byWord: true }),
  [`Shift-${word}-ArrowRight`]: stepOut('right', { extendsSelection: true, byWord: true }),
  'Meta-ArrowLeft': toRowEdge('left'),
  'Meta-ArrowRight': toRowEdge('right'),
  'Shift-Meta-ArrowLeft': toRowEdge('left', 'extend'),
  'Shift-Meta-ArrowRight': toRowEdge('right', 'extend'),
  'Shift-ArrowUp': extendByRow(-1),
  'Shift-ArrowDown': extendByRow(1),
  [`Shift-${word}-ArrowUp`]: extendByParagraph(-1),
  [`Shift-${word}-ArrowDown`]: extendByParagraph(1),
};
