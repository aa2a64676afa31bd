/*
 * Fills up partial, loosely typed task data to a whole record. Wrong types are only reported in
 * the console; the record is built all the same, with defaults for what is missing.
 */
import { withoutSecrets } from '../../common/host/redaction';
import type { TaskRecord } from '../base/tasks/TasksState';
import { guid } from '../base/text/guid';

const types = {
  id: 'string',
  title: 'string',
  created: 'number',
  dueDate: 'number',
  updated: 'number',
  userName: 'string',
  userId: 'number',
  assigneeName: 'string',
  assigneeId: 'number',
  checked: 'boolean',
  removed: 'boolean',
} as const;
/**
 * A Date has the typeof "object", so these fields also pass if Number() gives neither 0 nor NaN: a
 * Date of 5000 ms counts as a number, the text "soon" is reported as a string.
 */
const dates = ['created', 'dueDate', 'updated'];

export type TaskInput = { [Field in keyof TaskRecord]?: unknown };

/**
 * Null and undefined count as not given and aren't reported.
 */
function reportWrongTypes(input: TaskInput): void {
  for (const [name, expected] of Object.entries(types)) {
    const value = input[name as keyof typeof types];
    if (value === undefined || value === null) continue;
    const provided = dates.includes(name) && Number(value) ? 'number' : typeof value;
    if (provided !== expected)
      console.error(
        `Invalid attribute \`${name}\` type. Provided \`${provided}\` but expected \`${expected}\`.`,
        withoutSecrets(input),
      );
  }
}

/** Copied tasks may come from anywhere: a record in place of a text would keep all lists from being drawn. */
const textOf = (value: unknown): string => (typeof value === 'object' ? '' : String(value ?? ''));

/** A whole record from what is known of a task. */
export function createTask(input: TaskInput = {}, newId = false): TaskRecord {
  reportWrongTypes(input);
  // Zero counts as missing below: created 0 becomes the present time, dueDate 0 becomes undefined.
  const { id, title, checked, removed, updated, created, dueDate } = input as Partial<TaskRecord>;
  const { userName, userId, assigneeName, assigneeId } = input as Partial<TaskRecord>;
  return {
    id: newId || !id ? guid() : id,
    title: textOf(title),
    checked: checked || false,
    removed: removed || false,
    updated: updated ? new Date(updated) : new Date(),
    created: created ? new Date(created) : new Date(),
    dueDate: dueDate ? new Date(dueDate) : undefined,
    userName: textOf(userName) || undefined,
    userId: userId || undefined,
    assigneeName: textOf(assigneeName) || undefined,
    assigneeId: assigneeId || undefined,
  };
}
