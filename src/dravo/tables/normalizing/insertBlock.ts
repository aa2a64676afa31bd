import { isEmptyContent } from '../../base/dom/emptiness';
import type { Editor } from '../../base/editor/Editor';
import { paragraphFor } from '../../base/paragraphs/paragraph';
import { normalize } from '../../base/range/normalize';
import { replaceSelection } from '../../base/range/selected';
import { itemAllowedInRange } from '../../base/structure/structureRules';
import { formattingAt } from '../../base/styles/CaretFormat';
import { normalizeDOMPlacement } from './normalizeTable';

/** Whether a block that is no text may come in at the selection. */
export function isBlockAllowed(editor: Editor): boolean {
  const range = editor.getRange();
  if (editor.readOnly || !range || !editor.field.contains(range.commonAncestorContainer)) return false;
  return itemAllowedInRange('TABLE', range);
}

/** Puts the block into an empty paragraph at the caret, and parts a line around it. `fill` is given the formatting at the caret. */
export function insertBlock(
  editor: Editor,
  block: HTMLElement,
  fill?: (formatting: HTMLElement[]) => void,
): void {
  editor.enterEditMode();
  replaceSelection(editor);
  const range = normalize(editor.getRange());
  if (range) fill?.(formattingAt(range.startContainer));
  const paragraph = () => paragraphFor(editor.getRange()?.startContainer);
  for (const cursorPosition of ['original', 'new'])
    if (!isEmptyContent(paragraph())) editor.execCommand('insertparagraph', { cursorPosition });
  const place = paragraph();
  if (!place || place === editor.field) editor.field.append(block);
  else if (isEmptyContent(place)) place.replaceWith(block);
  else place.after(block);
  normalizeDOMPlacement(block);
}
