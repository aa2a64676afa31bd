import { noteLives } from './noteLives';

/**
 * Whoever had to leave a composed word goes on where they were. Before the input method has heard of it, the word would
 * come along and stand there twice.
 */
export function writeOnSoon(editor: { focus(): void }): void {
  noteLives.current.setTimeout(() => {
    if (document.activeElement === document.body) editor.focus();
  }, 100);
}
