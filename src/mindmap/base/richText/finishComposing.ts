import { flushSync } from 'react-dom';
import { Editor, Transforms } from 'slate';
import { EDITOR_TO_PENDING_DIFFS, EDITOR_TO_PENDING_SELECTION, IS_COMPOSING, targetRange } from 'slate-dom';
import { ReactEditor } from 'slate-react';
import { isAheadOfEditor } from './blocksAsShown';
import { catchUpSelection } from './catchUpSelection';
import type { RichTextEditor } from './RichTextEditor';

/** On Android the editor keeps what the keyboard has written aside, and would take it in only later. */
function takeInPending(editor: RichTextEditor): void {
  const diffs = ReactEditor.androidPendingDiffs(editor) ?? [];
  if (diffs.length === 0) return;
  EDITOR_TO_PENDING_DIFFS.delete(editor);
  EDITOR_TO_PENDING_SELECTION.delete(editor);
  for (const pending of diffs) {
    Transforms.select(editor, targetRange(pending));
    if (pending.diff.text) Editor.insertText(editor, pending.diff.text);
    else Editor.deleteFragment(editor);
  }
}

/**
 * A command that changes the text draws it anew: by then the editor must know where the caret is, and hold
 * the word that is still being composed.
 */
export function finishComposing(editor: RichTextEditor): void {
  catchUpSelection(editor);
  if (!isAheadOfEditor(editor)) return;
  const field = ReactEditor.toDOMNode(editor, editor);
  flushSync(() => {
    // Only the loss of the focus makes every input method hand its word over.
    field.blur();
    IS_COMPOSING.set(editor, false);
    takeInPending(editor);
    field.focus({ preventScroll: true });
    editor.onChange();
  });
}
