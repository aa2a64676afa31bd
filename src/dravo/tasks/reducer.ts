/*
 * Carries out the actions that the rows of a list send, one handler for each action name. A
 * handler gets the payload, the note's task state and the editor, puts new objects in the place of
 * the state that it changes, tells the host where a record is concerned, and has the rows drawn.
 * Handlers that change which tasks a list has go through changeLists: the placeholder in the note
 * gets the new ids first, then the lists are laid out from it and drawn. Most handlers give up
 * quietly when their task has no list or no record.
 */
import type { Editor } from '../base/editor/Editor';
import { pageCommands } from '../base/host/pageCommands';
import { renderTasks } from '../base/store/ComponentManager';
import {
  type FocusType,
  noSelection,
  type Suggestion,
  type TaskActions,
  type TaskList,
  type TasksState,
} from '../base/tasks/TasksState';
import { breakList } from './breakList';
import { createTask } from './createTask';
import { hideDatePicker, showDatePicker } from './dueDatePicker';
import { layout } from './layout';
import { leaveList } from './leaveList';
import { listWith } from './listWith';
import { patience, rememberChange } from './ownChanges';
import { allPlaceholders, idsOf, queryPlaceholder, setIds } from './placeholder';
import { selectTasks } from './selectTasks';
import { notifyHost, removeTasks } from './taskData';
import { waitWithSkeleton } from './waitWithSkeleton';

type Reducer = {
  [Name in keyof TaskActions]: (payload: TaskActions[Name], tasks: TasksState, editor: Editor) => void;
};

/**
 * The other lists keep their identity. Refs are whole numbers, so the keys stay in ascending order
 * whichever list is replaced, and listWith goes on finding the same one first.
 */
const replaceList = (tasks: TasksState, list: TaskList) => {
  tasks.lists = { ...tasks.lists, [list.ref]: list };
};

/**
 * Null has two causes: no list shows the task, which is logged, or the list's placeholder isn't in
 * the field now. Callers stop before they have changed anything.
 */
function placeholderWith(editor: Editor, id: string): HTMLElement | null {
  const list = listWith(editor.context.tasks, id);
  if (!list) console.trace(`Inconsistent data, task id=${id} not found in internal state.`);
  return list ? queryPlaceholder(list.ref, editor.field) : null;
}

/** Which tasks a list has is stored in the note: changing that is a change of the note, and a step back. */
function changeLists(editor: Editor, change: () => void): void {
  const { tasks } = editor.context;
  editor.dispatchBeforeChange();
  change();
  editor.dispatchChange();
  layout(tasks, editor);
  renderTasks(tasks);
}

/** Somebody else has just made it, and the words that are written there may still be on their way. */
function isBegunByOthers({ cameAt, data }: TasksState, id: string): boolean {
  // A task with no time of arrival counts as no news: now + 10000 is not below 10000. One that
  // came 2 seconds ago and was created 5 seconds ago passes both tests; one that came just now but
  // was created yesterday fails the second.
  const isNews = performance.now() - (cameAt.get(id) ?? -patience) < patience;
  return isNews && Date.now() - Number(data[id].created) < patience;
}

const focusTypes: (string | undefined)[] = ['field', 'assignee', 'duedate'] satisfies FocusType[];

export const reducer: Reducer = {
  layout(heights, tasks, editor) {
    Object.assign(tasks.heights, heights);
    // Heights that move nothing cause no drawing.
    if (layout(tasks, editor)) renderTasks(tasks);
  },

  mutate(changes, tasks, editor) {
    if (!tasks.data[changes.id]) return;
    const record = { ...tasks.data[changes.id], ...changes };
    // This has to come before the new record is put into data, from which it takes the task as it
    // was before the first change.
    rememberChange(tasks, record);
    tasks.data = { ...tasks.data, [changes.id]: record };
    const list = listWith(tasks, changes.id);
    if (list) {
      // The sequence is the same; the copy gives this list alone a new identity.
      replaceList(tasks, { ...list });
      renderTasks(tasks);
    }
    notifyHost(editor, 'update', [record]);
  },

  insert({ after }, tasks, editor) {
    const placeholder = placeholderWith(editor, after);
    if (!placeholder) return;
    const task = createTask();
    // The record waits in absent while the id goes into the note, so that it can be found there
    // once the list is laid out.
    tasks.absent.set(task.id, task);
    tasks.focus = { id: task.id, type: 'field' };
    // With the ids a,b and after = a this gives a, the new id, b.
    const ids = idsOf(placeholder).flatMap(id => (id === after ? [id, task.id] : id));
    changeLists(editor, () => setIds(placeholder, ids));
  },

  navigate({ id, direction }, tasks, editor) {
    const placeholder = placeholderWith(editor, id);
    if (!placeholder) return;
    const { sequence } = listWith(tasks, id)!;
    // Up from the first task looks at index -1 and down from the last one at the length; both give
    // undefined, and the caret leaves the list on that side.
    const next = sequence[sequence.indexOf(id) + direction];
    if (next) {
      tasks.focus = { id: next, type: 'field' };
      renderTasks(tasks);
    } else leaveList(editor, placeholder, direction > 0);
  },

  retry(_, tasks, editor) {
    const lists = { ...tasks.lists };
    const missing: string[] = [];
    for (const list of Object.values(lists)) {
      if (!list.retry) continue;
      // Ids whose records are here already aren't asked for again, and lists without the retry
      // mark are passed over.
      missing.push(...list.sequence.filter(id => !tasks.data[id]));
      lists[list.ref] = { ...list };
      waitWithSkeleton(tasks, lists[list.ref]);
    }
    if (!missing.length) return;
    tasks.lists = lists;
    notifyHost(editor, 'get', missing);
    renderTasks(tasks);
  },

  lookup({ query }) {
    pageCommands().notify('lookup', { query });
  },

  focus({ id, type, rect }, tasks, editor) {
    const before = tasks.focus;
    if ((id ?? undefined) === before?.id && (type ?? undefined) === before?.type) return;
    // A type that isn't in focusTypes clears the focus, as a missing id does.
    tasks.focus = id && type && focusTypes.includes(type) ? { id, type } : null;
    if (id && tasks.selection.focus) tasks.selection = noSelection();
    // Whom one has looked for before isn't meant now.
    if (type === 'assignee') tasks.lookup = { ...tasks.lookup, data: [] };
    renderTasks(tasks);
    if (id && rect && type === 'duedate') showDatePicker(tasks, id, rect);
    else if (before?.type === 'duedate') hideDatePicker(tasks);
    const { lookup } = editor.context;
    // Answers come in at any time, so they are taken up from the moment somebody looks for an
    // assignee, and each replaces the last. The focus action that moves on from there removes the
    // callback.
    if (type === 'assignee')
      lookup.callback = data => {
        tasks.lookup = { ...tasks.lookup, data: data as Suggestion[] };
        renderTasks(tasks);
      };
    else if (before?.type === 'assignee') lookup.callback = undefined;
  },

  select({ id = '', type }, tasks, editor) {
    selectTasks(tasks, editor, type, id);
  },

  open({ id }, _, editor) {
    notifyHost(editor, 'open', { id });
  },

  break({ id }, tasks, editor) {
    const placeholder = placeholderWith(editor, id);
    // Enter ends a list at an empty task whose record is known; one with a title, or one still
    // awaited, stays.
    if (!placeholder || !tasks.data[id] || tasks.data[id].title) return;
    if (isBegunByOthers(tasks, id)) {
      reducer.insert({ after: id }, tasks, editor);
      return;
    }
    tasks.focus = null;
    tasks.selection = noSelection();
    // The record goes to absent before the note changes, where an undo can find it.
    removeTasks(editor, [id]);
    changeLists(editor, () => breakList(editor, placeholder, id));
  },

  removeSelection(_, tasks, editor) {
    const { selected, focus } = tasks.selection;
    if (!focus) return;
    tasks.selection = noSelection();
    removeTasks(editor, [...selected]);
    // The selection may go across several lists, so each placeholder with at least one selected id
    // is taken. They are looked up before their ids change.
    const shortened = allPlaceholders(editor.field).filter(each => idsOf(each).some(id => selected.has(id)));
    // The keys that follow, an undo among them, are the note's.
    if (shortened.length) leaveList(editor, shortened.at(-1)!, true);
    // One call for all placeholders makes this one step back, however many lists it shortens.
    changeLists(editor, () => {
      for (const placeholder of shortened)
        setIds(
          placeholder,
          idsOf(placeholder).filter(id => !selected.has(id)),
        );
    });
  },
};
