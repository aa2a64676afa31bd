/*
 * Creates a list in the shared state and its placeholder in the note, both under the same ref. The
 * state is filled and the host told before the placeholder goes in.
 */
import { isEmpty } from '../base/dom/emptiness';
import { matches } from '../base/dom/nodeKinds';
import type { Editor } from '../base/editor/Editor';
import { paragraphFor } from '../base/paragraphs/paragraph';
import { replaceSelection } from '../base/range/selected';
import type { TaskList, TaskRecord } from '../base/tasks/TasksState';
import { createTask } from './createTask';
import { createPlaceholder, normalizeDOMPlacement } from './placeholder';
import { notifyHost } from './taskData';

/** Puts a list with one task at the caret. */
export function createList(editor: Editor, task: TaskRecord = createTask()): TaskList {
  const { tasks } = editor.context;
  // The overlay leaves a list out while its position is null.
  const list: TaskList = { ref: tasks.nonce++, sequence: [task.id], position: null };
  replaceSelection(editor);
  const paragraph = paragraphFor(editor.getRange()!.startContainer);
  // Has to be read before the split, which can leave this paragraph empty when the caret is at its
  // start.
  const isBetween = !isEmpty(paragraph);
  if (isBetween) editor.execCommand('insertparagraph', { cursorPosition: 'original' });
  tasks.focus = { id: task.id, type: 'field' };
  // New objects instead of changed ones: the overlay compares lists and data by identity to see
  // whether to draw.
  tasks.lists = { ...tasks.lists, [list.ref]: list };
  tasks.data = { ...tasks.data, [task.id]: task };
  notifyHost(editor, 'create', [task]);
  const placeholder = createPlaceholder(list.ref, list.sequence);
  if (isBetween && matches(paragraph, 'div, p, h1, h2, h3, h4, h5, h6')) {
    const block = document.createElement('div');
    block.append(placeholder);
    paragraph.after(block);
  } else {
    editor.getRange()!.insertNode(placeholder);
    normalizeDOMPlacement(placeholder);
  }
  return list;
}
