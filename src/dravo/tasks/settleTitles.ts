import type { Editor } from '../base/editor/Editor';
import type { TaskInput } from './createTask';
import { notifyHost } from './taskData';
import { updateData } from './updateData';

/** After its last answer for so long the host has no newer title on the way. */
const pause = 1000;

/**
 * Who ticks a task hands over all that they know of it, and so may put an older title in the place of a new one:
 * that is told again. Of two who write in one title at once, both see the one that the host has stored.
 */
export function settleTitles(editor: Editor, answered: readonly TaskInput[]): void {
  const { context, life } = editor;
  const { tasks } = context;
  for (const answer of answered) {
    const id = answer.id as string;
    tasks.openTitles.get(id)?.();
    if (!tasks.data[id] || tasks.data[id].title === (answer.title || '')) continue;
    const settle = () => {
      const record = tasks.data[id];
      if (record && tasks.toldTitles.get(id)?.has(record.title)) notifyHost(editor, 'update', [record]);
      else if (record) {
        tasks.toldTitles.delete(id);
        updateData(tasks, [answer]);
      }
    };
    tasks.openTitles.set(id, life.setTimeout(settle, pause));
  }
}
