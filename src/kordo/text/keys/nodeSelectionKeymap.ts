import { chainCommands } from 'prosemirror-commands';
import type { Node, ResolvedPos } from 'prosemirror-model';
import {
  type Command,
  NodeSelection,
  type Selection,
  TextSelection,
  type Transaction,
} from 'prosemirror-state';
import { isHeld } from '../../base/commands/throttledKey';
import { caretIn, isAtEnd, isAtStart } from '../../base/document/places';
import { clearPastedFormatting } from '../../base/document/resetBlockFormatting';
import { requestFullsizeOpen } from '../../base/resources/fullsizePreview';
import { openResource } from '../../base/resources/openResource';
import { hasRole } from '../../base/schema/nodeRoles';
import { deleteSelected } from '../../base/tables/stayInCell';
import { foreignContentToBlocks } from '../../base/vqml/foreignContent';
import { anchorFor, edgeBehindBlock, isApple, lineFrom, type Side, select } from './caretSteps';

const open: Command = ({ selection }, _dispatch, view) =>
  !!view && openResource(view, (selection as NodeSelection).node, 'space');

const unfold: Command = ({ selection, tr }, dispatch) => {
  const { from } = selection;
  if (!foreignContentToBlocks(tr, from)) return false;
  clearPastedFormatting(tr, from, from + 1);
  dispatch?.(tr.scrollIntoView());
  return true;
};

const enterTable: Command = ({ selection, tr, doc }, dispatch) => {
  const { from, node } = selection as NodeSelection;
  let cell = -1;
  node.descendants((inner, pos) => {
    if (cell < 0 && inner.type.spec.tableRole === 'cell') cell = from + 1 + pos;
    return cell < 0;
  });
  if (cell >= 0) dispatch?.(tr.setSelection(TextSelection.near(doc.resolve(cell + 1))).scrollIntoView());
  return true;
};

const spaceOn: { readonly [type: string]: Command } = {
  image: ({ selection }, _dispatch, view) => !!view && requestFullsizeOpen(view, selection as NodeSelection),
  file: open,
  video: open,
  audio: open,
  foreigncontent: unfold,
  table: enterTable,
};

const space: Command = (state, dispatch, view) => {
  const { selection } = state;
  if (!(selection instanceof NodeSelection)) return false;
  const act = spaceOn[selection.node.type.name];
  // Held down, it would ask the host for the same again and again.
  return !!act && (isHeld() || act(state, dispatch, view));
};

const isSelectedFirst = (node: Node | null | undefined): node is Node => !!node?.type.spec.selectOnDelete;

/** Selects the block beside the caret's line before it can be deleted; an empty line between goes. */
function selectBeside(side: 'before' | 'after'): Command {
  const isReached = side === 'before' ? isAtStart : isAtEnd;
  return ({ selection, doc, tr }, dispatch) => {
    const $caret = caretIn(selection);
    if (!$caret?.depth || !isReached($caret)) return false;
    const { parent } = $caret;
    const $before: ResolvedPos = doc.resolve($caret.before());
    const { nodeBefore } = $before;
    const { nodeAfter } = doc.resolve($caret.after());
    const [block, beyond] = side === 'before' ? [nodeBefore, nodeAfter] : [nodeAfter, nodeBefore];
    if (!isSelectedFirst(block)) return false;
    const isSpare = isSelectedFirst(beyond) || (side === 'before' && parent.type.name === 'p');
    const goes = parent.content.size === 0 && isSpare;
    if (goes) tr.delete($before.pos, $caret.after());
    const pos = side === 'before' ? $before.pos - block.nodeSize : goes ? $before.pos : $caret.after();
    dispatch?.(tr.setSelection(NodeSelection.create(tr.doc, pos)).scrollIntoView());
    return true;
  };
}

const selectedBlock = (selection: Selection): Node | null =>
  selection instanceof NodeSelection && selection.node.isBlock ? selection.node : null;

function withLineAt(tr: Transaction, pos: number): Transaction {
  tr.insert(pos, tr.doc.type.schema.nodes.p.create());
  return tr.setSelection(TextSelection.create(tr.doc, pos + 1)).scrollIntoView();
}

const lineBefore: Command = ({ selection, tr }, dispatch) => {
  const block = selectedBlock(selection);
  if (!isSelectedFirst(block) && !hasRole(block, 'rule')) return false;
  dispatch?.(withLineAt(tr, selection.from));
  return true;
};

/** Below a block that ends the note the writer goes on, as below code or a table, also from a selection up to there. */
const lineAtEnd: Command = ({ selection, doc, tr }, dispatch) => {
  const takesBlockIn =
    selectedBlock(selection) || (!selection.empty && !hasRole(doc.lastChild, 'line', 'list', 'box'));
  if (!takesBlockIn || selection.to < doc.content.size) return false;
  dispatch?.(withLineAt(tr, selection.to));
  return true;
};

/** The right arrow leads into a last table, but would leave other blocks selected. */
const lineBehindEnd: Command = (state, dispatch, view) =>
  !selectedBlock(state.selection) &&
  !hasRole(state.doc.lastChild, 'table') &&
  lineAtEnd(state, dispatch, view);

/** A selection that has taken in a table, or a picture at the note's edge, ends in no line that could be split. */
const enterOverBlocks: Command = ({ selection, tr }, dispatch) => {
  const { $from, $to } = selection;
  if (!(selection instanceof TextSelection) || ($from.parent.inlineContent && $to.parent.inlineContent))
    return false;
  tr.delete($from.pos, $to.pos);
  const $rest = tr.doc.resolve($from.pos);
  dispatch?.(withLineAt(tr, $rest.parent.inlineContent ? $rest.after() : $rest.pos));
  return true;
};

/** The web view knows nothing of a selected block: it would select from the text below it. */
const extendFromBlock =
  (side: Side): Command =>
  ({ selection }, _dispatch, view) => {
    if (!view || !selectedBlock(selection)) return false;
    const $edge = side < 0 ? selection.$from : selection.$to;
    const head = lineFrom(view, $edge, side, true) ?? edgeBehindBlock(view, side);
    return head === null || head === $edge.pos || select(view, anchorFor(selection, side), head);
  };

/** It would also leave a table selected, for the next letter to replace. Apple's keys only scroll. */
const toLineEdge =
  (side: Side): Command =>
  ({ selection }, _dispatch, view) => {
    if (!view || isApple || !selectedBlock(selection)) return false;
    const head = lineFrom(view, side < 0 ? selection.$from : selection.$to, side, true);
    return head !== null && select(view, head, head);
  };

const staysOnBlock: Command = ({ selection }) => !!selectedBlock(selection);

const deleteAtCellEnd: Command = (state, dispatch) => {
  const { $to } = state.selection;
  const endsCell = selectedBlock(state.selection) && hasRole($to.parent, 'cell') && !$to.nodeAfter;
  return !!endsCell && deleteSelected(state, dispatch);
};

/** Blocks that are selected whole: media, tables, pasted pages. */
export const nodeSelectionKeymap = (): Record<string, Command> => ({
  Space: space,
  Backspace: chainCommands(selectBeside('before'), deleteAtCellEnd),
  Delete: chainCommands(selectBeside('after'), deleteAtCellEnd),
  ArrowDown: lineAtEnd,
  ArrowRight: lineBehindEnd,
  'Shift-ArrowLeft': extendFromBlock(-1),
  'Shift-ArrowUp': extendFromBlock(-1),
  'Shift-ArrowRight': extendFromBlock(1),
  'Shift-ArrowDown': extendFromBlock(1),
  Home: toLineEdge(-1),
  End: toLineEdge(1),
  'Shift-Home': staysOnBlock,
  'Shift-End': staysOnBlock,
  Enter: enterOverBlocks,
  'Shift-Enter': chainCommands(lineBefore, enterOverBlocks),
});
