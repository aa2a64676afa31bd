/*
 * Checks the way of a note from stored markup to an editor document and back. Some tests read
 * markup and compare the document's string form or its attributes. Others read and write again, so
 * that one expectation covers both directions. A few call the staging step or the simplifying of
 * foreign blocks directly, where the result in between matters.
 */
import { DOMSerializer } from 'prosemirror-model';
import { EditorState } from 'prosemirror-state';
import { afterEach, expect, test, vi } from 'vitest';
import { vqmlDoctype } from '../../../common/text/vqmlDoctype';
import { formatDateMarkupText } from '../dates/formatDateMarkupText';
import { createSchema } from '../schema/createSchema';
import { afterFailedLoads } from '../testing/afterFailedLoads';
import { regularElements, simplifyForeignContent } from './foreignContent';
import { generateNoteDoc } from './generateNoteDoc';
import { stageNote } from './staging/stageNote';
import { getVQML } from './vqmlWriter';

/**
 * One schema serves all the tests, so nothing that belongs to a single note may be kept on it.
 */
const schema = createSchema();
const read = (markup: string) => generateNoteDoc(markup, schema);
/**
 * Reads and writes at once. The doctype is cut off by its length, so expectations can start at the
 * note element.
 */
const save = (markup: string) => getVQML(read(markup), schema).slice(vqmlDoctype.length);

// One test silences console.error with a spy, which must not reach the tests after it.
afterEach(() => {
  vi.restoreAllMocks();
});

// The expected side is ProseMirror's string form: nodes by type name, marks wrapped around their
// text. In the date rows 1700000016148 is 14 November 2023, 22:13 UTC, which is already the 15th
// further east. Either day is therefore accepted as the date, while the 13th and the 30th stay
// text. A date whose end was deleted is still a date, and words added behind a chip stay beside
// it. The timestamp with six more zeros lies beyond what a Date can hold.
test.each([
  ['<vq-note><div>a<br/>b</div></vq-note>', 'doc(p("a"), p("b"))'],
  [
    '<?xml version="1.0"?><!DOCTYPE vq-note SYSTEM "x"><vq-note title="t">\n  <div>a</div>\n  <div>b</div>\n</vq-note>',
    'doc(p("a"), p("b"))',
  ],
  [
    '<div>\n  <h1>\n    a\n  </h1>\n  <p>b <b>c</b>\n    d</p>\n  <pre>e\n   f</pre>\n</div>',
    'doc(h("a"), p("b ", bold("c"), " d"), p("e"), p("   f"))',
  ],
  ['<div>a<br/>\n<br/>\nb</div>', 'doc(p("a"), p, p("b"))'],
  [
    '<div>\n<a title="wemeet" href="http://a.test/" hreflang="{&quot;type&quot;:&quot;wemeet&quot;}"></a>\n</div>\n<div>a</div>',
    'doc(wemeet, p("a"))',
  ],
  [
    '<div>a</div>\n<div style="-corvanta-vqcp-section-break:true"></div>\n<div>b</div>',
    'doc(p("a"), sectionbreak, p("b"))',
  ],
  [
    '<div style="white-space:pre-wrap"><table>\n<tr>\n<td>a</td>\n<td>b</td></tr>\n</table></div>',
    'doc(table(tr(td(p("a")), td(p("b")))))',
  ],
  [
    '<div style="white-space:break-spaces">a\nb</div>\n<div style="white-space:pre-wrap">c<b style="white-space:inherit">\nd</b><b style="white-space:unset">\ne</b></div>',
    'doc(p("a"), p("b"), p("c"), p(bold("d")), p(bold("e")))',
  ],
  ['<div>a\n  b</div><div>c</div>', 'doc(p("a\\\\n  b"), p("c"))'],
  ['<div>a  b</div><video src="u">\n<p>c</p>\n</video>', 'doc(p("a  b"), foreigncontent)'],
  ['<div>a<br></br>b</div>', 'doc(p("a"), p("b"))'],
  ['<div>a</div><br/><div>b</div>', 'doc(p("a"), p, p("b"))'],
  ['<div>a<br/></div><div><br/></div>', 'doc(p("a"), p)'],
  ['<ul><li>A<ul><li>B</li></ul><div>C</div></li></ul>', 'doc(ul(li(p("A")), ul(li(p("B"))), li(p("C"))))'],
  [
    '<ul><li>A<ul><li>B</li></ul>C <b>D</b><ul><li>E</li></ul>F</li></ul>',
    'doc(ul(li(p("A")), ul(li(p("B"))), li(p("C ", bold("D"))), ul(li(p("E"))), li(p("F"))))',
  ],
  ['<div style="--vq-callout:true">a <b>b</b></div>', 'doc(callout(p("a ", bold("b"))))'],
  ['<div style="--vq-blockquote:true"><br/></div>', 'doc(blockquote(p))'],
  ['<pre>a\tb\nc</pre>', 'doc(p("a\u00a0\u00a0\u00a0\u00a0b"), p("c"))'],
  ['<div style="white-space:pre-wrap">a  b</div>', 'doc(p("a\u00a0 b"))'],
  [
    '<div style="--vq-codeblock:true"><div>x &lt; y</div><div>z</div></div>',
    'doc(codeblock("x < y\\nz\\n"))',
  ],
  ['<div><vq-todo checked="true"/>a</div>', 'doc(p(todo, "a"))'],
  ['<vq-media type="image/png" hash="1"/><vq-media type="application/pdf" hash="2"/>', 'doc(image, file)'],
  ['<div><vq-media type="image/png" hash="1"/><br/></div><div>a</div>', 'doc(image, p("a"))'],
  ['<div><vq-media type="image/png" hash="1"/>a<br/>b</div>', 'doc(image, p("a"), p("b"))'],
  [
    '<p>a<a href="u"><vq-media type="image/png" hash="1"/></a>b</p>',
    'doc(p("a"), image, p(link("u")), p("b"))',
  ],
  ['<h2 style="text-align:center">a<br/>b</h2>', 'doc(h("a"), h("b"))'],
  ['<h2><div>a</div></h2><h3>b<a style="display:block">c</a></h3>', 'doc(h("a"), h("b"), h("c"))'],
  ['<h3><a href=http://x/><div>a</div>b</a></h3>', 'doc(h(link("a")), h(link("b")))'],
  [
    '<h3><a href="u"><div><vq-media type="image/png" hash="1"/></div><div>a</div></a></h3>',
    'doc(image, h(link("a")))',
  ],
  ['<div style="color:red">a<a href=http://x/>b</a></div>', 'doc(p("a", link("b")))'],
  ['', 'doc(p)'],
  ['<div>a<![CDATA[<x/> &]]>b</div>', 'doc(p("a<x/> &b"))'],
  ['<div>a</div><form>b<input name="firstChild"/><input name="attributes"/></form>', 'doc(p("a"), p("b"))'],
  [
    '<div style="--vq-codeblock:true"><div>a</div><div><br/></div><div>b</div></div>',
    'doc(codeblock("a\\n\\nb\\n"))',
  ],
  ['<div style="--vq-codeblock:true">\u00a0 a</div>', 'doc(codeblock("  a"))'],
  [
    '<div><font color="red" size="4" face="Arial">a</font></div>',
    'doc(p(fontsize(fontname(forecolor("a")))))',
  ],
  [
    '<div style="font:italic 16px/1.6 Georgia"><h2>a</h2><p>b</p></div>',
    'doc(h(fontname(italic("a"))), p(fontsize(fontname(italic("b")))))',
  ],
  ['<div><span style="background-color:yellow">a</span></div>', 'doc(p(highlight("a")))'],
  ['<div><span style="background-color:transparent">a</span></div>', 'doc(p("a"))'],
  ['<ul><li><h2>a</h2></li><li>b</li></ul>', 'doc(h("a"), ul(li(p("b"))))'],
  [
    '<div>on <span style="--vq-timestamp: 1700000016148; --vq-type: date;">2023-11-14 at <b>noon</b></span></div>',
    'doc(p("on ", date, " at ", bold("noon")))',
  ],
  [
    '<div><span style="--vq-name: Ann; --vq-memberCapsule: true; color: red;">ask Ann</span></div>',
    'doc(p(forecolor("ask "), forecolor(membercapsule)))',
  ],
  ...[
    ['words', 'p("words")'],
    ['2023-11-words', 'p("2023-11-words")'],
    ['2023-11-30', 'p("2023-11-30")'],
    ['2023-11-13', 'p("2023-11-13")'],
    ['2023-11-', 'p(date)'],
    ['2023-11-15 00:10', 'p(date, " 00:10")'],
    ['14 novembre 2023', 'p(date)'],
    ['15 novembre 2023', 'p(date)'],
  ].map(([text, doc]) => [
    `<div><span style="--vq-timestamp: 1700000016148; --vq-type: date;">${text}</span></div>`,
    `doc(${doc})`,
  ]),
  ...[
    ['Done<br/><br/>', 'p(capsuletext), p'],
    ['<br/>Done', 'p, p(capsuletext)'],
    ['<br/>', 'p'],
    ['<vq-todo/>', 'p(todo)'],
    ['Done<vq-todo/>', 'p(capsuletext, todo)'],
    ['<p>Done</p>', 'p(capsuletext)'],
    ['<mark></mark>', 'p(capsuletext)'],
    ['', 'p(capsuletext)'],
  ].map(([text, doc]) => [
    `<div><span style="--vq-title: Done; --vq-capsuletext: true;">${text}</span></div>`,
    `doc(${doc})`,
  ]),
  ...[
    ['2023-11-15 06:13', 'p(date)'],
    ['2023-11-14 15:00', 'p("2023-11-14 15:00")'],
  ].map(([text, doc]) => [
    `<div><span style="--vq-timestamp: 1700000016148; --vq-type: datetime;">${text}</span></div>`,
    `doc(${doc})`,
  ]),
  [
    '<div><span style="--vq-timestamp: 1700000016148000000; --vq-type: date;">2023-11-14</span></div>',
    'doc(p("2023-11-14"))',
  ],
  ...[1, 3, 6].map(deleted => [
    `<div><span style="--vq-timestamp: 1700000016148; --vq-type: datetime;">${formatDateMarkupText(1700000016148, 'datetime').slice(0, -deleted)}</span></div>`,
    'doc(p(date))',
  ]),
  [
    '<div><span style="--vq-name: Ann Lee; --vq-memberCapsule: true; color: red;">Ann Lwords</span></div>',
    'doc(p(forecolor("Ann Lwords")))',
  ],
  [
    '<div><span style="--vq-timestamp: 1700000016148; --vq-type: date;"><a href="u">2023/11/14</a></span></div>',
    'doc(p(link(date)))',
  ],
  [
    '<ul><li>a</li><ol><li>b<hr/></li><li>c</li></ol><li>d</li></ul>',
    'doc(ul(li(p("a")), ol(li(p("b")))), hr, ul(ol(li(p("c"))), li(p("d"))))',
  ],
  ['<img src="file:///a.png"/>', 'doc(img)'],
  ['<div style="-vq-codeblock: true;"><div><br/></div></div>', 'doc(codeblock("\\n"))'],
])('%j', (markup, expected) => {
  // Text nodes are printed as JSON, so a line break shows as a backslash and an n. Rows that spell
  // the backslash twice are brought to that form first.
  expect(read(markup).toString()).toBe(expected.replaceAll('\\\\n', '\\n'));
});

// At 96 pixels to the inch, 120pt is 120 × 96 / 72 = 160 and 6.5in is 624. The first row counts 8
// pixels to an ex. A share of the window becomes a share of the line, and "auto" says nothing, so
// the width stays null.
test.each([
  ['width: 32.5ex; height: 3ex', '260px'],
  ['width: 120pt', '160px'],
  ['width: 6.5in', '624px'],
  ['width: 100vw', '100%'],
  ['width: auto', null],
  ['width: 50%', '50%'],
])('a picture with the style "%s" has its size in pixels, unless it is a share', (style, width) => {
  expect(read(`<vq-media hash="1" type="image/png" style="${style}"/>`).child(0).attrs.width).toBe(width);
});

// The nearest alignment wins, so "b" is at the right inside a centred element. The left margin of
// 40px on the quote becomes an indent of 2.
test('lines keep the alignment and indent that an element around them gives', () => {
  const { content } = read(
    '<div style="text-align:center"><div>a</div><div style="text-align:right">b</div></div>' +
      '<center><p>c</p></center><blockquote style="margin: 0 0 0 40px; border: none"><div>d</div></blockquote>',
  );
  expect(content.content.map(({ attrs }) => attrs.textAlign)).toEqual(['center', 'right', 'center', null]);
  expect(content.content.map(({ attrs }) => attrs.indent)).toEqual([0, 0, 0, 2]);
});

test('lines in a table have the size that is named nearest to them', () => {
  const head = '<thead style="font-size:12px"><tr><td>a</td></tr></thead>';
  const rows =
    '<tr><td>b</td><td style="font-size:11px">c</td></tr><tr style="font-size:9px"><td>e</td></tr>';
  // Collects the stored sizes in document order: head cell "a", then "b", "c" and "e", and last
  // "d" behind the table.
  const sizes = (style: string) =>
    save(`<div style="font-size:14px"><table style="${style}">${head}${rows}</table>d</div>`).match(
      /(?<=font-size: )\w+/g,
    );
  // "b" names no size and its table none either, so it takes 14px from the div. "c" has its cell's
  // size and "e" its row's.
  expect(sizes('')).toEqual(['12px', '14px', '11px', '9px', '14px']);
  // A size on the table changes "b" alone: the others have a nearer one, and "d" stands outside.
  expect(sizes('font-size:10px')).toEqual(['12px', '10px', '11px', '9px', '14px']);
  // "inherit" on the table counts as no size of its own, so the 14px around it reaches "b" again.
  expect(sizes('font-size:inherit')).toEqual(['12px', '14px', '11px', '9px', '14px']);
});

// A CSS identifier can't start with a digit, so the first name is valid only in quotes. The second
// is two plain identifiers and needs none. Double quotes in the source come back as single ones,
// since the style stands in a double-quoted attribute.
test('a font keeps the quotes that its name needs', () => {
  const fonts = ['3f2a-b', 'Courier New'].map(
    name => `<span style="font-family: &quot;${name}&quot;;">a</span>`,
  );
  const saved = save(`<div>${fonts.join('b')}</div>`);
  expect(saved).toContain("font-family: '3f2a-b';");
  expect(saved).toContain('font-family: Courier New;');
});

/**
 * Holds a line break, quotes, a bare > and a nested element of the same name. Cutting at the first
 * closing tag would lose the end, and serializing it anew would turn the > into an entity.
 */
const hidden = '<center style="display: none">\nkey="a>b"<center>x</center></center>';

test('sizes and indents of the first clients are stored as what they show', () => {
  // One level of quote or definition gives 60px and a second level 90px, so a level adds 30px
  // after the first.
  expect(save('<dl><dd>a</dd></dl><blockquote>b<blockquote>c</blockquote></blockquote>')).toBe(
    '<vq-note><div style="margin-left:60px;">a</div><div style="margin-left:60px;">b</div><div style="margin-left:90px;">c</div></vq-note>',
  );
  // The loose text and the div in the quote become two lines, and each must carry the indent
  // itself.
  expect(save('<font><blockquote>a<div>b</div></blockquote></font>')).toBe(
    '<vq-note><div style="margin-left:60px;">a</div><div style="margin-left:60px;">b</div></vq-note>',
  );
  // Relative sizes count from the default size 3: +1 is size 4, shown at 18px, and -2 is size 1,
  // shown at 10px.
  expect(save('<div><font size="+1">a</font><font size="-2">b</font></div>')).toContain(
    '<span style="font-size: 18px;">a</span><span style="font-size: 10px;">b</span>',
  );
  // A height of "auto" in the style is no size, so the attribute's 20 still counts.
  expect(
    save('<vq-media type="image/png" hash="1" width="30" height="20" style="height: auto;"/>'),
  ).toContain('height="20px" width="30px"');
});

test('the words that stand for a picture are stored again', () => {
  const markup = '<vq-media type="image/png" hash="1" longdesc="https://a.test/" alt="A cat"/>';
  // The writer puts a space before the closing slash, which is dropped here so that the source can
  // be compared as it is.
  expect(save(markup).replace(' />', '/>')).toContain(markup);
});

// "a", "b" and the table each get the box's rgb(13, 17, 23). The faint tint around "b" doesn't
// replace that colour, and the table's transparent background doesn't hide it. A span in the
// result would mean that the colour was read as a highlight of the letters. In the last case the
// line has a tint of its own, which is stored unchanged.
test('the colour behind a clipped box is that of its lines, also below a tint, and no highlight', () => {
  const saved = save(
    '<div style="background: #0d1117; color: #c9d1d9"><p>a</p><div style="background: rgba(31, 111, 235, 0.1)"><p>b</p></div><table style="background: transparent"><tr><td>c</td></tr></table></div>',
  );
  expect(saved.match(/<\w+(?=[^>]*background-color: ?rgb\(13, 17, 23\))/g)).toEqual(['<p', '<p', '<table']);
  expect(saved).not.toContain('<span');
  expect(saved).toMatch(/<table[^>]*;color:#c9d1d9/);
  expect(
    save('<div style="background: #fff"><p style="background-color: rgba(255, 229, 100, 0.3)">a</p></div>'),
  ).toContain('<p style="background-color:rgba(255, 229, 100, 0.3)');
});

test('what a page says of all its lines is theirs, also where a clip has a span around them', () => {
  const saved = save(
    '<div style="font: 16px Lato; background: #0d1117"><span><div><h1>a</h1><p>b</p></div></span></div>',
  );
  // The background passes through the span to both lines.
  expect(saved.match(/<\w+(?=[^>]*background-color)/g)).toEqual(['<h1', '<p']);
  // What stands before the first paragraph is the heading. It must not take the 16px of the box,
  // which would shrink it to the size of plain text.
  expect(saved.split('<p')[0]).not.toContain('font-size');
});

test.each(['div align="center"', 'table><tr><td align="center"'])(
  'a mail whose tables are centred by <%s> has their text at the left, and only that',
  outer => {
    // The end tags behind the markup close the table of the second case. With the div they match
    // nothing, and the HTML parser ignores them.
    const table = '<table><tr><td>b</td></tr></table>';
    const saved = save(`<${outer}>a${table}<div>${table}</div></td></tr></table>`);
    // The match lists alignments and line texts in order. One "center", directly before "a", shows
    // that neither "b" is centred.
    expect(saved.match(/\w+(?=<\/div>)|center/g)).toEqual(['center', 'a', 'b', 'b']);
  },
);

// The cell around the inner table is centred with a -webkit- value, which places the table and not
// its text. When that table is dissolved, "b" therefore gets an explicit left. "c" names its
// alignment inside the table and keeps it.
test('so has one whose tables lie in others, but for what they centre themselves', () => {
  const inner = '<table><tr><td>b</td></tr><tr><td style="text-align:center">c</td></tr></table>';
  const { textContent, innerHTML } = regularElements(
    `<center><table><tr><td style="text-align:-webkit-center">a${inner}</td></tr></table></center>`,
    true,
  );
  expect(textContent).toBe('abc');
  expect(innerHTML.match(/\w+(?=<\/div>)|(?<=text-align:\s?)\w+/g)).toEqual([
    'center',
    'a',
    'left',
    'b',
    'center',
    'c',
  ]);
});

// Font size 5 is 24px, like the two styles. The list must hold one entry: if the outer 14px were
// stored too, the text would have two sizes to choose from.
test.each(['span style="font-size: 24px"', 'font size="5"', 'ul><li style="font-size: 24px"'])(
  'text has the size that <%s> gives it, whatever stands around',
  tag => {
    const saved = save(`<div style="font-size: 14px"><${tag}><p>a</p></div>`);
    expect(saved.match(/(?<=font-size: )\w+/g)).toEqual(['24px']);
  },
);

test('text in a font that takes over its size has that of what stands around', () => {
  const saved = save('<div style="font-size: 14px"><span style="font-size: inherit"><p>a</p></span></div>');
  expect(saved).toContain('font-size: 14px');
});

// Left is what a line has without any alignment, so nothing is stored for it. The centring around
// the table must not show through in its place.
test('the text of a table is aligned as the table says, whatever stands around', () => {
  const saved = (align: string) =>
    save(`<center><table style="text-align: ${align}"><tr><td>a</td></tr></table></center>`);
  expect(['left', 'right', 'center'].map(align => /text-align:\w+/.exec(saved(align))?.[0])).toEqual([
    undefined,
    'text-align:right',
    'text-align:center',
  ]);
});

// The first row has no colour and takes #333 from the head, which is 51 in each channel. The
// second keeps its own #111, which is 17. The match covers all elements, so a span with a
// background would show up as well.
test('the rows of a clipped table take over the colour behind its head, and no letters do', () => {
  const saved = save(
    '<div><table><thead style="background: #333; color: #fff"><tr><th>a</th></tr><tr style="background-color: #111"><th>b</th></tr></thead></table></div>',
  );
  expect(saved.match(/<\w+[^>]*background-color:[^;]*/g)).toEqual(
    ['51, 51, 51', '17, 17, 17'].map(colour => `<tr style="background-color:rgb(${colour})`),
  );
});

test.each(['div', 'pre', 'div style="white-space: pre-wrap"'])(
  'encrypted text keeps its lines in a note whose markup is broken into lines, in <%s>',
  line => {
    // The first three letters of the parameter are the element's name, also where a style follows
    // it. The break between the two blocks makes the note look laid out in lines. Breaks are then
    // mostly layout, but those within the encrypted text belong to its content.
    const markup = `<div>a</div>\n<${line}>b <vq-crypt cipher="AES">QUJD\nREVG\n</vq-crypt></${line.slice(0, 3)}>`;
    expect(save(markup)).toContain('>QUJD\nREVG\n</vq-crypt>');
  },
);

test('hidden elements stay out of the document and come back as they were, those of this note only', () => {
  const markup = `<div>a</div>${hidden}<div>b</div><center style="display:none">c</center>`;
  expect(read(markup).toString()).toBe('doc(p("a"), p("b"))');
  // The hidden elements are written behind the last block, in their first order and letter for
  // letter, not at the places where they stood.
  expect(save(markup)).toContain(`b</div>${hidden}<center style="display:none">c</center></vq-note>`);
  // Saved right after a note with hidden elements, this one must get none of them: they go with
  // their document, not with the shared schema.
  expect(save('<div>a</div>')).not.toContain('center');
});

// The nested list leaves its item on saving and stands beside it in the outer list. The check mark
// moves from the item's style into a box element at the start of its text.
test('a check list is stored as a plain list whose items start with boxes', () => {
  expect(
    save('<ul style="--vq-todo:true"><li style="--vq-checked:true"><p>A</p><ol><li>b</li></ol></li></ul>'),
  ).toBe(
    '<vq-note><ul style=""><li style=""><p style="margin-left:0px;"><vq-todo checked="true" />A</p></li><ol><li><div style="margin-left:0px;">b</div></li></ol></ul></vq-note>',
  );
  // The inner list is a check list because its item starts with a box, and the list that only
  // holds it becomes one too.
  const indented = save('<ul><ul><li><vq-todo checked="true"/>A</li></ul></ul>');
  expect(read(indented).toString()).toBe('doc(todolist(todolist(li(p("A")))))');
});

test('text that looks like markup stays text', () => {
  // The double-escaped entity must be decoded once and no more, and the namespace within the text
  // must not be taken for one that a serializer added. The control character at the end is
  // dropped: in the expectation the next tag follows the space directly.
  const text = '&lt;svg xmlns="http://www.w3.org/1999/xhtml"/&gt; &amp;lt; \u0007';
  expect(save(`<div>${text}</div>`)).toContain(
    '&lt;svg xmlns="http://www.w3.org/1999/xhtml"/&gt; &amp;lt; <',
  );
});

test('a smart table gets the head records that it lacks, and loses the row for other readers', () => {
  const infos = JSON.stringify([{ text: 'a', cellStyle: { height: 3 } }]).replaceAll('"', '&quot;');
  const row = '<tr><td>1</td><td>2</td></tr>';
  const table = (style: string) =>
    read(
      `<table style="--vq-type:smarttable;--vq-headInfos:${style}"><thead><tr style="--vq-compatible:true"><td>a</td></tr></thead><tbody>${row}</tbody></table>`,
    ).firstChild!;
  // The head row is marked as written for other readers. The titles live in the head records, so
  // only the body row is left.
  expect(table(infos).childCount).toBe(1);
  // The table has two columns but one record. The second gets a numbered title and takes over the
  // height of the first.
  expect(table(infos).attrs.headInfos[1]).toEqual({
    style: {},
    text: '列2',
    cellStyle: { height: 3 },
    countType: 'count',
  });
  // A head record that can't be parsed is reported, but it is the note's own text. The report may
  // give its length and the kind of error, never its content. The table still opens with its
  // cells.
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(table('[{secret').textContent).toBe('12');
  expect(JSON.stringify(log.mock.calls)).not.toContain('secret');
});

test('a smart table whose rows have all been deleted, except its titles, has one to write in', () => {
  const heads = JSON.stringify([{ text: 'a' }, { text: 'b' }]).replaceAll('"', '&quot;');
  const titles = '<thead><tr style="--vq-compatible:true"><td>a</td><td>b</td></tr></thead>';
  const table = read(`<table style="--vq-type:smarttable;--vq-headInfos:${heads}">${titles}</table>`)
    .firstChild!;
  // The titles are no row of the document, and a table without rows would leave no place for the
  // cursor. The new row has an empty cell for each of the two heads.
  expect(String(table)).toBe('smarttable(tr(td(p), td(p)))');
  expect(table.attrs.headInfos).toMatchObject([{ text: 'a' }, { text: 'b' }]);
});

test('a note from elsewhere runs nothing', async () => {
  read(
    '<img src="x" onerror="window.ran = 1"><svg onload="window.ran = 1"></svg><a href="javascript:1">a</a>',
  );
  // Error handlers fire only once a load has failed, so a check made directly after reading would
  // pass too early.
  await afterFailedLoads();
  expect(window).not.toHaveProperty('ran');
  expect(save('<a href="javascript:1">a</a><svg onload="x"><script>x</script></svg>')).not.toMatch(
    /javascript|onload|script/,
  );
});

// A code block holds plain text only. The picture and the encrypted text are taken out and placed
// behind it in their order, while the text on both sides of them stays one block with a line break
// between.
test('pictures and encrypted text in a code block follow it', () => {
  const doc = read(
    '<div style="--vq-codeblock:true;"><div>a<img src="https://a.test/"/></div><vq-crypt>QUJD</vq-crypt>b</div>',
  );
  expect(String(doc)).toBe('doc(codeblock("a\\nb"), img, p(crypt))');
});

// Calls the staging step alone. A step that recursed once per line could run out of stack at this
// length, which a short text would never show.
test.each(['<pre>', '<div style="white-space: pre-wrap">'])('a very long log in %s can be read', start => {
  const log = stageNote(`${start}${'a\n'.repeat(70_000)}b`);
  expect(log.querySelectorAll('br')).toHaveLength(70_000);
});

test('what the editor has no form for is kept', () => {
  expect(save('<div>a<video src="file:///v.mp4"></video></div>')).toContain('<video src="file:///v.mp4">');
});

test.each([
  '<hr/>',
  '<h1>x</h1>',
  '<div style="--vq-codeblock:true">x</div>',
  '<div style="--vq-blockquote:true"><div>x</div></div>',
  '<table><tr><td>x</td></tr></table>',
])('a list goes on as it was after an item with %s', inside => {
  // Simplifying comes after reading, so the last child is an ordinary list even where the markup
  // was first set aside as a foreign block.
  const rest = (markup: string) =>
    simplifyForeignContent(EditorState.create({ doc: read(markup) })).doc.lastChild!;
  const box = '<vq-todo checked="true"/>';
  const boxes = rest(`<ul><li><div>${box}a</div>${inside}</li><li><div>${box}b</div></li></ul>`);
  expect([String(boxes), boxes.child(0).attrs.checked]).toEqual(['todolist(li(p("b")))', true]);
  const numbers = rest(`<ol start="3"><li><div>a</div>${inside}</li><li><div>b</div></li></ol>`);
  // The list starts at 3 and its first item uses that number up, so the rest starts at 4. The
  // attribute is a string.
  expect([String(numbers), numbers.attrs.start]).toEqual(['ol(li(p("b")))', '4']);
  const below = rest(`<ol><li>a<ul><li>x</li></ul>${inside}</li><li>b</li></ol>`);
  // Without a start the count begins at 1. The item of the nested list isn't counted, so the rest
  // starts at 2 and not at 3.
  expect([String(below), below.attrs.start]).toEqual(['ol(li(p("b")))', '2']);
});

// HTML would fold or drop each of these: double spaces, an indent after a break, a form feed, and
// blanks at both ends. The no-break space must not be confused with the ordinary one beside it.
test.each(['a  b\n    c', 'a\u00a0 b', 'a\fb', '\n\ta \n'])('the code %j comes back as it is', code => {
  const { doc, codeblock } = schema.nodes;
  const saved = getVQML(doc.create(null, codeblock.create(null, schema.text(code))), schema);
  expect(read(saved).textContent).toBe(code);
  // Text put into the stored element afterwards is read too: keeping the code exact must not hide
  // a later change to the element.
  expect(read(saved.replace('</div>', 'more</div>')).textContent).toMatch(/more$/);
});

test.each(['--vq-title:Done; --vq-capsuletext:true;', '--vq-name:Done; --vq-memberCapsule:true;'])(
  'what the older editor has written into a chip stands around it: %s',
  style => {
    const line = read(`<div>a <span style="${style}">b Done c</span> d</div>`).firstChild!;
    // The chip is printed as a star and no-break spaces as plain ones, so the result shows the
    // order of words and chip whatever kind of space stands between.
    expect(line.textBetween(0, line.content.size, '', '*').replace(/\u00a0/g, ' ')).toBe('a b * c d');
  },
);

// The address is the card's own text and the rest is someone's typing. Words before it go above
// the card, and those behind or inside it go below, as with the "b" in "a.btest". A shortened
// address holds no added words, so only the card is left. The hidden title counts as neither.
test.each([
  ['https://a.test/', 'doc(bookmark)'],
  ['b https://a.test/', 'doc(p("b"), bookmark)'],
  ['https://a.test/b', 'doc(bookmark, p("b"))'],
  ['https://a.btest/', 'doc(bookmark, p("b"))'],
  ['https://a.te', 'doc(bookmark)'],
])('what the older editor has written into a card stands beside it: %s', (text, expected) => {
  const title = '<var title="title" style="display:none;">Title</var>';
  const card = `<a href="https://a.test/" style="--vq-type:bookmark;">${title}${text}</a>`;
  expect(String(read(card))).toBe(expected);
});

test('words that the older editor has written beside a meeting stay', () => {
  const card = '<a title="wemeet" hreflang="{&quot;type&quot;:&quot;wemeet&quot;}">m</a>';
  expect(String(read(`<div>a ${card} <b>b</b></div>`))).toBe('doc(p("a "), wemeet, p(" ", bold("b")))');
  // With no div around it, the card at the top of the note gives up its form here: its text "m"
  // joins the loose words behind it in one line.
  expect(String(read(`<div>a</div>${card} <b>b</b>`))).toBe('doc(p("a"), p("m ", bold("b")))');
});

test('an empty heading is stored as a line that one can write in', () => {
  // An empty heading element has no height in a browser, and the line break gives it one.
  expect(save('<h2></h2><div>a</div>')).toMatch(/<h2[^>]*><br \/><\/h2>/);
});

test('a formula without a source stays a formula', () => {
  const { doc, mathblock } = schema.nodes;
  expect(String(read(getVQML(doc.create(null, mathblock.create()), schema)))).toBe('doc(mathblock)');
});

// Automatic margins push a table away from their side: both centre it, and the left one alone
// moves it to the right. The right one alone leaves it at the left, which is the default and read
// as null.
test('a table stands where the older editor has put it', () => {
  const places = ['margin-left: auto; margin-right: auto;', 'margin-left: auto;', 'margin-right: auto;'].map(
    style => read(`<table style="${style}"><tr><td>a</td></tr></table>`).firstChild!.attrs.align,
  );
  expect(places).toEqual(['center', 'right', null]);
});

test('a cell spans no more than a table can have', () => {
  // Position 0 is the table, 1 its first row and 2 the cell. The column span is limited to a fixed
  // 100, the row span to the two rows that the table really has.
  const cell = read('<table><tr><td colspan="20000" rowspan="20000">a</td></tr><tr/></table>').nodeAt(2)!;
  expect(cell.attrs).toMatchObject({ colspan: 100, rowspan: 2 });
});

/**
 * Declarations that would lay an element over the whole page. The cases put them where a style is
 * expected, and also into attributes whose value ends up in a style, such as a colour or a font
 * name.
 */
const cover = 'position:fixed;inset:0;z-index:9';
const meeting = '{&quot;type&quot;:&quot;wemeet&quot;,&quot;meetingLink&quot;:&quot;javascript:1&quot;}';

test.each([
  `<div><small style="font-size:9px;${cover}">a</small></div>`,
  `<table><tr style="${cover}"><td>a</td></tr></table>`,
  `<img src="http://a.test/" style="${cover}"/>`,
  `<div data-style="${cover}">a</div>`,
  `<div backgroundcolor="red;${cover}">a</div>`,
  `<div><font color="red;${cover}" face="b;${cover}">a</font></div>`,
  `<a style="--vq-type:bookmark;${cover}" href="http://a.test/">a</a>`,
  '<div><img src="javascript:1"/></div>',
  `<div><a title="wemeet" href="javascript:1" hreflang="${meeting}">a</a></div>`,
  '<a style="--vq-type:baidumap;--vq-baiduLink:javascript:1;--vq-href:javascript:1;">a</a>',
  '<a style="--vq-type:baidupan;--vq-path:javascript:1;">a</a>',
])('nothing covers the page or runs: %s', markup => {
  // Both ways out are checked, the elements shown in the view and the stored markup, because each
  // is written by its own code.
  const shown = DOMSerializer.fromSchema(schema).serializeFragment(read(markup).content);
  const styles = Array.from(shown.querySelectorAll<HTMLElement>('*'), ({ style }) => style.position);
  // An element without a position gives an empty string, so the joined text is empty only if no
  // element has one.
  expect(styles.join('')).toBe('');
  expect(save(markup)).not.toMatch(/position|javascript/);
});

// Shares of a full-width table count from 760 pixels: 30% is 228, 70% is 532, and two equal
// columns have 380 each. With a table of 400 pixels, 25% is 100, and a column without a width gets
// what is left, 400 - 100 = 300. Where neither the table nor the column says anything, the width
// stays null.
test.each([
  ['<table width="100%"><colgroup><col style="width:30%"/><col style="width:70%"/></colgroup>', [228, 532]],
  ['<table><colgroup><col width="300"/><col/></colgroup>', [300, null]],
  ['<table style="width:400px">', [100, 300], '<td style="width:25%">a</td><td width="300">b</td>'],
  ['<table width="100%">', [380, 380]],
  ['<table style="width:400px">', [100, 300], '<td width="100">a</td><td>b</td>'],
])('columns have their widths in pixels: %s', (start, widths, cells = '<td>a</td><td>b</td>') => {
  const { cols } = read(`${start}<tbody><tr>${cells}</tr></tbody></table>`).firstChild!.attrs;
  expect(cols.map(({ width }: { width: number | null }) => width)).toEqual(widths);
});

// The picture can't stay in the list and parts it. The item before it has a box and no text, so it
// looks empty, but its check mark is content and must not be dropped with the split.
test('a checked item without text stays when a file parts its list', () => {
  const box = '<vq-todo checked="true"/>';
  const { firstChild } = read(
    `<ul><li>${box}</li><li>${box}<vq-media type="image/png" hash="a"/>b</li></ul>`,
  );
  expect([String(firstChild), firstChild!.child(0).attrs.checked]).toEqual(['todolist(li(p))', true]);
});

// A callout takes no list and a list no rule, so each ends there and a new one of its kind begins
// behind it. The "e" after the rule becomes an item of its own.
test('what leaves a list or a callout parts it, and the rest goes on', () => {
  const markup =
    '<div style="--vq-callout:true"><div>a</div><ul><li>b</li></ul><div>c</div></div>' +
    '<ol><li>d<hr/><div>e</div></li><li>f</li></ol>';
  const doc = read(markup);
  expect(doc.toString()).toBe(
    'doc(callout(p("a")), ul(li(p("b"))), callout(p("c")), ol(li(p("d"))), hr, ol(li(p("e")), li(p("f"))))',
  );
  // "d" was number 1, so the list behind the rule goes on at 2.
  expect(doc.lastChild!.attrs.start).toBe('2');
});
