import type { Editor } from '../base/editor/Editor';
import type { TaskRecord, TasksState } from '../base/tasks/TasksState';
import { notifyHost } from './taskData';

/** Within this time others may still hand over what they knew of a task before it was changed here. */
const patience = 10_000;
/** After its last answer for so long the host has no newer one on the way. */
const pause = 3000;

const fields = ['title', 'checked', 'dueDate', 'assigneeId', 'assigneeName'] as const;

function differences(one: TaskRecord, other: TaskRecord) {
  const valueIn = (record: TaskRecord, field: (typeof fields)[number]) =>
    field === 'dueDate' ? Number(new Date(record.dueDate ?? 0)) : record[field] || '';
  return fields.filter(field => valueIn(one, field) !== valueIn(other, field));
}

/** To be called before the page has the new record. */
export function rememberChange({ data, ownChanges }: TasksState, record: TaskRecord): void {
  const now = performance.now();
  const known = ownChanges.get(record.id);
  known?.dropQuestion?.();
  // An answer that was on its way has the task from before the first change.
  const records = known && now - known.at < patience ? known.records : [data[record.id]];
  records.push(record);
  ownChanges.set(record.id, { records, at: now, isStored: false });
}

/**
 * Whoever changes a task hands over all that they know of it, and hosts tell back each change, while somebody
 * writes on. So what is older here than what the page shows stays as it is shown, and the host is told of it if
 * the rest is another person's.
 */
export function withOwnChanges(editor: Editor, answer: TaskRecord): TaskRecord {
  const { data, absent, ownChanges } = editor.context.tasks;
  const { id } = answer;
  // What has left the note comes back by an undo as it was last.
  const [known, shown] = [ownChanges.get(id), data[id] ?? absent.get(id)];
  known?.dropQuestion?.();
  if (!known || !shown || performance.now() - known.at > patience) return answer;
  const changed = differences(answer, shown);
  const older = changed.filter(field =>
    known.records.some(record => !differences(record, answer).includes(field)),
  );
  if (!changed.length) known.isStored = true;
  else if (older.length < changed.length) {
    if (!older.length) {
      ownChanges.delete(id);
      return answer;
    }
    const merged = { ...answer, ...Object.fromEntries(older.map(field => [field, shown[field]])) };
    known.records.push(merged);
    known.isStored = false;
    if (data[id]) notifyHost(editor, 'update', [merged]);
    return merged;
  } else if (!known.isStored || answer.updated < shown.updated) {
    // It is on its way or has been overtaken, was refused, or somebody has changed it back.
    if (data[id])
      known.dropQuestion = editor.life.setTimeout(() => {
        known.isStored = true;
        notifyHost(editor, 'get', [id]);
      }, pause);
    return shown;
  }
  return answer;
}
