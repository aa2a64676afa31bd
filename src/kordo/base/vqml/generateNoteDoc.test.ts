import { afterEach, expect, test, vi } from 'vitest';
import { vqmlDoctype } from '../../../common/text/vqmlDoctype';
import { createSchema } from '../schema/createSchema';
import { generateNoteDoc } from './generateNoteDoc';
import { getVQML } from './vqmlWriter';

const schema = createSchema();
const read = (markup: string) => generateNoteDoc(markup, schema);
const save = (markup: string) => getVQML(read(markup), schema).slice(vqmlDoctype.length);

afterEach(() => {
  vi.restoreAllMocks();
});

test.each([
  ['<vq-note><div>a<br/>b</div></vq-note>', 'doc(p("a"), p("b"))'],
  [
    '<?xml version="1.0"?><!DOCTYPE vq-note SYSTEM "x"><vq-note title="t">\n  <div>a</div>\n  <div>b</div>\n</vq-note>',
    'doc(p("a"), p("b"))',
  ],
  ['<div>a</div><br/><div>b</div>', 'doc(p("a"), p, p("b"))'],
  ['<div>a<br/></div><div><br/></div>', 'doc(p("a"), p)'],
  ['<ul><li>A<ul><li>B</li></ul><div>C</div></li></ul>', 'doc(ul(li(p("A")), ul(li(p("B"))), li(p("C"))))'],
  ['<pre>a\tb\nc</pre>', 'doc(p("a\u00a0\u00a0\u00a0\u00a0b"), p("c"))'],
  ['<div style="white-space:pre-wrap">a  b</div>', 'doc(p("a\u00a0 b"))'],
  [
    '<div style="--vq-codeblock:true"><div>x &lt; y</div><div>z</div></div>',
    'doc(codeblock("x < y\\nz\\n"))',
  ],
  ['<div><vq-todo checked="true"/>a</div>', 'doc(p(todo, "a"))'],
  ['<vq-media type="image/png" hash="1"/><vq-media type="application/pdf" hash="2"/>', 'doc(image, file)'],
  [
    '<p>a<a href="u"><vq-media type="image/png" hash="1"/></a>b</p>',
    'doc(p("a"), image, p(link("u")), p("b"))',
  ],
  ['<h2 style="text-align:center">a<br/>b</h2>', 'doc(h("a"), h("b"))'],
  ['<div style="color:red">a<a href=http://x/>b</a></div>', 'doc(p("a", link("b")))'],
  ['', 'doc(p)'],
])('%j', (markup, expected) => {
  expect(read(markup).toString()).toBe(expected.replaceAll('\\\\n', '\\n'));
});

test('lines keep the alignment and indent that an element around them gives', () => {
  const { content } = read(
    '<div style="text-align:center"><div>a</div><div style="text-align:right">b</div></div>' +
      '<center><p>c</p></center><blockquote style="margin: 0 0 0 40px; border: none"><div>d</div></blockquote>',
  );
  expect(content.content.map(({ attrs }) => attrs.textAlign)).toEqual(['center', 'right', 'center', null]);
  expect(content.content.map(({ attrs }) => attrs.indent)).toEqual([0, 0, 0, 2]);
});

const hidden = '<center style="display: none">\nkey="a>b"<center>x</center></center>';

test('hidden elements stay out of the document and come back as they were, those of this note only', () => {
  const markup = `<div>a</div>${hidden}<div>b</div><center style="display:none">c</center>`;
  expect(read(markup).toString()).toBe('doc(p("a"), p("b"))');
  expect(save(markup)).toContain(`b</div>${hidden}<center style="display:none">c</center></vq-note>`);
  expect(save('<div>a</div>')).not.toContain('center');
});

test('a check list is stored as a plain list whose items start with boxes', () => {
  expect(
    save('<ul style="--vq-todo:true"><li style="--vq-checked:true"><p>A</p><ol><li>b</li></ol></li></ul>'),
  ).toBe(
    '<vq-note><ul style=""><li style=""><p style="margin-left:0px;"><vq-todo checked="true" />A</p></li><ol><li><div style="margin-left:0px;">b</div></li></ol></ul></vq-note>',
  );
});

test('text that looks like markup stays text', () => {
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
  expect(table(infos).childCount).toBe(1);
  expect(table(infos).attrs.headInfos[1]).toEqual({
    style: {},
    text: '列2',
    cellStyle: { height: 3 },
    countType: 'count',
  });
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(table('[{secret').textContent).toBe('12');
  expect(JSON.stringify(log.mock.calls)).not.toContain('secret');
});

test('a note from elsewhere runs nothing', async () => {
  read(
    '<img src="x" onerror="window.ran = 1"><svg onload="window.ran = 1"></svg><a href="javascript:1">a</a>',
  );
  await new Promise(resolve => setTimeout(resolve, 20));
  expect(window).not.toHaveProperty('ran');
  expect(save('<a href="javascript:1">a</a><svg onload="x"><script>x</script></svg>')).not.toMatch(
    /javascript|onload|script/,
  );
});

test('what the editor has no form for is kept', () => {
  expect(save('<div>a<video src="file:///v.mp4"></video></div>')).toContain('<video src="file:///v.mp4">');
});
