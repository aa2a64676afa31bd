/*
 * Drives the check boxes in a real browser, from import and commands to keys, clicks and undo, and
 * mostly compares the saved VQML. start() fills the shared editor variable, which selectLines and
 * saved read, so it has to run before them. The helpers box and line build VQML that serves both
 * as the note to load and as the expected result. Tests set the selection by hand, because the
 * outcome often hangs on whether it begins before the box, behind it or at the end of the words.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { Editor } from '../base/editor/Editor';
import { format } from '../base/editor/format';
import { placeCaret, savedContent, startEditor } from '../shell/testing/startEditor';
import { removeTodo } from './removeTodo';
import { allTodos } from './todo';
import { setClient } from './todoVariants';

let editor: Editor;

// The variant belongs to no editor and would otherwise carry over from the test before.
beforeEach(() => setClient('generic'));
afterEach(() => editor.cleanup());

async function start(vqml: string, client = 'web') {
  editor = await startEditor(vqml, { env: { client } });
  editor.enterEditMode();
}

/**
 * Spelled exactly as the editor saves it, blanks and quotes included, since results are compared
 * as whole strings.
 */
const box = (checked = false) => `<vq-todo checked="${checked}" />`;
const line = (text: string, checked = false) => `<div>${box(checked)}${text}</div>`;
const selectLines = (from: number, to: number) => {
  const { children } = editor.field;
  // The offsets count child nodes, not letters, and both lines are included: from 0 to 2 covers
  // three lines, with the boxes at their beginnings.
  editor.selection.select(children[from], 0, children[to], children[to].childNodes.length);
};
/** Without the line breaks that only keep a line open. */
const saved = () => savedContent(editor).replaceAll('<br />', '');

test.each([
  ['mac', '<img class="vq-todo vq-todo-checked">', '<img class="vq-todo">'],
  ['win', '<img src="vq-resource://database/check1:0">', '<img src="vq-resource://database/check0:0">'],
])('the HTML of the client %s has its own check boxes', async (client, checked, unchecked) => {
  await start('', client);
  editor.execCommand('content', { type: 'html', content: `<div>${checked}a</div><div>${unchecked}b</div>` });
  expect(savedContent(editor)).toBe(line('a', true) + line('b'));
  // Any format but VQML and CLIPBOARD leads the filter to the client's variant. The field is
  // cloned because the filters rewrite the tree they are given.
  editor.context.format = format.CLIENT_HTML;
  const written = editor.plugins.exportContents(editor.field.cloneNode(true) as HTMLElement);
  // Without its closing bracket the expected tag also matches when the export adds attributes or
  // closes it with a slash.
  expect(written).toContain(checked.slice(0, -1));
  expect(written).toContain(unchecked.slice(0, -1));
});

// Both sources have to give the same five lines, of which only b has no tick. In the web page,
// item e has a ticked button and an unticked input side by side: they must become one box, and the
// tick wins. In the other source a missing data-checked means no tick.
test.each([
  [
    'web pages',
    '<ul><li><input type="checkbox" disabled checked> a</li><li><label><input type="checkbox"> b</label></li><li role="checkbox" aria-checked="true"><img src="data:," aria-roledescription="checkbox">c</li><li><button role="checkbox" aria-checked="true"><svg></svg></button>d</li><li><button role="checkbox" aria-checked="true"></button><input type="checkbox">e</li></ul>',
  ],
  [
    'the newer editor, from which one drags them',
    '<ul data-todo="true" data-pm-slice="0 0 []"><li data-checked="true"><div>a</div></li><li><div>b</div></li><li data-checked="true"><div>c</div></li><li data-checked="true"><div>d</div></li><li data-checked="true"><div>e</div></li></ul>',
  ],
])('the ticks of check lists come along from %s', async (_, value) => {
  await start('<div><br /></div>');
  editor.selection.selectStart(editor.field);
  editor.execCommand('paste', { type: 'html', value }, undefined, true);
  const written = [line('a', true), line('b'), line('c', true), line('d', true), line('e', true)];
  expect(saved()).toContain(`<ul>${written.map(each => `<li>${each}</li>`).join('')}</ul>`);
});

// Of these spellings only the small x without blanks is a tick. The capital one still gives a box,
// but an empty one.
test.each([
  ['[x]', true],
  ['[]', false],
  ['[X]', false],
  ['[ x ]', false],
])('a pasted check box that reads %s', async (text, checked) => {
  await start('<div>a</div>');
  // Set by hand, so that the import takes the clipboard's branch of the filter instead of the
  // client's.
  editor.context.format = format.CLIPBOARD;
  const pasted = editor.plugins.importContents(`<div><span data-vq-todo="true">${text}</span>b</div>`);
  expect(pasted.querySelector('.vq-todo')?.getAttribute('checked') === 'true').toBe(checked);
});

test('a cell that held only a check box can still be written in', () => {
  const cell = document.createElement('td');
  // The no-break space counts as blank too. Once the box is gone the cell is therefore empty, and
  // gets a fresh line for the caret.
  cell.innerHTML = '<img class="vq-todo"> \u00a0 ';
  removeTodo(cell.querySelector('img'));
  expect(cell.innerHTML).toBe('<div><br></div>');
});

test('a selection gets check boxes on its written lines, and loses those it has', async () => {
  await start('<div>a</div><div><br /></div><div><b>b</b></div><div>c</div>');
  selectLines(0, 2);
  editor.execCommand('inserttodo');
  // The empty line between them was passed over. The second parent is the bold element, not its
  // line, as the box goes inside the formatting of the first word.
  expect(allTodos(editor.field).map(({ parentElement }) => parentElement?.textContent)).toEqual(['a', 'b']);
  expect(String(document.getSelection())).toMatch(/^a\s+b$/);
  // Here b has a box and c has none. One is enough for the command to take out instead of adding,
  // so c stays bare and only the box of a is left.
  selectLines(2, 3);
  editor.execCommand('inserttodo');
  expect(allTodos(editor.field)).toHaveLength(1);
  // Only the letter is selected and the box lies outside, yet the box counts as selected along
  // with the words of its line.
  const word = editor.field.firstElementChild!.lastChild!;
  editor.selection.select(word, 0, word, 1);
  editor.execCommand('inserttodo');
  expect(allTodos(editor.field)).toEqual([]);
});

// The command first has to wrap the bare text in a line. The box then belongs to the whole line,
// though only its first word is selected, and the selection must survive the wrapping.
test.each([
  ['cell', '<table><tr><td>one two</td></tr></table>'],
  ['quote', '<blockquote>one two</blockquote>'],
])('words in a %s that has no lines get a check box', async (_, note) => {
  await start(note);
  placeCaret(editor, 'one');
  const { anchorNode: words } = document.getSelection()!;
  editor.selection.select(words, 0, words!, 3);
  editor.execCommand('inserttodo');
  expect(allTodos(editor.field).map(({ parentElement }) => parentElement?.textContent)).toEqual(['one two']);
  expect(String(document.getSelection())).toBe('one');
});

test('a selection that begins at the end of a task leaves that its one check box', async () => {
  await start(`${line('a')}<div>b</div>`);
  const [task, words] = [...editor.field.children].map(({ lastChild }) => lastChild!);
  // From behind the letter a to behind the letter b. No word of the first line is selected, so its
  // box doesn't count as present and the command adds one to b. The second call finds just that
  // one and takes it out again.
  editor.selection.select(task, 1, words, 1);
  editor.execCommand('inserttodo');
  expect(savedContent(editor)).toBe(line('a') + line('b'));
  editor.execCommand('inserttodo');
  expect(savedContent(editor)).toBe(`${line('a')}<div>b</div>`);
});

test('who gives a line a check box by some of its words, and writes on, loses none of the others', async () => {
  await start('<div>one two three</div>');
  editor.field.focus();
  const words = editor.field.firstElementChild!.firstChild!;
  // Letters 4 to 7 are the word "two". The command widens the selection back to the new box and so
  // takes in "one " as well, which nobody has selected. It is only lent, so the typed x must land
  // behind "two" and replace nothing.
  editor.selection.select(words, 4, words, 7);
  editor.execCommand('inserttodo');
  await userEvent.keyboard('x');
  expect(editor.field.textContent).toBe('one twox three');
});

test('an empty line holds only the new check box, with the caret after it', async () => {
  await start('<div>a</div><div><br /></div>');
  editor.selection.selectStart(editor.field.children[1]);
  editor.execCommand('inserttodo');
  await userEvent.keyboard('b');
  // Compared without saved(), which would hide a line break left over beside the box.
  expect(savedContent(editor)).toBe(`<div>a</div>${line('b')}`);
});

test('the check box before the caret is switched', async () => {
  await start(`<div>${box(true)}a<b>bold</b></div>`);
  placeCaret(editor, 'a', 'before');
  expect(editor.execCommand('inserttodo', 'toggle')).toBe(true);
  expect(savedContent(editor)).toContain(box(false));
  // The search goes back through siblings only. Inside the bold element nothing stands before the
  // word, so the box at the beginning of the line isn't reached and the command reports false.
  placeCaret(editor, 'bold');
  expect(editor.execCommand('inserttodo', 'toggle')).toBe(false);
});

test('the host checks all boxes, or the selected ones', async () => {
  await start(line('a', true) + line('b') + line('c'));
  selectLines(0, 1);
  // Any value but "on" and "off" turns each box over by itself: a loses its tick, b gets one, and
  // c lies outside the selection.
  editor.execCommand('controltodos', 'toggle');
  expect(savedContent(editor)).toBe(line('a') + line('b', true) + line('c'));
  // A bare caret is no selection, so the next two calls reach all the boxes.
  placeCaret(editor, 'c');
  editor.execCommand('controltodos', 'on');
  expect(savedContent(editor)).toBe(line('a', true) + line('b', true) + line('c', true));
  editor.execCommand('controltodos', 'off');
  expect(savedContent(editor)).toBe(line('a') + line('b') + line('c'));
});

// The box waits until the browser has broken the line. In the second case Enter is still down when
// x comes, so the keydown of x has to insert the box first; the later keyup finds nothing waiting
// and adds no second one.
test.each([
  ['once the key is up', '{Enter}x'],
  ['before the next letter', '{Enter>}x{/Enter}'],
])('on a phone where the browser breaks the line, the check box follows %s', async (_, keys) => {
  await start(line('milk'), 'ios');
  placeCaret(editor, 'milk');
  await userEvent.keyboard(keys);
  expect(saved()).toBe(line('milk') + line('x'));
});

test('the next task isn’t commented with the last words of the one above', async () => {
  const commented = '<span style="-vq-comment: t1;">milk</span>';
  await start(line(commented));
  placeCaret(editor, 'milk');
  await userEvent.keyboard('{Enter}x');
  expect(saved()).toBe(line(commented) + line('x'));
});

test('Enter before a check box makes room above it', async () => {
  await start(line('milk'));
  // Offset 0 in the line is before the box, where the list isn't continued: the one box moves down
  // with its words.
  editor.selection.select(editor.field.firstElementChild, 0);
  await userEvent.keyboard('{Enter}');
  expect(allTodos(editor.field)).toHaveLength(1);
  expect(saved()).toBe(`<div></div>${line('milk')}`);
});

// With the caret between box and words, all the words go down and the tick has to follow them,
// leaving an empty box above. On ios this happens only when the waiting box is inserted, on the
// web within the same keydown.
test.each([
  ['web', line('milk', true), line('') + line('milk', true)],
  ['ios', line('milk', true), line('') + line('milk', true)],
  [
    'web',
    `<ul><li>${line('milk', true)}</li></ul>`,
    `<ul><li>${line('')}</li><li>${line('milk', true)}</li></ul>`,
  ],
])('Enter in front of a done task’s words leaves the tick with them: %s, %s', async (client, note, left) => {
  await start(note, client);
  editor.field.focus();
  editor.selection.select(allTodos(editor.field)[0].parentNode, 1);
  await userEvent.keyboard('{Enter}');
  expect(saved()).toBe(left);
});

// The upper line keeps what it had, a box or none, and the box of the lower line goes, so that
// "onetwo" has nothing in its middle.
test.each([
  ['Backspace', '<div>one</div>'],
  ['Backspace', line('one')],
  ['Delete', '<div>one</div>'],
  ['Delete', line('one')],
])('%s joins two lines without a check box between the words', async (key, above) => {
  await start(above + line('two'));
  editor.field.focus();
  if (key === 'Delete') placeCaret(editor, 'one');
  else editor.selection.select(editor.field.children[1], 0);
  await userEvent.keyboard(`{${key}}`);
  expect(savedContent(editor)).toBe(above.replace('one', 'onetwo'));
});

test('Alt and Enter put a check box at the caret', async () => {
  await start('<div>ab</div>');
  placeCaret(editor, 'a');
  await userEvent.keyboard('{Alt>}{Enter}{/Alt}');
  expect(savedContent(editor)).toBe(`<div>a${box()}b</div>`);
});

// The newline in the last column stands for the line break. The command may take away a break that
// merely holds a line open, but not the one that parts two lines. The doubled bracket is how the
// keyboard helper writes a single one, so the last case types "[] x".
test.each([
  ['by a key', 'one', '{Alt>}{Enter}{/Alt}x', 'one\nx'],
  ['by a key before words', 'onetwo', '{Alt>}{Enter}{/Alt}x', 'one\nxtwo'],
  ['as typed', 'one', '[[] x', 'one\nx'],
])('a check box stays in the line that Shift and Enter began: %s', async (_, text, keys, left) => {
  editor = await startEditor(`<div>${text}</div>`, { rte: { typebehind: { todo: true } } });
  editor.enterEditMode();
  placeCaret(editor, 'one');
  await userEvent.keyboard(`{Shift>}{Enter}{/Shift}${keys}`);
  expect(allTodos(editor.field)).toHaveLength(1);
  // The box stands between.
  expect(savedContent(editor).replace(box(), '')).toBe(`<div>${left.replace('\n', '<br />')}</div>`);
});

test('checking a box on Android needs no keyboard', async () => {
  await start(line('milk'), 'android');
  editor.field.focus();
  const blurred = vi.fn();
  editor.field.addEventListener('blur', blurred);
  allTodos(editor.field)[0].click();
  expect(savedContent(editor)).toBe(line('milk', true));
  expect(blurred).toHaveBeenCalled();
});

test.each([
  [2, true],
  [60, false],
])('on a phone a tap %i pixels beside a check box checks it: %s', async (x, checked) => {
  await start(line('milk and bread'), 'ios');
  const [todo] = allTodos(editor.field);
  const { right } = todo.getBoundingClientRect();
  const text = todo.parentElement!;
  const { left, top } = text.getBoundingClientRect();
  // 3 pixels above the top of the box, so the tap misses the image itself and counts only because
  // the reach is half the line's height, measured from the middle of the box.
  await userEvent.click(text, {
    position: { x: right - left + x, y: todo.getBoundingClientRect().top - top - 3 },
  });
  expect(todo.getAttribute('checked') === 'true').toBe(checked);
});

// The click closes its own step of undo. The first undo takes only the x and leaves the tick, the
// second takes the tick.
test('what one writes right after checking a box is taken back alone', async () => {
  await start(line('one'));
  placeCaret(editor, 'one');
  allTodos(editor.field)[0].click();
  await userEvent.keyboard('x');
  expect(saved()).toBe(line('onex', true));
  editor.execCommand('undo');
  expect(saved()).toBe(line('one', true));
  editor.execCommand('undo');
  expect(saved()).toBe(line('one'));
});

// From offset 0 the letter a is selected, and its box with it. From offset 1 the selection starts
// behind the letter, so that box stays as it was. The box of b lies inside either way.
test.each([
  ['begin', 0, true],
  ['end', 1, false],
])('the host checks the boxes of lines with selected words, from the %s of one', async (_, from, isFirst) => {
  await start(line('a') + line('b') + line('c'));
  placeCaret(editor, 'a', 'before');
  const { startContainer } = editor.getRange()!;
  placeCaret(editor, 'b');
  document.getSelection()!.setBaseAndExtent(startContainer, from, editor.getRange()!.startContainer, 1);
  editor.execCommand('controltodos', 'on');
  expect(savedContent(editor)).toBe(line('a', isFirst) + line('b', true) + line('c'));
});

test('the host checks all boxes before there is a caret', async () => {
  await start(line('a') + line('b'));
  document.getSelection()!.removeAllRanges();
  editor.execCommand('controltodos', 'on');
  expect(savedContent(editor)).toBe(line('a', true) + line('b', true));
});

test('Enter before the check box of a list item makes room, and no second box', async () => {
  await start(`<ul><li>${line('one', true)}</li></ul>`);
  editor.field.focus();
  // Offset 0 is before the box, so the tick stays with the words and the item above gets an empty
  // line without a box.
  editor.selection.select(allTodos(editor.field)[0].parentNode, 0);
  await userEvent.keyboard('{Enter}');
  expect(saved()).toBe(`<ul><li><div></div></li></ul><ul><li>${line('one', true)}</li></ul>`);
});
