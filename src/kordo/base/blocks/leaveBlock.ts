import type { ResolvedPos } from 'prosemirror-model';
import {
  type EditorState,
  NodeSelection,
  Selection,
  TextSelection,
  type Transaction,
} from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { platform } from '../config/platform';
import { startsWithLine, textAfterBlock } from '../document/places';
import { trimSelectionRange } from '../document/selectionRanges';
import { pluginKeys } from '../editor/pluginKeys';
import { markerGroupAround } from '../schema/markerGroupFinder';
import { hasRole } from '../schema/nodeRoles';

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

/**
 * Where a block has to go that must not take the selection's place: below a passage, below a spared one, or below what
 * the latest of the selected cells holds. A transaction that was begun on the state has a selection of its own.
 */
export function placeBelow(state: EditorState, now: Transaction | EditorState = state): number | undefined {
  const { selection } = now;
  const isLeft = isSpared(state, now) || selection instanceof CellSelection;
  return belowPassage(selection.$to) ?? (isLeft ? selection.to : undefined);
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

/** A panel about a block of that type is closed: one writes on in the note, beside the block. */
export function goOnBeside(view: EditorView, type: string): void {
  const { selection, tr } = view.state;
  if (selection instanceof NodeSelection && selection.node.type.name === type) view.dispatch(leaveBlock(tr));
  view.focus();
}

/**
 * A handle, menu or panel is done with what it had selected: one writes on at the end of that block, of the item's own
 * line, or beside what holds no text.
 */
export function leaveBlock(tr: Transaction): Transaction {
  const { selection, doc } = tr;
  if (selection instanceof NodeSelection) {
    const text = textAfterBlock(selection);
    return text ? tr.setSelection(text) : tr;
  }
  const line = selection.empty ? null : Selection.findFrom(selection.$from, 1, true);
  return line ? tr.setSelection(TextSelection.create(doc, line.$from.end())) : tr;
}

/**
 * What was to be done with the selected text or cells is done, or can't be: one writes on behind them. That isn't the
 * next line, where a selection of whole lines ends.
 */
export function leaveText(tr: Transaction, end?: number): Transaction {
  const { selection, doc } = tr;
  if (selection instanceof NodeSelection) return tr;
  const ends = selection.ranges.map(range => trimSelectionRange(range).$to.pos);
  return tr.setSelection(Selection.findFrom(doc.resolve(end ?? Math.max(...ends)), -1, true) ?? selection);
}
