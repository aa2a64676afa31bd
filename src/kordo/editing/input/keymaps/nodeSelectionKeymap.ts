/*
 * Puts a selection step between the caret and a neighbouring block: Backspace or Delete at the
 * line's edge selects a block whose type sets selectOnDelete, rather than removing it. Once a node
 * is selected, Space acts by its type name and Shift-Enter makes a line above it. A command that
 * returns false leaves the key to the keymaps behind this one.
 */
import type { Node, ResolvedPos } from 'prosemirror-model';
import { type Command, NodeSelection, TextSelection } from 'prosemirror-state';
import { clearPastedFormatting } from '../../../base/document/resetBlockFormatting';
import { requestFullsizeOpen } from '../../../base/resources/fullsizePreview';
import { openResource } from '../../../base/resources/openResource';
import { foreignContentToBlocks } from '../../../base/vqml/foreignContent';
import { caretIn, isAtEnd, isAtStart } from './places';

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
    // Returning false only stops the descent, not the walk over siblings, so the check on cell
    // keeps the first match. Positions count from the table's content: with the table at 10, a
    // cell at 1 is at 12 in the note.
    if (cell < 0 && inner.type.spec.tableRole === 'cell') cell = from + 1 + pos;
    return cell < 0;
  });
  if (cell >= 0) dispatch?.(tr.setSelection(TextSelection.near(doc.resolve(cell + 1))).scrollIntoView());
  return true;
};

/**
 * These commands cast the selection unchecked, so they may run only through space, which tests for
 * a NodeSelection first.
 */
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
  return spaceOn[selection.node.type.name]?.(state, dispatch, view) ?? false;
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
    // With Delete, an empty line goes only if such a block is on its other side too.
    const isSpare = isSelectedFirst(beyond) || (side === 'before' && parent.type.name === 'p');
    const goes = parent.content.size === 0 && isSpare;
    if (goes) tr.delete($before.pos, $caret.after());
    // A block before the line keeps its place, but one behind moves up when the line goes: with an
    // empty line from 5 to 7, it is found at 5 afterwards.
    const pos = side === 'before' ? $before.pos - block.nodeSize : goes ? $before.pos : $caret.after();
    dispatch?.(tr.setSelection(NodeSelection.create(tr.doc, pos)).scrollIntoView());
    return true;
  };
}

const lineBefore: Command = ({ selection, schema, tr }, dispatch) => {
  if (!(selection instanceof NodeSelection) || !isSelectedFirst(selection.node)) return false;
  const { from } = selection;
  // The block moves behind the new paragraph, so from + 1 is inside that paragraph.
  tr.insert(from, schema.nodes.p.create());
  dispatch?.(tr.setSelection(TextSelection.create(tr.doc, from + 1)).scrollIntoView());
  return true;
};

/** Blocks that are selected whole: media, tables, pasted pages. */
export const nodeSelectionKeymap = (): Record<string, Command> => ({
  Space: space,
  Backspace: selectBeside('before'),
  Delete: selectBeside('after'),
  'Shift-Enter': lineBefore,
});
