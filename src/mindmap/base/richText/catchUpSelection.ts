import { IS_NODE_MAP_DIRTY } from 'slate-dom';
import { ReactEditor } from 'slate-react';
import type { RichTextEditor } from './RichTextEditor';

/**
 * The editor learns of a moved caret with a delay. Whoever edits in its place asks the page first, or
 * would replace what was selected a moment ago.
 */
export function catchUpSelection(editor: RichTextEditor): void {
  const selection = document.getSelection();
  // Until an edit is drawn, it is the page that is behind.
  if (!selection?.rangeCount || IS_NODE_MAP_DIRTY.get(editor) || ReactEditor.isComposing(editor)) return;
  const ends = [selection.anchorNode, selection.focusNode];
  if (!ends.every(end => end && ReactEditor.hasDOMNode(editor, end))) return;
  const range = ReactEditor.toSlateRange(editor, selection, { exactMatch: false, suppressThrow: true });
  if (range) editor.select(range);
}
