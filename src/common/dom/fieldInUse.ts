/** How long, in milliseconds, a lock may last that takes the focus from nobody. */
export const unnoticedLock = 100;

/** The form field that somebody is writing in. */
export function fieldInUse(): HTMLInputElement | HTMLTextAreaElement | null {
  const { activeElement: element } = document;
  return element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement ? element : null;
}
