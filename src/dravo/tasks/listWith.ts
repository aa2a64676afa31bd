import type { TaskList, TasksState } from '../base/tasks/TasksState';

/** The first list that shows the task, in the order in which the lists were made. */
export const listWith = (tasks: TasksState, id: string | null | undefined): TaskList | undefined =>
  Object.values(tasks.lists).find(({ sequence }) => sequence.includes(id as string));
