/*
 * Presses keys in small notes that have the editor's own keymapPlugins(), and compares what
 * becomes of them with a short text form. A bar in a block's text sets the caret, two bars the
 * ends of a selection, and shape writes them back in the same way, so an expected string checks
 * structure and caret at once. The first table goes through splitting, joining, tables and cards.
 * The later ones have it print the 'checked' attribute too, to see which words keep a tick, and
 * the last compares the document before and after Delete.
 */
import type { Node } from 'prosemirror-model';
import { beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { block, openNote, p, shape } from '../../base/testing/noteView';
import { todoPlugin } from '../../text/todo/todoPlugin';
import { keymapPlugins } from './keymapPlugins';

beforeEach(() => {
  // Client and platform are set anew before a note is opened, so no test depends on what another
  // has left there.
  editorConfig.init({ env: { client: 'web' }, rte: {}, user: {} } as never);
  platform.init('web');
});

/**
 * A text becomes an item with one line, while a node goes in as it is. So ul('a', ul('b')) puts
 * the inner list beside the item, not into it: ul(li(p(a)) ul(li(p(b)))).
 */
const ul = (...items: (string | Node)[]) =>
  block('ul', ...items.map(item => (typeof item === 'string' ? block('li', p(item)) : item)));
const quote = (text: string) => block('blockquote', p(text));
const code = block('codeblock', 'x\ny');
const row = (...cells: string[]) => block('tr', ...cells.map(cell => block('td', p(cell))));

// A row holds the title, the keys, the blocks and the result. '{Backspace>4/}' is one key held for
// four presses: in 'b|c' the first deletes 'b', the second selects the card above, and the other
// two must do nothing. '{Backspace}{Backspace}' lets go in between, so there the second press
// deletes the card.
test.each<[string, string, Node[], string]>([
  ['a line splits', '{Enter}', [p('a|b')], 'p(a) p(|b)'],
  ['text goes on after a heading', '{Enter}', [block('h', 'a|')], 'h(a) p(|)'],
  ['a heading splits into two', '{Enter}', [block('h', 'a|b')], 'h(a) h(|b)'],
  ['an item splits', '{Enter}', [ul('a|b')], 'ul(li(p(a)) li(p(|b)))'],
  ['an item gets a further line', '{Shift>}{Enter}{/Shift}', [ul('a|b')], 'ul(li(p(a) p(|b)))'],
  ['a selection over items gives way', '{Enter}', [ul('a|b', 'c|d')], 'ul(li(p(a)) li(p(|d)))'],
  ['an item joins the one before', '{Backspace}', [ul('a', '|b', 'c')], 'ul(li(p(a|b)) li(p(c)))'],
  [
    'a line joins the deepest last item',
    '{Backspace}',
    [ul('a', ul('b')), p('|c')],
    'ul(li(p(a)) ul(li(p(b|c))))',
  ],
  ['lists that meet become one', '{Backspace}', [ul('a'), p('|'), ul('b')], 'ul(li(p(a|)) li(p(b)))'],
  [
    'a list below that stood apart stays so',
    '{Backspace}',
    [ul('a|', 'b|', ul('c')), ul('d')],
    'ul(li(p(a|)) ul(li(p(c)))) ul(li(p(d)))',
  ],
  ['an empty first line goes', '{Backspace}', [p('|'), p('a')], 'p(|a)'],
  [
    'an item that is selected with its end leaves the line below as it is',
    '{Backspace}',
    [ul('a', '|b'), quote('|c')],
    'ul(li(p(a))) blockquote(p(|c))',
  ],
  ['so does a line above an item', '{Delete}', [block('h', '|a'), ul('|b')], 'ul(li(p(|b)))'],
  ['a line comes into the last item', '{Delete}', [ul('a|'), p('b')], 'ul(li(p(a|b)))'],
  ['the first item comes into a line', '{Delete}', [p('a|'), ul('b', 'c')], 'p(a|b) ul(li(p(c)))'],
  ['a line comes into a quote', '{Delete}', [quote('a|'), p('b')], 'blockquote(p(a|b))'],
  ['Tab writes blanks inside a line', '{Tab}', [p('a|b')], 'p(a    |b)'],
  ['Tab goes to the next cell', '{Tab}', [block('table', row('a|', 'b'))], 'table(tr(td(p(a)) td(p(|b|))))'],
  [
    'Tab in the last cell adds a row',
    '{Tab}',
    [block('table', row('a|'))],
    'table(tr(td(p(a))) tr(td(p(|))))',
  ],
  [
    'the caret stays in the cell whose card goes',
    '{Shift>}{Tab}{/Shift}{Backspace}',
    [p('a'), block('table', block('tr', block('td', block('bookmark')), block('td', p('|b'))))],
    'p(a) table(tr(td(p(|)) td(p(b))))',
  ],
  [
    'a line follows a card that ends the note',
    '{ArrowDown}{ArrowDown}',
    [p('a|'), block('bookmark')],
    'p(a) bookmark p(|)',
  ],
  [
    'a selected date stays in one line',
    '{ArrowLeft}{Shift>}{Enter}{/Shift}{ArrowRight}',
    [p('a', block('date'), '|b')],
    'p(a) p(date|b)',
  ],
  ['the line is selected first', '{Control>}a{/Control}', [p('a|b'), p('c')], 'p(|ab|) p(c)'],
  [
    'a card is selected before it goes',
    '{Backspace}{Backspace}',
    [p('a'), block('bookmark'), p('|b')],
    'p(a) p(|b)',
  ],
  [
    'a card stays while the key that has selected it is held',
    '{Backspace>4/}',
    [p('a'), block('bookmark'), p('b|c')],
    'p(a) bookmark p(c)',
  ],
])('%s', async (_, keys, blocks, expected) => {
  const view = openNote([], blocks, keymapPlugins());
  await userEvent.keyboard(keys);
  // Throws if the keys have left a node that the schema doesn't allow, which the text form alone
  // would not tell.
  view.state.doc.check();
  expect(shape(view)).toBe(expected);
});

/**
 * This tick is a node within the line, in front of its words. The tasks of a check list further
 * down have the attribute on the item instead.
 */
const tick = block('todo', { checked: true });
const numbered = (...task: (string | Node)[]) => block('ol', block('li', p(...task)));

// With the caret right before the words, the new empty task goes above and the tick moves down
// with 'a'. Behind the words, the new task below starts without a tick. With the caret before the
// tick itself, the item above gets no task at all.
test.each([
  ['before a task’s words', p(tick, '|a'), 'p(todo) p(todo checked=true|a)'],
  ['behind a task', p(tick, 'a|'), 'p(todo checked=truea) p(todo|)'],
  ['over a numbered task’s words', numbered(tick, '|a|'), 'ol(li(p(todo checked=true)) li(p(todo|)))'],
  ['before a numbered task’s words', numbered(tick, '|a'), 'ol(li(p(todo)) li(p(todo checked=true|a)))'],
  ['behind a numbered task', numbered(tick, 'a|'), 'ol(li(p(todo checked=truea)) li(p(todo|)))'],
  ['before a numbered task', numbered('|', tick, 'a'), 'ol(li(p()) li(p(|todo checked=truea)))'],
])('Enter %s goes on with a task, and leaves the tick with its words', async (_, task, expected) => {
  const view = openNote([], [task], [todoPlugin(), ...keymapPlugins()]);
  await userEvent.keyboard('{Enter}');
  expect(shape(view, 'checked')).toBe(expected);
});

/**
 * The caret is part of this item, so both check lists below begin at the start of a ticked task.
 */
const done = block('li', { checked: true }, p('|a'));

test.each([
  ['a task', p(tick, '|a')],
  ['a numbered task', numbered(tick, '|a')],
  ['the last item of a check list', block('todolist', done)],
  ['an item of a check list', block('todolist', done, block('li', p('b')))],
])('Backspace takes away the room that Enter has made above %s, and leaves the tick', async (_, task) => {
  const view = openNote([], [task], [todoPlugin(), ...keymapPlugins()]);
  const before = shape(view, 'checked');
  await userEvent.keyboard('{Enter}');
  // Without this, an Enter and a Backspace that both do nothing would pass.
  expect(shape(view, 'checked')).not.toBe(before);
  await userEvent.keyboard('{Backspace}');
  expect(shape(view, 'checked')).toBe(before);
});

/**
 * A ticked item without words. The caret can be put into it by passing a bar.
 */
const emptied = (text = '') => block('li', { checked: true }, p(text));
const open = (text: string) => block('li', p(text));

// The words that come into the emptied item must bring their own state: 'a' was open, or a plain
// line, so the result shows no checked=true. What is expected would look the same with a wrong
// tick if shape were not asked for 'checked'.
test.each<[string, string, Node[], string]>([
  [
    'the item below',
    '{Backspace}',
    [block('todolist', emptied(), open('|a'), open('b'))],
    'todolist(li(p(|a)) li(p(b)))',
  ],
  ['the line below', '{Backspace}', [block('todolist', emptied()), p('|a')], 'todolist(li(p(|a)))'],
  ['the next line', '{Delete}', [block('todolist', emptied('|')), p('a')], 'todolist(li(p(|a)))'],
])('a done task whose words are gone doesn’t make %s done', async (_, keys, blocks, expected) => {
  const view = openNote([], blocks, keymapPlugins());
  await userEvent.keyboard(keys);
  expect(shape(view, 'checked')).toBe(expected);
});

test.each([
  ['a line', p('a|')],
  ['an item', ul('a|')],
  ['a nested item', ul('b', ul('a|'))],
  ['a quote', quote('a|')],
])('Delete at the end of %s leaves the code below it alone', async (_, above) => {
  const view = openNote([], [above, code], keymapPlugins());
  const { doc } = view.state;
  await userEvent.keyboard('{Delete}');
  // Only the document is compared, so Delete may move the selection, but not draw the code's text
  // into the line above or change either block.
  expect(view.state.doc.toString()).toBe(doc.toString());
});
