import { Path, Range, Transforms } from 'slate';
import { ReactEditor } from 'slate-react';
import type { RichTextEditor } from './RichTextEditor';

/**
 * A key that deletes a word deletes the one that the browser finds: to the editor all up to the next blank would be
 * one, a whole Chinese sentence. At the edge of a line its own rules hold. Answers whether a word was deleted.
 */
export function deleteWord(editor: RichTextEditor, event: InputEvent): boolean {
  if (!/^deleteWord/.test(event.inputType) || !editor.selection || Range.isExpanded(editor.selection))
    return false;
  const [place] = event.getTargetRanges();
  const word = place && ReactEditor.toSlateRange(editor, place, { exactMatch: false, suppressThrow: true });
  if (!word || Range.isCollapsed(word)) return false;
  if (!Path.equals(Path.parent(word.anchor.path), Path.parent(word.focus.path))) return false;
  event.preventDefault();
  Transforms.delete(editor, { at: word });
  return true;
}
