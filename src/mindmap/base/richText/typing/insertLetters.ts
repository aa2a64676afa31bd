import { COPY_PLACEHOLDER } from '../../../../common/text/mindMapMarks';
import type { RichTextEditor } from '../RichTextEditor';

/** From a keyboard's own clipboard cut nodes and lines come as letters, too, and lines with one too many. */
export function insertLetters(editor: RichTextEditor, letters: string): void {
  if (letters === '\n') editor.insertBreak();
  else if (!letters.includes('\n') && !letters.includes(COPY_PLACEHOLDER)) editor.insertText(letters);
  else {
    const pasted = new DataTransfer();
    pasted.setData('text/plain', letters.replace(/\n$/, ''));
    editor.insertData(pasted);
  }
}
