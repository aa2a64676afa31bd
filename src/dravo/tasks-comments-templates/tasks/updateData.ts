/*
 * Merges a batch of task records into copies of the data and the lists, then puts both into the
 * state and renders once. A list that the batch touches loses its removed tasks and stops waiting
 * as soon as data is there for all that remain.
 */
import { createTask, type TaskInput } from './createTask';
import { renderTasks, type TasksState } from './tasksState';

/** Takes over what the host says of tasks. */
export function updateData(tasks: TasksState, records: TaskInput[]): void {
  const data = { ...tasks.data };
  const lists = { ...tasks.lists };
  const removed = new Set<string>();
  const seen = new Set<string>();
  for (const record of records) {
    const id = record.id as string;
    if (!record.removed) {
      const task = createTask(record);
      data[task.id] = task;
    } else if (data[id]) {
      delete data[id];
      removed.add(id);
    }
    seen.add(id);
  }
  for (const list of Object.values(lists)) {
    const sequence = list.sequence.filter(id => !removed.has(id));
    // With a, b and c in a list and data for a and b alone, the list goes on waiting until c
    // comes.
    if (!list.sequence.some(id => seen.has(id)) || !sequence.every(id => data[id])) continue;
    clearTimeout(list.waitTimer ?? undefined);
    lists[list.ref] = { ...list, sequence, retry: false, skeleton: false, waitTimer: null };
  }
  tasks.data = data;
  tasks.lists = lists;
  renderTasks(tasks);
}
