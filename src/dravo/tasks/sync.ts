import { withoutSecrets } from '../../common/host/redaction';
import type { Editor } from '../base/editor/Editor';
import { EventType } from '../base/field/eventTypes';
import { renderTasks } from '../base/store/ComponentManager';
import type { Dispatch, TaskActions } from '../base/tasks/TasksState';
import { type LayoutOptions, layout } from './layout';
import { reducer } from './reducer';

const changing: (keyof TaskActions)[] = ['mutate', 'insert', 'break', 'removeSelection'];

const dispatchFor =
  (editor: Editor): Dispatch =>
  (action, payload) => {
    // Rows that are taken off the page still lose their focus.
    if (editor.life.isOver) return;
    if (!Object.hasOwn(reducer, action))
      console.error(`Invalid task action=${action}; payload=${JSON.stringify(withoutSecrets(payload))}`);
    else if (editor.readOnly && changing.includes(action))
      editor.dispatchEvent(EventType.ACTION_DENIED, { reason: { readOnly: true } });
    else reducer[action](payload as TaskActions[typeof action], editor.context.tasks, editor);
  };

/** Lays the lists out where their places in the note are now. */
export function sync(editor: Editor, options?: LayoutOptions): void {
  const { tasks } = editor.context;
  if (!tasks.dispatch) {
    tasks.dispatch = dispatchFor(editor);
    tasks.lookup = { ...tasks.lookup, enabled: editor.config.lookup };
  }
  // Most notes never had a list.
  if (tasks.nonce && !editor.life.isOver && layout(tasks, editor, options)) renderTasks(tasks);
}
