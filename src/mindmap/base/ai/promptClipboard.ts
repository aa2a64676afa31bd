import { cutTo } from '../../../common/text/cutTo';

export const longestPrompt = 200;

export const aiDialog = (): HTMLElement | null => document.getElementById('AI-Modal');

/** The host's clipboard commands mean the dialog while the selection is in it. */
export function isInAIDialog(): boolean {
  const dialog = aiDialog();
  const anchor = document.getSelection()?.anchorNode ?? null;
  return Boolean(dialog && (dialog.contains(anchor) || dialog.contains(document.activeElement)));
}

export function copyFromPrompt(): { plain: string; html: string } {
  const field = document.activeElement;
  // Not every web view counts a field's text as selected in the page.
  const plain =
    field instanceof HTMLTextAreaElement
      ? field.value.slice(field.selectionStart, field.selectionEnd)
      : (document.getSelection()?.toString() ?? '');
  return { plain, html: '' };
}

/** Puts text at the prompt's caret, as much as it holds. False while the prompt is locked. */
export function pasteIntoPrompt(text: string): boolean {
  const field = aiDialog()?.querySelector('textarea');
  if (!field || field.disabled) return false;
  // By the length of other line ends the caret would go too far.
  field.setRangeText(text.replace(/\r\n?/g, '\n'), field.selectionStart, field.selectionEnd, 'end');
  const { value } = field;
  if (value.length > longestPrompt) field.setRangeText('', cutTo(value, longestPrompt).length, value.length);
  field.dispatchEvent(new Event('input', { bubbles: true }));
  return true;
}
