/**
 * Draws the note's title row; filled in by the shell. Without an answer it shows where the host wants it: a
 * picture of the note has it in any case.
 */
export const noteHeader: { mount?: (isShown?: boolean) => void; element?: HTMLElement } = {};

/** The title's text area; it may stand in the page that frames this one. */
export const titleField = (): HTMLTextAreaElement | null =>
  noteHeader.element?.querySelector('textarea') ?? null;

export function focusedTitleField(): HTMLTextAreaElement | null {
  const field = titleField();
  return field?.ownerDocument.activeElement === field ? field : null;
}
