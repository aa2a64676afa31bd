import type { Node, ResolvedPos } from 'prosemirror-model';
import { type EditorState, NodeSelection, TextSelection, type Transaction } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { platform } from '../config/platform';
import { startsWithLine, textAfterBlock } from '../document/places';
import { pluginKeys } from '../editor/pluginKeys';
import { markerGroupAround } from '../schema/markerGroupFinder';
import { hasRole } from '../schema/nodeRoles';
import { pickedCellAround } from '../tables/cellTypeInfo';

/**
 * A selected block in whose place nobody means to put anything: one that the user hasn't chosen, a rule, and a chip in
 * the text, such as a locked word that one has clicked into. On phones a tap selects each.
 */
const isSpared = (state: EditorState, { selection }: Transaction | EditorState = state): boolean =>
  selection instanceof NodeSelection &&
  (platform.getIsMobile() ||
    hasRole(selection.node, 'rule') ||
    selection.node.isInline ||
    selection !== state.selection ||
    pluginKeys.chosenBlock.getState(state) === false);

/** The end of the passage marked in a book that a block would part at this place. */
export function belowPassage($pos: ResolvedPos): number | undefined {
  const passage = markerGroupAround($pos);
  return passage && passage.from < $pos.pos && $pos.pos < passage.to ? passage.to : undefined;
}

/** The end of the table around a cell whose value is picked: the next pick would take the place of a block in there. */
export function belowPickedCell($pos: ResolvedPos, block?: Node): number | undefined {
  const picked = pickedCellAround($pos);
  if (!picked) return;
  // A file joins those that are there, also one that is selected.
  if (picked.type === 'attachment' && hasRole(block, 'attachment'))
    return hasRole($pos.parent, 'cell') ? $pos.pos : undefined;
  const { pos, node } = picked.table;
  return pos + node.nodeSize;
}

/**
 * Where a block has to go that must not take the selection's place: below a passage, below a table whose value is
 * picked there, below a spared one, or below what the latest of the selected cells holds. A transaction that was begun
 * on the state has a selection of its own.
 */
export function placeBelow(
  state: EditorState,
  now: Transaction | EditorState = state,
  block?: Node,
): number | undefined {
  const { selection } = now;
  const isLeft = isSpared(state, now) || selection instanceof CellSelection;
  return (
    belowPassage(selection.$to) ??
    belowPickedCell(selection.$to, block) ??
    (isLeft ? selection.to : undefined)
  );
}

/** Puts the caret into a line of its own below the selected block; a line goes on itself, as does text where none can be. */
function beginLineBelow({ tr, selection, schema }: EditorState): Transaction {
  const { $to, to } = selection;
  const { p } = schema.nodes;
  const isLine = startsWithLine($to.nodeBefore) && $to.nodeBefore!.isTextblock;
  if (!isLine && $to.parent.canReplaceWith($to.index(), $to.index(), p))
    return tr.insert(to, p.create()).setSelection(TextSelection.create(tr.doc, to + 1));
  const text = textAfterBlock(selection);
  return text ? tr.setSelection(text) : tr;
}

/** For what is written while such a block is selected. */
export function writeBelowBlock({ state, dispatch }: EditorView): boolean {
  if (!isSpared(state)) return false;
  dispatch(beginLineBelow(state));
  return true;
}
