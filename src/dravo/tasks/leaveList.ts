import { index } from '../base/dom/walkNodes';
import type { Editor } from '../base/editor/Editor';
import type { TaskList } from '../base/tasks/TasksState';
import { queryPlaceholder } from './placeholder';

/** Puts the note's caret before the list or after it. */
export function leaveList(editor: Editor, placeholder: HTMLElement, isDown: boolean): void {
  const block = placeholder.parentElement!;
  const beside = isDown ? block.nextElementSibling : block.previousElementSibling;
  if (beside && block.childNodes.length === 1) editor.selection.selectContent(beside, isDown);
  else editor.selection.select(block, index(placeholder) + Number(isDown));
  editor.enterEditMode();
}

/** The task in whose title one was is gone, perhaps with its list: the keys that follow are the note's. */
export function leaveGoneTask(editor: Editor, { ref, place }: TaskList): void {
  const placeholder = queryPlaceholder(ref, editor.field);
  if (placeholder) leaveList(editor, placeholder, true);
  else if (place && editor.field.contains(place.endContainer)) {
    editor.selection.select(place.endContainer, place.endOffset);
    editor.enterEditMode();
  }
}
