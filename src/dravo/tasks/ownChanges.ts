import type { Editor } from '../base/editor/Editor';
import type { TaskRecord, TasksState } from '../base/tasks/TasksState';
import { joinTitles } from './joinTitles';
import { notifyHost } from './taskData';

/** Within this time others may still hand over what they knew of a task before it was changed here. */
export const patience = 10_000;
/** After its last answer for so long the host has no newer one on the way. */
const pause = 3000;
/** Nobody sees a change and takes it back in less. */
const reaction = 1000;
/** So often what others write in a title is joined with what was written here, until somebody writes on here. */
const mostJoins = 8;

const fields = ['title', 'checked', 'dueDate', 'assigneeId', 'assigneeName'] as const;

function differences(one: TaskRecord, other: TaskRecord) {
  const valueIn = (record: TaskRecord, field: (typeof fields)[number]) =>
    field === 'dueDate' ? Number(new Date(record.dueDate ?? 0)) : record[field] || '';
  return fields.filter(field => valueIn(one, field) !== valueIn(other, field));
}

/**
 * The host may store each gap in a title as one blank, none at its ends, and a letter with its accent as one. Such an
 * answer has the title as it was written here.
 */
function withOwnSigns(answer: TaskRecord, own: TaskRecord): TaskRecord {
  const [told, written] = [answer, own].map(({ title }) => title.normalize().replace(/\s+/g, ' ').trim());
  return told === written ? { ...answer, title: own.title } : answer;
}

/** To be called before the page has the new record. */
export function rememberChange({ data, ownChanges }: TasksState, record: TaskRecord): void {
  const now = performance.now();
  const known = ownChanges.get(record.id);
  known?.dropQuestion?.();
  // An answer that was on its way has the task from before the first change.
  const { records, heard } =
    known && now - known.at < patience
      ? known
      : { records: [data[record.id]], heard: new Map<string, Set<number>>() };
  records.push(record);
  ownChanges.set(record.id, { records, heard, at: now, toldAt: now });
}

/**
 * Whoever changes a task hands over all that they know of it, and hosts tell back each change, while somebody
 * writes on. So what is older here than what the page shows stays as it is shown, and the host is told of it if
 * the rest is another person's.
 */
export function withOwnChanges(editor: Editor, told: TaskRecord): TaskRecord {
  const { tasks } = editor.context;
  const { data, absent, ownChanges } = tasks;
  const { id } = told;
  // What has left the note comes back by an undo as it was last.
  const [known, shown] = [ownChanges.get(id), data[id] ?? absent.get(id)];
  const now = performance.now();
  known?.dropQuestion?.();
  if (!shown) return told;
  const answer = withOwnSigns(told, shown);
  // Whoever thinks for a while goes on behind the blank that they wrote.
  if (!known || now - known.at > patience) return tasks.focus?.id === id ? answer : told;
  const tell = (record: TaskRecord) => {
    Object.assign(known, { toldAt: now, storedAt: undefined });
    if (data[id]) notifyHost(editor, 'update', [record]);
    return record;
  };
  const changed = differences(answer, shown);
  const older = changed.filter(field =>
    known.records.some(record => !differences(record, withOwnSigns(answer, record)).includes(field)),
  );
  if (!changed.length) {
    known.storedAt ??= now;
    return answer;
  }
  const merged = { ...answer, ...Object.fromEntries(older.map(field => [field, shown[field]])) };
  const isOthers = changed.includes('title') && !older.includes('title');
  if (isOthers && now - known.at < pause && (known.joins ?? 0) < mostJoins) {
    const titles = new Set([...known.records, shown].map(({ title }) => title));
    merged.title = joinTitles(titles, shown.title, answer.title, known.heard);
    known.records.push(answer);
    if (!differences(merged, shown).length) {
      // Whoever wrote it hears of what is shown here, and tells of both. If not, the host has only theirs.
      known.dropQuestion = editor.life.setTimeout(() => {
        if (data[id]) notifyHost(editor, 'update', [data[id]]);
      }, pause);
      return shown;
    }
    known.joins = (known.joins ?? 0) + 1;
  }
  if (!older.length && merged.title === answer.title) {
    ownChanges.delete(id);
    return answer;
  }
  if (older.length < changed.length) {
    known.records.push(merged);
    return tell(merged);
  }
  const { at, toldAt, storedAt, isSettled } = known;
  if (isSettled) return answer;
  if (storedAt !== undefined && !(answer.updated < shown.updated)) {
    // Others hear of a change when the host answers with it here, and theirs takes as long again.
    const isTakenBack = now > at + 2 * (storedAt - toldAt) + reaction;
    return isTakenBack ? answer : tell(shown);
  }
  // It is on its way or has been overtaken, or was refused. Where the host answers nobody with their own, it may
  // also have been overwritten.
  const isTooSoon = now < at + reaction;
  if (data[id])
    known.dropQuestion = editor.life.setTimeout(() => {
      if (!tasks.data[id]) return;
      known.isSettled = !isTooSoon;
      if (isTooSoon) notifyHost(editor, 'update', [shown]);
      else notifyHost(editor, 'get', [id]);
    }, pause);
  return shown;
}
