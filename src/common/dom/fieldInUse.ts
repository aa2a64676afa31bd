/** The form field that somebody is writing in. */
export function fieldInUse(): HTMLInputElement | HTMLTextAreaElement | null {
  const { activeElement: element } = document;
  return element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement ? element : null;
}
