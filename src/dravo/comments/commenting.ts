/*
 * Runs the comment threads of a note. The user's own actions change the editor's commenting state,
 * write the record to the shared Yjs map and render. Changes by peers enter through setState and
 * follow, which call the same edit, remove, resolve and reopen with null for the shared map, so
 * that nothing is written back. initState has to run first, as it sets up the state that the
 * others read. Markers in the note's text are changed apart from the records, so whatever opens or
 * removes a thread must see to both.
 */
import type { YEvent, Map as YMap } from 'yjs';
import { CommentDrafts } from '../../common/collab/CommentDrafts';
import type { CommentingState, CommentRecord, ThreadRecord } from '../base/editor/CommentingState';
import type { Editor } from '../base/editor/Editor';
import { closeFullSize, openFullSize } from '../base/editor/fullSize';
import { fillContainer } from '../base/plugins/EditorMultiRange';
import { guid } from '../base/text/guid';
import { entryOf, read, type SharedComments, write } from './commentEntries';
import { isCompact, refreshThreads, render, updateMarkers } from './commentLayout';
import { threadAttribute } from './markerElement';
import {
  createMarkers,
  getRangePoint,
  goOnBehind,
  markersIn,
  removeMarkers,
  setMarkerActive,
} from './markers';
import {
  append,
  draftOfNewThread,
  dropThread,
  inThreadOrder,
  isAnswered,
  isDraft,
  isWrittenIn,
  mergeComment,
  replaceThread,
  threadIdOf,
} from './threads';
import { matchUsers, readMany } from './user';

/** Null for a change that came from a peer, and is in the shared document already. */
type Shared = SharedComments | null;

/**
 * Undefined while the editor has no realtime document. initState and follow count on one being
 * there.
 */
export const sharedComments = ({ realtime }: Editor): SharedComments | undefined =>
  realtime?.doc?.getMap('comments');

export const sharedUsers = ({ realtime }: Editor): unknown => realtime?.doc?.getMap('metadata').get('Users');

/**
 * Ownership is worked out here, by comparing the record's author with ui.user, so ui.user must be
 * set before any record passes through.
 */
const asOwnOrNot = ({ ui }: CommentingState, record: CommentRecord): CommentRecord => ({
  ...record,
  editable: record.userId === ui.user?.id,
});

export function initState(editor: Editor, userId: string): void {
  const { commenting: state } = editor.context;
  // Their keys come from peers.
  state.comments = Object.create(null);
  state.threads = Object.create(null);
  state.threadPlaceholders = Object.create(null);
  state.ui = {
    user: readMany(sharedUsers(editor), 'id')[userId] ?? null,
    // Looks the users up at each query, so that somebody added since the start is found too.
    findMentions: query => matchUsers(sharedUsers(editor), query),
    drafts: new CommentDrafts(`${editor.config.note.guid} ${userId}`),
    collapsed: true,
    compact: isCompact(),
    archive: null,
    threads: [],
    readonly: editor.readOnly,
    field: editor.field,
  };
  // Comes after state.ui is filled, because asOwnOrNot compares each record with ui.user.
  const shared = sharedComments(editor)!;
  for (const id of shared.keys()) {
    const record = read(shared, id);
    if (record) append(state, asOwnOrNot(state, record));
  }
}

/** Takes in what peers have changed. True: the model is another now. */
export function setState(editor: Editor, events: readonly YEvent<YMap<unknown>>[]): boolean {
  // A change of the map itself has an empty path, and its keys are the comment ids. A change
  // inside a comment has the id at the head of its path: a new comment c1 gives path [] with key
  // c1, a new text for it gives path ['c1']. Local transactions are left out, since the action
  // behind them has changed the state already.
  const ids = events
    .filter(({ transaction }) => !transaction.local)
    .flatMap(({ path, keys }) => (path.length ? [String(path[0])] : [...keys.keys()]));
  // The filter runs follow for every id, where some() would stop at the first that reports a
  // change. The Set has a comment with several events followed just once.
  return [...new Set(ids)].filter(id => follow(editor, id)).length > 0;
}

/**
 * Compares the shared entry with the record known here and replays the differences as actions with
 * null for the shared map. An unknown id is appended, if it can be read.
 */
function follow(editor: Editor, id: string): boolean {
  const state = editor.context.commenting;
  const shared = sharedComments(editor)!;
  const known: CommentRecord | undefined = state.comments[id];
  const told = read(shared, id);
  if (!known) return told !== null && append(state, asOwnOrNot(state, told));
  // Asked of the entry itself and before the test for null, so a removal is carried out whatever
  // read gives for an inactive entry.
  if (entryOf(shared, id)?.get('active') === false) return remove(state, null, { id, editor });
  if (!told) return false;
  mergeComment(state, id, { saved: true });
  // Passes the peer's time on, as edit would otherwise stamp the comment with the present one.
  if (told.text !== known.text) edit(state, null, { id, text: told.text, updated: told.updated });
  if (told.resolved !== known.resolved)
    (told.resolved ? resolve : reopen)(state, null, { threadId: threadIdOf(known) });
  return true;
}

/** A thread keeps its markers through everybody's undo. */
function changeMarkers<Result>(editor: Editor, change: () => Result): Result {
  const result = editor.realtime!.change('lasting', change);
  editor.dispatchChange();
  return result;
}

/**
 * A thread whose text is gone has no markers; then no change is made or dispatched.
 */
function unmark(editor: Editor, threadId: string): void {
  const markers = markersIn(editor.field).get(threadId);
  if (markers) changeMarkers(editor, () => removeMarkers(markers));
}

/** Opens a thread on the selection. */
export function init(editor: Editor): boolean {
  const { field, context, multirange } = editor;
  const { commenting: state } = context;
  const range = editor.getRange();
  if (!range || !field.contains(range.commonAncestorContainer)) return false;
  const id = guid();
  const { plain = '' } = editor.queryCommandValue('copy', { html: false, resources: false }) as {
    plain?: string;
  };
  // The browser's own says nothing while cells are selected as wholes.
  const ranges = multirange.isEmpty() ? [range] : multirange.getTextRanges().map(fillContainer);
  // Every range gets the same id, so several selected cells make one thread with markers in each.
  // Ranges that cannot be marked add nothing, and if none can, no thread is opened.
  const [start] = changeMarkers(editor, () => ranges.flatMap(each => createMarkers(each, id) ?? []));
  if (!start) return false;
  document.getSelection()?.selectAllChildren(start.startContainer);
  for (const other of Object.values(state.threads)) if (other.active) deactivate(state, other);
  const thread = {
    id,
    active: true,
    comments: [],
    ...getRangePoint(start),
    selectedText: plain.trim() ? plain : null,
  };
  // The thread is only a draft so far: its markers are in the note, but nothing is in the shared
  // map until insert adds a first comment.
  state.threads[id] = thread;
  state.ui.threads = [...(state.ui.threads ?? []), thread].sort(inThreadOrder);
  state.ui.collapsed = false;
  state.ui.focusY = undefined;
  render(state);
  return true;
}

/**
 * A null record means that nothing was changed: no write, no render, and false for the caller.
 * With null for the shared map it only renders.
 */
function store(state: CommentingState, shared: Shared, record: CommentRecord | null): boolean {
  if (!record) return false;
  if (shared) write(shared, record);
  render(state);
  return true;
}

/**
 * Adds a comment to an existing thread. The first one takes the thread's own id and has no parent;
 * a reply gets a new id and the thread's as parent. In thread t1 the first comment is t1 too,
 * which is why remove and setResolved can use one id for both.
 */
export function insert(
  state: CommentingState,
  shared: SharedComments,
  { threadId = '', text = '' },
): boolean {
  const { user } = state.ui;
  if (!text.trim() || !state.threads[threadId] || !user) return false;
  // The quoted text moves from the thread to its first comment, so later replies find none here.
  const { selectedText, ...thread } = state.threads[threadId];
  const isFirst = !thread.comments.length;
  const now = Date.now();
  replaceThread(state, thread);
  const record = mergeComment(state, isFirst ? threadId : guid(), {
    id: null,
    parentId: isFirst ? null : threadId,
    userId: user.id,
    name: user.name,
    initial: user.initial,
    color: user.color,
    created: now,
    updated: now,
    resolved: false,
    removed: false,
    text: text.trim(),
    saved: null,
    editable: true,
    selectedText,
  });
  return store(state, shared, record);
}

/** Only its author changes or removes a comment. */
const mayChange = ({ comments }: CommentingState, shared: Shared, id: string) =>
  Boolean(comments[id]) && !comments[id].removed && (!shared || comments[id].editable);

/**
 * For a peer's change, with null for the shared map, neither ownership nor blank text is a reason
 * to refuse. The user's own edit needs both an editable comment and some text.
 */
export function edit(
  state: CommentingState,
  shared: Shared,
  { id = '', text = '', updated = Date.now() },
): boolean {
  if (!mayChange(state, shared, id) || (shared && !text.trim())) return false;
  return store(state, shared, mergeComment(state, id, { text: text.trim(), updated, editing: false }));
}

/** Somebody else has removed the thread: what was to be said there waits for the next one. */
function keepReply({ ui: { drafts } }: CommentingState, draftKey: string): void {
  // Joins the words to what already waits there: 'a' waiting and a reply 'b' give 'a' and 'b' on
  // two lines. Without a reply nothing is touched.
  const reply = drafts?.get(draftKey);
  if (!drafts || !reply) return;
  drafts.delete(draftKey);
  drafts.set(draftOfNewThread, [drafts.get(draftOfNewThread), reply].filter(Boolean).join('\n'));
}

/** Who is writing in a thread that somebody else removes goes on in the same field, and begins a new one with it. */
function beginAnew(editor: Editor, { comments: [first], ...removed }: ThreadRecord): void {
  const { field, context } = editor;
  const { commenting: state } = context;
  const thread = {
    ...removed,
    id: guid(),
    comments: [],
    selectedText: first.selectedText,
    draftKey: removed.id,
  };
  // The new thread has its own id, but its draftKey still names the removed one, under which the
  // begun words are kept.
  state.threads[thread.id] = thread;
  state.ui.threads = [...(state.ui.threads ?? []), thread].sort(inThreadOrder);
  // The markers are given the new id rather than removed and made again, so the same words stay
  // marked.
  const markers = markersIn(field).get(removed.id) ?? [];
  changeMarkers(editor, () => {
    for (const marker of markers) marker.setAttribute(threadAttribute, thread.id);
  });
}

export function remove(
  state: CommentingState,
  shared: Shared,
  { id = '', editor }: { id?: string; editor: Editor },
): boolean {
  // Taken before the merge, as beginAnew needs the thread's first comment. For a reply this is
  // undefined, and is not used.
  const thread = state.threads[id];
  const record = mayChange(state, shared, id) ? mergeComment(state, id, { removed: true }) : null;
  // Before the markers go: somebody may be writing there.
  if (record && shared) write(shared, record);
  // Only a first comment takes its thread and markers along; removing a reply leaves them.
  if (record && !record.parentId) {
    if (!shared && isAnswered(state, thread)) beginAnew(editor, thread);
    else {
      if (!shared) keepReply(state, id);
      leaveCard(state, thread);
      unmark(editor, id);
    }
  }
  // Null, because the removal was written above; this only renders.
  return store(state, null, record);
}

/** A thread's first comment tells its state. */
function setResolved(state: CommentingState, shared: Shared, threadId: string, resolved: boolean): boolean {
  // A draft has no comment to hold the state, and asking for the state a thread already has
  // returns false. A peer's change leaves the thread active while the user is writing in it.
  const thread: ThreadRecord | undefined = state.threads[threadId];
  if (!thread?.comments.length || thread.comments[0].resolved === resolved) return false;
  if (shared || !isWrittenIn(state, thread)) deactivate(state, thread);
  return store(state, shared, mergeComment(state, threadId, { resolved }));
}

/**
 * Neither this nor reopen asks who wrote the thread, so everybody can do both.
 */
export const resolve = (state: CommentingState, shared: Shared, { threadId = '' }): boolean =>
  setResolved(state, shared, threadId, true);

export const reopen = (state: CommentingState, shared: Shared, { threadId = '' }): boolean =>
  setResolved(state, shared, threadId, false);

/** Its fields go. Who writes there writes on in the note, at its words or at those of the thread that opens. */
function leaveCard(state: CommentingState, { id, active }: ThreadRecord, next = id): void {
  // A menu that is open takes the focus, and leaves the caret.
  const places = [document.activeElement, document.getSelection()?.anchorNode?.parentElement];
  if (active && places.some(place => place?.closest('.commentscontainer')) && goOnBehind(next))
    state.left = id;
}

function deactivate(state: CommentingState, thread: ThreadRecord, next?: string): void {
  // Runs before the thread turns inactive, while the focus may still be in its fields.
  leaveCard(state, thread, next);
  replaceThread(state, { ...thread, active: false });
  for (const { id, editing } of thread.comments) if (editing) mergeComment(state, id, { editing: false });
}

/** Makes one thread the active one, or none. True: the interface has changed. */
export function highlight(editor: Editor, threadId?: string, collapse = false): boolean {
  const state = editor.context.commenting;
  // Picks the asked thread if it is shown but not active, and all others that are active. With t1
  // active, asking for t2 gives both, asking for none gives t1, and asking for t1 gives an empty
  // list.
  const changing = Object.values(state.threads).filter(thread =>
    thread.id === threadId ? !thread.active && state.ui.threads?.includes(thread) : thread.active,
  );
  if (!changing.length && !collapse) return false;
  for (const thread of changing) {
    // A draft has no comment to keep, so it goes with its markers. If it came from beginAnew, the
    // words under its draftKey move to the draft for a new thread.
    if (isDraft(thread)) {
      leaveCard(state, thread, threadId);
      dropThread(state, thread.id);
      unmark(editor, thread.id);
      if (thread.draftKey) keepReply(state, thread.draftKey);
    } else if (thread.active) deactivate(state, thread, threadId);
    else replaceThread(state, { ...thread, active: true });
  }
  // Remembers the thread that was left; if none changed, the earlier one stays.
  if (collapse) state.left = changing[0]?.id ?? state.left;
  state.ui.collapsed = collapse;
  setMarkerActive(threadId, editor.field);
  // A card may have stayed only for what was being written there.
  updateMarkers(state, editor.field);
  return true;
}

/**
 * Editing is a matter of this screen only, hence the null for the shared map.
 */
export function setEditing(
  { context: { commenting: state } }: Editor,
  id: string,
  editing: boolean,
): boolean {
  return Boolean(state.comments[id]?.editable) && store(state, null, mergeComment(state, id, { editing }));
}

export function setReadOnly(state: CommentingState, readonly: boolean): void {
  state.ui.readonly = readonly;
  if (readonly) state.ui.focusY = undefined;
  render(state);
}

export function openArchive(editor: Editor): void {
  const state = editor.context.commenting;
  // leaveCard acts only on an active thread that holds the focus or the caret, so it can be called
  // for all of them.
  for (const thread of Object.values(state.threads)) leaveCard(state, thread);
  openFullSize(editor, 'archive');
}

export function fullsizeOpened(editor: Editor): boolean {
  const state = editor.context.commenting;
  if (!state.ui.threads) return false;
  const close = () => closeFullSize(editor, 'archive');
  // The archive has to be in place before refreshThreads runs, and the render comes last, to show
  // what that has sorted out.
  state.ui.archive = { threads: [], title: String(editor.config.note.title ?? ''), close };
  refreshThreads(state);
  render(state);
  return true;
}

export function fullsizeClosed({ context: { commenting: state } }: Editor): void {
  state.ui.archive = null;
  render(state);
}
