import { isEmpty } from '../../../base/dom/emptiness';
import type { Editor } from '../../../base/editor/Editor';
import { paragraphFor } from '../../../base/paragraphs/paragraph';
import { itemAllowedInRange } from '../../../base/structure/structureRules';
import { normalizeDOMPlacement } from './normalizeTable';

/** Whether a block that is no text may come in at the selection. */
export function isBlockAllowed(editor: Editor): boolean {
  const range = editor.getRange();
  if (!range || !editor.field.contains(range.commonAncestorContainer)) return false;
  return itemAllowedInRange('TABLE', range);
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
