import type { PageCommands } from './pageCapabilities';

/** An editor may answer in text. */
const says = (answer: unknown, word: boolean) => String(answer) === String(word);

export const isWritable = (editor: PageCommands): boolean => says(editor.queryCommandValue('active'), true);

/** Makes the template the note's content; the user can undo it. */
export function applyToEditor(editor: PageCommands, content?: string): void {
  if (!content) throw new Error('Template content not available');
  const isActive = isWritable(editor);
  if (isActive) editor.execCommand('active', false);
  try {
    const command = { content, type: 'vqml', allowUndo: true, editableOnly: false };
    if (says(editor.execCommand('content', command), false)) throw new Error('Template not taken');
  } finally {
    if (isActive) editor.execCommand('active', true);
    editor.execCommand('focus');
  }
}
