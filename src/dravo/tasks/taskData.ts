import { errorText } from '../../common/log/errorText';
import type { Editor } from '../base/editor/Editor';
import type { TaskRecord, TasksState } from '../base/tasks/TasksState';
import { createTask, type TaskInput } from './createTask';

const dates = ['created', 'dueDate', 'updated'];

/** Records as the host and the clipboard have them, with dates as numbers. */
const stringifyData = (value: unknown): string =>
  JSON.stringify(value, function (this: Record<string, unknown>, name, written) {
    if (!dates.includes(name)) return written ?? undefined;
    const time = this[name] ? Number(new Date(this[name] as Date)) : Number.NaN;
    return Number.isNaN(time) ? null : time;
  });

export const notifyHost = (
  editor: Editor,
  action: string,
  data: TaskRecord[] | string[] | { id: string },
): void => editor.notifyTask(action, JSON.parse(stringifyData(data)));

/** Has the host delete the tasks of this note. The page keeps what it knows of them, for an undo. */
export function removeTasks(editor: Editor, gone: string[]): void {
  const { tasks } = editor.context;
  const ids = gone.filter(id => !tasks.borrowed.has(id));
  if (!ids.length) return;
  const data = { ...tasks.data };
  for (const id of ids) {
    tasks.absent.set(id, data[id]);
    delete data[id];
  }
  tasks.data = data;
  // What never came here could not be made anew by an undo. The host hears of it once it has sent it.
  const known = ids.filter(id => tasks.absent.get(id));
  if (known.length) notifyHost(editor, 'remove', known);
}

export const encodeData = (ids: string[], { data }: TasksState): string =>
  encodeURIComponent(stringifyData(ids.map(id => data[id] ?? null)));

export function decodeData(text: string | null): TaskInput[] {
  try {
    const records = JSON.parse(decodeURIComponent(text ?? ''));
    return Array.isArray(records) ? records.filter(record => record && typeof record === 'object') : [];
  } catch (error) {
    console.error('Failed to decode task paste data', errorText(error));
    return [];
  }
}

export const decodeSequence = (text: string): string[] =>
  text
    .split(',')
    .map(id => id.trim())
    .filter(Boolean);

/** Copies for another list: the host has to make tasks of their own of them. */
export const duplicateData = (records: TaskInput[], ref: number): TaskRecord[] =>
  records.map(record => ({ ...createTask(record, true), reference: ref }));

export function mergeData(tasks: TasksState, records: TaskInput[]): void {
  const merged = records.map(record => createTask(record));
  tasks.data = { ...tasks.data, ...Object.fromEntries(merged.map(record => [record.id, record])) };
}

export const plainify = (data: TasksState['data'], ids: string[]): string =>
  ids
    .filter(id => data[id])
    .map(id => `- [${data[id].checked ? 'x' : ' '}] ${data[id].title || ''}`)
    .join('\n');
