/*
 * Carries out the actions that arrive through `tasks.dispatch`, each looked up by its name.
 * Handlers that change records or sequences put new objects into the shared state rather than
 * altering the old ones, then render and tell the host. Where the place of a list in the note
 * changes too, layout has to run before the render.
 */
import { index } from '../../base/dom/walkNodes';
import type { Editor } from '../../base/editor/Editor';
import { pageCommands } from '../../base/host/pageCommands';
import { breakList } from './breakList';
import { createTask } from './createTask';
import { hideDatePicker, showDatePicker } from './dueDatePicker';
import { layout } from './layout';
import { queryPlaceholder } from './placeholder';
import { selectTasks } from './selectTasks';
import { notifyHost } from './taskData';
import {
  type FocusType,
  listWith,
  noSelection,
  renderTasks,
  type Suggestion,
  type TaskList,
  type TaskRecord,
  type TasksState,
} from './tasksState';
import { waitWithSkeleton } from './waitWithSkeleton';

type Action = (payload: any, tasks: TasksState, editor: Editor) => void;

const replaceList = (tasks: TasksState, list: TaskList) => {
  tasks.lists = { ...tasks.lists, [list.ref]: list };
};

/**
 * Payloads are typed `any`, so the type of a focus is checked against this list at run time.
 */
const focusTypes: (string | undefined)[] = ['field', 'assignee', 'duedate'] satisfies FocusType[];

/** What the interface of the lists can ask for. */
export const reducer: Record<string, Action> = {
  layout(heights: Record<string, number>, tasks, editor) {
    // Heights of tasks that aren't in the payload stay as they were. If the new ones move nothing,
    // there is no render.
    Object.assign(tasks.heights, heights);
    if (layout(tasks, editor)) renderTasks(tasks);
  },

  mutate(changes: Partial<TaskRecord> & { id: string }, tasks, editor) {
    // Fields that aren't in `changes` are kept. The host gets the whole record, even when no list
    // shows the task.
    const record = { ...tasks.data[changes.id], ...changes };
    tasks.data = { ...tasks.data, [changes.id]: record };
    const list = listWith(tasks, changes.id);
    if (list) {
      // The copy has the same content, but it is a new object, so a comparison by identity sees
      // that the list has changed.
      replaceList(tasks, { ...list });
      renderTasks(tasks);
    }
    notifyHost(editor, 'update', [record]);
  },

  insert({ after }: { after: string }, tasks, editor) {
    const list = listWith(tasks, after);
    if (!list) return;
    const task = createTask();
    // With `a,b` and `after` being `a`, the new task comes second, before `b`. It also gets the
    // focus, so that its title can be typed at once.
    const sequence = list.sequence.flatMap(id => (id === after ? [id, task.id] : id));
    tasks.focus = { id: task.id, type: 'field' };
    tasks.data = { ...tasks.data, [task.id]: task };
    replaceList(tasks, { ...list, sequence });
    renderTasks(tasks);
    notifyHost(editor, 'create', [task]);
  },

  navigate({ id, direction }: { id: string; direction: number }, tasks, editor) {
    const list = listWith(tasks, id);
    if (!list) return;
    // Past either end the index is -1 or the length of the sequence, both of which give undefined.
    // The caret then leaves the list for the note.
    const next = list.sequence[list.sequence.indexOf(id) + direction];
    if (next) {
      tasks.focus = { id: next, type: 'field' };
      renderTasks(tasks);
      return;
    }
    const block = queryPlaceholder(list.ref, editor.field)?.parentElement;
    if (!block?.parentNode) return;
    editor.field.focus();
    // For a block at index 1, going down selects offset 2, just behind it, and going up selects
    // offset 1, just before it.
    editor.select(block.parentNode, index(block) + (direction > 0 ? 1 : 0));
  },

  retry(_, tasks, editor) {
    const lists = { ...tasks.lists };
    const missing: string[] = [];
    for (const list of Object.values(lists)) {
      if (!list.retry) continue;
      // Tasks that have a record already are not asked for again.
      missing.push(...list.sequence.filter(id => !tasks.data[id]));
      lists[list.ref] = { ...list };
      waitWithSkeleton(tasks, lists[list.ref]);
    }
    if (!missing.length) return;
    tasks.lists = lists;
    notifyHost(editor, 'get', missing);
    renderTasks(tasks);
  },

  lookup({ query }: { query: string }) {
    pageCommands().notify('lookup', { query });
  },

  focus({ id, type, rect }, tasks, editor) {
    const before = tasks.focus;
    // Null and undefined count as the same, so taking the focus away when there is none does
    // nothing.
    if ((id ?? undefined) === before?.id && (type ?? undefined) === before?.type) return;
    tasks.focus = id && focusTypes.includes(type) ? { id, type } : null;
    // Writing in a task and having tasks selected exclude each other.
    if (id && tasks.selection.focus) tasks.selection = noSelection();
    renderTasks(tasks);
    // Going from one due date straight to another sets the picker up anew for the second task
    // instead of hiding it.
    if (type === 'duedate') showDatePicker(tasks, id, rect);
    else if (before?.type === 'duedate') hideDatePicker(tasks);
    // Suggestions come back later through this callback, which is there only while an assignee has
    // the focus.
    const { lookup } = editor.context;
    if (type === 'assignee')
      lookup.callback = data => {
        tasks.lookup = { ...tasks.lookup, data: data as Suggestion[] };
        renderTasks(tasks);
      };
    else if (before?.type === 'assignee') lookup.callback = undefined;
  },

  select({ id, type }, tasks, editor) {
    selectTasks(tasks, editor, type, id);
  },

  open({ id }: { id: string }, _, editor) {
    notifyHost(editor, 'open', id);
  },

  break({ id }: { id: string }, tasks, editor) {
    if (breakList(tasks, editor, id)) {
      // Gives the split-off list its position, and forgets a list that has become empty.
      layout(tasks, editor);
      renderTasks(tasks);
    }
  },

  removeSelection(_, tasks, editor) {
    const { selected, focus } = tasks.selection;
    if (!focus) return;
    tasks.data = Object.fromEntries(Object.entries(tasks.data).filter(([id]) => !selected.has(id)));
    const lists: TasksState['lists'] = {};
    for (const list of Object.values(tasks.lists)) {
      const sequence = list.sequence.filter(id => !selected.has(id));
      if (sequence.length === list.sequence.length) lists[list.ref] = list;
      else if (sequence.length) lists[list.ref] = { ...list, sequence };
    }
    // Emptied lists are left out before layout runs. Layout removes their images for want of a
    // list, but doesn't count them as gone, so the host hears of the removed tasks once and not
    // twice.
    tasks.lists = lists;
    tasks.selection = noSelection();
    notifyHost(editor, 'remove', [...selected]);
    layout(tasks, editor);
    renderTasks(tasks);
  },
};
