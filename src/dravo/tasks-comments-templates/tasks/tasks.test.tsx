/*
 * Runs the task lists in a browser page against a mocked host. A test starts an editor with a
 * stored or an empty note, acts through commands, dispatched actions or real keys and clicks, and
 * lets things settle. It then compares what the host heard, which sequences the state holds, and
 * what the note and the overlay show. Reading the host's messages also empties them, so each look
 * covers just the time since the last one.
 */
import { useSyncExternalStore } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { Editor } from '../../base/editor/Editor';
import { store } from '../../base/store/pageStore';
import { placeCaret, savedContent, startEditor } from '../../shell/testing/startEditor';
import { TaskListOverlay } from './interface/TaskListOverlay';
import { allPlaceholders } from './placeholder';
import { selectTasks } from './selectTasks';
import { plainify } from './taskData';
import { type TasksState, tasksOf } from './tasksState';

let editor: Editor;
let root: Root;
const notify = vi.fn();
/** What the host heard of tasks since the last look. */
const heard = () =>
  notify.mock.calls
    .splice(0)
    .filter(([name]) => name === 'task')
    .map(([, info]) => info);
/**
 * The mutation observer and the render both run after the code that caused them, so a check right
 * after a change could still see the old lists.
 */
const settle = () => new Promise(resolve => setTimeout(resolve, 60));

/**
 * Follows the page store and draws nothing as long as there are no tasks in it.
 */
function Overlay() {
  const { tasks } = useSyncExternalStore(store.subscribe, store.getState);
  return tasks && <TaskListOverlay {...(tasks as TasksState)} />;
}

beforeEach(() => {
  notify.mockClear();
  // Both ways to tell the host end in the same mock, so `heard` sees the messages of either in the
  // order they were sent.
  vi.stubGlobal('VQ', { notify, notifyAsync: notify });
  const container = document.createElement('div');
  container.id = 'overlay';
  document.body.append(container);
  root = createRoot(container);
  root.render(<Overlay />);
});

afterEach(() => {
  // The overlay goes before the store is reset, so that it no longer follows the store by then.
  root.unmount();
  document.getElementById('overlay')!.remove();
  editor.cleanup();
  store.dispatch({ type: 'RESET_STORE' });
  vi.unstubAllGlobals();
});

/**
 * A list in its stored form: an image that carries the ids of its tasks in its style.
 */
const stored = (ids: string) => `<div><img src="x.png" style="-vq-tasks: ${ids};" /></div>`;
/**
 * `more` comes last and so can replace any of the usual values, the title included.
 */
const record = (id: string, more = {}) => ({ id, title: id, created: 1000, updated: 2000, ...more });

async function start(vqml: string, payload = {}) {
  editor = await startEditor(vqml, { tasks: true, ...payload });
  editor.enterEditMode();
  await settle();
}

/**
 * Puts one list between two lines and supplies its records. The last `heard` throws away the
 * request for them, so that a test sees only what it causes itself.
 */
async function startWithTasks(ids: string, more: Record<string, object> = {}) {
  await start(`<div>before</div>${stored(ids)}<div>after</div>`);
  const data = ids.split(',').map(id => record(id, more[id]));
  editor.execCommand('task', { action: 'update', data });
  await settle();
  heard();
}

const titles = () => [...document.querySelectorAll<HTMLTextAreaElement>('#overlay textarea')];
/**
 * One string for each list. The refs are whole numbers, so the lists come by ascending ref and not
 * by their place in the note.
 */
const sequences = () => Object.values(tasksOf(editor).lists).map(({ sequence }) => sequence.join());

test('a stored list asks the host for its tasks, shows them in its place, and is stored again', async () => {
  await start(`<div>before</div>${stored('a, b')}`);
  expect(heard()).toEqual([{ action: 'get', data: ['a', 'b'] }]);
  // Until the records arrive, each of the two tasks is drawn as busy.
  expect(document.querySelectorAll('#overlay [aria-busy]')).toHaveLength(2);
  editor.execCommand('task', { action: 'update', data: [record('a'), record('b')] });
  await settle();
  expect(titles().map(({ value }) => value)).toEqual(['a', 'b']);
  const [placeholder] = allPlaceholders(editor.field);
  const place = placeholder.getBoundingClientRect();
  const drawn = titles()[0].closest('[data-checked]')!.getBoundingClientRect();
  // Layout rounds the position of a list to whole pixels, so the fraction of the top has to go
  // before the two are compared.
  expect([drawn.left, drawn.top, drawn.width]).toEqual([place.left, Math.round(place.top), place.width]);
  // Two rows of 36 with a gap of 8 each make 88. The last gap is 2 instead of 8, which leaves 82.
  expect(place.height).toBe(2 * 36 + 2 * 8 - 6);
  const content = savedContent(editor);
  expect(content).toMatch(
    /<img src="data:image\/png[^>]*style="width: 289px; height: 70px; ?-+vq-tasks: ?a,b;?"/,
  );
  // A ref means something only to the running state, while the ids are what is stored.
  expect(content).not.toContain('data-ref');
});

test('loading another note deletes no tasks of the last one', async () => {
  await startWithTasks('a,b');
  // Setting the content counts as a reload, so the old list goes without a `remove`.
  editor.execCommand('content', { type: 'vqml', content: '<vq-note><div>other</div></vq-note>' });
  await settle();
  expect(heard()).toEqual([]);
  expect(tasksOf(editor).lists).toEqual({});
});

test('a list that is deleted in the note is deleted by the host', async () => {
  await startWithTasks('a,b');
  // Taken out of the DOM directly, with no command, so it is the mutation observer that has to
  // notice.
  allPlaceholders(editor.field)[0].parentElement!.remove();
  await settle();
  expect(heard()).toEqual([{ action: 'remove', data: ['a', 'b'] }]);
  expect(titles()).toEqual([]);
});

test('a copied list is pasted as tasks of its own', async () => {
  await startWithTasks('a', { a: { checked: true, dueDate: 5000 } });
  // From the start of the list's block to behind the text of the last line, so the list is copied
  // whole.
  document.getSelection()!.setBaseAndExtent(editor.field.children[1], 0, editor.field.children[2], 1);
  const { html } = editor.queryCommandValue('copy') as { html: string };
  placeCaret(editor, 'after');
  editor.execCommand('paste', { type: 'html', value: html });
  await settle();
  const [created] = heard();
  expect(created).toMatchObject({ action: 'create', data: [{ title: 'a', checked: true, dueDate: 5000 }] });
  // The copy takes over title, check mark and due date, but never the id: two lists with one task
  // would change together.
  expect(created.data[0].id).not.toBe('a');
  expect(sequences()).toEqual(['a', created.data[0].id]);
  expect(tasksOf(editor).lists[created.data[0].reference]).toBeDefined();
});

test('selected tasks are copied as tasks, and as lines of text', async () => {
  await startWithTasks('a,b,c', { c: { checked: true } });
  // Leaves out `b`, to show that a selection need not be in one piece.
  for (const id of ['a', 'c']) selectTasks(tasksOf(editor), editor, 'toggle', id);
  const { html, plain } = editor.queryCommandValue('copy') as { html: string; plain: string };
  expect(plain).toBe('- [ ] a\n- [x] c');
  // The text of the whole note pays no heed to the selection: all three tasks are in it, between
  // the lines around them.
  expect(editor.queryCommandValue('content', { type: 'plain' })).toMatchObject({
    value: 'before\n- [ ] a\n- [ ] b\n- [x] c\nafter',
  });
  placeCaret(editor, 'after');
  editor.execCommand('paste', html);
  // Read without settling, as the host is told during the paste itself, and of both tasks in one
  // message.
  expect(heard()).toMatchObject([{ action: 'create', data: [{ title: 'a' }, { title: 'c' }] }]);
});

test('a new list at the caret is written, continued by Enter and ended by Enter', async () => {
  await start('<div>text</div>');
  placeCaret(editor, 'text');
  // Without a payload the command makes a new list at the caret.
  expect(editor.execCommand('task')).toBe(true);
  await settle();
  await userEvent.keyboard('milk{Enter}');
  await settle();
  await userEvent.keyboard('bread');
  expect(titles().map(({ value }) => value)).toEqual(['milk', 'bread']);
  // The first Enter adds a third, empty task after `bread`. The second finds it without a title
  // and at the end of the list, so it becomes an empty line, where the `x` is then typed.
  await userEvent.keyboard('{Enter}');
  await settle();
  await userEvent.keyboard('{Enter}');
  await settle();
  await userEvent.keyboard('x');
  expect([...editor.field.children].map(line => line.textContent)).toEqual(['text', '', 'x', '']);
  const actions = heard().map(({ action }) => action);
  // Updates are left out, as their number depends on how the typing is reported. The three created
  // tasks are `milk`, `bread` and the empty one, which is then removed.
  expect(actions.filter(action => action !== 'update')).toEqual(['create', 'create', 'create', 'remove']);
});

test('the arrow keys leave a title at its first and its last line only', async () => {
  // The title of `b` is 750 characters long and wraps over several lines, so the caret can move up
  // and down inside it.
  await startWithTasks('a,b', { b: { title: 'word '.repeat(150) } });
  const focused = () => titles().indexOf(document.activeElement as HTMLTextAreaElement);
  await userEvent.click(titles()[0]);
  // Down from `a` enters `b`. Down and up again stay within `b`, and one more up, now from its
  // first line, goes back to `a`.
  for (const [keys, title] of [
    ['{ArrowDown}', 1],
    ['{ArrowDown}{ArrowUp}', 1],
    ['{ArrowUp}', 0],
  ] as const) {
    await userEvent.keyboard(keys);
    // Polled, because the focus may move only after the next render.
    await expect.poll(focused).toBe(title);
  }
});

test('Enter in an empty task between others splits the list', async () => {
  await startWithTasks('a,b,c', { b: { title: '' } });
  // `b` is in the middle, so `a` and `c` end up in two lists with an empty line between them.
  tasksOf(editor).dispatch!('break', { id: 'b' });
  await settle();
  expect(heard()).toEqual([{ action: 'remove', data: ['b'] }]);
  expect(sequences()).toEqual(['a', 'c']);
  const blocks = [...editor.field.children].map(block =>
    block.querySelector('img') ? 'list' : block.textContent,
  );
  expect(blocks).toEqual(['before', 'list', '', 'list', 'after']);
});

test('selected tasks are deleted, unless something is typed elsewhere', async () => {
  await startWithTasks('a,b,c');
  const { dispatch } = tasksOf(editor);
  dispatch!('select', { id: 'a', type: 'single' });
  // The range runs from the task selected before, so `a` and `b` are both selected.
  dispatch!('select', { id: 'b', type: 'range' });
  await settle();
  // A box outside both note and overlay. Backspace in it belongs to the box and must leave the
  // selected tasks alone.
  const box = document.createElement('input');
  document.body.append(box);
  box.focus();
  await userEvent.keyboard('{Backspace}');
  // With the box gone nothing is being typed in, so Delete now reaches the selected tasks.
  box.remove();
  expect(sequences()).toEqual(['a,b,c']);
  await userEvent.keyboard('{Delete}');
  await settle();
  expect(heard()).toEqual([{ action: 'remove', data: ['a', 'b'] }]);
  expect(sequences()).toEqual(['c']);
});

test('all of a list is selected first, then all of the note', async () => {
  await startWithTasks('a,b,c');
  const tasks = tasksOf(editor);
  tasks.dispatch!('select', { id: 'b', type: 'toggle' });
  // With only `b` selected, this takes in its whole list. Once the list is full, the same action
  // drops the tasks and selects the text of the note instead.
  tasks.dispatch!('select', { type: 'all' });
  expect([...tasks.selection.selected]).toEqual(['a', 'b', 'c']);
  tasks.dispatch!('select', { type: 'all' });
  expect(tasks.selection.selected.size).toBe(0);
  expect(String(document.getSelection())).toContain('before');
});

test('a due date is chosen and taken back', async () => {
  await startWithTasks('a');
  // The label may be in either language, depending on the one the page runs in.
  await page.getByRole('button', { name: /截止日期|Due date/ }).click();
  await page.getByRole('button', { name: 'Tomorrow', exact: true }).click();
  const [{ data }] = heard();
  // A day has 86,400,000 ms. The 5 seconds allow for the time between the click and this line.
  expect(Math.abs(data[0].dueDate - Date.now() - 86_400_000)).toBeLessThan(5000);
  // The button is now labelled with the chosen day, and opens the picker again.
  await page.getByRole('button', { name: /明天|Tomorrow/ }).click();
  await page.getByRole('button', { name: 'Clear' }).click();
  expect(heard()).toMatchObject([{ action: 'update', data: [{ id: 'a', dueDate: null }] }]);
});

test('a task is given to somebody whom the host knows', async () => {
  // The `lookup` setting of the editor is what lets the tasks ask for people.
  await start(`<div>before</div>${stored('a')}`, { lookup: 1 });
  editor.execCommand('task', { action: 'update', data: [record('a')] });
  await settle();
  await page.getByRole('button', { name: /添加负责人|Add assignee/ }).click();
  await userEvent.keyboard('an');
  expect(notify).toHaveBeenCalledWith('lookup', { query: 'an' });
  // Stands in for the host's answer, which reaches the open assignee box through the callback in
  // the editor's context.
  editor.execCommand('lookup', {
    data: [
      { id: 7, title: 'Ann' },
      { id: 8, title: 'Ian' },
    ],
  });
  await settle();
  heard();
  // The first suggestion is active to begin with, so one step down leads to Ian with the id 8.
  await userEvent.keyboard('{ArrowDown}{Enter}');
  expect(heard()).toMatchObject([{ action: 'update', data: [{ assigneeId: 8, assigneeName: 'Ian' }] }]);
});

test('a line with a check box becomes a task', async () => {
  await start('<div>before</div><div><vq-todo checked="true" />Pay rent</div><div>after</div>');
  const line = editor.field.children[1] as HTMLElement;
  await userEvent.hover(line);
  expect(line.dataset.taskCandidate).toBe('');
  const { left, top } = line.getBoundingClientRect();
  // Ten pixels to the left of the line and ten below its top: beside the text, where the pointer
  // is over the candidate's mark.
  const at = { clientX: left - 10, clientY: top + 10, bubbles: true };
  window.dispatchEvent(new MouseEvent('mousemove', at));
  expect(line.dataset.taskCandidate).toBe('hover');
  // Sent to the line itself, since a click on something inside it would not convert it.
  line.dispatchEvent(new MouseEvent('click', at));
  await settle();
  expect(heard()).toMatchObject([{ action: 'create', data: [{ title: 'Pay rent', checked: true }] }]);
  // The list takes the place of the line, so there are still three blocks.
  expect(editor.field.children).toHaveLength(3);
});

// A line in a list item, one with two check boxes, and one with text before its check box.
test.each([
  '<ul><li><div><vq-todo />a</div></li></ul>',
  '<div><vq-todo />a<vq-todo />b</div>',
  '<div>a<vq-todo />b</div>',
])('no task is made of %s', async line => {
  await start(`<div>before</div>${line}`);
  await userEvent.hover(editor.field.querySelector('.vq-todo')!);
  expect(editor.field.querySelector('[data-task-candidate]')).toBeNull();
});

test('an update deletes a task only where all others of its list are known', async () => {
  await startWithTasks('a,b');
  editor.execCommand('task', { action: 'update', data: [{ id: 'a', removed: true }] });
  // The rest of the list is known, so `a` leaves the sequence at once.
  expect(sequences()).toEqual(['b']);
  // `a` is asked for too but has no record any more, so it gives no line.
  expect(plainify(tasksOf(editor).data, ['a', 'b'])).toBe('- [ ] b');
});

test('a read-only note refuses the host’s command', async () => {
  await startWithTasks('a');
  // Set after the tasks were loaded, so that both the update and the new list fail because of it
  // and nothing else.
  editor.readOnly = true;
  expect(editor.execCommand('task', { action: 'update', data: [record('a', { title: 'x' })] })).toBe(false);
  expect(editor.execCommand('task')).toBe(false);
});
