import type { TaskRecord, TasksState } from '../base/tasks/TasksState';

/** Within this time the host may hand a change back. */
const patience = 10_000;

export function rememberTitle({ toldTitles }: TasksState, { id, title }: TaskRecord): void {
  const now = Date.now();
  const told = toldTitles.get(id);
  const isRecent = told && now - Math.max(...told.values()) < patience;
  toldTitles.set(id, isRecent ? told.set(title, now) : new Map([[title, now]]));
}

/** Hosts tell back what they have stored, while somebody writes on: what has been written since stays. */
export function titleSince({ data, toldTitles }: TasksState, { id, title }: TaskRecord): string {
  const told = toldTitles.get(id)?.get(title) ?? 0;
  return data[id] && Date.now() - told < patience ? data[id].title : title;
}
