/*
 * Puts a template's content into the page's editor and tells whether the user has begun to write
 * in a note. Replacing the content is bracketed: an active editor is made inactive first, and is
 * made active again even when the command fails.
 */
import type { PageCommands } from './pageCapabilities';

const writing = ['beforeinput', 'paste'];

/** An editor may answer in text. */
const says = (answer: unknown, word: boolean) => String(answer) === String(word);

export const isWritable = (editor: PageCommands): boolean => says(editor.queryCommandValue('active'), true);

/** Hears whether the user writes in the note. */
export function watchWriting() {
  const watch = {
    hasWritten: false,
    handleEvent: ({ target }: Event) => {
      // An event's target may be a document or text node, which has no closest.
      if ((target as Element).closest?.('vq-note')) watch.hasWritten = true;
    },
    stop: () => {
      // The capture flag must match the one given on adding, or the listeners would stay.
      for (const type of writing) document.removeEventListener(type, watch, true);
    },
  };
  for (const type of writing) document.addEventListener(type, watch, true);
  return watch;
}

/** Makes the template the note's content; the user can undo it. */
export function applyToEditor(editor: PageCommands, content?: string): void {
  if (!content) throw new Error('Template content not available');
  const isActive = isWritable(editor);
  if (isActive) editor.execCommand('active', false);
  try {
    const command = { content, type: 'vqml', allowUndo: true, editableOnly: false };
    // Only false, as a boolean or as text, is a refusal; an editor that answers nothing has taken
    // it.
    if (says(editor.execCommand('content', command), false)) throw new Error('Template not taken');
  } finally {
    if (isActive) editor.execCommand('active', true);
    editor.execCommand('focus');
  }
}
