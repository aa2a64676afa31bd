import { getLeadingTodo } from '../base/dom/getLeadingTodo';
import { emptyParagraph, hasVisibleContent, paragraphFor } from '../base/paragraphs/paragraph';
import { BasePlugin } from '../base/plugins/BasePlugin';
import { formattingAt } from '../base/styles/CaretFormat';
import { cleanCandidateMarks } from '../base/tasks/candidateMark';
import { isChecked, setChecked } from './todo';
import { todoVariant } from './todoVariants';

/** Enter continues a list of check boxes, line by line, and ends it at an empty one. */
export class TodoListListener extends BasePlugin {
  /** The task that Enter has parted, if the next check box comes when the key goes up. */
  private pendingTodo: HTMLElement | null = null;

  constructor() {
    super('dravo.listeners.TodoListListener');
  }

  override handleKeyDown(event: KeyboardEvent): boolean {
    // Who types fast presses the next key before this one is up.
    this.insertPending();
    if (event.key !== 'Enter' || event.shiftKey) return false;
    const editor = this.editor!;
    if (event.altKey) editor.execCommand('inserttodo');
    else if (!this.continueList()) return false;
    if (!this.pendingTodo) {
      event.preventDefault();
      event.stopPropagation();
    }
    return true;
  }

  override handleInputMethodKey(): void {
    this.insertPending();
  }

  /** Some keyboards on screen don't say which key went up. */
  override handleKeyUp({ keyCode }: KeyboardEvent): void {
    if (keyCode === 13 || keyCode === 0) this.insertPending();
  }

  private insertPending(): void {
    const task = this.pendingTodo;
    if (!task) return;
    this.pendingTodo = null;
    const editor = this.editor!;
    editor.execCommand('inserttodo');
    if (this.handOnTick(task)) editor.dispatchChange();
  }

  /** Where all words have gone to the next line, their tick goes along. */
  private handOnTick(todo: HTMLElement): boolean {
    const line = paragraphFor(todo);
    const below = paragraphFor(this.editor!.getRange()?.startContainer);
    const next = below && below !== line && getLeadingTodo(below);
    if (!line || !next || !isChecked(todo) || hasVisibleContent(line, { excluding: todo })) return false;
    setChecked(todo, false);
    setChecked(next, true);
    return true;
  }

  private continueList(): boolean {
    const editor = this.editor!;
    const range = editor.getRange();
    const paragraph = paragraphFor(range?.startContainer);
    const todo = paragraph && getLeadingTodo(paragraph);
    if (!range || !todo) return false;
    // Before the check box, Enter makes room above the line.
    const beforeTodo = document.createRange();
    beforeTodo.setStartBefore(todo);
    if (range.compareBoundaryPoints(Range.START_TO_START, beforeTodo) <= 0) return false;
    editor.dispatchBeforeChange();
    if (hasVisibleContent(paragraph, { excluding: todo })) {
      const insertNext = () => {
        if (todoVariant().tryToInsertTodo(editor)) this.handOnTick(todo);
        else this.pendingTodo = todo;
      };
      if (editor.undoRedo) editor.undoRedo.asOneStep(insertNext);
      else insertNext();
    } else {
      editor.caretFormat.keep(() => {
        emptyParagraph(paragraph, formattingAt(todo));
        editor.selection.selectStart(paragraph);
      });
    }
    cleanCandidateMarks(editor.context.tasks, editor.field);
    editor.dispatchChange();
    return true;
  }
}
