import type { TaskRecord, TasksState } from '../base/tasks/TasksState';

/** Within this time the host may hand a change back. */
const patience = 10_000;

/** To be called before the page has the new title. */
export function rememberTitle({ data, toldTitles }: TasksState, { id, title }: TaskRecord): void {
  const now = performance.now();
  const told = toldTitles.get(id);
  const isRecent = told && now - Math.max(...told.values()) < patience;
  // An answer that was on its way has the title from before the first letter.
  const known = isRecent ? told : new Map([[data[id].title, now]]);
  toldTitles.set(id, known.set(title, now));
}

/** Hosts tell back what they have stored, while somebody writes on: what has been written since stays. */
export function titleSince({ data, toldTitles }: TasksState, { id, title }: TaskRecord): string {
  const told = toldTitles.get(id)?.get(title) ?? Number.NEGATIVE_INFINITY;
  return data[id] && performance.now() - told < patience ? data[id].title : title;
}
