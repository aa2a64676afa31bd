import { isEmpty } from '../../base/dom/emptiness';
import { closest } from '../../base/dom/walkNodes';
import type { Editor } from '../../base/editor/Editor';
import { paragraphFor } from '../../base/paragraphs/paragraph';
import { normalizeDOMPlacement } from './normalizeTable';

/** Where a block of its own has no place. */
const closedPlaces = 'ul, ol, table, vq-table, .vq-code, .vq-crypt-revealed, .vq-media';

export function isBlockAllowed(editor: Editor): boolean {
  const range = editor.getRange();
  if (!range || !editor.field.contains(range.commonAncestorContainer)) return false;
  return [range.startContainer, range.endContainer].every(node => !closest(node, closedPlaces));
}

/** Puts the block into an empty paragraph at the caret, and parts a line around it. */
export function insertBlock(editor: Editor, block: HTMLElement): void {
  if (!editor.getRange()?.collapsed) editor.execCommand('delete');
  const paragraph = () => paragraphFor(editor.getRange()?.startContainer);
  for (const cursorPosition of ['original', 'new'])
    if (!isEmpty(paragraph())) editor.execCommand('insertparagraph', { cursorPosition });
  const place = paragraph();
  if (place && place !== editor.field) place.replaceWith(block);
  else editor.field.append(block);
  normalizeDOMPlacement(block);
}
