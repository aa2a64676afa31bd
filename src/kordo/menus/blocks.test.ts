/*
 * Runs the block commands on small real editors and compares the resulting document as a compact
 * string. In the texts given to the editor, one "|" is the caret and two are the ends of a
 * selection. Many tests type an "x" afterwards: where it lands shows where the caret is, and what
 * it replaces shows what was left selected. Shapes hold node names, text and marks but no
 * attributes, so those are checked separately.
 */
import { undo } from 'prosemirror-history';
import { beforeEach, expect, test } from 'vitest';
import { setEditorInstance } from '../base/editor/editorInstance';
import { markerKind, summaryOf } from '../base/schema/markerGroupFinder';
import { ask, canRun, make, marked, openEditor, p, run, selectNode, shape } from '../base/testing/testEditor';
import { calloutBox } from '../callout/calloutBox';
import { codeBlockCommand } from '../code/codeBlockCommand';
import { codeBlockSettingCommand } from '../code/codeBlockCommands';
import { quoteBox } from '../text/quotes/quoteBox';
import { convertBlockCommand, deleteBlockCommand, placeInsertBlockCommand } from './blockCommands';

beforeEach(() => {
  // Code settings are kept in the local storage, and one test counts its entries: what an earlier
  // one stored would spoil that.
  localStorage.clear();
  // The editor instance is shared by the whole module graph, and blockActions reads it, so none
  // may remain from the test before.
  setEditorInstance(undefined);
});

/**
 * An item with one letter has size 5: two opening tokens, the letter, two closing ones. Positions
 * in the list tests below follow from this.
 */
const li = (text: string) => make('li', p(text));

test('whole lines become code and come back', () => {
  const view = openEditor(make('h', '|a'), p('b|'), p('c'));
  expect(canRun(view, codeBlockCommand, 'codeblock')).toBe(true);
  run(view, codeBlockCommand, 'codeblock');
  // A shape could look right and still break the schema; check throws if it does.
  view.state.doc.check();
  expect(shape(view)).toBe('codeblock(a\nb) p(c)');
  expect(ask(view, codeBlockCommand, 'codeblock')).toBe(true);
  run(view, codeBlockCommand, 'codeblock');
  expect(shape(view)).toBe('p(a) p(b) p(c)');
  const { from, to } = view.state.selection;
  // Both lines that came out of the code are selected, and "c" isn't. The slash stands for the
  // border between two paragraphs.
  expect(view.state.doc.textBetween(from, to, '/')).toBe('a/b');
});

// A caret inside "ab" splits the line around a new quote, and one at its start puts the quote
// before it. With all of "ab" selected the line itself is wrapped, and the typed "x" then replaces
// its text.
test.each([
  ['|', 'blockquote(p(x))'],
  ['|ab|', 'blockquote(p(x))'],
  ['a|b', 'p(a) blockquote(p(x)) p(b)'],
  ['|ab', 'blockquote(p(x)) p(ab)'],
])('a quote of "%s"', (text, expected) => {
  const view = openEditor(p(text));
  run(view, quoteBox.command, 'blockquote');
  view.dispatch(view.state.tr.insertText('x'));
  view.state.doc.check();
  expect(shape(view)).toBe(expected);
  undo(view.state, view.dispatch.bind(view));
});

// In the second case only "a" is selected: it alone goes into the quote, and the remaining "b"
// becomes a paragraph instead of staying a heading.
test.each([
  ['|ab|', 'blockquote(p(ab)) p(end)'],
  ['|a|b', 'blockquote(p(a)) p(b) p(end)'],
])('a quote of the heading "%s" leaves no empty heading behind', (text, expected) => {
  const view = openEditor(make('h', text), p('end'));
  run(view, quoteBox.command, 'blockquote');
  expect(shape(view)).toBe(expected);
});

test.each([
  ['blockquote', quoteBox.command],
  ['callout', calloutBox.command],
  ['codeblock', codeBlockCommand],
])('several boxes of the kind %s that are selected together open where they stand', (name, command) => {
  // Code holds its text directly, whereas the other boxes need a paragraph around it.
  const box = (text: string) => make(name, name === 'codeblock' ? text : p(text));
  // The selection starts inside the first box and ends inside the third. The box between them is
  // covered whole, and "three" lies selected outside of any box and must stay in its place.
  const view = openEditor(p('one'), box('tw|o'), p('three'), box('four'), box('fi|ve'), p('six'));
  run(view, command, name);
  expect(shape(view)).toBe('p(one) p(two) p(three) p(four) p(five) p(six)');
});

// With just a caret the code stays whole and an empty quote follows it. With one letter selected
// all of the code is quoted, a paragraph for each line, including "b" and "c", which weren't
// selected.
test.each([
  ['a|b', 'codeblock(ab c) blockquote(p()) p(end)'],
  ['|a|b', 'blockquote(p(ab) p(c)) p(end)'],
])('a quote with "%s" selected in code tears no code', (line, expected) => {
  const view = openEditor(make('codeblock', `${line}\nc`), p('end'));
  run(view, quoteBox.command, 'blockquote');
  // The code has a single line break, and a space in its place lets the expected shapes stay on
  // one line.
  expect(shape(view).replace('\n', ' ')).toBe(expected);
});

test('a quote keeps line heights, links and chips, not the other formats', () => {
  // The line height is a mark of the type abbr, so it is told from bold only by being kept: "a"
  // carries both, and bold is gone from the result.
  const height: [string, object] = ['abbr', { lang: 'lineHeight', style: 'line-height: 2;' }];
  const chip = make('date', [], { timestamp: 1 });
  const view = openEditor(
    p(['|', marked('a', 'bold', height), chip]),
    p(['', marked('b', ['link', { href: 'http://a' }]), '|']),
  );
  run(view, quoteBox.command, 'blockquote');
  expect(shape(view)).toBe('blockquote(p(abbr(a) date()) p(link(b)))');
  // Taking the quote off again loses nothing more, and brings back no bold either.
  run(view, quoteBox.command, 'blockquote');
  expect(shape(view)).toBe('p(abbr(a) date()) p(link(b))');
});

test('what has no place in a line of text is not wrapped away', () => {
  const image = make('image', [], { hash: 'x' });
  const view = openEditor(p('|a'), image, p('b|'));
  for (const [module, name] of [
    [codeBlockCommand, 'codeblock'],
    [quoteBox.command, 'blockquote'],
    [calloutBox.command, 'callout'],
  ] as const) {
    // The question and the real run must agree, and the refused run must leave the document alone.
    expect(canRun(view, module, name)).toBe(false);
    expect(run(view, module, name)).toBe(false);
  }
  expect(shape(view)).toBe('p(a) image() p(b)');
  // The paragraph with "a" takes up positions 0 to 3, so the image starts at 3. Selected by
  // itself, it is no text for code either.
  selectNode(view, 3);
  expect(canRun(view, codeBlockCommand, 'codeblock')).toBe(false);
  const table = openEditor(make('table', make('tr', make('td', p('a|')))));
  expect(canRun(table, codeBlockCommand, 'codeblock')).toBe(false);
});

test('unwrapping takes the empty lines around away', () => {
  const view = openEditor(p('a'), p(), make('callout', p('b|')), p(), p('c'));
  run(view, calloutBox.command, 'callout');
  expect(shape(view)).toBe('p(a) p(b) p(c)');
  // The caret still stands behind "b" although a line before it was removed.
  view.dispatch(view.state.tr.insertText('x'));
  expect(shape(view)).toBe('p(a) p(bx) p(c)');
});

test.each([
  ['blockquote', quoteBox.command],
  ['callout', calloutBox.command],
  ['codeblock', codeBlockCommand],
])('a %s that opens below a passage of a book leaves that its line for thoughts', (name, command) => {
  // This paragraph is as empty as the lines that unwrapping clears away; only its summary
  // attribute tells that it has to stay. The plain empty one below the box does go.
  const thoughts = p([], { summary: summaryOf('userExperience', { guid: '1' }) });
  const view = openEditor(thoughts, make(name, name === 'codeblock' ? 'b|' : p('b|')), p());
  run(view, command, name);
  expect(shape(view)).toBe('p() p(b)');
  // The shape shows just an empty paragraph, so this makes sure that it is the marked one which
  // survived.
  expect(markerKind(view.state.doc.firstChild)).toBe('userExperience');
});

test('settings of a code block are remembered, but for its title', () => {
  const view = openEditor(make('codeblock', 'a'));
  run(view, codeBlockSettingCommand, 'codeblockSetting', { pos: 0, title: 'T' });
  // Setting a title alone stores nothing.
  expect(localStorage.length).toBe(0);
  run(view, codeBlockSettingCommand, 'codeblockSetting', { pos: 0, lang: 'java' });
  // The second call names no title, and "T" is still there: new settings are merged into the old.
  // The language also goes into an attribute of its own, in the form of a MIME type.
  expect(view.state.doc.firstChild?.attrs).toMatchObject({
    meta: { title: 'T', lang: 'java' },
    codeblockLanguage: 'text/x-java',
  });
  expect(localStorage.getItem('codeblockLanguageCache')).toBe('java');
  // The document is one code block with one letter, of size 3, so position 9 lies beyond its end.
  expect(canRun(view, codeBlockSettingCommand, 'codeblockSetting', { pos: 9 })).toBe(false);
});

const comment: [string, object] = ['comment', {}];

test.each([
  [make('codeblock', 'a\nb\n|c'), 'p', 'p(a) p(b) p(xc)'],
  [make('h', [marked('a|b', 'bold', comment)]), 'codeblock', 'codeblock(bold(axb))'],
  [make('h', [marked('a|b', 'bold')], { level: 2 }), 'h3', 'h(bold(axb))'],
  [p('|'), 'callout', 'callout(p(x))'],
  [make('blockquote', [p('a|'), p(marked('b', 'italic'))]), 'callout', 'callout(p(ax) p(italic(b)))'],
  [make('ul', [li('a|'), li('b')]), 'blockquote', 'blockquote(p(ax) p(b))'],
  [make('ol', [li('a|'), li('b')]), 'p', 'p(ax) p(b)'],
  [p(['a|', make('membercapsule', [], { name: 'Ann' })]), 'codeblock', 'codeblock(axAnn)'],
  [make('codeblock', 'a\nb|'), 'ul', 'ul(li(p(a)) li(p(bx)))'],
  [make('h', 'a|'), 'todolist', 'todolist(li(p(ax)))'],
])('%s becomes %s', (block, blockType, expected) => {
  const view = openEditor(block, p('end'));
  run(view, convertBlockCommand, 'convertblock', { pos: 0, blockType });
  view.state.doc.check();
  view.dispatch(view.state.tr.insertText('x'));
  expect(shape(view)).toBe(`${expected} p(end)`);
});

test('a heading that gets another level keeps its alignment, and what older notes say of it', () => {
  const kept = { textAlign: 'center', blockId: 'b', otherProps: { summary: 1 } };
  const view = openEditor(make('h', 'a|', { level: 2, ...kept }), p('end'));
  run(view, convertBlockCommand, 'convertblock', { pos: 0, blockType: 'h3' });
  // The level comes from the target "h3", while the other attributes are taken over from the old
  // heading.
  expect(view.state.doc.firstChild?.attrs).toMatchObject({ level: 3, ...kept });
});

test.each([
  make('codeblock', [marked('a|', 'comment')], { meta: { title: 'T', lang: 'Go' } }),
  make('callout', p('a|'), { bgColorId: 'c' }),
])('%s that is made what it is stays as it is', block => {
  const view = openEditor(block, p('end'));
  const { doc } = view.state;
  run(view, convertBlockCommand, 'convertblock', { pos: 0, blockType: block.type.name });
  // Comparing for identity is stricter than comparing shapes: a block made anew with the same text
  // would pass there, though its title, language or colour were lost.
  expect(view.state.doc).toBe(doc);
});

test('code has no place for encrypted text', () => {
  const view = openEditor(p(['a|', make('crypt', [], { ciphertext: 'AA' })]));
  const { doc } = view.state;
  // One piece that code can't hold stops the conversion of the whole line; the text before it
  // isn't converted alone.
  expect(run(view, convertBlockCommand, 'convertblock', { pos: 0, blockType: 'codeblock' })).toBe(false);
  expect(view.state.doc).toBe(doc);
});

test('one item leaves its list', () => {
  const view = openEditor(make('ul', [li('a'), li('b|'), li('c')]));
  // The list opens at 0, its first item fills 1 to 6, so 6 is where the item with "b" begins. The
  // items before and after it end up in two lists.
  run(view, convertBlockCommand, 'convertblock', { pos: 6, blockType: 'h1' });
  expect(shape(view)).toBe('ul(li(p(a))) h(b) ul(li(p(c)))');
});

test('deleting an item takes the list inside it along', () => {
  // A nested list stands behind its item as a sibling, not inside it, so deleting the item's own
  // range wouldn't reach it.
  const view = openEditor(make('ul', [li('a|'), make('ul', li('b')), li('c')]));
  expect(canRun(view, deleteBlockCommand, 'deleteblock', { pos: 99 })).toBe(false);
  run(view, deleteBlockCommand, 'deleteblock', { pos: 1 });
  expect(shape(view)).toBe('ul(li(p(c)))');
  // Position 0 is the list itself. With it gone the document still needs a block, and gets an
  // empty paragraph.
  run(view, deleteBlockCommand, 'deleteblock', { pos: 0 });
  expect(shape(view)).toBe('p()');
});

test('the insert menu gets an empty line after the block at the caret', () => {
  const view = openEditor(make('ul', li('a|')), p('b'));
  run(view, placeInsertBlockCommand, 'placeinsertblock', {});
  view.dispatch(view.state.tr.insertText('x'));
  // The new line comes after the whole list, not after the item inside it.
  expect(shape(view)).toBe('ul(li(p(a))) p(x) p(b)');
  const empty = openEditor(p('|'), p('b'));
  run(empty, placeInsertBlockCommand, 'placeinsertblock', {});
  // A line that is already empty is used as it is, and no second one is added.
  expect(shape(empty)).toBe('p() p(b)');
});
