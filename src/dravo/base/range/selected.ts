import { inertDocument, parseInert } from '../../../common/dom/inertDocument';
import type { Editor } from '../editor/Editor';
import { isDarkmodeEnabled } from '../store/dravoStoreSelectors';
import { CELL_HTML } from '../structure/tableDefs';

/*
 * What is selected is either the browser's range or cells of a table as wholes. While cells are
 * selected the browser's range is parked outside of all of them, and says nothing.
 */

/** The cells that are selected as wholes, row by row. None: the browser's range counts. */
export const selectedCells = (editor: Editor): HTMLTableCellElement[] =>
  editor.multirange.cellSelection?.getCells() ?? [];

/**
 * A copy of what is selected, as it is edited, in a `div` of its own. Several cells come as a table
 * that is cut down to them, one cell as its content. Null at a caret.
 */
export function selectedContent(editor: Editor, range = editor.getRange()): HTMLElement | null {
  const copy = inertDocument.createElement('div');
  const html = editor.multirange.cellSelection?.getPastableHtml(isDarkmodeEnabled());
  if (html) copy.append(...parseInert(html).childNodes);
  else if (range && !range.collapsed) copy.append(range.cloneContents());
  else return null;
  return copy;
}

/**
 * Makes room for what comes in, and gives the caret at which it goes. A range is deleted. Of selected
 * cells one is emptied, the top left one unless another is given, and the others stay as they are. What is only lent
 * stays whole.
 */
export function replaceSelection(editor: Editor, cell?: HTMLTableCellElement | null): Range | null {
  const { multirange, context } = editor;
  if (editor.lentSelection.giveBack()) return editor.getRange();
  const target = multirange.cellSelection && (cell ?? multirange.cellSelection.getPasteCell());
  multirange.clear();
  if (target) {
    editor.dispatchBeforeChange();
    target.innerHTML = CELL_HTML;
    editor.selection.selectStart(target);
    editor.dispatchChange();
  } else if (editor.getRange()?.collapsed === false) {
    const { format } = context;
    editor.execCommand('delete', 'selection', { smart: false });
    context.format = format;
  }
  return editor.getRange();
}
