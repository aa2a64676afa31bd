import { renderTasks } from '../base/store/ComponentManager';
import type { TaskRecord, TasksState } from '../base/tasks/TasksState';
import { createTask, type TaskInput } from './createTask';
import { patience } from './ownChanges';

/** The host still answers with a deletion that was taken back since. */
const isBack = ({ stored, leftAt }: TasksState, id: string) =>
  stored.has(id) && performance.now() - (leftAt.get(id) ?? -patience) < patience;

/** Takes over what the host says of tasks. Those that it has deleted leave the note at the next layout. */
export function updateData(
  tasks: TasksState,
  records: TaskInput[],
  withOwnChanges: (task: TaskRecord) => TaskRecord,
): void {
  const data = { ...tasks.data };
  const lists = { ...tasks.lists };
  const { withdrawn, absent } = tasks;
  const seen = new Set<string>();
  for (const record of records) {
    const id = record.id as string;
    if (!record.removed) {
      const task = withOwnChanges(createTask(record));
      if (!data[task.id] && !absent.has(task.id)) tasks.cameAt.set(task.id, performance.now());
      // Of a task that was deleted here, a late answer may still come. The host's next one says that it is gone.
      if (absent.has(task.id)) absent.set(task.id, task);
      else data[task.id] = task;
      withdrawn.delete(task.id);
    } else if (data[id] && !isBack(tasks, id)) {
      delete data[id];
      withdrawn.add(id);
    }
    seen.add(id);
  }
  for (const list of Object.values(lists)) {
    const sequence = list.sequence.filter(id => !withdrawn.has(id));
    if (!list.sequence.some(id => seen.has(id)) || !sequence.every(id => data[id])) continue;
    clearTimeout(list.waitTimer ?? undefined);
    lists[list.ref] = { ...list, retry: false, skeleton: false, waitTimer: null };
  }
  tasks.data = data;
  tasks.lists = lists;
  renderTasks(tasks);
}
