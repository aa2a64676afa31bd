import type { ResolvedPos } from 'prosemirror-model';
import {
  type EditorState,
  NodeSelection,
  type Selection,
  TextSelection,
  type Transaction,
} from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { platform } from '../config/platform';
import { startsWithLine, textAfterBlock } from '../document/places';
import { markerGroupAround } from '../schema/markerGroupFinder';
import { hasRole } from '../schema/nodeRoles';

const unasked = new WeakSet<Selection>();

/** Selects something for want of text: a block that nobody has chosen isn't replaced by the next letter. */
export function unaskedSelection<T extends Selection>(selection: T): T {
  unasked.add(selection);
  return selection;
}

/** Who presses the mouse on a block that is selected already means it. */
export const askForSelection = (selection: Selection): void => void unasked.delete(selection);

/**
 * Remembers a block that is selected only since the note has changed: what was selected beside it is gone, or undo has
 * brought it back.
 */
export function followSelection(
  { docChanged, mapping }: Transaction,
  before: Selection,
  after: Selection,
): void {
  if (!(after instanceof NodeSelection)) return;
  const { pos, deleted } = mapping.mapResult(before.from);
  const isSame = before instanceof NodeSelection && !deleted && pos === after.from;
  if (isSame ? unasked.has(before) : docChanged) unasked.add(after);
}

/**
 * A selected block in whose place nobody means to put anything: on phones a tap selects each, and a rule is selected as
 * soon as it is typed.
 */
const isSpared = (selection: Selection): selection is NodeSelection =>
  selection instanceof NodeSelection &&
  (platform.getIsMobile() || hasRole(selection.node, 'rule') || unasked.has(selection));

/** The end of the passage marked in a book that a block would part at this place. */
export function belowPassage($pos: ResolvedPos): number | undefined {
  const passage = markerGroupAround($pos);
  return passage && passage.from < $pos.pos && $pos.pos < passage.to ? passage.to : undefined;
}

/** Where a block has to go that must not take the selection's place: below a spared one, or below a passage. */
export const placeBelow = (selection: Selection): number | undefined =>
  isSpared(selection) ? selection.to : belowPassage(selection.$to);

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
  if (!isSpared(state.selection)) return false;
  dispatch(beginLineBelow(state));
  return true;
}

/** A menu or panel that has selected a block is done with it: the next letter would take its place. */
export function leaveBlock({ state, dispatch }: EditorView): void {
  if (!(state.selection instanceof NodeSelection)) return;
  const text = textAfterBlock(state.selection);
  dispatch(text ? state.tr.setSelection(text) : beginLineBelow(state));
}
