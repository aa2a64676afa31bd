/*
 * Loads stored notes into a started editor and checks what comes back when they are saved, how
 * older markup is mended, and what a host sees of selection, undo and changes. The usual path is
 * note() for the root, startEditor to load it, and savedContent or the "content" query to read it.
 * Some tests change the field's DOM directly in between, so that the save alone has to cope with
 * it. The single shared editor is replaced by each test and cleaned up afterwards.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { Editor } from '../base/editor/Editor';
import { changeNotice } from '../base/field/changeNotice';
import { editorLog } from '../base/log/editorLog';
import { placeCaretAfter } from '../base/range/rangePoints';
import { placeCaret, savedContent, startEditor } from '../shell/testing/startEditor';

let editor: Editor;
// When the very first start fails there is no editor yet, and the cleanup must not hide that error
// with its own.
afterEach(() => editor?.cleanup());

/**
 * The attributes need a blank in front, since they follow the tag's name directly.
 */
const note = (content: string, attributes = '') => `<vq-note${attributes}>${content}</vq-note>`;

test.each([
  ['plain lines', '<div>one</div><div><br /></div><div>two</div>'],
  ['check boxes', '<div><vq-todo checked="true" />done</div><div><vq-todo checked="false" />open</div>'],
  ['an encrypted section', '<div><vq-crypt cipher="RC2" length="64" hint="cat">c2VjcmV0</vq-crypt></div>'],
  ['what later programs say of a block', '<div style="--vq-block-id: a1; --vq-callout: true;">text</div>'],
  ['other programs’ own properties', '<div style="text-align: left; other-props: eyJhIjoxfQ==;">text</div>'],
  ['a hidden part', '<center style="display: none !important; font-size: 12px;">{"a":[1,2]}</center>'],
  ['nested lists', '<ul><li><div>a</div></li><ul><li><div>b</div></li></ul></ul>'],
  [
    'bullets beside a checklist',
    '<ul><li><div>a</div></li></ul><ul><li><div><vq-todo checked="true" />b</div></li></ul>',
  ],
  ['a link with its kind', '<div><a href="https://corvanta.com/" rev="vq_rl_small">site</a></div>'],
  ['an aligned group', '<div style="text-align: center;"><div>a</div><div>b</div></div>'],
  ['old elements of text', '<div><tt>a</tt><big>b</big><del>c</del><ins>d</ins><code>e</code></div>'],
  [
    'phrases that a page gives lines',
    '<div><span style="display: flex;">a</span><span style="display: flex;">b</span></div>',
  ],
  [
    'lines that a page gives columns',
    '<div style="display: table-row;"><div>a</div><div>b</div></div>'.repeat(2),
  ],
  ['direction and language', '<div dir="rtl"><span lang="he">שלום</span></div>'],
])('a note with %s comes back as it was', async (_, content) => {
  editor = await startEditor(note(content));
  // Loading and saving must add up to nothing: the comparison is exact, down to blanks in a style
  // and the order of its properties.
  expect(savedContent(editor)).toBe(content);
});

// Each row gives a name, the stored markup and the expected markup. The latter is split into
// pieces just to be readable; they are joined before the comparison.
test.each([
  [
    'formatting moves to the text',
    '<div><u>x<b>y</b></u></div>',
    [
      '<div><span style="text-decoration: underline;">x</span>',
      '<span style="font-weight: bold; text-decoration: underline;">y</span></div>',
    ],
  ],
  [
    'a line under and a line through stay both',
    '<div><s><span style="text-decoration: underline">x</span></s></div>',
    ['<div><span style="text-decoration: underline line-through;">x</span></div>'],
  ],
  [
    'a line that a browser wrote by itself stays',
    '<div><span style="text-decoration-line: line-through; color: red">x</span></div>',
    ['<div><span style="color: red; text-decoration: line-through;">x</span></div>'],
  ],
  [
    'text keeps its size where that counts from another',
    '<div style="font-size: 20px;"><div style="font-size: 0.8em;">a</div></div><p style="font-size: 20px; margin: 0px;"><small>b</small></p>',
    [
      '<div style="font-size: 20px;"><div style="font-size: 0.8em;">a</div></div>',
      '<div style="font-size: 20px; margin: 0px;"><small>b</small></div>',
    ],
  ],
  [
    'a formatted link keeps its kind',
    '<div><a href="https://a.b/" rev="r"><b>x</b></a></div>',
    ['<div><a rev="r" href="https://a.b/" style="font-weight: bold;">x</a></div>'],
  ],
  [
    'an empty line between line breaks that the markup breaks, too',
    '<div>a<br/>\n<br/>\nb</div>',
    ['<div>a</div><div><br /></div><div>\nb</div>'],
  ],
  [
    'an empty line whose markup stands on lines of its own',
    '<div>\n  <br/>\n</div><div><div>a</div>\n<br/>\n<div>b</div></div>',
    ['<div><br /></div><div>a</div><div><br /></div><div>b</div>'],
  ],
  [
    'an empty line beside formatting that holds nothing',
    '<div><b></b><br/>a</div><div><u><b>b<br/></b><br/></u></div>',
    [
      '<div><br /></div><div>a</div>',
      '<div><span style="font-weight: bold; text-decoration: underline;">b</span></div><div><br /></div>',
    ],
  ],
  [
    'lines that hold nothing but a no-break space',
    '<div>a<br/>\u00a0<br/></div>\u00a0<div>b</div>',
    ['<div>a</div><div>\u00a0</div><div>\u00a0</div><div>b</div>'],
  ],
  [
    'an empty item above others',
    '<ul><li><br/><ul><li>a</li></ul></li></ul>',
    ['<ul><li><div><br /></div></li><ul><li><div>a</div></li></ul></ul>'],
  ],
  [
    'blanks that a line of code consists of',
    '<div style="--vq-codeblock:true;">a<br/>  <br/>b</div>',
    ['<div style="--vq-codeblock:true;">a\n\u00a0 \nb</div>'],
  ],
  [
    'lines in one block become blocks',
    '<div>a<br/>b<br/><br/>c</div>',
    ['<div>a</div><div>b</div><div><br /></div><div>c</div>'],
  ],
  [
    'lines behind a block stay there, in formatted text too',
    '<div>a<font face="Arial">b<div>c</div>d<br/>e</font></div><dl><dt>f</dt><dd>g<br/>h</dd></dl>',
    [
      '<div><div>a</div>',
      ...['b', 'c', 'd', 'e'].map(text => `<div><span style="font-family: Arial;">${text}</span></div>`),
      '</div><dl><dt>f</dt><dd><div>g</div><div>h</div></dd></dl>',
    ],
  ],
  [
    'anchors beside line breaks stay',
    '<div><a name="x"></a><br/>a<br/><a name="y"></a>b</div>',
    ['<div><a name="x"></a><br /></div><div>a</div><div><a name="y"></a>b</div>'],
  ],
  [
    'an empty last line stays, in formatted text too',
    '<div><b>a<br/><br/></b></div><div>b<br/><br/></div>',
    ['<div><span style="font-weight: bold;">a</span></div><div><br /></div><div>b</div><div><br /></div>'],
  ],
  [
    'looks around blocks leave nothing else behind',
    '<b><i><div>a</div></i><div>b</div></b><div>c</div>',
    [
      '<div><span style="font-style: italic; font-weight: bold;">a</span></div>',
      '<div><span style="font-weight: bold;">b</span></div><div>c</div>',
    ],
  ],
  ['a block inside text parts it', '<div>a<div>b</div>c</div>', ['<div>a</div><div>b</div><div>c</div>']],
  [
    'empty paragraphs and lists of phrases part lines',
    'a<p/><b>b<p/></b>c<ul><li style="display: inline;">d</li> <li style="display: inline;">e</li></ul>f',
    [
      '<div>a</div><div><span style="font-weight: bold;">b</span></div>',
      '<div>c</div><div>d e</div><div>f</div>',
    ],
  ],
  [
    'lists inside items follow them',
    '<ul><li>a<ul><li>b</li></ul></li></ul>',
    ['<ul><li><div>a</div></li><ul><li><div>b</div></li></ul></ul>'],
  ],
  [
    'the size of an old font element stays',
    '<div><font size="5">x</font></div>',
    ['<div><span style="font-size: x-large;">x</span></div>'],
  ],
  ['a line break with an end tag is one', '<div>a<br></br>b</div>', ['<div>a</div><div>b</div>']],
  ['a heading keeps its lines', '<h1>a<br/>b</h1>', ['<h1>a<br />b</h1>']],
  ['blanks that were laid out stay', '<pre>a\n  b</pre>', ['<div>a</div><div>\u00a0\u00a0b</div>']],
  ['text in a character section stays whole', '<div><![CDATA[a<b>😀]]></div>', ['<div>a&lt;b&gt;😀</div>']],
])('%s', async (_, stored, expected) => {
  editor = await startEditor(note(stored));
  // The attributes of a link may come in any order, so both sides are sorted. The split is made
  // only at a blank with a name and an equals sign behind it: style="font-weight: bold;" stays in
  // one piece, and rev, href, style become href, rev, style.
  const order = (markup: string) =>
    markup.replace(
      /<a ([^>]*)>/g,
      (_, list) =>
        `<a ${list
          .split(/ (?=\w+=)/)
          .sort()
          .join(' ')}>`,
    );
  expect(order(savedContent(editor))).toBe(order(expected.join('')));
});

test('a note saved twice is the same, and its root keeps what it says', async () => {
  const stored = note(
    '<div style="text-align: right;">x<i>y</i></div><p>z</p>',
    ' bgcolor="#ffeedd" lang="en" style="margin: 9px;"',
  );
  editor = await startEditor(stored);
  const { value } = editor.queryCommandValue('content') as { value: string };
  // The tag closes right after the language, so the margin of the stored root is not kept, while
  // the colour and the language are.
  expect(value).toMatch(/^<!DOCTYPE vq-note SYSTEM "[^"]+"><vq-note bgcolor="#ffeedd" lang="en">/);
  editor.execCommand('content', value);
  // The value is the whole answer, with declaration and root, so a second pass may change nothing
  // there either.
  expect(editor.queryCommandValue('content')).toMatchObject({ value });
});

test('each note of a row says of itself what it said, and nothing of the one before', async () => {
  editor = await startEditor(note('<div>a</div>', ' lang="de"'));
  // Empty roots follow ones with attributes, so that anything left over from the note before would
  // show up. The first root comes after one with another language.
  const roots = [
    ' title="t" lang="en"',
    ' bgcolor="#ffeedd"',
    '',
    ' bgcolor="#ddeeff" dir="rtl" text="#112233"',
    '',
  ];
  const saved = roots.map(root => {
    editor.execCommand('content', note('<div>a</div>', root));
    const { value } = editor.queryCommandValue('content') as { value: string };
    // The blank in front is captured along with the attributes, in the form in which the rows are
    // written.
    return /<vq-note([^>]*)>/.exec(value)?.[1];
  });
  // Compares the order of the attributes, too, as they are strings.
  expect(saved).toEqual(roots);
});

test('what XML can’t hold stays out of the stored note: half a character, a page break', async () => {
  editor = await startEditor(note('<div>a</div>'));
  // The first escape is half of a pair with a "c" behind it, then comes a page break. Both are
  // dropped, while the complete emoji at the end has to stay, so the filter can't just remove
  // every such half.
  editor.field.querySelector('div')!.append('b\ud83dc\fd😀');
  expect(savedContent(editor)).toBe('<div>abcd😀</div>');
});

test('a screen reader is told what check boxes and formulas say, and the note is not', async () => {
  const box = '<div><vq-todo checked="true" />a</div>';
  // The formula is stored in base64, so the label expected below shows that it is decoded for the
  // reader.
  const formula = `<img src="x.png" style="--vq-mathblock:true;--vq-latex:${btoa('x^2')};" />`;
  editor = await startEditor(note(box + formula));
  const [ticked, written] = editor.field.querySelectorAll('img');
  expect([ticked.role, ticked.ariaChecked, written.ariaLabel]).toEqual(['checkbox', 'true', 'x^2']);
  // The role, the state and the label exist only in the page; in the stored note they would be
  // changes that nobody made.
  expect(savedContent(editor)).toBe(box + formula);
});

// Each row has the kind of the date, its words before and after, and the minutes by which the
// stored moment has to move. In the rows with 0 the new words give no usable difference: a text
// behind the date, a missing time, or no date at all.
test.each([
  ['datetime', '2026-03-05 15:00', '2026-03-05 16:30', 90],
  ['date', '2026-03-05', '2026-03-06', 24 * 60],
  ['date', '2026-03-05', '2026-03-05 16:30 at Ann’s', 0],
  ['datetime', '2026-03-05 15:00', '2026-03-05', 0],
  ['datetime', '2026-03-05 15:00', 'soon', 0],
])('a %s, %s, that becomes “%s” moves by %i minutes', async (type, before, after, moved) => {
  const moment = 1772722800000;
  editor = await startEditor(
    note(`<div><span style="--vq-timestamp: ${moment}; --vq-type: ${type};">${before}</span></div>`),
  );
  // Only the words are changed, as by typing; the moment in the style has to follow when the note
  // is saved.
  editor.field.querySelector('span')!.textContent = after;
  const saved = savedContent(editor);
  // The moment is in milliseconds: from 15:00 to 16:30 it moves by 90 × 60,000 = 5,400,000.
  expect(saved).toContain(`--vq-timestamp: ${moment + moved * 60_000};`);
  // The words are stored as they were written, also when the moment did not move.
  expect(saved).toContain(`>${after}<`);
});

test.each(['6.3.2026', '2026-03-06'])('a date and time that becomes “%s” is these words', async after => {
  editor = await startEditor(
    note(
      '<div><span style="--vq-timestamp: 1772722800000; --vq-type: datetime;">2026-03-05 15:00</span></div>',
    ),
  );
  editor.field.querySelector('span')!.textContent = after;
  // Both properties are gone: the old moment would contradict a text that names another day
  // without a time.
  expect(savedContent(editor)).toBe(`<div><span>${after}</span></div>`);
});

test('a date that was copied and pasted moves with its words, too', async () => {
  const date = '<span style="--vq-timestamp: 1772722800000; --vq-type: datetime;">2026-03-05 15:00</span>';
  editor = await startEditor(note(`<div>a ${date} b</div><div>c</div>`));
  editor.enterEditMode();
  document.getSelection()!.selectAllChildren(editor.field.querySelector('div')!);
  // The copied HTML has to carry what the date needs to move later on.
  const { html } = editor.queryCommandValue('copy') as { html: string };
  placeCaret(editor, 'c');
  editor.execCommand('paste', html, undefined, true);
  // The selector finds the date in the second line, which is the pasted one; the original in the
  // first line keeps its words.
  editor.field.querySelector('div + div span')!.textContent = '2026-03-05 16:30';
  // 90 minutes more than the original moment: 1772722800000 + 5400000.
  expect(savedContent(editor)).toContain('--vq-timestamp: 1772728200000;');
});

test('what a note brings along never runs', async () => {
  const page = globalThis as Record<string, unknown>;
  // Each way to run a script would set the same global property: handlers, a script element, a
  // link and a framed document.
  editor = await startEditor(
    note(`<div onclick="ran=1"><img src="x:" onerror="ran=1"/><script>ran=1</script><a href="javascript:ran=1">a</a>
      <iframe srcdoc="&lt;script>parent.ran=1&lt;/script>"></iframe><svg onload="ran=1"></svg>b</div>`),
  );
  // A link may have lost its address, but a click on it is tried all the same.
  editor.field.querySelector('a')?.click();
  await expect
    .poll(() => [...editor.field.querySelectorAll('img')].every(image => image.complete))
    .toBe(true);
  expect(page.ran).toBeUndefined();
  // Beyond not having run, the dangerous parts must not be in the page at all, while the text
  // around them stays.
  expect(
    editor.field.querySelector('script, iframe, svg, [onclick], [onerror], [href^=javascript]'),
  ).toBeNull();
  expect(editor.field.textContent).toContain('a');
});

test('the client gets its own HTML, and plain text', async () => {
  editor = await startEditor(note('<div><vq-todo checked="true"/>milk</div><div>bread</div>'));
  const read = (type: string) => (editor.queryCommandValue('content', { type }) as { value: string }).value;
  expect(read('html')).toMatch(/^<div id="vq-note"><div><img class="vq-todo".*<div>bread<\/div><\/div>$/);
  // In plain text a ticked box becomes "[x]" and each block a line.
  expect(read('plain')).toBe('[x]milk\nbread');
  // The blank and the line break behind the root belong to no line and must not become one.
  editor.execCommand('content', { type: 'html', content: '<div id="vq-note"><div>new</div></div> \n' });
  expect(savedContent(editor)).toBe('<div>new</div>');
  // Loading a note is no step of the writer's, so it can't be taken back.
  expect(editor.execCommand('undo')).toBe(false);
  editor.execCommand('content', { type: 'html', content: '<div id="vq-note"/>' });
  // Even an empty note gets one line, with a break that gives the caret a place.
  expect(editor.field.innerHTML).toBe('<div><br></div>');
});

test('the selection travels with the note, without a step to undo', async () => {
  editor = await startEditor(note('<div>one <b>two</b></div>'));
  // The bold element was turned into a span on loading, so the first span holds "two".
  const text = editor.field.querySelector('span')!.firstChild!;
  document.getSelection()!.setBaseAndExtent(text, 1, text, 2);
  const { value } = editor.queryCommandValue('content', { saveSelection: true }) as { value: string };
  expect(value).toContain('--vq-sel-start');
  // The markers are in the answer only; the page shows no trace of them, and the selection is
  // still there.
  expect(editor.field.innerHTML).not.toContain('vq-sel');
  expect(String(document.getSelection())).toBe('w');
  expect(editor.queryCommandValue('undo')).toBe(false);
  // Clears the selection, so that the one found below can only come from the markers in the saved
  // note.
  document.getSelection()!.removeAllRanges();
  editor.execCommand('content', value);
  expect(String(document.getSelection())).toBe('w');
  // The markers are taken out again on loading and leave the text whole.
  expect(editor.field.textContent).toBe('one two');
});

// Each row shows the newer copy and the result after a "!" is typed, with commas between lines and
// nothing for an empty line. The caret starts behind "two" in "one,two,,three". It follows the
// words when they move, as in "one,,three,two", and keeps to the place between its neighbours when
// they were changed, as in "one,2,,three".
test.each([
  ['one,two,,new,three', 'one,two!,,new,three'],
  ['new,one,two,,three', 'new,one,two!,,three'],
  ['new,one,two,,three,new', 'new,one,two!,,three,new'],
  ['one,2,,three', 'one,2!,,three'],
  ['new,two,,three', 'new,two!,,three'],
  ['two', 'two!'],
  ['one,two,new,,three', 'one,two!,new,,three'],
  ['one,new two,,three', 'one,new two!,,three'],
  ['1,2,3,three', '1,2!,3,three'],
  ['one,,three,two', 'one,,three,two!'],
  ['one,new,two more,,three', 'one,new,two! more,,three'],
])('who writes behind "two" goes on there when the host has a newer copy: %s', async (copy, written) => {
  const linesOf = (texts: string) =>
    texts
      .split(',')
      .map(text => `<div>${text || '<br />'}</div>`)
      .join('');
  editor = await startEditor(note(linesOf('one,two,,three')));
  // The copy is loaded while the caret is here, and nothing but the caret tells where the "!"
  // belongs.
  placeCaret(editor, 'two');
  editor.execCommand('content', note(linesOf(copy)));
  await userEvent.keyboard('!');
  expect(savedContent(editor)).toBe(linesOf(written));
});

const task = (text: string) => `<div><vq-todo checked="false" />${text}</div>`;
const cell = (text: string) => `<td><div>${text || '<br />'}</div></td>`;

test.each([
  ['an empty cell', `<table><tr>${cell('')}${cell('')}</tr></table>`, '<div>!</div></td></tr>'],
  ['an empty task', task('a') + task(''), task('!')],
  ['the start of a task', task('a') + task('b'), task('!b')],
])('who is at %s stays there when the host has a newer copy', async (_, part, written) => {
  // Enough lines to make the page scroll; on a short page the position could not be held by
  // scrolling.
  const lines = '<div>a</div>'.repeat(99);
  editor = await startEditor(note(`<div>one</div>${part}${lines}`));
  // Looked up anew on each call, because loading replaces the elements. The last cell or box is
  // the one the caret is at.
  const place = () => [...editor.field.querySelectorAll('td, .vq-todo')].pop()!;
  // A cell takes the caret inside; a task has it right behind the box, where its text starts or
  // would start.
  if (place().matches('td')) editor.selection.selectStart(place());
  else placeCaretAfter(place());
  const { top } = place().getBoundingClientRect();
  editor.execCommand('content', note(`<div>new</div><div>one</div>${part}<div>new</div>${lines}`));
  // A line was put in above, yet the place stays where it was on the screen, to within half a
  // pixel.
  expect(place().getBoundingClientRect().top).toBeCloseTo(top, 0);
  await userEvent.keyboard('!');
  expect(savedContent(editor)).toContain(written);
});

test('another note is shown from its start, wherever the caret was', async () => {
  editor = await startEditor(note('<div>one</div><div><br /></div>'));
  // Puts the caret in an empty last line; the next note ends with one as well, which must not be
  // taken for the same place.
  editor.selection.selectStart(editor.field.lastElementChild!);
  editor.execCommand('content', note(`${'<div>line</div>'.repeat(99)}<div><br /></div>`));
  expect(window.scrollY).toBe(0);
  await userEvent.keyboard('!');
  // The typed sign shows where the caret went: in front of the first line.
  expect(savedContent(editor)).toMatch(/^<div>!line/);
});

test('a note that can’t be read is locked, and never given back as another', async () => {
  editor = await startEditor(note('<div>first</div>'));
  const filter = editor.plugins.get('dravo.filters.NormalizeFilter')!;
  // Set on the object itself, this hides the filter's own method until it is deleted below.
  filter.prepareContentsDom = () => {
    // The message imitates an error that quotes the note, over two lines.
    throw new RangeError('secret text\nof secret lines');
  };
  const written = vi.fn();
  editorLog.outputs.add(written);
  expect(editor.execCommand('content', note('<div>second</div>'))).toBe(false);
  // The log is shared by all editors, so the listener is removed before anything can fail.
  editorLog.outputs.delete(written);
  const logged = JSON.stringify(written.mock.calls);
  // The kind of error and the place in the code are enough to find it; the message is left out, as
  // it may hold the writer's words.
  expect(logged).toMatch(/RangeError.*Content\.test/);
  expect(logged).not.toContain('secret');
  // Giving "first" here would let a host store it in place of the second note.
  expect(editor.queryCommandValue('content')).toEqual({ success: false });
  expect(editor.inEditMode()).toBe(false);
  // A host that turns on editing can't open the lock; only a note that was read does.
  editor.execCommand('active', true);
  expect(editor.inEditMode()).toBe(false);
  // Brings back the filter's own method, so the next note can be read.
  delete (filter as Partial<typeof filter>).prepareContentsDom;
  expect(editor.execCommand('content', note('<div>third</div>'))).toBe(true);
  expect(savedContent(editor)).toBe('<div>third</div>');
  // Reading the third note opens the lock again, without another request for editing.
  expect(editor.inEditMode()).toBe(true);
});

/**
 * One block whose lines are parted by line feeds rather than elements, with an indentation that
 * mixes no-break and plain blanks. It is used both for the plain round trip and for writing in it.
 */
const newerCode =
  '<div style="--vq-codeblock:true; --vq-blockId:a1; --vq-meta:{&quot;lang&quot;:&quot;Python&quot;};padding: 8px;">' +
  'if a:\n\u00a0 \u00a0 b()\n\nc()</div>';

test.each([
  ['words about namespaces', '<div>write xmlns="http://www.w3.org/1999/xhtml" or xmlns="" there</div>'],
  [
    'a hint with a colon',
    '<div><vq-crypt cipher="AES" length="128" hint="pet: first dog">x</vq-crypt></div>',
  ],
  ['data in a link', '<div><a href="sms:1" hreflang="a--&gt;b">x</a></div>'],
  ['anchors', '<div><a name="top"></a>a<a name="title">b</a></div>'],
  [
    'the parts of a picture that are links',
    '<div>a<map name="m"><area shape="rect" coords="0,0,9,9" href="https://a.b/" /></map></div>',
  ],
  [
    'boxes that show without text',
    '<div><span style="display: inline-block; width: 9px; height: 9px; background-color: rgb(200, 0, 0);"></span>a</div>',
  ],
  ['raised and lowered text', '<div>x<sup>2</sup>H<sub>2</sub></div>'],
  [
    'empty hidden fields',
    '<div><a href="https://a.b/"><var title="icon" style="display:none;"></var>x</a></div>',
  ],
  ['a section break', '<div>a</div><div style="display: none; -corvanta-vqcp-section-break: true;"></div>'],
  ['the newer editor’s code', newerCode],
])('%s are stored again', async (_, content) => {
  editor = await startEditor(note(content));
  // The comparison is exact: words that look like a namespace stay, and so do elements without any
  // text.
  expect(savedContent(editor)).toBe(content);
});

// Here the result is only matched in the part that matters, as the rest of the markup is not the
// point of the row.
test.each([
  [
    '<ul><li>a<ul><li>b</li></ul>c<b>d</b></li></ul>',
    /<\/ul><li><div>c<span[^>]*>d<\/span><\/div><\/li><\/ul>$/,
  ],
  ['<div><font size="+2">x</font></div>', /font-size: x-large/],
  ['<div><strong style="display: block;">x</strong>y</div>', /<span style="font-weight: bold;">x<.*<div>y</],
  ['<div><h3 style="display: inline;">x</h3>y</div>', /<span style="font-weight: bold;">x<\/span>y/],
  ['<ol style="display: inline-block;"><li>a</li></ol>', /^<ol><li>/],
  [
    '<div style="background: url(javascript:x); color: red"><object><param name="a"/>b</object></div>',
    /^<div><span style="color: red;">b<\/span><\/div>$/,
  ],
  // Within another it would be raised twice.
  ['<div><sup><a href="https://a.b/"><b>c</b>d</a></sup></div>', /^(?!.*<a[^>]*super[^>]*><span[^>]*super)/],
])('%s is mended', async (stored, expected) => {
  editor = await startEditor(note(stored));
  // The elements are gone from the page, but the text inside them is kept, as the row with "b"
  // shows.
  expect(editor.field.querySelector('object, param')).toBeNull();
  expect(savedContent(editor)).toMatch(expected);
});

test('the newer editor’s code has lines, and stays one block when it is written in', async () => {
  editor = await startEditor(note(newerCode));
  // On the screen each line is an element: "if a:", the indented call, the empty line and "c()".
  expect(editor.field.querySelectorAll('.vq-code > div')).toHaveLength(4);
  editor.field.focus();
  placeCaret(editor, 'if a:');
  await userEvent.keyboard('{Enter}x');
  // The new line is stored as one more line feed in the same block; the style and the other lines
  // are unchanged.
  expect(savedContent(editor)).toContain(newerCode.replace('a:\n', 'a:\nx\n'));
});

test('an empty line that the caret was saved in stays, and a request without content is refused', async () => {
  const content = '<div>a</div><div><br /></div><div>b</div>';
  editor = await startEditor(note(content));
  // The caret stands in a line without text, so the markers of the selection have nothing but the
  // break beside them.
  editor.selection.selectStart(editor.field.children[1]);
  const { value } = editor.queryCommandValue('content', { saveSelection: true }) as { value: string };
  editor.execCommand('content', value);
  // The caret is in the line itself, which is therefore neither lost nor doubled by the markers.
  expect(editor.getRange()!.startContainer).toBe(editor.field.children[1]);
  expect(editor.execCommand('content', { type: 'html' })).toBe(false);
  // The refused request has not emptied the note.
  expect(savedContent(editor)).toBe(content);
});

// Reading a note normally counts as saving it and resets the state. Only resetChangesState: false
// keeps it, whatever type is asked for and whether or not the selection is saved.
test.each([
  [undefined, false],
  [{ type: 'html' }, false],
  [{ type: 'plain' }, false],
  [{ saveSelection: true }, false],
  [{ resetChangesState: false }, true],
  [{ type: 'html', saveSelection: true, resetChangesState: false }, true],
])(
  'a host that asks with %j for a changed note is told afterwards that it has changes: %s',
  async (query, changed) => {
    editor = await startEditor('<vq-note><div>ab</div></vq-note>');
    // Makes sure that the state comes from the text inserted below and not from loading.
    expect(editor.queryCommandValue('changes')).toBe(false);
    placeCaret(editor, 'ab');
    editor.execCommand('inserttext', 'x');
    const { value } = editor.queryCommandValue('content', query) as { value: string };
    expect(value).toContain('abx');
    // The answer is the note alone, without a marker for the caret.
    expect(value).not.toContain('vq-cursor');
    expect(editor.queryCommandValue('changes')).toBe(changed);
  },
);

// The last column says whether the command counts as a change. A loaded note does so only with
// allowUndo; how the note is shown or selected never does in these rows, but inserted text does.
test.each([
  ['content', note('<div>new</div>'), false],
  ['content', { content: note('<div>new</div>') }, false],
  ['content', { content: note('<div>new</div>'), allowUndo: true }, true],
  ['darkmode', true, false],
  ['active', false, false],
  ['selectall', undefined, false],
  ['inserttext', 'x', true],
])('what the host does by "%s" with %j is told as a change: %s', async (name, value, isTold) => {
  editor = await startEditor(note('<div>ab</div>'));
  editor.field.focus();
  editor.selection.placeCursorAtEnd();
  const heard = vi.fn();
  editor.on('delayedchange', heard);
  editor.execCommand(name, value, undefined, true);
  // The notice is delayed, so it is sent now instead of waiting for it.
  changeNotice.flush();
  // The state and the event have to agree, and a change is told exactly once: Number(true) is 1.
  expect([editor.queryCommandValue('changes'), heard.mock.calls.length]).toEqual([isTold, Number(isTold)]);
});

test('a save holds what is still being written beside the text', async () => {
  editor = await startEditor(note('<div>a</div>'));
  // Stands for something that has its text elsewhere and brings it into the note only when it is
  // asked to.
  const write = () => editor.field.firstElementChild!.append('b');
  const untie = editor.life.edits.open({ write, close() {} });
  // The "b" is in the answer, so the open edit was asked to write before the note was read, and
  // without being closed.
  expect(editor.queryCommandValue('content')).toMatchObject({ value: expect.stringContaining('ab') });
  // Takes the edit off the list again, as it would otherwise still be open when the editor is
  // cleaned up.
  untie();
});
