/*
 * Handles Backspace, Enter and Shift-Enter in plain paragraphs: an indent is reduced first, and
 * only then is a line split or the first one given up for the title. False passes the key on.
 */
import type { Command } from 'prosemirror-state';
import { isHeld, throttledKey } from '../../base/commands/throttledKey';
import { caretIn, isAtStart, isInOneTextblock } from '../../base/document/places';
import { paragraphFor } from '../../base/lists/paragraphs';
import { focusNoteTitle } from '../../base/page/focusNoteTitle';
import { runCommand } from './runCommand';
import { splitParagraphAtCaret } from './splitParagraphAtCaret';

const backspace: Command = (state, dispatch, view) => {
  const $caret = caretIn(state.selection);
  if (!$caret || !isAtStart($caret)) return false;
  const { parent, depth, doc } = $caret;
  if (parent.attrs.indent > 0) return runCommand('outdent', state, dispatch);
  // Only an empty first line at the top level goes, and never the document's only block.
  if (parent.content.size > 0 || depth !== 1 || $caret.index(0) > 0 || doc.childCount === 1) return false;
  // It would go on deleting in the title.
  if (isHeld()) return true;
  // The line is the first block, so it starts at 0, and being empty it ends at 2.
  dispatch?.(state.tr.delete(0, parent.nodeSize));
  // A dry run without dispatch must not move the focus.
  if (dispatch && view) focusNoteTitle(view, true);
  return true;
};

const enter: Command = (state, dispatch, view) => {
  if (!isInOneTextblock(state.selection)) return false;
  const { $from } = state.selection;
  // Enter on an empty indented line steps out by one indent instead of adding another line.
  if ($from.parent.content.size === 0 && paragraphFor($from)?.node.attrs.indent) {
    runCommand('outdent', state, dispatch);
    return true;
  }
  return splitParagraphAtCaret(view, state, dispatch, true);
};

/**
 * On an empty line this declines the key.
 */
const shiftEnter: Command = (state, dispatch, view) =>
  isInOneTextblock(state.selection) &&
  state.selection.$from.parent.content.size > 0 &&
  splitParagraphAtCaret(view, state, dispatch, true);

/** Lines of text: a new one, a smaller indent, the way up into the title. */
export const paragraphKeymap = (): Record<string, Command> => ({
  Backspace: backspace,
  Enter: throttledKey(enter),
  'Shift-Enter': shiftEnter,
});
