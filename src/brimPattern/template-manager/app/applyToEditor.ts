import type { PageCommands } from './pageCapabilities';

/** Makes the template the note's content; the user can undo it. */
export function applyToEditor(editor: PageCommands, content?: string): void {
  if (!content) throw new Error('Template content not available');
  const isActive = String(editor.queryCommandValue('active')) === 'true';
  if (isActive) editor.execCommand('active', false);
  try {
    const command = { content, type: 'vqml', allowUndo: true, editableOnly: false };
    if (editor.execCommand('content', command) === false) throw new Error('Template not taken');
  } finally {
    if (isActive) editor.execCommand('active', true);
    editor.execCommand('focus');
  }
}
