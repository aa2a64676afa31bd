/**
 * What each kind of content is read as, and becomes in each form in which it leaves the note, as it stands in
 * `everyForm.txt`. Where a change is meant, `-u` writes the record anew: its difference shows what else it has changed.
 */
import type { Node } from 'prosemirror-model';
import { AllSelection, EditorState, type Selection, TextSelection } from 'prosemirror-state';
import { beforeEach, expect, test, vi } from 'vitest';
import * as stored from '../../../common/testing/storedNotes';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { testNote } from '../../base/testing/testNote';
import { fixTables, simplifyForeignContent } from '../../base/vqml/foreignContent';
import { generateNoteDoc } from '../../base/vqml/generateNoteDoc';
import { getVQML } from '../../base/vqml/vqmlWriter';
import { describeNote } from '../testing/describeNote';
import { showDoc, testInOpenNote, vq } from '../testing/startPage';

testInOpenNote();
// Dates written during the test would otherwise differ from run to run and change the record.
beforeEach(() => {
  vi.setSystemTime(new Date('2026-01-02T03:04:05Z'));
});

/**
 * The tag may bring attributes, and only its first word closes it: 'td colspan="2"' is closed by
 * "</td>".
 */
const within = (tag: string, content: string) => `<${tag}>${content}</${tag.split(' ')[0]}>`;
/**
 * Numbered texts tell the cells apart in the record: two "td" give "c0" and "c1".
 */
const cells = (...tags: string[]) => tags.map((tag, i) => within(tag, `c${i}`)).join('');
/**
 * A Set keeps the order of first appearance, so dropping repeats doesn't shuffle the record.
 */
const unlike = (list: readonly string[]) => [...new Set(list)];

/**
 * The stored samples come first, most of them with plain text beside them, so the record also
 * shows where a format or block ends. The written-out ones then combine what the samples show
 * singly: lists and tables in each other, checked items, empty lines, spaces and signs that have a
 * meaning in Markdown or HTML. The order here is the order of the record.
 */
const contents = [
  ...unlike(stored.textFormats).map(tag => `<div>a ${within(tag, 'b <i>c</i>')} d</div>`),
  ...stored.inlineObjects.map(object => `<div>a ${object}b</div>`),
  ...unlike(stored.lineBlocks).map(tag => `${within(tag, 'a <b>b</b>')}<div>c</div>`),
  ...unlike(stored.boxes).map(
    tag => `${within(tag, '<div>a</div><ul><li>b</li></ul><h2>c</h2>')}<div>d</div>`,
  ),
  ...unlike(stored.listKinds).map(
    tag =>
      `${within(tag, `<li>a</li>${within(tag, '<li>b</li>')}<li><div>c</div><div>d</div></li>`)}<div>e</div>`,
  ),
  ...stored.tableKinds.map(tag => within(tag, `<tbody>${within('tr', cells('td', 'td'))}</tbody>`)),
  ...unlike(stored.rowKinds).map(tag => within('table', within(tag, cells('td', 'td')))),
  ...unlike(stored.cellKinds).map(tag => within('table', within('tr', cells(tag, 'td')))),
  ...stored.wholeBlocks.map(block => `<div>a</div>${block}<div>b</div>`),
  '<table><tr><td colspan="2">a</td><td rowspan="2">b<br/>c</td></tr><tr><td>d</td><td><ul><li>e</li></ul></td></tr></table>',
  '<ul style="--vq-todo:true;"><li style="--vq-checked:true;">a</li><li>b</li></ul>',
  '<div style="font-size: 1.5em;">a</div><div style="font-size: 50%;">b</div><div style="font-size: 12pt;">d</div><div style="font: bold 20px Georgia;">c</div>',
  '<ul><li></li><li><b>a</b></li><li>b<br/>c</li></ul>d<br/>e<div>f<h2>g</h2>h</div>',
  '<ul><li style="--vq-checked:true;">a</li><li><vq-todo checked="true"/>b</li><li><h1>c</h1></li></ul>',
  '<table><tr><td>a<table><caption>b</caption><tr><td>c</td><td><pre>d</pre></td></tr></table></td></tr></table>',
  '<ul><li><table><tr><td>a</td></tr></table></li><li><pre>b</pre></li></ul><blockquote>c</blockquote>',
  '<ul><li><table><tr><td>a<table><caption>b</caption><tr><td>c</td></tr></table></td></tr></table></li></ul>',
  '<ul style="--vq-todo:true;"><li style="--vq-checked:true;"></li><li>a</li></ul><div>b<span style="display:ruby">c</span>d</div>',
  '<div>a</div><div><br/></div><div><br/></div><div>  b  c </div>',
  '<div>a<br/>b<br/></div><div>#1 *c* _d_ `e` [f](g) &lt;h&gt; &amp;amp;</div>',
  '<div><a href="https://a.test/">a<b>b</b></a><a href="https://b.test/">c</a> https://d.test/ e@f.test</div>',
];

/** As other programs put it on the clipboard. */
const foreign = [
  'a<br>b<br><br>c',
  '<p>a</p>\n\n<p>b</p>\n  <p> </p><p>c</p>',
  '<div>a<div>b</div>c</div>d',
  '<p style="margin:0">a <span style="font-weight:700;color:red">b</span><o:p></o:p></p>',
  '<p><span style="font-weight:600">a</span><span style="font-weight:500">b</span><span style="font-weight:300">c</span></p>',
  '<b style="font-weight:normal"><p>a</p><ul><li><p>b</p></li></ul></b>',
  '<ul><li>a<ul><li>b</li></ul></li><li><input type="checkbox" checked>c</li></ul>',
  '<ol start="4"><li>a</li><li value="9">b</li></ol><dl><dt>c</dt><dd>d</dd></dl>',
  '<li>a</li><li>b</li>',
  '<h1><a href="https://a.test/">a</a></h1><h5>b<br>c</h5>',
  '<table><caption>t</caption><thead><tr><th>a</th></tr></thead><tr><td>b<p>c</p></td><td><table><caption>u</caption><tr><td>d</td></tr></table></td></tr></table>',
  '<tr><td>a</td><td>b</td></tr>',
  '<table><thead><tr><th>a</th></tr></thead><tr><td>b</td><td>c</td></tr></table>',
  '<ul><li><pre>a\nb</pre></li><li><blockquote>c<hr>d</blockquote></li></ul><table><tr><td>e<hr>f<h2>g</h2></td></tr></table>',
  '<pre><code>a\n  b\n</code></pre><code>c</code><pre>d<br>e</pre>',
  '<div style="white-space:pre-wrap">a  b\nc</div><span style="white-space: pre">d\te</span>',
  '<blockquote><p>a</p><blockquote>b</blockquote></blockquote><hr><section><article>c</article></section>',
  '<a href="/a">b</a><a href="javascript:alert(1)">c</a><a name="d">e</a><a href="mailto:f@g.test"><img alt="h">i</a>',
  '<img src="https://a.test/b.png" width="30" alt="c"><p>d<img src="data:image/png;base64,AAAA">e</p>',
  '<span style="text-decoration:line-through underline;font-style:italic;font-size:10pt;font-family:Serif">a</span><sup>b</sup><sub>c</sub><mark>d</mark><kbd>e</kbd>',
  '<script>a</script><style>b</style><p hidden>c</p><p style="display:none">d</p><button>e</button><select><option>f</option></select><textarea>g</textarea>h',
  '<p align="center">a</p><p style="text-align:right;text-indent:2em;margin-left:36pt;line-height:200%">b</p><center>c</center>',
  '<ruby>a<rt>b</rt></ruby><details><summary>c</summary>d</details><figure><img src="https://a.test/b.png"><figcaption>e</figcaption></figure>',
];

/**
 * These are pasted with no HTML beside them. Among them are different line ends, no-break spaces,
 * tabs, bare addresses, Markdown, and tags that arrive as mere text.
 */
const plain = [
  'a\n\nb\n c\td  e',
  'a\r\nb\rc\u2028d\u00a0e',
  '# a\n\n- b\n  - c\n1. d\n\n> e\n\n**f** _g_ `h` [i](https://j.test/)',
  '```js\nlet a;\n```\n\n| a | b |\n|---|---|\n| c | d |',
  'https://a.test/?b=1&c=2',
  'see https://a.test/ and b@c.test',
  'a\tb\nc\td',
  '<b>a</b> &amp; b',
  '- [x] a\n- [ ] b\n- [X] c',
  'a\n- b\n  c\n\n  d\n- e\n\n1) f',
  '> a\nb\n\n> - c\n\n    d',
  '``a`b`` ***c*** ~~d~~ \\*e\\* __f *g* h__',
];

/** As a note is opened. */
const read = (markup: string) => {
  // The schema has to be that of the open editor, because ProseMirror compares node types by
  // identity and the result is shown in that editor.
  const { schema } = getEditorInstance()!.view.state;
  const doc = generateNoteDoc(`<vq-note>${markup}</vq-note>`, schema);
  // The state is made only for this: the tables are fixed first, and the result is handed on to be
  // simplified. The note that is open stays untouched.
  return simplifyForeignContent(fixTables(EditorState.create({ doc }))).doc;
};

/**
 * The outer element is cut off at both ends, which is why the pattern is global. What is left can
 * go through read again, which puts a new one around it.
 */
const save = (doc: Node) => getVQML(doc, doc.type.schema).replace(/^.*?<vq-note[^>]*>|<\/vq-note>$/g, '');

/** Without what is new each time, or another one elsewhere. */
const steady = (text: string) =>
  text
    .replace(
      /(?:--vq-(?:blockId|cellId|rowId|colId|id)|other-props|vq-id|data-id|blockid)(?::|=")[^;"]*[;"]?/gi,
      '…',
    )
    .replace(/\b\d{13}\b|\b\d{4}-\d\d-\d\d \d\d:\d\d/g, 'TIME')
    .replaceAll('<pPr><spacing beforeLines="20" before="62" afterLines="20" after="62"/></pPr>', '');

/**
 * The selection is given as a function because it can be made only from the document that comes of
 * the markup.
 */
function show(markup: string, select: (doc: Node) => Selection) {
  const doc = read(markup);
  const view = showDoc(doc, select(doc));
  view.focus();
  return view;
}

function pasted(...values: [type: string, value: string][]): string {
  // The first block takes positions 0 to 3 and the text of the second starts at 4, so 5 lies
  // between "2" and "3". The paste thus has text on both sides and a block above and below, and
  // the record shows whether it splits, joins or spills over.
  const view = show('<div>1</div><div>23</div><div>4</div>', doc => TextSelection.create(doc, 5));
  vq().execCommand('paste', { values: values.map(([type, value]) => ({ type, value })) } as never);
  // A paste that builds a tree against the schema fails here instead of getting into the record.
  view.state.doc.check();
  return describeNote(view.state);
}

/**
 * The page answers with JSON as a string, which is parsed before its fields can be read.
 */
const ask = (name: string) => JSON.parse(vq().queryCommandValue(name as never) as string);
const wordOf = () => {
  const { parts } = ask('exportWord');
  // Only the body is recorded, without the section settings at its end. The s flag lets the match
  // run over line breaks, and dropping the prefix shortens each tag. A document with no such body
  // makes the test throw.
  return /<w:body>(.*)<w:sectPr/s.exec(parts['word/document.xml'])![1].replace(/w:/g, '');
};

test('each form of each content is as recorded', { timeout: 600_000 }, async () => {
  const lines: string[] = [];
  const { schema } = getEditorInstance()!.view.state;
  // Each block is rebuilt from JSON in the editor's schema, put alone in a note and saved, so that
  // it takes the same way as the written samples. Images are left out.
  const blocks = testNote()
    .filter(({ type }) => type.name !== 'img')
    .map(block => save(schema.nodes.doc.create(null, schema.nodeFromJSON(block.toJSON()))));
  // The Set skips a block whose markup is already among the samples.
  for (const content of new Set([...contents, ...blocks])) {
    // All is selected, so the copy below takes the whole note and can be compared with the saved
    // form.
    const view = show(content, doc => new AllSelection(doc));
    // Inside this loop "plain" is the copied text and hides the list of that name, which is used
    // again after the loop.
    const { html, plain } = JSON.parse(vq().execCommand('copy') as string);
    // All of these are read from the note that is open now. They have to be complete before the
    // first paste, which shows another note in its place.
    const forms: Record<string, string> = {
      read: describeNote(view.state),
      saved: save(view.state.doc),
      copied: html,
      text: JSON.stringify(plain),
      plain: JSON.stringify(ask('plainContent').content),
      count: JSON.stringify(ask('count')),
      blocks: ask('presentation').data,
      word: wordOf(),
    };
    // The copy is pasted back with both of its forms, then as text alone, and at last the sample's
    // own markup is pasted as if it came from elsewhere. Differences between the three show what
    // each way loses.
    forms.pasted = pasted(['text/html', html], ['text/plain', plain]);
    forms['as text'] = pasted(['text/plain', plain]);
    forms['as foreign'] = pasted(['text/html', content]);
    // The sample is steadied like its forms, since a block saved from the test note can carry ids
    // of its own.
    lines.push(
      '',
      steady(content),
      ...Object.entries(forms).map(([name, form]) => `  ${name}: ${steady(form)}`),
    );
  }
  for (const html of foreign)
    lines.push('', JSON.stringify(html), `  ${steady(pasted(['text/html', html]))}`);
  for (const text of plain) lines.push('', JSON.stringify(text), `  ${steady(pasted(['text/plain', text]))}`);
  // The comparison with the file is asynchronous, and without the await the test could end before
  // it fails. Trimming and one line break give the file a fixed end.
  await expect(`${lines.join('\n').trim()}\n`).toMatchFileSnapshot('everyForm.txt');
});
