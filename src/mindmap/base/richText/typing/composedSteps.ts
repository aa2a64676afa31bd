import type { RichTextEditor } from '../RichTextEditor';

const progressOf = ({ history: { undos } }: RichTextEditor) => ({
  steps: undos.length,
  changes: undos.at(-1)?.operations.length ?? 0,
});

/** How far the history had come when a phone's keyboard began its word. */
const begun = new WeakMap<RichTextEditor, ReturnType<typeof progressOf>>();

export function beginWord(editor: RichTextEditor): void {
  begun.set(editor, progressOf(editor));
}

export function endWord(editor: RichTextEditor): void {
  begun.delete(editor);
}

/** Whether the newest step has letters of that word: what the keyboard makes of them belongs to it. */
export function isInWord(editor: RichTextEditor): boolean {
  const before = begun.get(editor);
  if (!before) return false;
  const { steps, changes } = progressOf(editor);
  return steps > before.steps || (steps === before.steps && changes > before.changes);
}
