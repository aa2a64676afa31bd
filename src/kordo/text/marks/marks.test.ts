/*
 * Runs the letter commands on small documents and compares the outcome as a line of text, where
 * `bold(ab)` is ab under a bold mark. Two bars in the input enclose the selection and a single one
 * is the caret. `run` executes a command, `canRun` tries it without changing the document, and
 * `ask` reads its present value.
 */
import { TextSelection } from 'prosemirror-state';
import { beforeEach, expect, test } from 'vitest';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { ask, canRun, make, marked, openEditor, p, run, shape } from '../../base/testing/testEditor';
import { changeCaseCommand } from './changeCaseCommand';
import { foreColourCommand, highlightCommand } from './colourCommands';
import { fontSizeCommand } from './fontSizeCommand';
import { toggleMarkCommand } from './toggleMarkCommand';

// One test leaves a colour in `localStorage` and another switches the platform to Windows; without
// a reset the outcome would depend on the order of the tests.
beforeEach(() => {
  localStorage.clear();
  platform.init('web');
  editorConfig.init({ env: { client: 'web' }, rte: {}, user: {} } as never);
});

test('a mixed selection becomes bold everywhere, then plain', () => {
  const view = openEditor(p(['|', marked('a', 'bold'), 'b|']));
  // One plain letter is enough for false, so the first run adds bold to both letters and the
  // second takes it off.
  expect(ask(view, toggleMarkCommand, 'bold')).toBe(false);
  run(view, toggleMarkCommand, 'bold');
  expect(shape(view)).toBe('p(bold(ab))');
  run(view, toggleMarkCommand, 'bold');
  expect(shape(view)).toBe('p(ab)');
});

// The text has a weight but no bold mark. The first two weights count as bold, so the toggle
// removes them; 300 doesn't, and gives way to a bold mark.
test.each([
  ['bold', true, 'p(a)'],
  ['700', true, 'p(a)'],
  ['300', false, 'p(bold(a))'],
])('Bold knows text of the weight %s', (fontweight, isBold, toggled) => {
  const view = openEditor(p('|a|'));
  view.dispatch(view.state.tr.addMark(1, 2, view.state.schema.marks.fontweight.create({ fontweight })));
  expect(ask(view, toggleMarkCommand, 'bold')).toBe(isBold);
  run(view, toggleMarkCommand, 'bold');
  expect(shape(view)).toBe(toggled);
});

test('at a caret the mark waits for what is typed', () => {
  const view = openEditor(p('a|'));
  run(view, toggleMarkCommand, 'bold');
  // No letter is bold yet: the answer comes from the stored marks, which the inserted b then takes
  // up.
  expect(ask(view, toggleMarkCommand, 'bold')).toBe(true);
  view.dispatch(view.state.tr.insertText('b'));
  expect(shape(view)).toBe('p(a bold(b))');
});

test('superscript takes the place of subscript', () => {
  const view = openEditor(p(['|', marked('2', 'subscript'), '|']));
  run(view, toggleMarkCommand, 'superscript');
  expect(shape(view)).toBe('p(superscript(2))');
});

test('a mark applies in several blocks of any kind', () => {
  const view = openEditor(
    p('a|b'),
    make('ul', make('li', p('c'))),
    make('blockquote', p('d')),
    make('codeblock', 'e|f'),
  );
  // The selection runs from within the first paragraph into the code block, so the a and the f
  // stay plain while the blocks between change as a whole.
  run(view, toggleMarkCommand, 'italic');
  expect(shape(view)).toBe(
    'p(a italic(b)) ul(li(p(italic(c)))) blockquote(p(italic(d))) codeblock(italic(e) f)',
  );
});

test('sizes are points on Windows', () => {
  platform.init('win');
  const view = openEditor(p('|ab|'));
  run(view, fontSizeCommand, 'fontsize', '14');
  // 14 points are 14 × 96 / 72 = 18.67 pixels, kept as 19. Read back, 19 × 72 / 96 = 14.25 gives
  // 14 again.
  expect(view.state.doc.firstChild?.firstChild?.marks[0].attrs).toEqual({ value: 19, unit: 'px' });
  expect(ask(view, fontSizeCommand, 'fontsize')).toBe('14');
});

test('a size that is none is refused', () => {
  const view = openEditor(p('|ab|'));
  expect(canRun(view, fontSizeCommand, 'fontsize', 'big')).toBe(false);
  expect(run(view, fontSizeCommand, 'fontsize', 'big')).toBe(false);
  expect(shape(view)).toBe('p(ab)');
});

test('choosing a colour again takes it off, but for one from the system palette', () => {
  const view = openEditor(p('|ab|'));
  run(view, foreColourCommand, 'forecolor', '#FF0000');
  expect(ask(view, foreColourCommand, 'forecolor')).toBe('rgb(255, 0, 0)');
  // The same colour from the system palette leaves the mark in place; as a plain string, in the
  // next run, it takes the mark off.
  run(view, foreColourCommand, 'forecolor', { color: '#FF0000', info: { category: 'systemPalette' } });
  expect(shape(view)).toBe('p(forecolor(ab))');
  run(view, foreColourCommand, 'forecolor', '#FF0000');
  expect(shape(view)).toBe('p(ab)');
  // The colour is still remembered after it was taken off, written as it was given and not in the
  // `rgb` form of the query.
  expect(localStorage.getItem('BrimLeaf_LastUseForeColor')).toBe('#FF0000');
});

test('a highlight without a colour is the last one used', () => {
  const view = openEditor(p('|ab|'));
  expect(ask(view, highlightCommand, 'highlight')).toBe(false);
  run(view, highlightCommand, 'highlight', '');
  // Storage was emptied before the test, so this is the colour used when none is remembered.
  expect(ask(view, highlightCommand, 'highlight')).toBe('rgb(255, 241, 153)');
  run(view, highlightCommand, 'highlight', '');
  expect(shape(view)).toBe('p(ab)');
});

// A caret converts the whole word when it stands inside it, or before it with a space in front.
// Behind the word or at the start of the paragraph the command is refused, which `undefined`
// stands for. A selection reaches out to whole words: from `A|BC DE|F` both are converted, and GH
// isn't.
test.each([
  ['uppercase', ['a hel|lo b'], 'p(a HELLO b)'],
  ['uppercase', ['hello| b'], undefined],
  ['uppercase', ['|hello'], undefined],
  ['uppercase', ['a |hello'], 'p(a HELLO)'],
  ['capitalize', ['|hELLO wORLD|'], 'p(Hello World)'],
  ['capitalize', ["|don't o'brien he\u0301las 'a b'|"], "p(Don't O'Brien He\u0301las 'A B')"],
  ['uppercase', ['|straße und a|'], 'p(STRASSE UND A)'],
  ['lowercase', ['A|BC DE|F GH'], 'p(abc def GH)'],
])('%s in %j', (name, text, expected) => {
  const view = openEditor(p(text));
  const before = view.state.doc;
  expect(canRun(view, changeCaseCommand, name)).toBe(expected !== undefined);
  // Identity is checked, not equality: a trial run must not even replace the document by an equal
  // one.
  expect(view.state.doc).toBe(before);
  expect(run(view, changeCaseCommand, name)).toBe(expected !== undefined);
  if (expected) expect(shape(view)).toBe(expected);
});

test('lines below a word that grows are converted in their places', () => {
  // Each ß becomes SS, so the first line grows by two letters and the second by one. The third
  // line is then three positions further on than before the command.
  const view = openEditor(p('|straße und maße'), p('fuß'), p('auto zug|'));
  run(view, changeCaseCommand, 'uppercase');
  expect(shape(view)).toBe('p(STRASSE UND MASSE) p(FUSS) p(AUTO ZUG)');
});

test('a word over a format is one word, and keeps the format', () => {
  const view = openEditor(p(['|', marked('hEL', 'bold'), 'LO wORLD|']));
  run(view, changeCaseCommand, 'capitalize');
  // The L behind the bold part must become small, because the word goes on across the border of
  // the mark.
  expect(shape(view)).toBe('p(bold(Hel) lo World)');
  expect(view.state.selection).toBeInstanceOf(TextSelection);
});
