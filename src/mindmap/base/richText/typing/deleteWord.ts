import { Path, Range, Transforms } from 'slate';
import { ReactEditor } from 'slate-react';
import type { RichTextEditor } from '../RichTextEditor';

/**
 * A key that deletes a word deletes the one that the browser finds: to the editor all up to the next blank would be
 * one, a whole Chinese sentence. Safari's engine tells of the rest of a line, which Control+K deletes on a Mac, as of a
 * letter. At the edge of a line the editor's own rules hold. Answers whether something was deleted.
 */
export function deleteWord(editor: RichTextEditor, event: InputEvent): boolean {
  const isMeant = /^delete(Word|ContentForward)/.test(event.inputType);
  if (!isMeant || !editor.selection || Range.isExpanded(editor.selection)) return false;
  const [place] = event.getTargetRanges();
  const word = place && ReactEditor.toSlateRange(editor, place, { exactMatch: false, suppressThrow: true });
  if (!word || Range.isCollapsed(word)) return false;
  if (!Path.equals(Path.parent(word.anchor.path), Path.parent(word.focus.path))) return false;
  event.preventDefault();
  Transforms.delete(editor, { at: word });
  return true;
}
