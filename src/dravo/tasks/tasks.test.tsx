/*
 * Runs the editor in a browser with the list overlay drawn beside it, and plays the host: tests
 * send records in with the task command and read what the editor tells through the mocked notify.
 * Most tests start with one stored list between the lines "before" and "after", act on rows, keys
 * or the note's elements, and then compare three things: the titles on the page, the ids in the
 * note and the messages to the host. Since heard() empties the mock, each look shows what came
 * after the last one, and a test calls it without a check to drop what it doesn't ask about.
 */
import { useSyncExternalStore } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { sendSafariKey } from '../../common/testing/safariKey';
import { windowRect } from '../base/dom/zoom';
import type { Editor } from '../base/editor/Editor';
import { store } from '../base/store/pageStore';
import { placeCaret, savedContent, startEditor } from '../shell/testing/startEditor';
import { TaskListOverlay } from './interface/TaskListOverlay';
import { allPlaceholders, createPlaceholder } from './placeholder';
import { selectTasks } from './selectTasks';
import { plainify } from './taskData';

let editor: Editor;
let root: Root;
const notify = vi.fn();
/** What the host heard of tasks since the last look. */
const heard = () =>
  notify.mock.calls
    .splice(0)
    .filter(([name]) => name === 'task')
    .map(([, info]) => info);
/** Rows are drawn, measured and placed in turn, a frame apart at most. */
async function settle(): Promise<void> {
  // A timer that is set within a frame callback fires after that frame, so each turn lets the work
  // of one whole frame be done.
  for (let turn = 0; turn < 3; turn++)
    await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)));
}

/**
 * Draws the rows from the page's store, as renderTasks has left it there. With no tasks in the
 * store there is no overlay at all.
 */
function Overlay() {
  const { tasks } = useSyncExternalStore(store.subscribe, store.getState);
  return tasks && <TaskListOverlay {...tasks} />;
}

beforeEach(() => {
  notify.mockClear();
  // Both ways to the host end in the same mock, so a test needn't know which one a message takes.
  vi.stubGlobal('VQ', { notify, notifyAsync: notify });
  const container = document.createElement('div');
  container.id = 'overlay';
  document.body.append(container);
  root = createRoot(container);
  root.render(<Overlay />);
});

afterEach(() => {
  root.unmount();
  document.getElementById('overlay')!.remove();
  // One test closes its note itself, so cleanup has to bear a second call.
  editor.cleanup();
  // The store belongs to the module and outlives a test; without this the next overlay would begin
  // with the lists of the last note.
  store.dispatch({ type: 'RESET_STORE' } as never);
  vi.unstubAllGlobals();
});

const stored = (ids: string) => `<div><img src="x.png" style="-vq-tasks: ${ids};" /></div>`;
/**
 * The title is the id unless a test gives another. Both times are long past, so a task counts as
 * begun by others only where a test sets created anew, and answers are equally new unless one sets
 * updated.
 */
const record = (id: string, more = {}) => ({ id, title: id, created: 1000, updated: 2000, ...more });

async function start(vqml: string, payload = {}) {
  // The payload comes last and so can override the setting for tasks too.
  editor = await startEditor(vqml, { tasks: true, ...payload });
  editor.enterEditMode();
  await settle();
}

async function startWithTasks(ids: string, more: Record<string, object> = {}) {
  await start(`<div>before</div>${stored(ids)}<div>after</div>`);
  // The ids are split at the comma without trimming, so callers write them without blanks.
  const data = ids.split(',').map(id => record(id, more[id]));
  editor.execCommand('task', { action: 'update', data });
  await settle();
  // Drops the request for the tasks with which each stored list begins.
  heard();
}

const titles = () => [...document.querySelectorAll<HTMLTextAreaElement>('#overlay textarea')];
/**
 * In the order of the refs, which are the keys: a list that was made later comes later, wherever
 * it stands in the note.
 */
const sequences = () => Object.values(editor.context.tasks.lists).map(({ sequence }) => sequence.join());

test('a stored list asks the host for its tasks, shows them in its place, and is stored again', async () => {
  await start(`<div>before</div>${stored('a, b')}`);
  // The blank after the comma in the stored ids is trimmed, and is gone when they are saved again.
  expect(heard()).toEqual([{ action: 'get', data: ['a', 'b'] }]);
  // Both rows are there, marked as busy, before the host has answered.
  expect(document.querySelectorAll('#overlay [aria-busy]')).toHaveLength(2);
  editor.execCommand('task', { action: 'update', data: [record('a'), record('b')] });
  await settle();
  expect(titles().map(({ value }) => value)).toEqual(['a', 'b']);
  const [placeholder] = allPlaceholders(editor.field);
  const place = placeholder.getBoundingClientRect();
  const drawn = titles()[0].closest('[data-checked]')!.getBoundingClientRect();
  expect([drawn.left, drawn.top, drawn.width]).toEqual([place.left, Math.round(place.top), place.width]);
  // This comes to 82 pixels on the page for two rows, while the saved image below has a height of
  // 70.
  expect(place.height).toBe(2 * 36 + 2 * 8 - 6);
  const content = savedContent(editor);
  expect(content).toMatch(
    /<img src="data:image\/png[^>]*style="width: 289px; height: 70px; ?-+vq-tasks: ?a,b;?"/,
  );
  // The ref is of use on this page alone and isn't saved.
  expect(content).not.toContain('data-ref');
});

test('a list that the newer editor has saved as a picture is one again', async () => {
  const picture =
    '<img src="x.png" style="width: 289px; height: 70px; --vq-tasks: a,b;" width="289px" height="70px"/>';
  await start(`<div>before</div>${picture}<div>after</div>`);
  expect(heard()).toEqual([{ action: 'get', data: ['a', 'b'] }]);
  // The character before the single dash must be a blank, a semicolon or a quote, so the name with
  // two dashes that was loaded doesn't pass: it is saved with one.
  expect(savedContent(editor)).toMatch(/[ ;"]-vq-tasks: ?a,b;/);
});

test('one adds a task while another person’s is on its way', async () => {
  await startWithTasks('a');
  // Setting the attribute stands for another person's change of the note. No command is given, so
  // the editor has to notice it by itself.
  allPlaceholders(editor.field)[0].setAttribute('data-ids', 'theirs,a');
  await settle();
  expect(heard()).toMatchObject([{ action: 'get', data: ['theirs'] }]);
  await userEvent.click(titles()[0]);
  await userEvent.keyboard('{End}{Enter}mine');
  // The record comes between two strokes, without a pause. The row above is drawn with its title,
  // and the words "mine" and " too" still end up in one task.
  editor.execCommand('task', { action: 'update', data: [record('theirs')] });
  await userEvent.keyboard(' too');
  expect(titles().map(({ value }) => value)).toEqual(['theirs', 'a', 'mine too']);
});

test('who leaves the window while writing a title comes back and writes on', async () => {
  await startWithTasks('a');
  await userEvent.click(titles()[0]);
  await userEvent.keyboard('{End}1');
  // The field stays the page's active one.
  titles()[0].dispatchEvent(new FocusEvent('focusout', { bubbles: true }));
  await settle();
  // Nothing is clicked before this key. It lands behind a1 only if the event has cost the title
  // neither its focus nor its caret.
  await userEvent.keyboard('2');
  expect(titles()[0].value).toBe('a12');
});

test('who writes in a title goes on there when another person parts the list above it', async () => {
  await startWithTasks('a,b');
  await userEvent.click(titles()[1]);
  await userEvent.keyboard('{End}1');
  const [placeholder] = allPlaceholders(editor.field);
  placeholder.setAttribute('data-ids', 'a');
  const block = document.createElement('div');
  // The ref is taken from the note's own counter, which moves on with it, so that no later list
  // gets the same one.
  block.append(createPlaceholder(editor.context.tasks.nonce++, ['b']));
  placeholder.parentElement!.after(block);
  await settle();
  await userEvent.keyboard('2');
  // The row of b now belongs to another list. The 2 stands behind the 1, so focus and caret have
  // gone along.
  expect(titles().map(({ value }) => value)).toEqual(['a', 'b12']);
});

// The first case takes the placeholder away too, so that nothing but the place where the list was
// is left to go by. In the other two the list stays with a, and the caret goes behind it.
test.each<[string, (placeholder: HTMLElement) => void]>([
  ['the list', placeholder => placeholder.parentElement!.remove()],
  ['the task', placeholder => placeholder.setAttribute('data-ids', 'a')],
  [
    'the task in the app',
    () => editor.execCommand('task', { action: 'update', data: [{ id: 'b', removed: true }] }),
  ],
])('who writes in a title goes on in the note when another person deletes %s', async (_, remove) => {
  await startWithTasks('a,b');
  await userEvent.click(titles()[1]);
  await userEvent.keyboard('{End}1');
  remove(allPlaceholders(editor.field)[0]);
  await settle();
  await userEvent.keyboard('2');
  // A list has no text of its own, so the 2 is seen to stand between the two lines.
  expect(editor.field.textContent).toBe('before2after');
});

test('who selects all in an empty title writes on there', async () => {
  await startWithTasks('a');
  await userEvent.click(titles()[0]);
  // There is nothing to select in the empty title. If the key were passed on, the list or the note
  // would be selected and the word would go astray.
  await userEvent.keyboard('{End}{Enter}{Control>}a{/Control}milk');
  expect(titles().map(({ value }) => value)).toEqual(['a', 'milk']);
});

test('Enter in a task that another person has just begun leaves it to them', async () => {
  await startWithTasks('a');
  allPlaceholders(editor.field)[0].setAttribute('data-ids', 'a,theirs');
  await settle();
  // The default of 1000 for created would make this an old empty task, which Enter removes.
  const begun = record('theirs', { title: '', created: Date.now() });
  editor.execCommand('task', { action: 'update', data: [begun] });
  await settle();
  await userEvent.click(titles()[1]);
  heard();
  await userEvent.keyboard('{Enter}');
  await settle();
  const [{ action, data }] = heard();
  // Enter left their empty task alone and made a new one below it.
  expect([action, sequences()]).toEqual(['create', [`a,theirs,${data[0].id}`]]);
  await userEvent.keyboard('{Enter}');
  await settle();
  // The second task is just as empty and just as new, but it was made here and didn't come from
  // the host, so Enter removes it.
  expect([heard(), sequences()]).toEqual([[{ action: 'remove', data: [data[0].id] }], ['a,theirs']]);
});

test('all tasks that another person adds in a row are asked for', async () => {
  await startWithTasks('a');
  const asked: unknown[] = [];
  // The second change comes while the first task is still awaited.
  for (const ids of ['a,one', 'a,one,two']) {
    allPlaceholders(editor.field)[0].setAttribute('data-ids', ids);
    await settle();
    asked.push(...heard().flatMap(({ data }) => data));
  }
  // Compared as sets, since asking twice for the same task does no harm here; leaving one out
  // would.
  expect(new Set(asked)).toEqual(new Set(['one', 'two']));
});

test('loading another note deletes no tasks of the last one', async () => {
  await startWithTasks('a,b');
  // Content that is loaded without allowUndo replaces the note. Its lists go from the page, which
  // must not be taken for somebody deleting them.
  editor.execCommand('content', { type: 'vqml', content: '<vq-note><div>other</div></vq-note>' });
  await settle();
  expect(heard()).toEqual([]);
  expect(editor.context.tasks.lists).toEqual({});
});

test('tasks that come with a template stay in the note that it was made of, whatever becomes of them here', async () => {
  await startWithTasks('a,b');
  const content = `<vq-note>${stored('theirs')}</vq-note>`;
  // With allowUndo the loading is itself a step that undo takes back.
  editor.execCommand('content', { type: 'vqml', content, allowUndo: true });
  editor.execCommand('task', { action: 'update', data: [record('theirs')] });
  await settle();
  expect(titles().map(({ value }) => value)).toEqual(['theirs']);
  editor.execCommand('undo');
  await settle();
  expect(titles().map(({ value }) => value)).toEqual(['a', 'b']);
  // The undo takes a list out of the note, yet the host hears of no removal: removeTasks passes
  // over borrowed ids.
  expect(heard().filter(({ action }) => action === 'remove')).toEqual([]);
});

test('a list that is deleted in the note is deleted by the host', async () => {
  await startWithTasks('a,b');
  // The element is taken out directly, past every command, and one message still names both tasks.
  allPlaceholders(editor.field)[0].parentElement!.remove();
  await settle();
  expect(heard()).toEqual([{ action: 'remove', data: ['a', 'b'] }]);
  expect(titles()).toEqual([]);
});

test('a copied list is pasted as tasks of its own', async () => {
  await startWithTasks('a', { a: { checked: true, dueDate: 5000 } });
  // The selection runs from the start of the list's block to the end of the line below it.
  document.getSelection()!.setBaseAndExtent(editor.field.children[1], 0, editor.field.children[2], 1);
  const { html } = editor.queryCommandValue('copy') as { html: string };
  placeCaret(editor, 'after');
  editor.execCommand('paste', { type: 'html', value: html });
  await settle();
  const [created] = heard();
  expect(created).toMatchObject({ action: 'create', data: [{ title: 'a', checked: true, dueDate: 5000 }] });
  // The copy keeps title, tick and date but gets an id of its own; with the old id both lists
  // would show one task.
  expect(created.data[0].id).not.toBe('a');
  expect(sequences()).toEqual(['a', created.data[0].id]);
  // The reference in the message is the ref of the list into which the copy was pasted.
  expect(editor.context.tasks.lists[created.data[0].reference]).toBeDefined();
});

test('tasks that a page has put on the clipboard stop no list from being drawn, copied or exported', async () => {
  await startWithTasks('a');
  // Four records: in the first the title itself is an object, in the next two another field is one
  // while the title is b, and the last has a number as its title.
  const records = ['title', 'userName', 'assigneeName'].map(name => ({ title: 'b', [name]: { c: 1 } }));
  const data = encodeURIComponent(JSON.stringify([...records, { title: 5 }]));
  placeCaret(editor, 'after');
  editor.execCommand('paste', `<img src="x" data-vq-tasks="clipboard" data-tasks-clipboard="${data}">`);
  await settle();
  // An object as a title becomes an empty one and the number 5 becomes text, so all four rows are
  // drawn.
  expect(titles().map(({ value }) => value)).toEqual(['a', '', 'b', 'b', '5']);
  expect(editor.queryCommandValue('exportWord')).toMatchObject({ document: expect.stringContaining('>5<') });
});

test('selected tasks are copied as tasks, and as lines of text', async () => {
  await startWithTasks('a,b,c', { c: { checked: true } });
  // Two toggles leave b out between a and c, which a range could not do.
  for (const id of ['a', 'c']) selectTasks(editor.context.tasks, editor, 'toggle', id);
  const { html, plain } = editor.queryCommandValue('copy') as { html: string; plain: string };
  expect(plain).toBe('- [ ] a\n- [x] c');
  // The plain text of the whole note has all three tasks, whatever is selected.
  expect(editor.queryCommandValue('content', { type: 'plain' })).toMatchObject({
    value: 'before\n- [ ] a\n- [ ] b\n- [x] c\nafter',
  });
  placeCaret(editor, 'after');
  editor.execCommand('paste', html);
  // Pasting makes two tasks, as b wasn't among the copied ones.
  expect(heard()).toMatchObject([{ action: 'create', data: [{ title: 'a' }, { title: 'c' }] }]);
});

test('the keys that cut take selected tasks out of the note, as those that copy them and delete them do', async () => {
  await startWithTasks('a,b,c');
  editor.context.tasks.dispatch!('select', { id: 'b', type: 'single' });
  const clipboardData = new DataTransfer();
  // Selecting a row takes the focus out of the field and puts the text selection at the body, so
  // the browser would send its event there.
  document.body.dispatchEvent(new ClipboardEvent('cut', { clipboardData, bubbles: true, cancelable: true }));
  await settle();
  expect(sequences()).toEqual(['a,c']);
  placeCaret(editor, 'after');
  // What the handler wrote into the event's data is pasted, so the cut has to have filled it
  // before the row went.
  editor.execCommand('paste', clipboardData.getData('text/html'));
  await settle();
  expect(titles().map(({ value }) => value)).toEqual(['a', 'c', 'b']);
});

test('a new list at the caret is written, continued by Enter and ended by Enter', async () => {
  await start('<div>text</div>');
  placeCaret(editor, 'text');
  expect(editor.execCommand('task', { action: '' })).toBe(true);
  await settle();
  await userEvent.keyboard('milk');
  // It only accepts a word of an input method; the next one is the task's.
  sendSafariKey(titles()[0], 'Enter');
  // The key before this one was sent as Safari sends it at the end of a composition and must not
  // add a task, or an empty row would stand between milk and bread.
  await userEvent.keyboard('{Enter}');
  await settle();
  await userEvent.keyboard('bread');
  expect(titles().map(({ value }) => value)).toEqual(['milk', 'bread']);
  // The title has text, so this adds a third, empty task. The next Enter finds it empty, removes
  // it and ends the list.
  await userEvent.keyboard('{Enter}');
  await settle();
  await userEvent.keyboard('{Enter}');
  await settle();
  await userEvent.keyboard('x');
  // The list's block is the first of the empty strings. The x stands on the line behind it.
  expect([...editor.field.children].map(line => line.textContent)).toEqual(['text', '', 'x', '']);
  const actions = heard().map(({ action }) => action);
  // How often a title is told while one types is left open. Three tasks were made, milk, bread and
  // the empty one, and the last was removed.
  expect(actions.filter(action => action !== 'update')).toEqual(['create', 'create', 'create', 'remove']);
});

// The selection ends after 6 characters of the second line, "three ", and so leaves "four". In the
// first case 4 characters, "one ", stay in front of it.
test.each([
  ['a part of a line', '<div>one two</div><div>three four</div>', 4, 'one four'],
  ['an empty line', '<div><br></div><div>three four</div>', 0, 'four'],
])('a new list over a selection from %s on comes in its place', async (_, lines, offset, left) => {
  await start(lines);
  const [first, last] = editor.field.children;
  // A line with text is selected in its text node; the empty one holds a br, so its block is taken
  // with offset 0.
  editor.selection.select(
    first.firstChild!.nodeType === 3 ? first.firstChild! : first,
    offset,
    last.firstChild!,
    6,
  );
  expect(editor.execCommand('task')).toBe(true);
  await settle();
  // A blank at the edge of a line may be kept as one that doesn't break, which counts the same
  // here.
  expect(editor.field.textContent?.replaceAll('\u00a0', ' ')).toBe(left);
  expect(titles()).toHaveLength(1);
});

test('code, which is saved as text alone, takes no list', async () => {
  await start('<div style="--vq-codeblock:true;">text</div>');
  placeCaret(editor, 'text');
  // The command says that it did nothing, and no task has been made at the host for a list that
  // has no place.
  expect(editor.execCommand('task')).toBe(false);
  expect(heard()).toEqual([]);
});

test('a title grows to 1024 characters; a longer one of the app’s can be shortened', async () => {
  await startWithTasks('a,b', { a: { title: 'x'.repeat(1030) }, b: { title: 'x'.repeat(1023) } });
  for (const title of titles()) {
    await userEvent.click(title);
    await userEvent.keyboard('{End}yz{Backspace}');
  }
  // At 1030 characters neither letter is let in, and Backspace leaves 1029. At 1023 the y makes it
  // 1024, the z is refused, and Backspace takes the y away again.
  expect(titles().map(({ value }) => value.length)).toEqual([1029, 1023]);
});

test('the arrow keys leave a title at its first and its last line only', async () => {
  // 750 characters take up several lines, so there is room to move within the title.
  await startWithTasks('a,b', { b: { title: 'word '.repeat(150) } });
  const focused = () => titles().indexOf(document.activeElement as HTMLTextAreaElement);
  await userEvent.click(titles()[0]);
  for (const [keys, title] of [
    ['{ArrowDown}', 1],
    ['{ArrowDown}{ArrowUp}', 1],
    ['{ArrowUp}', 0],
  ] as const) {
    await userEvent.keyboard(keys);
    // In the long title, down and up move between its lines. Up from the first line then goes back
    // to a.
    await expect.poll(focused).toBe(title);
  }
});

test('Enter in an empty task between others splits the list', async () => {
  await startWithTasks('a,b,c', { b: { title: '' } });
  // The task was created long ago, so it is removed. Had another person just begun it, a new one
  // would come after it instead.
  editor.context.tasks.dispatch!('break', { id: 'b' });
  await settle();
  expect(heard()).toEqual([{ action: 'remove', data: ['b'] }]);
  expect(sequences()).toEqual(['a', 'c']);
  const blocks = [...editor.field.children].map(block =>
    block.querySelector('img') ? 'list' : block.textContent,
  );
  // The empty line between the two lists is where one goes on writing.
  expect(blocks).toEqual(['before', 'list', '', 'list', 'after']);
});

test('selected tasks are deleted, unless something is typed elsewhere', async () => {
  await startWithTasks('a,b,c');
  const { dispatch } = editor.context.tasks;
  dispatch!('select', { id: 'a', type: 'single' });
  // The range starts at the anchor that the first action set, and takes in a and b.
  dispatch!('select', { id: 'b', type: 'range' });
  await settle();
  const box = document.createElement('input');
  document.body.append(box);
  // The rows stay selected while another field has the focus, and Backspace belongs to that field.
  box.focus();
  await userEvent.keyboard('{Backspace}');
  box.remove();
  expect(sequences()).toEqual(['a,b,c']);
  // With the box gone nothing else is being typed in, and the key is for the rows.
  await userEvent.keyboard('{Delete}');
  await settle();
  expect(heard()).toEqual([{ action: 'remove', data: ['a', 'b'] }]);
  expect(sequences()).toEqual(['c']);
});

test('all of a list is selected first, then all of the note', async () => {
  await startWithTasks('a,b,c');
  const { tasks } = editor.context;
  tasks.dispatch!('select', { id: 'b', type: 'toggle' });
  tasks.dispatch!('select', { type: 'all' });
  // One selected task out of three is widened to its list first.
  expect([...tasks.selection.selected]).toEqual(['a', 'b', 'c']);
  tasks.dispatch!('select', { type: 'all' });
  // The second time the selection of tasks is given up for one of text, which takes in the lines
  // around the list.
  expect(tasks.selection.selected.size).toBe(0);
  expect(String(document.getSelection())).toContain('before');
});

test('what is changed in a task outlives late answers, and what others hand over who have not heard of it', async () => {
  await startWithTasks('a');
  const answers = (...data: object[]) => {
    // Each record goes in a command of its own, as answers do that come one after the other.
    for (const each of data) editor.execCommand('task', { action: 'update', data: [record('a', each)] });
  };
  const shown = () => [titles()[0].value, editor.context.tasks.data.a.checked];
  await userEvent.click(titles()[0]);
  await userEvent.keyboard('{End}bc');
  // The first is the title as it was one letter ago, the second as it was at the start. Both are
  // known here as older than abc, so neither is shown.
  answers({ title: 'ab' }, {});
  await userEvent.keyboard('d');
  expect(shown()).toEqual(['abcd', false]);
  // Now, however long the key took on a busy machine.
  editor.context.tasks.dispatch!('mutate', { id: 'a', title: 'abcd' });
  heard();
  // Somebody else ticks it, and hands over the old title with that.
  answers({ checked: true });
  // The tick is news and the title is old, so the two are joined and the host is told of the
  // result.
  expect(heard()).toMatchObject([{ action: 'update', data: [{ title: 'abcd', checked: true }] }]);
  // One answer has overtaken another.
  answers({ title: 'abcd', checked: true }, { title: 'abc', checked: true, updated: 1000 });
  // The answer with abc says itself that it is older: its updated is 1000, and what is shown has
  // 2000.
  expect(shown()).toEqual(['abcd', true]);
  heard();
  // Who changes it at the same moment has not seen the last letter.
  answers({ title: 'abc', checked: true });
  expect(shown()).toEqual(['abcd', true]);
  // This abc is as new as what is shown and comes after the host had stored abcd. It comes too
  // soon after the change to be somebody taking the letter back, so the host is told again.
  expect(heard()).toMatchObject([{ action: 'update', data: [{ title: 'abcd', checked: true }] }]);
  // Where no newer answer comes, the host is told once more, and then has the last word.
  answers({ title: 'abc', checked: true });
  // The message comes after the pause of 3 seconds, not at once.
  await expect.poll(heard).toMatchObject([{ action: 'update', data: [{ title: 'abcd' }] }]);
  answers({ title: 'abc', checked: true });
  // By now more than a second has passed since the change, so after another pause the host is
  // asked for the task instead of told.
  await expect.poll(heard).toEqual([{ action: 'get', data: ['a'] }]);
  answers({ title: 'abc', checked: true });
  // Once that question has been put, the answer counts, even though it is known here as an older
  // title.
  await expect.poll(shown).toEqual(['abc', true]);
  answers({ title: 'new', checked: true }, { title: 'abcd', checked: true });
  // A title that is new to the page ends the memory of what was written here. After that even
  // abcd, which had been refused by the host, is taken as it comes.
  await expect.poll(shown).toEqual(['abcd', true]);
});

test('a host that tidies up the blanks and accents in a title changes nothing that one writes there', async () => {
  await startWithTasks('a', { a: { title: 'milk' } });
  await userEvent.click(titles()[0]);
  // Two blanks stand before "and". The host will make one of them.
  await userEvent.keyboard('{End}  and');
  // A phone's keyboard brings whole words, each with its blank.
  for (const word of [' eggs ', 'pha\u0302\u0309 ']) document.execCommand('insertText', false, word);
  heard();
  // Answers come with the title as the host stores it: single blanks, none at the end, and the
  // accented letter as one character.
  const answer = (title: string) =>
    editor.execCommand('task', { action: 'update', data: [record('a', { title })] });
  // The first three are late and tell of earlier states; the last has all that was written.
  for (const title of ['milk an', 'milk and', 'milk and eggs', 'milk and eggs ph\u1ea9']) answer(title);
  // As if one had thought for a while since.
  editor.context.tasks.ownChanges.clear();
  answer('milk and eggs ph\u1ea9');
  await settle();
  // Both blanks, the letter with its separate accents and the blank at the end are as they were
  // typed.
  expect(titles()[0].value).toBe('milk  and eggs pha\u0302\u0309 ');
  expect(heard()).toEqual([]);
});

test('what two people write in one title at the same moment is all there, and each goes on where they were', async () => {
  await startWithTasks('a', { a: { title: 'milk' } });
  /** Now, however long the keys took on a busy machine. */
  const hear = (title: string) => {
    // The change gets the present time, so that the answer that follows falls within the 3 seconds
    // in which titles are joined.
    editor.context.tasks.dispatch!('mutate', { id: 'a', title: titles()[0].value });
    heard();
    editor.execCommand('task', { action: 'update', data: [record('a', { title })] });
    return heard().map(({ data }) => data[0].title);
  };
  await userEvent.click(titles()[0]);
  await userEvent.keyboard('{End} now');
  // Their word at the front and the one written here at the end are both kept, and the host is
  // told of the joined title.
  expect(hear('Buy milk')).toEqual(['Buy milk now']);
  // The exclamation mark has to follow "now", although four characters have come in front of the
  // caret since.
  await userEvent.keyboard('!{Home}');
  // They have heard of some of it meanwhile.
  expect(hear('Buy milk now, please')).toEqual(['Buy milk now!, please']);
  await userEvent.keyboard('1. ');
  // The caret was at the start when their ending came in behind it, and it has stayed there.
  expect(titles()[0].value).toBe('1. Buy milk now!, please');
  // They have all but the last three characters, so nothing changes on this page and nothing is
  // told at first.
  expect(hear('Buy milk now!')).toEqual([]);
  // No newer answer comes: the host has only theirs.
  await expect
    .poll(heard)
    .toMatchObject([{ action: 'update', data: [{ title: '1. Buy milk now!, please' }] }]);
});

test('a deleted task comes back as it was last, though late answers have come since', async () => {
  await startWithTasks('a');
  await userEvent.click(titles()[0]);
  await userEvent.keyboard('{End}bc');
  // From offset 1 to 2 among the field's children lies the block of the list, and nothing else.
  editor.selection.select(editor.field, 1, editor.field, 2);
  editor.execCommand('delete');
  await expect.poll(sequences).toEqual([]);
  // The host hears of one thing after the other.
  for (const data of [record('a', { title: 'ab' }), record('a', { removed: true })])
    editor.execCommand('task', { action: 'update', data: [data] });
  // Drops the messages about the writing and the deletion. What is looked at below comes from the
  // undo.
  heard();
  editor.execCommand('undo');
  await expect.poll(() => titles().map(({ value }) => value)).toEqual(['abc']);
  // The undo makes the task anew with abc. The late answer with ab came when the task had left the
  // note and must not replace what is kept of it.
  expect(heard()).toMatchObject([{ action: 'create', data: [{ title: 'abc' }] }]);
});

test('a list whose tasks have not come yet can be deleted and taken back', async () => {
  await start(`<div>before</div>${stored('a')}<div>after</div>`);
  const deleteList = async () => {
    editor.selection.select(editor.field, 1, editor.field, 2);
    editor.execCommand('delete');
    await expect.poll(sequences).toEqual([]);
  };
  await deleteList();
  editor.execCommand('undo');
  await expect.poll(sequences).toEqual(['a']);
  // A record that never came here could not be made again, so its removal isn't told, and the undo
  // finds the task still at the host.
  expect(heard().filter(({ action }) => action === 'remove')).toEqual([]);
  await deleteList();
  heard();
  editor.execCommand('task', { action: 'update', data: [record('a')] });
  // This time the list stays deleted. As soon as the record arrives, the removal that was held
  // back is told.
  expect(heard()).toEqual([{ action: 'remove', data: ['a'] }]);
});

test('a deletion that is taken back at once stays taken back, though the host still answers with it', async () => {
  await startWithTasks('a,b');
  // Two rounds of deleting and taking back give the host four things to answer, which come below
  // all at once.
  for (let turn = 0; turn < 2; turn++) {
    editor.selection.select(editor.field, 1, editor.field, 2);
    editor.execCommand('delete');
    await expect.poll(sequences).toEqual([]);
    editor.execCommand('undo');
    await expect.poll(sequences).toEqual(['a,b']);
  }
  // The host's answers repeat both deletions and both returns in their order. The note already
  // shows the end of it, and no step on the way may take the list out again.
  const removed = ['a', 'b'].map(id => ({ id, removed: true }));
  for (const data of [removed, [record('a'), record('b')], removed, [record('a'), record('b')]])
    editor.execCommand('task', { action: 'update', data });
  await settle();
  expect([titles().map(({ value }) => value), storedIds()]).toEqual([['a', 'b'], ['a,b']]);
});

test('a due date is chosen and taken back', async () => {
  await startWithTasks('a');
  await page.getByRole('button', { name: /截止日期|Due date/ }).click();
  const before = Date.now();
  await page.getByRole('button', { name: 'Tomorrow', exact: true }).click();
  const [{ data }] = heard();
  // 86400000 milliseconds are one day, so this is the moment of the choice. It has to lie between
  // the time before the click and now.
  const chosenAt = data[0].dueDate - 86_400_000;
  expect(chosenAt).toBeGreaterThanOrEqual(before);
  expect(chosenAt).toBeLessThanOrEqual(Date.now());
  // The row's button now bears the chosen date as its name.
  await page.getByRole('button', { name: /明天|Tomorrow/ }).click();
  await page.getByRole('button', { name: 'Clear' }).click();
  // The taken-back date is sent as null, so that the host can tell it from a date that wasn't
  // mentioned.
  expect(heard()).toMatchObject([{ action: 'update', data: [{ id: 'a', dueDate: null }] }]);
});

test('a task is given to somebody whom the host knows', async () => {
  // The setting for lookup switches on the search for people.
  await start(`<div>before</div>${stored('a')}`, { lookup: 1 });
  editor.execCommand('task', { action: 'update', data: [record('a')] });
  await settle();
  await page.getByRole('button', { name: /添加负责人|Add assignee/ }).click();
  await userEvent.keyboard('an');
  expect(notify).toHaveBeenCalledWith('lookup', { query: 'an' });
  editor.execCommand('lookup', {
    data: [
      { id: 7, title: 'Ann' },
      { id: 8, title: 'Ian' },
    ],
  });
  await settle();
  heard();
  // The first person is marked to begin with, so one step down reaches the second, Ian.
  await userEvent.keyboard('{ArrowDown}{Enter}');
  expect(heard()).toMatchObject([{ action: 'update', data: [{ assigneeId: 8, assigneeName: 'Ian' }] }]);
  // Until the host answers, nobody is there to choose whom one has looked for before.
  await settle();
  await page.getByRole('button', { name: 'Ian' }).click();
  await userEvent.keyboard('b');
  expect(notify).toHaveBeenCalledWith('lookup', { query: 'b' });
  // The names from the first search are emptied when the focus comes to the assignee again.
  expect(document.body.textContent).not.toContain('Ann');
  // The host knows nobody.
  editor.execCommand('lookup', { data: null });
  await settle();
  // If the missing list of people made the drawing fail, React would take the whole overlay down,
  // and the title with it.
  expect(titles()).toHaveLength(1);
});

test('a line with a check box becomes a task', async () => {
  await start('<div>before</div><div><vq-todo checked="true" />Pay rent</div><div>after</div>');
  const line = editor.field.children[1] as HTMLElement;
  await userEvent.hover(line);
  expect(line.dataset.taskCandidate).toBe('');
  const { left, top } = line.getBoundingClientRect();
  // Ten pixels to the left of the line, outside its own box.
  const at = { clientX: left - 10, clientY: top + 10, bubbles: true };
  window.dispatchEvent(new MouseEvent('mousemove', at));
  // The mark has an empty value while the pointer is over the line, and becomes "hover" when it is
  // over the place to press.
  expect(line.dataset.taskCandidate).toBe('hover');
  line.dispatchEvent(new MouseEvent('click', at));
  await settle();
  expect(heard()).toMatchObject([{ action: 'create', data: [{ title: 'Pay rent', checked: true }] }]);
  // The list has taken the place of the line: there are still three blocks.
  expect(editor.field.children).toHaveLength(3);
});

// In turn: a line within a bulleted list, two check boxes in one line, text in front of the check
// box, and a vq-crypt element in the line.
test.each([
  '<ul><li><div><vq-todo />a</div></li></ul>',
  '<div><vq-todo />a<vq-todo />b</div>',
  '<div>a<vq-todo />b</div>',
  '<div><vq-todo />a<vq-crypt>x1</vq-crypt></div>',
])('no task is made of %s', async line => {
  await start(`<div>before</div>${line}`);
  await userEvent.hover(editor.field.querySelector('.vq-todo')!);
  // Looks for the attribute in the whole field, so that no other element may have the mark either.
  expect(editor.field.querySelector('[data-task-candidate]')).toBeNull();
});

test('an update deletes a task only where all others of its list are known', async () => {
  await startWithTasks('a,b');
  editor.execCommand('task', { action: 'update', data: [{ id: 'a', removed: true }] });
  expect(sequences()).toEqual(['b']);
  // The record of a is gone from data as well, so it gives no line.
  expect(plainify(editor.context.tasks.data, ['a', 'b'])).toBe('- [ ] b');
});

test('a read-only note shows what the host tells of its tasks, and nothing changes them', async () => {
  await start(stored('a,b'));
  editor.execCommand('diffmode');
  const before = savedContent(editor);
  // What the host tells is taken up though the note is read-only; the same command without an
  // action, which would make a list, is refused.
  expect(editor.execCommand('task', { action: 'update', data: [record('a'), record('b')] })).toBe(true);
  expect(editor.execCommand('task')).toBe(false);
  await expect.poll(() => titles().length).toBe(2);
  heard();
  await page.getByRole('button', { name: 'a', exact: true }).click();
  await userEvent.click(titles()[0]);
  await userEvent.keyboard('x{Enter}');
  // Selecting changes no task, so it isn't among the refused actions, and the Delete that follows
  // has a row to act on.
  editor.context.tasks.dispatch!('select', { id: 'a', type: 'single' });
  await expect.poll(selectedRows).toBe(1);
  await userEvent.keyboard('{Delete}');
  editor.execCommand('task', { action: 'update', data: [{ id: 'b', removed: true }] });
  // The row that the host removed goes from the page, while the saved note below keeps both ids:
  // the note itself isn't changed.
  await expect.poll(() => titles().map(({ value }) => value)).toEqual(['a']);
  expect(heard()).toEqual([]);
  expect(editor.queryCommandValue('changes')).toBe(false);
  expect(savedContent(editor)).toBe(before);
});

/**
 * Tests further up use this too. Their bodies run once the whole module has been evaluated, so the
 * order in the text doesn't matter.
 */
const selectedRows = () => document.querySelectorAll('#overlay [data-selected="true"]').length;
/**
 * Reads the ids out of what would be saved, one string for each list, and so doesn't depend on
 * what is drawn.
 */
const storedIds = () => [...savedContent(editor).matchAll(/vq-tasks: ?([^;"]*)/g)].map(([, ids]) => ids);
/** Each action with the ids that it was about. */
const told = () =>
  heard().map(({ action, data }) => `${action} ${data.map((task: { id?: string }) => task.id ?? task)}`);

test.each([
  [
    'Enter in an empty task',
    async () => {
      await userEvent.click(titles()[1]);
      await userEvent.keyboard('{Enter}');
    },
    'b',
    ['a', 'c'],
  ],
  [
    'deleting selected rows',
    async () => {
      for (const id of ['a', 'c']) selectTasks(editor.context.tasks, editor, 'toggle', id);
      // The key is for the rows, so they have to be drawn as selected first.
      await expect.poll(selectedRows).toBe(2);
      await userEvent.keyboard('{Delete}');
    },
    'a,c',
    ['b'],
  ],
  [
    'cutting a row',
    async () => {
      selectTasks(editor.context.tasks, editor, 'single', 'c');
      // Asking for this value is itself the cut: it gives the text and takes the row out.
      expect(editor.queryCommandValue('cut')).toMatchObject({ plain: '- [ ] c' });
    },
    'c',
    ['a,b'],
  ],
  [
    'deleting text across the list',
    async () => {
      editor.field.focus();
      editor.selection.select(
        editor.field.children[0].firstChild,
        2,
        editor.field.children[2].firstChild!,
        2,
      );
      // The tasks are selected because the text selection goes across their list. Backspace then
      // deletes both together, and no list is left.
      await expect.poll(selectedRows).toBe(3);
      await userEvent.keyboard('{Backspace}');
    },
    'a,b,c',
    [],
  ],
])('%s is a change, which undo and redo tell the host exactly', async (_, act, ids, left) => {
  // The title of b is empty so that the first case can end the list there.
  await startWithTasks('a,b,c', { b: { title: '' } });
  const before = savedContent(editor);
  await act();
  expect(editor.queryCommandValue('changes')).toBe(true);
  // Looked at without a wait: the host is told, and the ids are changed, before the action
  // returns.
  expect([told(), storedIds()]).toEqual([[`remove ${ids}`], left]);
  editor.execCommand('undo');
  // Undo gives the tasks back to the host under their old ids. The saved note is compared up to
  // its former length, so what may follow after it is left open.
  expect([told(), savedContent(editor).slice(0, before.length)]).toEqual([[`create ${ids}`], before]);
  await expect.poll(() => titles().map(({ value }) => value)).toEqual(['a', '', 'c']);
  editor.execCommand('redo');
  // Redo removes the same tasks once more, with a single message.
  expect([told(), storedIds()]).toEqual([[`remove ${ids}`], left]);
});

test('a new task is stored and can be undone; one that the host deleted stays away', async () => {
  await startWithTasks('a,b');
  await userEvent.click(titles()[0]);
  await userEvent.keyboard('{Enter}');
  const [{ id }] = heard()[0].data;
  // The new id is in the saved note before the host has answered.
  expect([editor.queryCommandValue('changes'), storedIds()]).toEqual([true, [`a,${id},b`]]);
  editor.execCommand('task', { action: 'update', data: [{ id: 'b', removed: true }] });
  expect([editor.queryCommandValue('changes'), storedIds()]).toEqual([true, [`a,${id}`]]);
  editor.execCommand('undo');
  // Undo takes back the new task, the last step of the person who writes. It doesn't bring b back,
  // which has left the earlier state of the note too.
  expect([told(), storedIds()]).toEqual([[`remove ${id}`], ['a']]);
});

test('a task that the host deleted and brings back is in the note again', async () => {
  await startWithTasks('a,b');
  editor.execCommand('task', { action: 'update', data: [{ id: 'b', removed: true }] });
  // The second answer has to lift the first: if the id were still held to be deleted, loading the
  // content below would drop b.
  editor.execCommand('task', { action: 'update', data: [record('b')] });
  editor.execCommand('content', { type: 'vqml', content: `<vq-note>${stored('a,b')}</vq-note>` });
  await settle();
  expect([titles().map(({ value }) => value), storedIds()]).toEqual([['a', 'b'], ['a,b']]);
});

test('a list that the host deleted is no step back', async () => {
  await startWithTasks('a,b');
  editor.execCommand('inserthtml', 'typed ');
  const removed = ['a', 'b'].map(id => ({ id, removed: true }));
  editor.execCommand('task', { action: 'update', data: removed });
  expect([editor.queryCommandValue('changes'), storedIds()]).toEqual([true, []]);
  const left = savedContent(editor);
  editor.execCommand('undo');
  // The one step takes back the typed word. The list had gone by the host's doing and doesn't
  // return with the older state.
  expect([editor.field.textContent, storedIds()]).toEqual(['beforeafter', []]);
  editor.execCommand('redo');
  // Redo leads to the same content as before, without the list.
  expect(savedContent(editor)).toBe(left);
});

test('the rows of a closed note are gone, and tell the host nothing', async () => {
  await startWithTasks('a,b');
  // Rows that are still on the page when the note is closed hold on to this function. It is called
  // here after the end, as they may do.
  const { dispatch } = editor.context.tasks;
  editor.cleanup();
  dispatch!('layout', { a: 60 });
  await expect.poll(titles).toEqual([]);
  // Neither the late action nor the closing counts as a deletion of the tasks.
  expect(heard()).toEqual([]);
});

test.each([
  ['setDefaultFont', { fontSize: '40px' }],
  ['zoomscale', 1.5],
])('the rows keep their place after %s', async (command, value) => {
  await startWithTasks('a,b');
  editor.execCommand(command, value);
  const distance = () => {
    const place = windowRect(allPlaceholders(editor.field)[0]);
    const [first, last] = titles().map(title => title.closest('[data-checked]')!.getBoundingClientRect());
    // The largest of three distances: the top of the first row, the bottom of the last and the
    // right edge, each against the placeholder. A wrong scale shows most at the bottom, where the
    // heights add up.
    return Math.max(
      ...[first.top - place.top, last.bottom - place.bottom, last.right - place.right].map(Math.abs),
    );
  };
  // The rows are measured again after the command, so the places meet a little later.
  await expect.poll(distance).toBeLessThan(5);
});

test('on paper, in a document and as plain text a list is its titles', async () => {
  await startWithTasks('milk,bread', { milk: { checked: true } });
  editor.execCommand('printpreview');
  const printed = document.getElementById('print-container')!;
  // The titles are printed as text, and one check box is ticked.
  expect([printed.textContent, printed.querySelectorAll('.checked').length]).toEqual([
    'beforemilkbreadafter',
    1,
  ]);
  // While the preview is open the rows are off the page; they come back when it closes.
  await expect.poll(titles).toEqual([]);
  editor.execCommand('printpreview', null, { disable: true });
  await expect.poll(() => titles().length).toBe(2);
  expect((editor.queryCommandValue('exportWord') as { document: string }).document).toContain('>bread<');
  // Neither taking the rows off nor the export may look like a deletion to the host.
  expect(heard()).toEqual([]);
  editor.execCommand('plaintext');
  expect([...editor.field.children].map(line => line.textContent)).toEqual([
    'before',
    '- [x] milk',
    '- [ ] bread',
    'after',
  ]);
});

// The caret stands at the edge of the line that touches the list, and the key points towards it.
test.each([
  ['after', 'before', '{Backspace}'],
  ['before', 'after', '{Delete}'],
] as const)(
  'from the line "%s" a key selects the list, and only then deletes it',
  async (text, side, key) => {
    await startWithTasks('x,y');
    editor.field.focus();
    placeCaret(editor, text, side);
    const before = savedContent(editor);
    await userEvent.keyboard(key);
    await expect.poll(() => editor.context.tasks.selection.selected.size).toBe(2);
    // The first press changes neither the note nor the tasks.
    expect([savedContent(editor), heard()]).toEqual([before, []]);
    await userEvent.keyboard(key);
    await settle();
    expect([editor.field.textContent, heard()]).toEqual([
      'beforeafter',
      [{ action: 'remove', data: ['x', 'y'] }],
    ]);
  },
);

test('the browser’s own cut across a list takes the tasks along', async () => {
  await startWithTasks('milk,bread');
  editor.field.focus();
  // All of the note is selected, and with it the list, which lies wholly within the selection.
  editor.execCommand('selectall');
  await expect.poll(() => editor.context.tasks.selection.selected.size).toBe(2);
  const clipboardData = new DataTransfer();
  editor.field.dispatchEvent(new ClipboardEvent('cut', { clipboardData, bubbles: true, cancelable: true }));
  await settle();
  // The paste gets its data as a list of typed values here; other tests pass a string or a single
  // value.
  editor.execCommand('paste', { values: [{ type: 'text/html', value: clipboardData.getData('text/html') }] });
  await expect
    .poll(heard)
    .toMatchObject([
      { action: 'remove' },
      { action: 'create', data: [{ title: 'milk' }, { title: 'bread' }] },
    ]);
});

test('a new task that is taken back comes again with its text, and what one writes meanwhile is in the note', async () => {
  await startWithTasks('a,b');
  await userEvent.click(titles()[0]);
  await userEvent.keyboard('{End}{Enter}milk');
  const run = async (command: string) => {
    editor.execCommand(command);
    await settle();
    return titles().map(({ value }) => value);
  };
  // The first undo takes back the writing in the title, the second the task itself.
  expect(await run('undo')).toEqual(['a', '', 'b']);
  expect(await run('undo')).toEqual(['a', 'b']);
  // One redo brings the task and its text together: the record was kept with the title that it had
  // last.
  expect(await run('redo')).toEqual(['a', 'milk', 'b']);
  expect(await run('undo')).toEqual(['a', 'b']);
  await userEvent.keyboard('x');
  // With the task gone, the key goes to the line behind the list.
  expect(savedContent(editor)).toContain('<div>xafter</div>');
});

test('the app’s undo takes back what is written in a title, and then what was done in the note before', async () => {
  await startWithTasks('a');
  // The last title on the page is that of the new task while it is there, and that of a once it is
  // gone.
  const title = () => titles().at(-1)?.value;
  const run = async (command: string) => {
    const isDone = editor.execCommand(command);
    await settle();
    return [isDone, title()];
  };
  placeCaret(editor, 'before');
  document.execCommand('insertText', false, '!');
  await userEvent.click(titles()[0]);
  await userEvent.keyboard('{End}{Enter}milk');
  await settle();
  // The command is offered although the caret is in a title and not in the note's text.
  expect([title(), editor.queryCommandValue('undo')]).toEqual(['milk', true]);
  expect(await run('undo')).toEqual([true, '']);
  expect(await run('redo')).toEqual([true, 'milk']);
  // Keys take the same steps.
  await userEvent.keyboard('{Control>}z{/Control}');
  // The key is for the title's own history; it takes back the same step as the command did.
  expect(title()).toBe('');
  expect(await run('redo')).toEqual([true, 'milk']);
  // Takes the m away, so that there is a second step in the title.
  await userEvent.keyboard('{Home}{Delete}');
  expect(await run('undo')).toEqual([true, 'milk']);
  expect(await run('undo')).toEqual([true, '']);
  // The title has no steps left, so this one takes back the adding of the task.
  expect(await run('undo')).toEqual([true, 'a']);
  // The mark that was typed before the task is still there. The next undo takes it.
  expect(editor.field.textContent).toBe('before!after');
  await run('undo');
  expect(editor.field.textContent).toBe('beforeafter');
});
