/*
 * Handles Enter in a line that begins with a check box. With text in the line, a new line with its
 * own box follows; with nothing but the box, the line is emptied and the list ends there.
 * Alt+Enter inserts a box instead, and other cases are left to the next handler.
 */
import { emptyParagraph, hasVisibleContent, paragraphFor } from '../../base/paragraphs/paragraph';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { clearPendingStyles, createPendingStyles } from '../../base/styles/pendingStyles';
import { getLeadingTodo } from './getLeadingTodo';

/** Enter continues a list of check boxes, line by line, and ends it at an empty one. */
export class TodoListListener extends BasePlugin {
  constructor() {
    super('dravo.listeners.TodoListListener');
  }

  override handleKeyDown(event: KeyboardEvent): boolean {
    // Enter during composition belongs to the input method, so it mustn't split the line.
    if (event.key !== 'Enter' || event.isComposing || event.shiftKey) return false;
    const editor = this.editor!;
    const isTaken = event.altKey ? editor.execCommand('inserttodo') : this.continueList();
    if (isTaken) event.preventDefault();
    return isTaken;
  }

  private continueList(): boolean {
    const editor = this.editor!;
    const range = editor.getRange();
    const paragraph = paragraphFor(range?.startContainer);
    const todo = paragraph && getLeadingTodo(paragraph);
    // Before the check box, Enter makes room above the line.
    if (
      !range ||
      !todo ||
      (range.collapsed &&
        todo.compareDocumentPosition(range.startContainer) === Node.DOCUMENT_POSITION_PRECEDING)
    )
      return false;
    // If the range starts in the paragraph itself, the comparison above yields 10 (contains and
    // precedes) instead of 2, so the very start of the line needs a test of its own.
    if (range.startContainer === paragraph && range.startOffset === 0) return false;
    editor.dispatchBeforeChange();
    if (hasVisibleContent(paragraph, { excluding: todo }))
      editor.undoRedo?.asOneStep(() => {
        editor.execCommand('insertparagraph');
        editor.execCommand('inserttodo');
      });
    else {
      createPendingStyles(editor);
      emptyParagraph(paragraph, editor);
      clearPendingStyles(editor);
      editor.selectStart(paragraph);
    }
    editor.dispatchChange();
    return true;
  }
}
