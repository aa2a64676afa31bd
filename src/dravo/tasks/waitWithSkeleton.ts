import { renderTasks } from '../base/store/ComponentManager';
import type { TaskList, TasksState } from '../base/tasks/TasksState';

const patience = 5000;

/** Shows that the list's tasks are on their way, and after a while that they didn't come. */
export function waitWithSkeleton(tasks: TasksState, list: TaskList): void {
  clearTimeout(list.waitTimer ?? undefined);
  list.skeleton = true;
  list.retry = false;
  list.waitTimer = setTimeout(() => {
    const { [list.ref]: current } = tasks.lists;
    if (!current?.skeleton) return;
    tasks.lists = {
      ...tasks.lists,
      [list.ref]: { ...current, skeleton: false, retry: true, waitTimer: null },
    };
    if (current.position) renderTasks(tasks);
  }, patience);
}
