/*
 * Checks copying and pasting in a running editor, in a real browser. Notes are written as markup
 * in which "|" stands for the caret and "‹" and "›" bound a selection, and the same small builders
 * make the note before and the expected result. A test runs the editor's commands and compares
 * what is saved, or reads the live field. The current editor is shared through one variable, so a
 * test that carries markup from one note into another cleans up the first editor before it starts
 * the next.
 */
import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { Editor } from '../../base/editor/Editor';
import { savedContent, startEditor } from '../../shell/testing/startEditor';
import { selectMarked } from '../testing/selectMarked';
import type { ClipboardPayload } from './copy';

let editor: Editor;
// The loop over lines and code below leaves an already ended editor here, so a second cleanup has
// to do no harm.
afterEach(() => editor?.cleanup());

async function start(content: string, payload = {}): Promise<void> {
  editor = await startEditor(`<vq-note>${content}</vq-note>`, payload);
  selectMarked(editor);
}

const paste = (value: string | object) => editor.execCommand('paste', value, undefined, true);
const plain = (value: string) => ({ type: 'plain', value });
const copy = (options?: object) => editor.queryCommandValue('copy', options) as ClipboardPayload;

/** What is saved, with the caret as "|", and without the measures of tables. */
function savedWithCaret(): string {
  // The bar is really put into the note and stays there until an undo or a new editor.
  editor.getRange()!.insertNode(document.createTextNode('|'));
  // An empty line is saved with a break in it. The last replacement drops the break behind the
  // caret, so that lines('|') can stand as an expected value. Widths and cell styles go too, so
  // tests about those read the note in another way.
  return savedContent(editor)
    .replace(/<colgroup>.*?<\/colgroup>|<\/?tbody>/g, '')
    .replace(/<(table|td)[^>]*>/g, '<$1>')
    .replace('|<br />', '|');
}

/**
 * An empty text gives a line with a break alone, which is how an empty line is saved.
 */
const lines = (...texts: string[]) => texts.map(text => `<div>${text || '<br />'}</div>`).join('');
const items = (...texts: string[]) => texts.map(text => `<li>${lines(text)}</li>`).join('');
/**
 * The cells form one row and are written bare. A saved cell holds lines, so expected tables are
 * given lines('1') where the pasted one has '1'.
 */
const table = (...cells: string[]) =>
  `<table><tr>${cells.map(cell => `<td>${cell}</td>`).join('')}</tr></table>`;
const bold = (text: string) => `<span style="font-weight: bold;">${text}</span>`;
const commented = (text: string) => `<span style="-vq-comment: t1;">${text}</span>`;
const link = (text: string, site = 'a') => `<a href="https://${site}.example/">${text}</a>`;
/**
 * The hidden title stands before the visible text, so a caret in front of that text is already
 * inside the link. A word pasted there has to come out before the whole card.
 */
const card = (text: string) =>
  `<a href="https://a.example/" style="--vq-type: bookmark;"><var title="title" style="display:none;">T</var>${text}</a>`;
const code = (...texts: string[]) => `<div style="-vq-codeblock: true;">${lines(...texts)}</div>`;

const task = (text: string, checked = false) => lines(`<vq-todo checked="${checked}" />${text}`);
/**
 * The copied box is checked. A task that is still empty takes over that state, while task('a|')
 * keeps its own and gets the letter alone, giving an unchecked "ab".
 */
const copiedTask = '<span data-vq-todo="true">[x]</span>b';

// The columns are the name, the note before, the value to paste, and the note as saved with its
// caret. In the case for line ends, the text behind a breaks once at a carriage return, at the
// pair of return and line feed and at a vertical tab, but twice at a form feed with a line feed:
// a1, 2, 3, 4, an empty line, 5. A line end that comes last counts as well: '1\n' between ab and
// cd leaves cd on a line of its own.
test.each<[string, string, string | object, string]>([
  ['words over a task’s line', lines('‹<vq-todo checked="true" />a›'), 'b', task('b|', true)],
  ['a task into a new one', task('|'), copiedTask, task('b|', true)],
  ['a task into another', task('a|'), copiedTask, task('ab|')],
  ['text at the end of a link', lines(link('ab|')), 'x', lines(`${link('ab')}x|`)],
  ['text at the start of a link', lines(link('|ab')), 'x', lines(`x|${link('ab')}`)],
  [
    'a link at the end of a link',
    lines(link('ab|')),
    link('x', 'b'),
    lines(`${link('ab')}${link('x', 'b')}|`),
  ],
  ['lines of any system', lines('a|'), plain('1\r2\r\n3\v4\f\n5'), lines('a1', '2', '3', '4', '', '5|')],
  [
    'rows without their table',
    lines('a|'),
    '<!--StartFragment--><tr><td>1</td><td>2</td></tr>',
    lines('a') + table(lines('1'), lines('2')) + lines('|'),
  ],
  [
    'a word processor’s rule',
    lines('a|b'),
    '<div class=MsoNormal><hr></div>',
    `${lines('a')}<hr />${lines('|b')}`,
  ],
  ['text of a mind map', lines('a|'), `[_MORVELIN_MINDMAP_]${lines('1', '2')}`, lines('a1', '2|')],
  [
    'lines behind commented words',
    lines(`a ${commented('b|')}`),
    plain('1\n2'),
    lines(`a ${commented('b')}1`, '2|'),
  ],
  ['lines in a link', lines(link('a|b')), plain('1\n2'), lines(link('a1'), link('2|b'))],
  ['a word before a card of the newer editor', lines(card('|x')), plain('a'), lines(`a|${card('x')}`)],
  ['lines in a card', lines(card('x|y')), plain('1\n2'), lines(`${card('xy')}1`, '2|')],
  ['a line and its end', lines('ab|cd'), plain('1\n'), lines('ab1', '|cd')],
  ['a line end alone', lines('ab|cd'), plain('\n'), lines('ab', '|cd')],
  ['a word over a word', lines('a ‹b› c'), plain('x'), lines('a x| c')],
  ['a blank at the end of a line', lines('a|'), plain('x '), lines('ax\u00a0|')],
  ['a name out of code', lines('a |b'), code('x'), lines('a x|b')],
  ['lines in bold text', lines('<b>a|b</b>'), plain('1\n2\n3'), lines(bold('a1'), bold('2'), bold('3|b'))],
  ['lines in a heading', '<h1>a|b</h1>', plain('1\n2'), '<h1>a1</h1><h1>2|b</h1>'],
  ['lines after a heading', '<h1>a|</h1>', plain('1\n2'), '<h1>a1</h1><div>2|</div>'],
  [
    'lines in an aligned line',
    '<div style="text-align: right;">a|b</div>',
    plain('1\n2\n3'),
    lines('a1', '2', '3|b').replaceAll('<div>', '<div style="text-align: right;">'),
  ],
  [
    'lines in an item',
    `<ul>${items('a|b', 'c')}</ul>`,
    plain('1\n2\n3'),
    `<ul>${items('a1', '2', '3|b', 'c')}</ul>`,
  ],
  [
    'a list in an item',
    `<ol>${items('a|', 'c')}</ol>`,
    '<ul><li>1<ul><li>2</li></ul></li></ul>',
    `<ol>${items('a', '1')}<ul>${items('2|')}</ul>${items('c')}</ol>`,
  ],
  [
    'a list in an empty item',
    `<ul>${items('|')}</ul>`,
    '<ul><li>1</li><li>2</li></ul>',
    `<ul>${items('1', '2|')}</ul>`,
  ],
  [
    'a list of links in a link',
    lines(link('a|b')),
    `<ul><li>${link('x', 'b')}</li></ul>`,
    `${lines(link('a'))}<ul>${items(`${link('x', 'b')}|`)}</ul>${lines(link('b'))}`,
  ],
  [
    'items beside which a page has written their numbers',
    lines('|'),
    '<ol><li value="1">1</li><li value="2">2</li></ol>',
    `<ol>${items('1', '2|')}</ol>`,
  ],
  ['a table in an item', `<ul>${items('a|')}</ul>`, table('1', lines('2')), `<ul>${items('a1', '2|')}</ul>`],
  ['a table in a line', lines('a|b'), table('1'), `${lines('a')}${table(lines('1'))}${lines('|b')}`],
  [
    'a heading cell, and one that keeps its blanks',
    lines('a|b'),
    '<table><tr><th>1</th><td style="white-space: pre-wrap">2\n3</td></tr></table>',
    `${lines('a')}${table(lines(bold('1')), lines('<span style="white-space: pre-wrap;">2\n3</span>'))}${lines('|b')}`,
  ],
  [
    'a quote that ends in a table',
    lines('a|b'),
    `<blockquote>1${table('2')}</blockquote>`,
    `${lines('a')}<blockquote>${lines('1')}${table(lines('2'))}</blockquote>${lines('|b')}`,
  ],
  ['a table in an empty note', lines('|'), table('1'), `${lines('')}${table(lines('1'))}${lines('|')}`],
  [
    'a table, a rule and code in a cell',
    `${lines('x')}${table(lines('a|'))}${lines('y')}`,
    `${table('1')}<hr>${code('2')}`,
    `${lines('x')}${table(lines('a1', '2|'))}${lines('y')}`,
  ],
  [
    'phrases that a page sets side by side',
    lines('|'),
    '<div style="display: flex; gap: 8px"><span>a</span><span>b</span></div>',
    lines('a b|'),
  ],
  [
    'words with readings above them',
    lines('|'),
    '<ruby>東<rt>とう</rt>京<rt>きょう</rt></ruby>',
    lines('東(とう)京(きょう)|'),
  ],
  ['a heading in an empty line', lines('|'), '<h2>x</h2>', '<h2>x|</h2>'],
  ['a heading that holds blocks', lines('|'), '<h2>x<div>y</div></h2>', '<h2>x</h2><h2>y|</h2>'],
  [
    'a heading that is a button, and one that has a button',
    lines('|'),
    '<h2><button>x</button></h2><h2>y<button>Copy</button></h2>',
    '<h2>x</h2><h2>y|</h2>',
  ],
  [
    'the sections of a page',
    lines('|'),
    '<section>\n <header>a</header>\n <nav>b\n c</nav></section>',
    lines('a', 'b c|'),
  ],
  [
    'lines of a form, and of a page’s own elements',
    lines('|'),
    '<fieldset><legend>a</legend>b<label style="display: block">c</label></fieldset><x-a style="display: block">d</x-a>',
    lines('a', 'b', 'c', 'd|'),
  ],
  [
    'a wrapper around paragraphs',
    lines('a|b'),
    '<div style="color: red; width: 90px"><div>1</div><div>2</div></div>',
    lines('a<span style="color: red;">1</span>', '<span style="color: red;">2</span>|b'),
  ],
  [
    'code from a dark window, and from a pale one',
    lines('a|b'),
    '<div style="color: #ccc; background-color: #1f1f1f; font-family: Menlo"><div>1</div></div><div style="background-color: rgba(0, 0, 0, 0.05); font-family: Menlo">2</div>',
    lines(
      'a<span style="color: rgb(204, 204, 204); font-family: Menlo; background-color: rgb(31, 31, 31);">1</span>',
      '<span style="font-family: Menlo;">2</span>|b',
    ),
  ],
  [
    'what lays a page out',
    lines('a|'),
    '<span style="float: left; margin: 9px; position: fixed; orphans: 2; font-weight: 700"><code>x</code></span>',
    lines(`a<code>${bold('x')}</code>|`),
  ],
  [
    'marked words, and what a page says of other phrases',
    lines('a|'),
    '<mark>1</mark><time style="font-weight: bold">2</time>',
    lines(`a<span style="background-color: rgb(255, 250, 165); -vq-highlight: true;">1</span>${bold('2')}|`),
  ],
  [
    'words that a blog only colours by a mark',
    lines('a|'),
    '<mark style="background-color: rgba(0, 0, 0, 0); color: red">1</mark>',
    lines('a<span style="color: red;">1</span>|'),
  ],
  [
    'the page’s own classes',
    lines('|'),
    '<div class="vq-crypt" id="vq-tools">precious</div>',
    lines('precious|'),
  ],
  [
    'markup as plain text',
    lines('<b>a|</b>'),
    { value: '<p>\n  1\n  <i>2</i>\n</p>', matchStyle: true },
    lines(bold('a1 2|')),
  ],
  [
    'addresses in text',
    lines('|'),
    plain('x.co.uk, example.com.au/x readme.io.txt (https://w.org/A_(b)) javascript://a'),
    lines(
      '<a href="http://x.co.uk">x.co.uk</a>, <a href="http://example.com.au/x">example.com.au/x</a> readme.io.txt ' +
        '(<a href="https://w.org/A_(b)">https://w.org/A_(b)</a>) javascript://a|',
    ),
  ],
  [
    'what a mail program has written into office lines',
    lines('|'),
    '<p class=MsoNormal><o:p>a</o:p></p><p style="mso-list:l0 level1"><o:p>b</o:p></p>',
    `${lines('a')}<ul>${items('b|')}</ul>`,
  ],
  [
    'code of an office program',
    lines('|'),
    '<pre>int <span\nclass=SpellE>foo</span>\n  x</pre>',
    lines('int foo', '\u00a0\u00a0x|'),
  ],
  [
    'a line of preformatted text that holds nothing but a blank',
    lines('|'),
    '<div style="white-space: pre-wrap">1<br> <br>2</div>',
    lines('1', '', '2|'),
  ],
  [
    'paragraphs without a distance, one of them a blank',
    lines('|'),
    '<p style="margin:0pt">1</p><p style="margin:0pt"><span style="white-space:pre-wrap"> </span></p><p style="margin:0in 0in .0001pt">2</p>',
    lines('1', '\u00a0', '2|'),
  ],
  [
    'lines and words of a Mac’s own programs',
    lines('|'),
    '<style>p.p1 {margin: 0.0px 0.0px 0.0px 0.0px; font: 12.0px Helvetica} p.p2 {margin: 0.0px; font: 12.0px Menlo} span.s1 {text-decoration: underline}</style><p class="p1">1</p><p class="p1"><span class="s1">2</span></p><p class="p2">3</p>',
    lines(
      '1',
      '<span style="text-decoration: underline;">2</span>',
      '<span style="font-family: Menlo; font-size: 12px;">3</span>|',
    ),
  ],
  [
    'office lists around a heading',
    lines('|'),
    '<p style="mso-list:l0 level1">a</p><h2>b</h2><p style="mso-list:l0 level1">c</p>',
    `<ul>${items('a')}</ul><h2>b</h2><ul>${items('c|')}</ul>`,
  ],
])('pasting %s', async (_, before, value, after) => {
  // The exact place of the caret matters. With b behind it in a heading, the second pasted line
  // becomes a heading too; at the heading's end it becomes an ordinary line.
  await start(before);
  const original = savedContent(editor);
  editor.undoRedo!.refreshCurrentState();
  expect(paste(value)).toBe(true);
  // A pasted element with an id or the class of encrypted text could be taken for one of the
  // page's own. The check runs for each row, though just one of them pastes such an element.
  expect(editor.field.querySelector('[id], [class="vq-crypt"]')).toBeNull();
  expect(savedWithCaret()).toBe(after);
  // One undo has to remove the paste as well as the bar that savedWithCaret wrote.
  editor.execCommand('undo');
  expect(savedContent(editor)).toBe(original);
});

test('columns of a spreadsheet have room for the numbers that fit there', async () => {
  await start(lines('|'));
  // The given 48pt are 64px (48 × 96 / 72). The column with the seven characters of 12345.5 has to
  // be saved wider, with 97px.
  paste('<table><col width=64 style="width:48pt"><tr><td>12345.5</table>');
  expect(savedContent(editor)).toContain('<col style="width: 97px;" />');
});

test('cells of a spreadsheet look as the rules for their classes say', async () => {
  await start(lines('|'));
  // There is a rule for xl66 and none for xl67, so the first cell gets the weight 700 and the
  // second stays bare. The red of the table's rule isn't written onto the cells.
  paste(
    '<style><!--table {color:red} .xl66 {mso-style-parent:style0; font-weight:700;}--></style><table><tr><td class=xl66>a<td class=xl67>b</table>',
  );
  const cells = editor.field.querySelectorAll('td');
  expect(Array.from(cells, ({ style }) => [style.fontWeight, style.color])).toEqual([
    ['700', ''],
    ['', ''],
  ]);
});

test('code takes text as it was written', async () => {
  await start(`${lines('x')}${code('a|')}`);
  // Both flavours are given, and in code the plain one is used: its 1 joins the a before the
  // caret, the tab stays, and a.com doesn't become a link.
  paste({
    values: [
      { type: 'text/html', value: '<h1>1</h1>' },
      { type: 'text/plain', value: '1\n\ta.com' },
    ],
  });
  expect(editor.field.querySelector('.vq-code')!.innerHTML).toBe('<div>a1</div><div>\ta.com</div>');
});

// Nothing is left of a script and a comment, and code has no use for a picture. As the whole text
// is selected, a deletion made before that is known would show.
test.each([
  [lines('‹ab›'), '<script>x</script><!-- y -->'],
  [code('‹ab›'), '<img src="data:,">'],
])('a paste of which nothing can stay deletes nothing', async (before, value) => {
  await start(before);
  expect(paste(value)).toBe(false);
  expect(editor.field.textContent).toBe('ab');
});

test('a tag that never ends, with any number of blanks in it, doesn’t stop the page', async () => {
  await start(lines('a|'));
  // The tag has 300,000 blanks and no closing bracket. A pattern that tried again from each blank
  // would need steps in the order of that number squared. The parser drops the unfinished tag, and
  // b joins a.
  paste(`b<br${' '.repeat(300_000)}`);
  expect(savedContent(editor)).toContain('ab');
});

test('a paste comes where one was, or to the end, after a panel has closed of whose field the page keeps the caret', async () => {
  // The page's caret goes into the panel's field, which is then removed. At the paste there is
  // neither a form field nor a range in the note, so the command has to find a place first.
  const pasteAfterPanel = async () => {
    const panel = document.createElement('form');
    const field = panel.appendChild(document.createElement('input'));
    document.body.append(panel);
    await userEvent.click(field);
    panel.remove();
    paste(plain('b'));
    return savedWithCaret();
  };
  await start(lines('a|', 'c'));
  expect(await pasteAfterPanel()).toBe(lines('ab|', 'c'));
  // Started without selectMarked, this note has no earlier caret to return to, so the paste goes
  // to the end, behind c.
  editor = await startEditor(`<vq-note>${lines('a', 'c')}</vq-note>`);
  expect(await pasteAfterPanel()).toBe(lines('a', 'cb|'));
});

// A list that starts at 3 goes on counting past the nested one: 3 for a, an indented star for b, 4
// for c. A no-break blank becomes an ordinary one. Each cell gets its own line, and a picture
// breaks the line, while hidden text vanishes.
test.each([
  [
    'nested lists',
    `<ol start="3">${items('‹a')}<ul>${items('b')}</ul>${items('c›')}</ol>`,
    '3. a\n    * b\n4. c',
  ],
  ['blanks and empty lines', lines('‹a\u00a0 b', '', 'c›'), 'a  b\n\nc'],
  ['a table', `${lines('‹x')}${table(lines('aa'), 'bb')}${lines('y›')}`, 'x\naa\nbb\ny'],
  [
    'a picture and a hidden part',
    lines('‹a<img src="data:," />b<span style="display:none">c</span>d›'),
    'a\nbd',
  ],
])('%s as plain text', async (_, content, text) => {
  await start(content);
  expect(copy().plain).toBe(text);
  // The marks take in the whole note, so the text of the selection and that of the note have to
  // agree.
  expect(editor.queryCommandValue('content', { type: 'plain' })).toMatchObject({ value: text });
});

// Markup cut out of the middle has to bring along the form from around it: b from within a link
// comes back as a link, and the ends of two items as a numbered list of two.
test.each([
  ['a part of a link', lines(`x${link('a‹b›c')}`), lines(`${link('b')}|`)],
  [
    'an aligned line',
    '<div style="text-align: center;">a‹b›c</div>',
    '<div style="text-align: center;">b|</div>',
  ],
  ['a heading', '<h2>‹ab›</h2>', '<h2>ab|</h2>'],
  ['items', `<ol>${items('a‹b', 'c›d')}</ol>`, `<ol>${items('b', 'c|')}</ol>`],
  ['raised text', lines('‹x<sup>2</sup>y›'), lines('x<sup>2</sup>y|')],
  ['check boxes', lines('‹a', '<vq-todo checked="true" />b›'), lines('a', '<vq-todo checked="true" />b|')],
])('%s come back from the clipboard with their form', async (_, content, after) => {
  await start(content);
  const { html } = copy();
  expect(html).toContain('-vq-clipboard: true;');
  expect(copy({ addMarker: false, plain: false })).toMatchObject({
    plain: '',
    html: expect.not.stringContaining('clipboard'),
  });
  editor.cleanup();
  await start(lines('|'));
  paste(html);
  expect(savedWithCaret()).toBe(after);
});

// The break between two lines is selected content, though it has no letters. Behind b it puts d on
// the next line; before b it ends the line of d.
test.each([
  ['a line and the break behind it, before another', [['a‹b', '›c'], ['|d']], ['b', '|d']],
  ['a line and the break before it, behind another', [['a‹', 'b›'], ['d|']], ['d', 'b|']],
])('%s, come as a line of their own, also in code', async (_, [copied, place], after) => {
  for (const block of [lines, code]) {
    await start(block(...copied));
    const { html } = copy();
    editor.cleanup();
    await start(block(...place));
    paste(html);
    // In code the lines stand inside a wrapper, so the result contains them and doesn't equal
    // them.
    expect(savedWithCaret()).toContain(lines(...after));
    editor.cleanup();
  }
});

// The selection starts behind the a in code, so a must stay out while the end of its line comes
// along. With a further code line, b and c follow d; with a alone in the code, only c does. In the
// second row the code holds its text without a line element.
test.each([
  [code('a‹', 'b'), code, ['d', 'b', 'c|']],
  ['<div style="-vq-codeblock: true;">a‹</div>', lines, ['d', 'c|']],
])('lines from the end of code and the one below it come as lines: %s', async (copied, block, after) => {
  await start(copied + lines('c›'));
  const { html } = copy();
  editor.cleanup();
  await start(block('d|'));
  paste(html);
  expect(savedWithCaret()).toContain(lines(...after));
});

test('bars above and below a clipped page are copied with it, and leave no empty lines', async () => {
  const bar = '<div style="height: 4px; background-color: red;"></div>';
  // The bars have a height and no text. The markup has to include them, while the plain text is
  // "a" without line ends around it.
  await start(`${bar}${lines('a|')}${bar}`);
  editor.field.focus();
  await userEvent.keyboard('{Control>}a{/Control}');
  expect(copy({ addMarker: false })).toMatchObject({ html: `${bar}${lines('a')}${bar}`, plain: 'a' });
});

test.each(['-', '--'])(
  'code marked by "%svq" keeps its indents in other programs, and comes back as it was',
  async dashes => {
    // The arguments place the marks: with both given, the selection runs from x to c, and the line
    // y below stays outside.
    const stored = (start = '', end = '') =>
      `${lines(`${start}x`)}<div style="${dashes}vq-codeblock: true;">${lines('a', '\t  b ', `   c${end}`)}</div>`;
    await start(stored('‹', '›') + lines('y'));
    const [original, { html, plain }] = [editor.field.querySelector('.vq-code')!.innerHTML, copy()];
    // Other programs run ordinary blanks together, so two of the three before c are written as
    // no-break ones. The plain text keeps tabs and blanks as they are, also the one behind b.
    expect(html).toContain('>&nbsp;&nbsp; c<');
    expect(plain).toBe('x\na\n\t  b \n   c');
    editor.cleanup();
    await start(lines('|'));
    paste(html);
    expect(editor.field.querySelector('.vq-code')!.innerHTML).toBe(original);
  },
);

test('the newer editor’s code stays code, also if its encoded form has the letters of an office program’s styles', async () => {
  await start(lines('|'));
  // The long value contains the letters "mso", with which office styles such as mso-list begin. A
  // search for those letters in the whole markup would take this code for office content.
  const style = '--vq-codeblock:true;--vq-code:WyJhYiA9IGxpbmsoYSkiLCJjIl0;';
  paste(`<div style="${style}">ab&nbsp;=&nbsp;link(a)<br>c</div>`);
  expect(editor.field.querySelector('.vq-code')?.children).toHaveLength(2);
});

test('a card of the newer editor that comes first is copied and deleted with its hidden title', async () => {
  const title = '<var title="title" style="display:none;">Title</var>';
  const card = `<a href="https://a.example/" style="--vq-type: bookmark;">${title}https://a.example/</a>`;
  await start(lines(card, 'b|'));
  editor.field.focus();
  await userEvent.keyboard('{Control>}a{/Control}');
  expect(copy().html).toContain(card);
  // The hidden title has to go with the link. Left behind, it would be saved along with the x
  // without having been visible.
  await userEvent.keyboard('{Backspace}x');
  expect(savedContent(editor)).toBe(lines('x'));
  editor.execCommand('content', { type: 'vqml', content: `<vq-note>${lines('a', card, 'b')}</vq-note>` });
  document.getSelection()!.selectAllChildren(editor.field.children[1]);
  // This collapses the selection to the end of the card's line, so that Home with Shift selects
  // backwards over it. The hidden title at its start has to be replaced too.
  document.getSelection()!.modify('move', 'forward', 'lineboundary');
  await userEvent.keyboard('{Shift>}{Home}{/Shift}xy');
  expect(savedContent(editor)).toBe(lines('a', 'xy', 'b'));
});

test('on the Mac the picture that the host gives for a file pastes as the file', async () => {
  await start(lines('a|'), { env: { client: 'mac' } });
  // The picture in the markup bears the name of this file, aa, and the file is a text. What is
  // saved in its place has to be a file element, not a picture.
  const file = { id: 'aa', hash: 'aa', mime: 'text/plain', url: 'corvantacid://aa' };
  paste({ value: '<b><img src="file:///tmp/aa.png"></b>', resources: [file] });
  expect(savedContent(editor)).toContain('<vq-media hash="aa" type="text/plain" />');
});

test('in the newer web view a file is copied as an embedded one, and is still listed', async () => {
  const resources = { aa: { hash: 'aa', mime: 'text/plain', url: 'corvantacid://aa', filename: 'a.txt' } };
  await start(lines('‹a<vq-media hash="aa" type="text/plain" />b›'), {
    env: { client: 'mac', isWKWebview: true },
    rte: { resources },
  });
  const copied = copy();
  expect(copied.html).toMatch(/<embed [^>]*id="vq-media:corvanta\/x-attachment:aa"/);
  expect(copied.resources).toMatchObject([
    { hash: 'aa', mime: 'text/plain', selected: false, rect: { width: 0 } },
  ]);
});

const chip = (text: string) => `<span style="--vq-title: Done; --vq-capsuletext: true;">${text}</span>`;

// The selection touches the option at one edge without a letter of it: in the first row it starts
// behind Done, but still inside the element. Copying must not carry along an empty element with
// the title.
test.each([
  ['begins behind', lines(`a${chip('Done‹')}`, 'b›c')],
  ['ends before', lines('a', `‹b${chip('›Done')}`)],
])('a selection that %s an option has none of it', async (_, content) => {
  await start(content);
  expect(copy().html).not.toContain('--vq-title');
});
