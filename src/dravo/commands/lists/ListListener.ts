import { runBrowserCommand } from '../../../common/dom/runBrowserCommand';
import { isSeeminglyEmpty } from '../../base/dom/emptiness';
import { matches } from '../../base/dom/nodeKinds';
import { closest, startContent } from '../../base/dom/walkNodes';
import { indentSelection, outdentSelection, splitListItem } from '../../base/lists/editLists';
import { isSelectionInList } from '../../base/lists/listQueries';
import {
  emptyParagraph,
  hasVisibleContent,
  nextParagraph,
  paragraphFor,
} from '../../base/paragraphs/paragraph';
import { splitParagraph } from '../../base/paragraphs/splitParagraph';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { CaretParking } from './CaretParking';

/** In a quote within an item the browser would move what Enter parts off behind the lines that follow. */
function isBeforeLinesOfItem(range: Range | null): boolean {
  const line = paragraphFor(range?.startContainer);
  const item = closest(line, 'li, td, th, .vq-code');
  const next = matches(item, 'li') && item !== line && nextParagraph(line!);
  return next ? item!.contains(next) : false;
}

/** Enter and Tab in the items of lists. */
export class ListListener extends BasePlugin {
  private readonly parking = new CaretParking();

  constructor() {
    super('dravo.listeners.ListListener');
  }

  override handleKeyDown(event: KeyboardEvent): boolean {
    const editor = this.editor!;
    const { key, shiftKey } = event;
    if (!['Enter', 'Tab'].includes(key)) return false;
    const isInList = isSelectionInList(editor.getRange(), 'all');
    if (!isInList && (key === 'Tab' || shiftKey || !isBeforeLinesOfItem(editor.getRange()))) return false;
    editor.dispatchBeforeChange();
    if (!(key === 'Tab' ? this.tab(shiftKey) : this.enter(shiftKey || !isInList))) return false;
    if (key === 'Enter' && !shiftKey && CaretParking.isNeeded()) this.parking.park(editor);
    else event.preventDefault();
    // What is written on a new line is taken back with it, but not with the turn of an item to another level.
    if (key === 'Tab') editor.dispatchWholeChange();
    else editor.dispatchChange();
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
    const paragraph = editor.selection.getSelection()?.start.paragraph;
    const first = paragraph && startContent(paragraph);
    const todo = matches(first, '.vq-todo') ? first : null;
    if (!paragraph || !todo) return splitListItem(editor);
    if (!hasVisibleContent(paragraph, { excluding: todo })) {
      todo.remove();
      if (isSeeminglyEmpty(paragraph)) emptyParagraph(paragraph);
      editor.selection.selectStart(paragraph);
      return true;
    }
    const isSplit = splitListItem(editor);
    // From before the check box, Enter has taken that along.
    if (
      editor.selection.getSelection()?.start.paragraph?.querySelector('.vq-todo') &&
      !paragraph.querySelector('.vq-todo')
    )
      return isSplit;
    const next = todo.cloneNode() as Element;
    // Where all words go to the next item, their tick goes along.
    const open = hasVisibleContent(paragraph, { excluding: todo }) ? next : todo;
    for (const state of ['checked', 'aria-checked']) open.removeAttribute(state);
    editor.selection.insertNodeAtCursor(next, { selectNode: true });
    return isSplit;
  }
}
