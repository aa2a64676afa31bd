import type { Item, Map as SharedMap } from 'yjs';

/*
 * A task list is one object, and which tasks it has stands in its markup. Two people may add some at once, so each
 * task also has a key of its own beside the markup. It names the task before; null says that the task has gone.
 */

const prefix = 'task ';
const idsInMarkup = /(-vq-tasks:\s*)([^;"]*)/;

export const tasksIn = (markup: string): string[] | undefined =>
  idsInMarkup
    .exec(markup)?.[2]
    .split(',')
    .map(id => id.trim())
    .filter(Boolean);

/** What an object of this markup has beside it from the start. */
export const taskKeysOf = (markup: string): [key: string, before: string][] =>
  (tasksIn(markup) ?? []).map((id, i, ids) => [prefix + id, ids[i - 1] ?? '']);

/** Writes what the user has done to a list that read like `before`, and answers which tasks are new. */
export function writeTasks(stored: SharedMap<unknown>, before: string, now: string): string[] {
  const [olds, ids] = [tasksIn(before), tasksIn(now)];
  if (!olds || !ids) return [];
  for (const [key, previous] of taskKeysOf(before)) if (!stored.has(key)) stored.set(key, previous);
  for (const id of olds) if (!ids.includes(id)) stored.set(prefix + id, null);
  for (const [i, id] of ids.entries()) {
    if (olds.includes(id)) continue;
    // An undo takes away only what has replaced something.
    for (const value of [null, ids[i - 1] ?? '']) stored.set(prefix + id, value);
  }
  return ids.filter(id => !olds.includes(id));
}

/** The item says that a list has a certain task. */
export const isTask = ({ parentSub }: Item): boolean => parentSub?.startsWith(prefix) === true;

/** Others have added tasks to a list of this client's. */
export const hasTasksOfOthers = (stored: SharedMap<unknown>, client: number): boolean =>
  [...stored._map.values()].some(
    item => isTask(item) && item.id.client !== client && typeof stored.get(item.parentSub!) === 'string',
  );

export const withTasks = (markup: string, ids: readonly string[]): string =>
  markup.replace(idsInMarkup, (_, name) => name + ids.join());

/** The object's markup with everybody's tasks. Nothing, if none is left. */
export function readMarkup(stored: SharedMap<unknown>): unknown {
  const markup = stored.get('markup');
  const ordered = typeof markup === 'string' && tasksIn(markup);
  if (!ordered) return markup;
  const keys = [...stored.keys()].filter(key => key.startsWith(prefix)).sort();
  if (!keys.length) return markup;
  const befores = new Map(keys.map(key => [key.slice(prefix.length), stored.get(key)]));
  const ids = ordered.filter(id => typeof befores.get(id) === 'string');
  const missing = [...befores].filter(([id, before]) => typeof before === 'string' && !ids.includes(id));
  while (missing.length) {
    const next = missing.findIndex(([, before]) => ids.includes(before as string));
    const [[id, before]] = missing.splice(Math.max(next, 0), 1);
    ids.splice(next < 0 ? ids.length : ids.indexOf(before as string) + 1, 0, id);
  }
  return ids.length ? withTasks(markup, ids) : undefined;
}
