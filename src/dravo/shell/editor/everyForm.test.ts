/**
 * What each kind of content is read as, and becomes in each form in which it leaves the note, as it stands in
 * `everyForm.txt`. Where a change is meant, `-u` writes the record anew: its difference shows what else it has changed.
 */
import { afterEach, expect, test, vi } from 'vitest';
import * as stored from '../../../common/testing/storedNotes';
import type { Editor } from '../../base/editor/Editor';
import type { ClipboardPayload } from '../../content/clipboard/copy';
import { placeCaret, savedContent, startEditor } from '../testing/startEditor';

let editor: Editor;
afterEach(() => editor?.cleanup());
// The editor's calls to its host go nowhere here, and a query is answered with null.
vi.stubGlobal('VQ', { notify() {}, notifyAsync() {}, query: async () => null, run() {}, execCommand() {} });

/**
 * A tag may come with attributes, and only its first word closes it: `td colspan="2"` ends with
 * `</td>`.
 */
const within = (tag: string, content: string) => `<${tag}>${content}</${tag.split(' ')[0]}>`;
/**
 * Numbers the texts, so that the record shows which cell went where: two tags give "c0" and "c1".
 */
const cells = (...tags: string[]) => tags.map((tag, i) => within(tag, `<div>c${i}</div>`)).join('');

/**
 * A set, as the lists may give the same markup twice. It keeps the order in which things were
 * added, and with it the order of the record.
 */
const contents = new Set([
  ...stored.textFormats.map(tag => `<div>a ${within(tag, 'b <i>c</i>')} d</div>`),
  ...stored.inlineObjects.map(object => `<div>a ${object}b</div>`),
  ...stored.lineBlocks.map(tag => `${within(tag, 'a <b>b</b>')}<div>c</div>`),
  ...stored.boxes.map(tag => `${within(tag, '<div>a</div><ul><li>b</li></ul><h2>c</h2>')}<div>d</div>`),
  ...stored.listKinds.map(
    tag =>
      `${within(tag, `<li>a</li>${within(tag, '<li>b</li>')}<li><div>c</div><div>d</div></li>`)}<div>e</div>`,
  ),
  ...stored.tableKinds.map(tag => within(tag, `<tbody>${within('tr', cells('td', 'td'))}</tbody>`)),
  ...stored.rowKinds.map(tag => within('table', within(tag, cells('td', 'td')))),
  ...stored.cellKinds.map(tag => within('table', within('tr', cells(tag, 'td')))),
  ...stored.wholeBlocks.map(block => `<div>a</div>${block}<div>b</div>`),
  '<table><tr><td colspan="2">a</td><td rowspan="2">b<br/>c</td></tr><tr><td>d</td><td><ul><li>e</li></ul></td></tr></table>',
  '<div>a</div><div><br/></div><div><br/></div><div>  b  c </div>',
  '<div>a<br/>b<br/></div><div>#1 *c* &lt;h&gt; &amp;amp;</div>',
  '<div><a href="https://a.test/">a<b>b</b></a><a href="https://b.test/">c</a> https://d.test/ e@f.test</div>',
]);

/** As other programs put it on the clipboard. */
const foreign = [
  'a<br>b<br><br>c',
  '<p>a</p>\n\n<p>b</p>\n  <p> </p><p>c</p>',
  '<div>a<div>b</div>c</div>d',
  '<b style="font-weight:normal"><p>a</p><ul><li><p>b</p></li></ul></b>',
  '<ul><li>a<ul><li>b</li></ul></li><li><input type="checkbox" checked>c</li></ul>',
  '<li>a</li><li>b</li>',
  '<h1><a href="https://a.test/">a</a></h1><h5>b<br>c</h5>',
  '<table><caption>t</caption><thead><tr><th>a</th></tr></thead><tr><td>b<p>c</p></td></tr></table>',
  '<pre><code>a\n  b\n</code></pre><code>c</code><pre>d<br>e</pre>',
  '<blockquote><p>a</p><blockquote>b</blockquote></blockquote><hr><section><article>c</article></section>',
  '<a href="javascript:alert(1)">c</a><a name="d">e</a><a href="mailto:f@g.test"><img alt="h">i</a>',
  '<span style="text-decoration:line-through underline;font-style:italic;font-size:10pt">a</span><sup>b</sup><mark>d</mark>',
  '<script>a</script><style>b</style><p style="display:none">d</p><button>e</button><textarea>g</textarea>h',
  '<p align="center">a</p><p style="text-align:right;text-indent:2em;margin-left:36pt">b</p><center>c</center>',
];
/**
 * All the ways to end a line, a tab, several blanks, addresses, and markup that comes as mere
 * text.
 */
const plain = [
  'a\n\nb\n c\td  e',
  'a\r\nb\rc\u00a0e',
  'see https://a.test/ and b@c.test',
  '<b>a</b> &amp; b',
];

/**
 * Replaces the whole note, so one editor can serve for all contents, one after the other.
 */
const show = (content: string) =>
  editor.execCommand('content', { type: 'vqml', content: `<vq-note>${content}</vq-note>` });

/**
 * Pastes between "2" and "3", with a line above and one below. The record so shows how the middle
 * line is split or joined, and whether its neighbours were touched.
 */
function pasted(value: unknown): string {
  show('<div>1</div><div>23</div><div>4</div>');
  editor.field.focus();
  placeCaret(editor, '2');
  editor.execCommand('paste', value, undefined, true);
  return savedContent(editor);
}

test('each form of each content is as recorded', { timeout: 600_000 }, async () => {
  editor = await startEditor();
  const lines: string[] = [];
  for (const content of contents) {
    show(content);
    editor.field.focus();
    // What is copied is the selection, so everything has to be selected before the copy is asked
    // for.
    editor.execCommand('selectall');
    const copied = editor.queryCommandValue('copy') as ClipboardPayload;
    const word = editor.queryCommandValue('exportWord') as { document: string };
    // These are all read while the content is still shown; the pastes that follow put another note
    // in its place. Of the Word document only the body counts, up to its section settings, and the
    // prefix `w:` is dropped to keep the record readable. A document without a body stops the test
    // here.
    const forms: Record<string, string> = {
      saved: savedContent(editor),
      copied: copied.html,
      text: JSON.stringify(copied.plain),
      plain: JSON.stringify(editor.queryCommandValue('plainContent')),
      count: JSON.stringify(editor.queryCommandValue('count')),
      word: /<w:body>(.*?)(?:<w:sectPr|<\/w:body>)/s.exec(word.document)![1].replace(/w:/g, ''),
    };
    // First the editor's own copy is pasted back, which shows what a round trip loses. Then the
    // bare content is pasted as HTML, as if another program had written it.
    forms.pasted = pasted(copied.html);
    forms['as foreign'] = pasted({ type: 'html', value: content });
    lines.push('', content, ...Object.entries(forms).map(([name, form]) => `  ${name}: ${form}`));
  }
  // Written as JSON, so that a value with line ends still takes a single line of the record.
  for (const value of foreign) lines.push('', JSON.stringify(value), `  ${pasted({ type: 'html', value })}`);
  for (const value of plain) lines.push('', JSON.stringify(value), `  ${pasted({ type: 'plain', value })}`);
  // Numbers of thirteen digits, and dates with a time, differ from run to run; left as they are,
  // they would make the record fail each time.
  const steady = lines.join('\n').replace(/\b\d{13}\b|\b\d{4}[-/]\d\d[-/]\d\d \d\d:\d\d/g, 'TIME');
  await expect(`${steady.trim()}\n`).toMatchFileSnapshot('everyForm.txt');
});
