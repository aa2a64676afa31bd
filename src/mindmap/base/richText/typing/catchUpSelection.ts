import type { Range } from 'slate';
import { IS_NODE_MAP_DIRTY } from 'slate-dom';
import { ReactEditor } from 'slate-react';
import type { RichTextEditor } from '../RichTextEditor';

/** What is selected in the text as the page has it. */
export function rangeOnPage(editor: RichTextEditor): Range | null {
  const selection = document.getSelection();
  const ends = [selection?.anchorNode, selection?.focusNode];
  if (!selection || !ends.every(end => end && ReactEditor.hasDOMNode(editor, end))) return null;
  return ReactEditor.toSlateRange(editor, selection, { exactMatch: false, suppressThrow: true });
}

/**
 * In Safari's engine a selection that begins between two texts begins in the first, and what a letter replaces in the
 * second. The editor would take these for two places, and afterwards select the letter: the next would replace it.
 */
function replacedBy(editor: RichTextEditor, event: InputEvent): Range | null {
  if (event.inputType !== 'insertText' || document.getSelection()?.isCollapsed) return null;
  const [replaced] = event.getTargetRanges();
  return replaced && ReactEditor.toSlateRange(editor, replaced, { exactMatch: false, suppressThrow: true });
}

/**
 * The editor learns of a moved caret with a delay. Whoever edits in its place asks the page first, or
 * would replace what was selected a moment ago.
 */
export function catchUpSelection(editor: RichTextEditor, input?: InputEvent): void {
  // Until an edit is drawn, it is the page that is behind.
  if (IS_NODE_MAP_DIRTY.get(editor) || ReactEditor.isComposing(editor)) return;
  const range = (input && replacedBy(editor, input)) ?? rangeOnPage(editor);
  if (range) editor.select(range);
}
