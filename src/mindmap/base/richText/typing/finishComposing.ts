import { flushSync } from 'react-dom';
import { Editor, Point, Range, Transforms } from 'slate';
import {
  EDITOR_TO_PENDING_ACTION,
  EDITOR_TO_PENDING_DIFFS,
  EDITOR_TO_PENDING_SELECTION,
  IS_ANDROID,
  IS_COMPOSING,
  targetRange,
} from 'slate-dom';
import { HistoryEditor } from 'slate-history';
import { ReactEditor } from 'slate-react';
import type { NoteLife } from '../../../../common/note/NoteLife';
import { isAheadOfEditor } from '../blocksAsShown';
import { settleFormat } from '../caretFormat';
import type { RichTextEditor } from '../RichTextEditor';
import { catchUpSelection, rangeOnPage } from './catchUpSelection';
import { interruptWord } from './resumedWord';

/** On Android the editor keeps what the keyboard has written aside, and would take it in only later. */
function takeInPending(editor: RichTextEditor): void {
  const diffs = ReactEditor.androidPendingDiffs(editor) ?? [];
  if (diffs.length === 0) return;
  EDITOR_TO_PENDING_DIFFS.delete(editor);
  EDITOR_TO_PENDING_SELECTION.delete(editor);
  for (const pending of diffs) {
    const place = targetRange(pending);
    const { text } = pending.diff;
    // The keyboard writes the whole word anew with each letter. Undo would take back one, and select the others.
    const before = Editor.string(editor, place);
    const goesOn = text.length > before.length && text.startsWith(before);
    Transforms.select(editor, goesOn ? Range.end(place) : place);
    if (text) Editor.insertText(editor, goesOn ? text.slice(before.length) : text);
    else Editor.deleteFragment(editor);
  }
}

/** Takes in what the keyboard has written, and leaves the caret where the browser has it. */
export function takeInLastWord(editor: RichTextEditor): void {
  const place = rangeOnPage(editor);
  flushSync(() => {
    takeInPending(editor);
    if (place) editor.select(place);
    editor.onChange();
  });
}

/**
 * On Android the editor puts the caret behind each composed letter again and again, some turns later, also once it
 * has been put elsewhere. A letter that has been taken in already leaves it nothing to do. In an empty text that
 * would end the word.
 */
export function takeInLetters(editor: RichTextEditor): void {
  if (!Point.isPoint(EDITOR_TO_PENDING_ACTION.get(editor)?.at)) return;
  const diffs = ReactEditor.androidPendingDiffs(editor) ?? [];
  if (diffs.some(({ path }) => !Editor.string(editor, path))) return;
  EDITOR_TO_PENDING_ACTION.delete(editor);
  takeInLastWord(editor);
}

/**
 * A command that changes the text draws it anew: by then the editor must know where the caret is, and hold
 * the word that is still being composed.
 */
export function finishComposing(editor: RichTextEditor): void {
  catchUpSelection(editor);
  const isAhead = isAheadOfEditor(editor);
  if (isAhead) {
    const field = ReactEditor.toDOMNode(editor, editor);
    flushSync(() => {
      // Only the loss of the focus makes every input method hand its word over.
      interruptWord(editor, () => field.blur());
      IS_COMPOSING.set(editor, false);
      takeInPending(editor);
      field.focus({ preventScroll: true });
      editor.onChange();
    });
  }
  settleFormat(editor);
  // The history takes all changes of one turn for one step: undoing the command would take the word, too.
  if (isAhead) HistoryEditor.setSplittingOnce(editor, true);
}

interface Writing {
  editor?: RichTextEditor;
  life?: NoteLife;
}

/**
 * Runs a change that draws the text anew once the word is over. Safari's engine hands it over in a later turn,
 * and a text that is drawn anew before then loses it, and the word after it too. Answers with what the change
 * says, or true when that is still to come.
 */
export function whenComposed({ editor, life }: Writing, change: () => boolean): boolean {
  if (!editor || !life) return change();
  let isWaiting = ReactEditor.isComposing(editor);
  const field = ReactEditor.toDOMNode(editor, editor);
  const stop = life.listen(field, 'compositionend', () => {
    isWaiting = false;
  });
  finishComposing(editor);
  stop();
  if (!isWaiting) return change();
  const goOn = () => {
    if (!isWaiting) return;
    isWaiting = false;
    finishComposing(editor);
    change();
  };
  life.listen(field, 'compositionend', () => life.setTimeout(goOn));
  // Not every input method says that it has given its word up.
  life.setTimeout(goOn, 200);
  return true;
}

/**
 * The same for a mark. On Android one for the next letters is only remembered, and nothing drawn: the keyboard
 * goes on with its word, and would write the whole of it once more beside one that was ended.
 */
export function whenMarkable(writing: Writing, change: () => boolean): boolean {
  const { editor } = writing;
  if (editor && IS_ANDROID) catchUpSelection(editor);
  const isForNextLetters = IS_ANDROID && editor?.selection && Range.isCollapsed(editor.selection);
  return isForNextLetters ? change() : whenComposed(writing, change);
}
