import type { CommentingState, CommentRecord, ThreadRecord } from '../base/editor/CommentingState';

export const threadIdOf = ({ parentId, id }: CommentRecord): string => parentId ?? id;

/** A thread that waits for its first comment. */
export const isDraft = ({ active, comments }: ThreadRecord): boolean => active && !comments.length;

/** What one person has begun to write in a thread, by its field. */
export const draftOfComment = (id: string) => `comment ${id}`;
export const draftOfNewThread = 'new thread';

/** Its card stays until the person leaves it, whatever others do to the thread and its text. */
export const isWrittenIn = ({ ui: { drafts } }: CommentingState, { id, active, comments }: ThreadRecord) =>
  active &&
  Boolean(drafts?.has(id) || comments.some(each => each.editing && drafts?.has(draftOfComment(each.id))));

/** The keys go into its reply. */
export const isAnswered = ({ ui: { drafts } }: CommentingState, { id, active }: ThreadRecord): boolean =>
  active && Boolean(drafts?.has(id)) && document.activeElement?.closest('.commentscontainer') != null;

export const inThreadOrder = (a: ThreadRecord, b: ThreadRecord): number =>
  (a.y ?? 0) - (b.y ?? 0) || (a.x ?? 0) - (b.x ?? 0);

/** The same on every page. */
const inCommentOrder = (a: CommentRecord, b: CommentRecord) =>
  Number(Boolean(a.parentId)) - Number(Boolean(b.parentId)) ||
  a.created - b.created ||
  (a.id < b.id ? -1 : 1);

/** Threads are replaced, never changed, so that a card knows when to draw. */
export function replaceThread({ threads, ui }: CommentingState, thread: ThreadRecord): void {
  threads[thread.id] = thread;
  ui.threads = ui.threads?.map(each => (each.id === thread.id ? thread : each));
}

export function dropThread({ threads, ui }: CommentingState, id: string): void {
  delete threads[id];
  ui.threads = ui.threads?.filter(each => each.id !== id);
}

export function append(state: CommentingState, record: CommentRecord): true {
  const { comments, threads, threadPlaceholders } = state;
  const id = threadIdOf(record);
  const thread: ThreadRecord | undefined = threads[id];
  const joined = [...(thread?.comments ?? threadPlaceholders[id] ?? []), record].sort(inCommentOrder);
  comments[record.id] = record;
  if (thread) replaceThread(state, { ...thread, comments: joined });
  else if (record.parentId) threadPlaceholders[id] = joined;
  else {
    threads[id] = { id, active: false, y: null, comments: joined };
    delete threadPlaceholders[id];
  }
  return true;
}

type Changes = Partial<Omit<CommentRecord, 'id'>> & { id?: null };

/** With an `id` of null the comment is new. Null: its thread is unknown. */
export function mergeComment(state: CommentingState, id: string, changes: Changes): CommentRecord | null {
  const isNew = changes.id === null;
  if (!isNew && !state.comments[id]) return null;
  const record: CommentRecord = { ...state.comments[id], ...changes, id };
  const thread: ThreadRecord | undefined = state.threads[threadIdOf(record)];
  if (!thread) return null;
  state.comments[id] = record;
  const all = isNew
    ? [...thread.comments, record]
    : thread.comments.map(each => (each.id === id ? record : each));
  if (record.removed && !record.parentId) dropThread(state, thread.id);
  else replaceThread(state, { ...thread, comments: all.filter(({ removed }) => !removed) });
  return record;
}
