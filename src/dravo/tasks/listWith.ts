import type { TaskList, TasksState } from '../base/tasks/TasksState';

/** The first list that shows the task, in the order in which the lists were made. */
export const listWith = (
  { lists }: Pick<TasksState, 'lists'>,
  id: string | null | undefined,
): TaskList | undefined => Object.values(lists).find(({ sequence }) => sequence.includes(id as string));
