/*
 * Drives the paragraph, heading, list, rule and format commands through a test editor and compares
 * the document they leave with a compact text shape. Bars in the text set the selection: one bar
 * is a caret, two bars are its ends, also when they stand in different blocks. Each test builds
 * its document, runs a command by its name and reads the result back with shape, or with ask for
 * the value a toolbar would show. Some go on to type a letter, because only that proves where the
 * caret was left. Attributes appear in a shape only when their names are passed to it.
 */
import { beforeEach, expect, test } from 'vitest';
import { editorConfig } from '../../base/config/editorConfig';
import { ask, canRun, make, marked, openEditor, p, run, shape } from '../../base/testing/testEditor';
import { headingCommand } from '../headings/headingCommand';
import { listCommand } from '../lists/listCommand';
import { removeFormatCommand } from '../marks/removeFormatCommand';
import { insertRuleCommand } from '../rules/insertRuleCommand';
import { alignCommand } from './alignCommand';
import { indentCommand } from './indentCommand';
import { insertLineCommand } from './insertLineCommand';
import { lineHeightCommand } from './lineHeightCommand';

// The cast to never lets this partial configuration pass the type check.
beforeEach(() => editorConfig.init({ env: { client: 'web' }, rte: {}, user: {} } as never));

/**
 * A line height is a mark on the text, not an attribute of the paragraph: this pair is the mark's
 * name and its attributes.
 */
const abbr = (height: string): [string, object] => [
  'abbr',
  { lang: 'lineHeight', style: `line-height: ${height};` },
];
/**
 * Flattening lets a caller pass blocks one by one or as an array.
 */
const li = (...blocks: Parameters<typeof make>[1][]) => make('li', blocks.flat() as never);

// The selection runs from the first paragraph through the list into the last one. Both outer
// paragraphs change, while the list between them is passed over and doesn't stop the command.
test('headings are made of top-level text only, without its layout', () => {
  const view = openEditor(
    p(marked('a|b', abbr('2')), { textAlign: 'center' }),
    make('ul', li(p('c'))),
    p('d|e'),
  );
  run(view, headingCommand, 'heading', 'h2');
  // The shape is asked for textAlign and shows none, and no abbr surrounds "ab": both the centring
  // and the line height went with the change.
  expect(shape(view, 'level', 'textAlign')).toBe('h level=2(ab) ul(li(p(c))) h level=2(de)');
  expect(ask(view, headingCommand, 'heading')).toBe('');
  run(view, headingCommand, 'heading', 'p');
  expect(shape(view, 'level')).toBe('p(ab) ul(li(p(c))) p(de)');
});

test('a paragraph in a list item is no heading', () => {
  const view = openEditor(make('ul', li(p('a|'))));
  expect(canRun(view, headingCommand, 'heading', 'h1')).toBe(false);
  expect(run(view, headingCommand, 'heading', 'h1')).toBe(false);
  // Inside a code block the query answers with the block's kind, not with a heading level.
  expect(ask(openEditor(make('codeblock', 'a|')), headingCommand, 'heading')).toBe('codeblock');
});

test('alignment reaches the text of every block', () => {
  const cell = make('td', p('c'));
  const view = openEditor(p('a|'), make('table', make('tr', cell)), make('h', 'd|'));
  // The command's name and the stored value differ: justifyfull is kept as textAlign "justify".
  // The table cell between the two ends gets it on its inner paragraph, not on the cell.
  run(view, alignCommand, 'justifyfull');
  expect(shape(view, 'textAlign')).toBe(
    'p textAlign=justify(a) table(tr(td(p textAlign=justify(c)))) h textAlign=justify(d)',
  );
  expect(ask(view, alignCommand, 'justifyfull')).toBe('justify');
});

test('a line height belongs to the whole paragraph, also to an empty one', () => {
  const view = openEditor(p('a|b'));
  // Without a mark the query reports 1.65, the default height.
  expect(ask(view, lineHeightCommand, 'lineheight')).toBe('1.65');
  run(view, lineHeightCommand, 'lineheight', '2');
  // The caret stands between the letters, yet one mark covers both.
  expect(shape(view)).toBe('p(abbr(ab))');
  expect(ask(view, lineHeightCommand, 'lineheight')).toBe('2');
  // Choosing the default takes the mark away again instead of writing 1.65 into the text.
  run(view, lineHeightCommand, 'lineheight', '1.65');
  expect(shape(view)).toBe('p(ab)');
  // The height becomes part of a style text, so a value that carries a second declaration is
  // refused.
  expect(canRun(view, lineHeightCommand, 'lineheight', '2; color: red')).toBe(false);

  // An empty paragraph has no text to carry the mark. The height must still be reported, and must
  // reach the first letter typed.
  const empty = openEditor(p());
  run(empty, lineHeightCommand, 'lineheight', '2');
  expect(ask(empty, lineHeightCommand, 'lineheight')).toBe('2');
  empty.dispatch(empty.state.tr.insertText('a'));
  expect(shape(empty)).toBe('p(abbr(a))');
});

test('a line goes beside the block, with the caret at its end', () => {
  const view = openEditor(p('a'), make('ul', li(p('b|'))), p('c'));
  // The caret is in a list item, but "before" counts from the top-level block: the new line lands
  // above the whole list, not inside the item.
  run(view, insertLineCommand, 'insertLine', { position: 'before', content: 'x' });
  expect(shape(view)).toBe('p(a) p(x) ul(li(p(b))) p(c)');
  view.dispatch(view.state.tr.insertText('y'));
  expect(shape(view)).toBe('p(a) p(xy) ul(li(p(b))) p(c)');
});

// In the middle of a line the paragraph is split, and a fresh paragraph for "x" comes between the
// rule and "b". At the end no empty remainder stays behind, and an empty paragraph gives way to
// the rule instead of staying above it.
test.each([
  ['a|b', 'p(a) hr() p(x) p(b)'],
  ['ab|', 'p(ab) hr() p(x)'],
  ['|', 'hr() p(x)'],
])('a rule in "%s"', (text, expected) => {
  const view = openEditor(p(text));
  run(view, insertRuleCommand, 'inserthorizontalrule');
  view.dispatch(view.state.tr.insertText('x'));
  // Throws if the steps left a document that the schema doesn't allow, which the shape alone
  // wouldn't show.
  view.state.doc.check();
  expect(shape(view)).toBe(expected);
});

test('no rule where the content holds none', () => {
  const view = openEditor(make('blockquote', p('a|')));
  expect(canRun(view, insertRuleCommand, 'inserthorizontalrule')).toBe(false);
  expect(run(view, insertRuleCommand, 'inserthorizontalrule')).toBe(false);
});

test('indent moves items and paragraphs, and not the one that the selection only touches', () => {
  // The selection starts before "b" and ends before "e", without holding any of its text. So "b",
  // "c" and "d" move and "e" keeps indent 0.
  const view = openEditor(make('ul', [li(p('a')), li(p('|b')), li(p('c'))]), p('d'), p('|e'));
  run(view, indentCommand, 'indent');
  // Items move by nesting: "b" and "c" share one new list that stands directly in the outer one,
  // beside the item of "a". The paragraph outside the list counts up its indent attribute instead.
  expect(shape(view, 'indent')).toBe(
    'ul(li(p indent=0(a)) ul(li(p indent=0(b)) li(p indent=0(c)))) p indent=1(d) p indent=0(e)',
  );
  run(view, indentCommand, 'outdent');
  expect(shape(view, 'indent')).toBe(
    'ul(li(p indent=0(a)) li(p indent=0(b)) li(p indent=0(c))) p indent=0(d) p indent=0(e)',
  );
  expect(canRun(openEditor(make('h', 'a|')), indentCommand, 'indent')).toBe(false);
});

test('a line of code at whose start the selection ends stays where it is', () => {
  // The selection covers the second line and ends at offset 0 of the third. Only "b" loses its
  // four blanks and gets them back, and "c" keeps its own throughout.
  const view = openEditor(make('codeblock', 'if a:\n|    b\n|    c'));
  run(view, indentCommand, 'outdent');
  expect(view.state.doc.textContent).toBe('if a:\nb\n    c');
  run(view, indentCommand, 'indent');
  expect(view.state.doc.textContent).toBe('if a:\n    b\n    c');
});

test('lists begin, change their kind and end', () => {
  // The indent of "b" turns into list depth, so it gets a nested list of its own.
  const view = openEditor(p('|a'), p('b', { indent: 1 }), p('c|'));
  run(view, listCommand, 'insertunorderedlist');
  expect(shape(view)).toBe('ul(li(p(a)) ul(li(p(b))) li(p(c)))');
  expect(ask(view, listCommand, 'insertunorderedlist')).toBe('ul');
  // Another kind changes both levels at once, and the nesting stays.
  run(view, listCommand, 'insertorderedlist');
  expect(shape(view)).toBe('ol(li(p(a)) ol(li(p(b))) li(p(c)))');
  // The kind that is already set ends the list, and depth turns back into indent: "b" returns to
  // 1.
  run(view, listCommand, 'insertorderedlist');
  expect(shape(view, 'indent')).toBe('p indent=0(a) p indent=1(b) p indent=0(c)');
});

test('headings become items like other lines', () => {
  const view = openEditor(p('a'), make('h', 'b|c'), p('d|'));
  run(view, listCommand, 'insertunorderedlist');
  // Typing replaces the selection from behind "b" to behind "d". Both lines were items by then, so
  // they merge into the single item "bx".
  view.dispatch(view.state.tr.insertText('x'));
  expect(shape(view)).toBe('p(a) ul(li(p(bx)))');
});

test('a paragraph that starts with a check box becomes a checked item', () => {
  // The box is an inline node in front of the text. Its tick moves to the item's checked
  // attribute, and the node itself disappears, or the line would show two boxes.
  const view = openEditor(p([make('todo', [], { checked: true }), 'a|']));
  run(view, listCommand, 'inserttodolist');
  expect(shape(view, 'checked')).toBe('todolist(li checked=true(p(a)))');
});

test('a check list that takes in other lines keeps its ticks', () => {
  // The ticked "b" and the unticked "c" keep their states inside the larger selection, while the
  // plain lines "a" and "d" join the same list unticked.
  const items = [true, false].map(checked => make('li', p(checked ? 'b' : 'c'), { checked }));
  const view = openEditor(p('|a'), make('todolist', items), p('d|'));
  run(view, listCommand, 'inserttodolist');
  expect(shape(view, 'checked')).toBe(
    'todolist(li checked=false(p(a)) li checked=true(p(b)) li checked=false(p(c)) li checked=false(p(d)))',
  );
});

test('a check list that becomes another one leaves no ticks', () => {
  // The caret is only in the second item, but the whole list changes its kind, so the tick of the
  // first must go too.
  const items = [true, false].map(checked => make('li', p(checked ? 'a' : 'b|'), { checked }));
  const view = openEditor(make('todolist', items));
  run(view, listCommand, 'insertunorderedlist');
  expect(shape(view, 'checked')).toBe('ul(li(p(a)) li(p(b)))');
});

test('a bullet takes the place of the check box that its line began with, which a number leaves', () => {
  const box = () => make('todo', []);
  // The line below the list joins it as a second item, without its box.
  const view = openEditor(make('ul', [make('li', p('a'))]), p([box(), 'b|']));
  run(view, listCommand, 'insertunorderedlist');
  expect(shape(view)).toBe('ul(li(p(a)) li(p(b)))');
  // A numbered item keeps the box as content of its paragraph. It goes only when the same list is
  // turned into bullets.
  const numbered = openEditor(p([box(), 'b|']));
  run(numbered, listCommand, 'insertorderedlist');
  expect(shape(numbered)).toBe('ol(li(p(todo() b)))');
  run(numbered, listCommand, 'insertunorderedlist');
  expect(shape(numbered)).toBe('ul(li(p(b)))');
});

test('removing the format leaves the text, its links and its comments', () => {
  const formatted = marked(
    'b',
    'bold',
    ['link', { href: 'http://a' }],
    ['comment', { id: 't' }],
    ['forecolor', { color: 'red' }],
  );
  // The selection ends before "d", but alignment and indent belong to the whole paragraph and are
  // reset for all of it. The second paragraph lies outside and stays aligned to the right.
  const view = openEditor(
    p(['|a', formatted, 'c|d'], { textAlign: 'center', indent: 2 }),
    p('e', { textAlign: 'right' }),
  );
  run(view, removeFormatCommand, 'removeformat');
  expect(shape(view, 'textAlign', 'indent')).toBe(
    'p indent=0(a link(comment(b)) cd) p textAlign=right indent=0(e)',
  );
});
