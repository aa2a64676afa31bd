import { runBrowserCommand } from '../../../common/dom/runBrowserCommand';
import { isSeeminglyEmpty } from '../../base/dom/emptiness';
import { matches } from '../../base/dom/nodeKinds';
import { startContent } from '../../base/dom/walkNodes';
import { indentSelection, outdentSelection, splitListItem } from '../../base/lists/editLists';
import { isSelectionInList } from '../../base/lists/listQueries';
import { emptyParagraph, hasVisibleContent } from '../../base/paragraphs/paragraph';
import { splitParagraph } from '../../base/paragraphs/splitParagraph';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { CaretParking } from './CaretParking';

/** Enter and Tab in the items of lists. */
export class ListListener extends BasePlugin {
  private readonly parking = new CaretParking();

  constructor() {
    super('dravo.listeners.ListListener');
  }

  override handleKeyDown(event: KeyboardEvent): boolean {
    const editor = this.editor!;
    if (!['Enter', 'Tab'].includes(event.key) || !isSelectionInList(editor.getRange(), 'all')) return false;
    editor.dispatchBeforeChange();
    if (!(event.key === 'Tab' ? this.tab(event.shiftKey) : this.enter(event.shiftKey))) return false;
    if (event.key === 'Enter' && !event.shiftKey && CaretParking.isNeeded()) this.parking.park(editor);
    else event.preventDefault();
    editor.dispatchChange();
    editor.dispatchSelectionChangeEvent();
    return true;
  }

  override handleInput(): void {
    this.parking.leave(this.editor!);
  }

  private tab(isBack: boolean): boolean {
    return isBack ? outdentSelection(this.editor!) : indentSelection(this.editor!);
  }

  private enter(staysInItem: boolean): boolean {
    const editor = this.editor!;
    if (!editor.getRange()!.collapsed) runBrowserCommand('delete');
    if (staysInItem) return Boolean(splitParagraph(editor));
    const paragraph = editor.getSelection()?.start.paragraph;
    const first = paragraph && startContent(paragraph);
    const todo = matches(first, '.vq-todo') ? first : null;
    if (!paragraph || !todo) return splitListItem(editor);
    if (!hasVisibleContent(paragraph, { excluding: todo })) {
      todo.remove();
      if (isSeeminglyEmpty(paragraph)) emptyParagraph(paragraph);
      editor.selectStart(paragraph);
      return true;
    }
    const isSplit = splitListItem(editor);
    // From before the check box, Enter has taken that along.
    if (
      editor.getSelection()?.start.paragraph?.querySelector('.vq-todo') &&
      !paragraph.querySelector('.vq-todo')
    )
      return isSplit;
    const next = todo.cloneNode() as Element;
    next.removeAttribute('checked');
    editor.insertNodeAtCursor(next, { selectNode: true });
    return isSplit;
  }
}
