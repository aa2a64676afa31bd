/*
 * Checks the markup that `toBlockNoteDocument` gives for small notes. `write` opens a real editor
 * on the given blocks, takes the data and destroys the view again. Most cases look for a telling
 * piece of the result, while others parse it as XML, count icons and images or measure it on the
 * page. The client is `mac` unless a test sets another before it calls `write`.
 */
import type { Node } from 'prosemirror-model';
import { afterEach, beforeEach, expect, it, test, vi } from 'vitest';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { make, marked, openEditor, p } from '../../base/testing/testEditor';
import { testNote } from '../../base/testing/testNote';
import { toBlockNoteDocument } from './toBlockNoteDocument';

beforeEach(() => {
  editorConfig.init({ env: { client: 'mac' }, rte: {}, user: {} } as never);
  // Tests that switch to `win` leave the platform that way, so it is set back before each one.
  platform.init('mac');
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => document.querySelector('vq-note')?.remove());

function write(...blocks: Node[]): string {
  const view = openEditor(...blocks);
  const { data } = toBlockNoteDocument(view);
  view.destroy();
  return data;
}

// The escape character in the code is not allowed in XML 1.0, so this also shows that such
// characters are taken out. A failed parse would leave a `parsererror` element. The trim is needed
// because the Windows document begins with a line break, and an XML declaration must stand at the
// very start.
test.each(['mac', 'win'])('%s gets markup that can be read', client => {
  platform.init(client);
  const fromTerminal = make('codeblock', '\u001b[31mred');
  const data = write(...testNote(), fromTerminal).trim();
  const document = new DOMParser().parseFromString(data, 'application/xml');
  expect(document.querySelector('parsererror')?.textContent).toBeUndefined();
  expect(document.documentElement.textContent).toContain('第二级标题');
});

const td = (text: string, attrs = {}) => make('td', p(text), attrs);
/**
 * It has no type, so no icon is found and the header form is written, the one that shows the size
 * as text.
 */
const file = (filesize: number) => make('file', [], { filename: 'a "b"', hash: 'h', filesize });

test.each<[string, Node[], string]>([
  ['nothing for empty lines', [p(), p()], '<div class="brimleaf"></div>'],
  ['marks from the inside out', [p([marked('a', 'bold', 'italic')])], '<i><b>a</b></i>'],
  ['raised and lowered text', [p(['10', marked('2', 'superscript')])], '10<sup>2</sup>'],
  [
    'a map, escaped once',
    [make('baidumap', [], { mapType: 'poi', poiName: 'A & B', baiduLink: 'https://m/?a=1&b="2"' })],
    '<a href="https://m/?a=1&amp;b=&quot;2&quot;">A &amp; B</a>',
  ],
  [
    'a way without a start',
    [make('baidumap', [], { mapType: 'dir', fromName: 'undefined', toName: 'B' })],
    '>起点 - B<',
  ],
  [
    'a smart table whose titles can’t be read',
    [make('smarttable', [make('tr', [td('a')])], { headInfos: '[{"text":"A "b"' })],
    '<thead></thead>',
  ],
  ['a list from one on', [make('ol', [make('li', p('a'))])], '<ol><li>'],
  ['a list that goes on', [make('ol', [make('li', p('a'))], { start: 3 })], '<ol start="3"><li>'],
  ['499 bytes', [file(499)], '<div class="filesize">499 B</div>'],
  ['500 bytes', [file(500)], '<div class="filesize">1 KB</div>'],
  ['499500 bytes', [file(499_500)], '<div class="filesize">1 MB</div>'],
  [
    'an invalid cell',
    [make('table', make('tr', [td('12,5%', { typeInfo: { type: 'percent' } })]))],
    'class="invalid"',
  ],
  [
    'a bar',
    [make('table', make('tr', [td('30', { typeInfo: { type: 'progressBar', data: { max: 60 } } })]))],
    'right: auto; width: 50%;',
  ],
  ['a picture of the web', [make('img', [], { url: 'https://b.test/a' })], '<img src="https://b.test/a"'],
  ['a formula by its source', [make('mathblock', [], { latex: 'eDx5' })], '-mathblock">x&lt;y</div>'],
  [
    'a title of code',
    [make('codeblock', 'a < b', { meta: { title: 'a<b' } })],
    '<div class="cm-title">a&lt;b</div>',
  ],
])('writes %s', (_, blocks, expected) => expect(write(...blocks)).toContain(expected));

// A value of 3 out of 5 lights the icons 0, 1 and 2 and leaves 3 and 4 dark.
it('shows degrees as icons', () => {
  const cell = td('3', { typeInfo: { type: 'degree', data: { maxDegree: 5, icons: 'star' } } });
  const data = write(make('table', make('tr', cell)));
  expect(data.match(/star active/g)).toHaveLength(3);
  expect(data.match(/star inactive/g)).toHaveLength(2);
});

// Two paragraphs in a cell are more than a value, so `isLevel` fails and both are written as text.
it.each(['degree', 'progressBar'])('keeps the words of a %s cell that was merged with another', type => {
  const cell = make('td', [p('3'), p('notes')], { typeInfo: { type, data: {} } });
  expect(write(make('smarttable', make('tr', cell)))).toMatch(/>3<.*>notes</);
});

// The second block keeps its `style` element, but empty.
it('brings the style of code once', () => {
  const data = write(make('codeblock', 'a'), make('codeblock', 'b'));
  expect([...data.matchAll(/<style>(.*?)<\/style>/g)].map(([, style]) => style !== '')).toEqual([
    true,
    false,
  ]);
});

// Two hundred characters wrap in 300 pixels, while the line's inline height may count fewer rows.
// The text itself is measured, since it could run out of its box into the next line. The markup
// must be attached to the page to have a layout.
it('shows a long line of code above the next one', () => {
  const shown = document.body.appendChild(document.createElement('div'));
  shown.style.width = '300px';
  shown.innerHTML = write(make('codeblock', `${'word '.repeat(40)}\nnext`, { meta: { showLine: true } }));
  const [long, next] = shown.querySelectorAll('.cm-line');
  const words = new Range();
  words.selectNodeContents(long);
  expect(words.getBoundingClientRect().bottom).toBeLessThanOrEqual(next.getBoundingClientRect().top);
  shown.remove();
});

it('draws emojis for Windows', () => {
  platform.init('win');
  const data = write(p('a 👨‍👩‍👧 b ❤️ 1 ©'));
  expect(data.match(/<img src="data:image\/png/g)).toHaveLength(2);
  expect(data).toContain(' 1 ©</vq-withemoji>');
});
