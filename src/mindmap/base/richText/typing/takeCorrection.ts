import { flushSync } from 'react-dom';
import { Editor, Range, Transforms } from 'slate';
import { ReactEditor } from 'slate-react';
import type { RichTextEditor } from '../RichTextEditor';

/**
 * What Apple's keyboards correct stands in the place of the old word, in its format, and who writes goes on where
 * they were. As a paste it would come without the format. Answers whether this was a correction.
 */
export function takeCorrection(editor: RichTextEditor, event: InputEvent): boolean {
  if (event.inputType !== 'insertReplacementText') return false;
  const text = event.dataTransfer?.getData('text/plain') || event.data;
  const [place] = event.getTargetRanges();
  const options = { exactMatch: false, suppressThrow: true } as const;
  const word = place && ReactEditor.toSlateRange(editor, place, options);
  if (!word || !text || text.includes('\n')) return false;
  event.preventDefault();
  const { selection } = editor;
  const isAtWord = !selection || Range.includes(word, selection);
  Editor.withoutNormalizing(editor, () => {
    const behind = Editor.pointRef(editor, Range.end(word));
    // The old letters go last, and keep the format until then.
    Transforms.insertText(editor, text, { at: Range.end(word) });
    if (Range.isExpanded(word)) Transforms.delete(editor, { at: word });
    const end = behind.unref();
    if (isAtWord && end) Transforms.select(editor, end);
  });
  // Who corrects several words at once finds the next on the page.
  flushSync(() => editor.onChange());
  return true;
}
