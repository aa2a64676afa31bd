/*
 * Handles Enter at two moments. On keydown, a selection with both ends in one table element is
 * replaced by a new paragraph, and the browser's own action is stopped. Any other Enter goes on to
 * the browser, and before its paragraph or line break is inserted, holdBlanks gets the current
 * range.
 */
import { holdBlanks } from '../../base/dom/mendBlanks';
import { isVqtable } from '../../base/dom/nodeKinds';
import { createParagraph } from '../../base/paragraphs/paragraph';
import { BasePlugin } from '../../base/plugins/BasePlugin';

/** Enter puts an empty line in the place of a table that is selected as a whole. */
export class EnterListener extends BasePlugin {
  constructor() {
    super('dravo.listeners.EnterListener');
  }

  override handleBeforeInput({ inputType }: InputEvent): void {
    const range = /^insert(?:Paragraph|LineBreak)$/.test(inputType) && this.editor!.getRange();
    if (range) holdBlanks(range, true);
  }

  override handleKeyDown(event: KeyboardEvent): boolean {
    const range = event.key === 'Enter' && this.editor!.getRange();
    if (!range || range.collapsed) return false;
    // Ends in two different containers, or within a cell's text, leave the table alone.
    if (range.startContainer !== range.endContainer || !isVqtable(range.startContainer)) return false;
    const paragraph = createParagraph();
    range.startContainer.replaceWith(paragraph);
    this.editor!.selection.selectContent(paragraph, true);
    this.editor!.dispatchChange();
    event.preventDefault();
    return true;
  }
}
