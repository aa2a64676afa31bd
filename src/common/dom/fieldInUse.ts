/** The form field that somebody is writing in. */
export function fieldInUse(): HTMLInputElement | HTMLTextAreaElement | null {
  const { activeElement: element } = document;
  return element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement ? element : null;
}

/**
 * Whether somebody is writing in one that outlasts a lock of a moment. A picker takes what is typed in it when it
 * closes, and goes while that can still be written.
 */
export const isInLastingField = (): boolean => fieldInUse()?.closest('[data-picker]') === null;
