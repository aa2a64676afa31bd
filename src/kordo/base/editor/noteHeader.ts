import { editorConfig } from '../config/editorConfig';
import { noteLives } from './noteLives';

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

/** Puts the caret behind the title; when the row is only just being drawn, as soon as it is. */
export function focusTitle(): void {
  const field = titleField();
  field?.focus();
  field?.setSelectionRange(field.value.length, field.value.length);
  const { activeElement } = document;
  // Who has gone into the note meanwhile stays there.
  const goOn = () => [activeElement, document.body].includes(document.activeElement) && focusTitle();
  // A note that was opened or unlocked in the same go gets a field of its own right after this.
  queueMicrotask(() => titleField() !== field && goOn());
  const { element } = noteHeader;
  if (element && !element.firstChild && editorConfig.getConfig().showNoteHeader) {
    const drawn = new MutationObserver(() => {
      drawn.disconnect();
      goOn();
    });
    drawn.observe(element, { childList: true });
    noteLives.current.onEnd(() => drawn.disconnect());
  }
}
