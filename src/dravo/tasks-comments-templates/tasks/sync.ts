/*
 * Brings the drawn lists in line with the note, and renders only if layout found a difference. The
 * first call for an editor also gives its task state the `dispatch` through which the lists reach
 * the reducer.
 */
import type { Editor } from '../../base/editor/Editor';
import { layout } from './layout';
import { reducer } from './reducer';
import { renderTasks, tasksOf } from './tasksState';

/** Lays the lists out where their places in the note are now. */
export function sync(editor: Editor, options?: { isReload: boolean }): void {
  const tasks = tasksOf(editor);
  if (!tasks.dispatch) {
    tasks.dispatch = (action, payload) => {
      // An own-property check, so that an inherited name such as `toString` isn't taken for an
      // action.
      if (Object.hasOwn(reducer, action)) reducer[action](payload, tasks, editor);
      else console.error(`Invalid task action=${action}; payload=${JSON.stringify(payload)}`);
    };
    tasks.lookup = { ...tasks.lookup, enabled: editor.config.lookup };
  }
  if (layout(tasks, editor, options)) renderTasks(tasks);
}
