import type { Editor } from '../base/editor/Editor';
import type { TaskRecord, TasksState } from '../base/tasks/TasksState';
import { notifyHost } from './taskData';

/** Within this time the host may hand a change back. */
const patience = 10_000;

/** After its last answer for so long the host has no newer title on the way. */
const pause = 1000;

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

/** Who ticks a task hands over all that they know of it, and so may put an older title in the place of a new one. */
export function tellNewerTitles(
  editor: Editor,
  answered: readonly { id?: unknown; title?: unknown }[],
): void {
  const { context, life } = editor;
  const { tasks } = context;
  for (const { id, title } of answered) {
    const record = tasks.data[id as string];
    tasks.olderTitles.get(record?.id)?.();
    if (!record || record.title === (title || '')) continue;
    const tell = () => {
      if (tasks.data[record.id]) notifyHost(editor, 'update', [tasks.data[record.id]]);
    };
    tasks.olderTitles.set(record.id, life.setTimeout(tell, pause));
  }
}
