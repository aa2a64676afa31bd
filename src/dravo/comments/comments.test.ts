import { expect, test } from 'vitest';
import type { CommentingState, CommentRecord } from '../base/editor/CommentingState';
import type { Editor } from '../base/editor/Editor';
import { format } from '../base/editor/format';
import { loc } from '../base/l10n/loc';
import { savedContent, startEditor } from '../shell/testing/startEditor';
import { create } from '../tables/selection/cellSelection';
import { init } from './commenting';
import { commentTime } from './interface/commentTime';
import { placeCards } from './interface/placeCards';
import { createMarkers } from './markers';
import { append } from './threads';
import { getColor, getInitial } from './user';

test('names give initials, and keep colours of their own', () => {
  const names = ['Ána María', 'john', 'John 2nd', ' lead', '王芳', ''];
  expect(names.map(getInitial)).toEqual(['AM', 'J', 'J', '?', '?', '?']);
  const colours = Array.from({ length: 25 }, (_, i) => getColor(`name ${i}`));
  expect(new Set(colours.slice(0, 24)).size).toBe(24);
  expect(colours.slice(0, 24)).toContain(colours[24]);
  expect([getColor('name 3'), getColor('')]).toEqual([colours[3], '']);
});

test('replies wait for their thread, whose first comment stays first whatever its clock said', () => {
  const state: CommentingState = {
    skipSelection: false,
    comments: {},
    threads: {},
    threadPlaceholders: {},
    ui: {},
  };
  const records = [
    { id: 'late', parentId: 'first', created: 3 },
    { id: 'first', parentId: null, created: 9 },
    { id: 'early', parentId: 'first', created: 2 },
  ];
  for (const record of records) append(state, record as CommentRecord);
  expect(state.threads.first.comments.map(({ id }) => id)).toEqual(['first', 'early', 'late']);
});

test('markers hold no block, are stored, and are pasted only into their own note', async () => {
  const editor = await startEditor(
    '<vq-note><div>one <b>two</b></div><div><br/></div><ul><li><div>three</div></li></ul></vq-note>',
    { note: { guid: 'n1' } },
  );
  const range = document.createRange();
  range.setStart(editor.field.firstChild!.firstChild!, 1);
  range.setEnd(editor.field.querySelector('li div')!.firstChild!, 2);
  createMarkers(range, 't1');
  const marked = (root: ParentNode) =>
    [...root.querySelectorAll('vq-comment[data-vq-comment="t1"]')].map(each => each.textContent);
  expect(marked(editor.field)).toEqual(['ne two', 'th']);
  const stored = savedContent(editor);
  expect(stored).toContain('<span style="-vq-comment: t1;">th</span>ree');
  expect(marked(editor.plugins.importContents(`<vq-note>${stored}</vq-note>`, format.VQML))).toEqual([
    'ne two',
    'th',
  ]);

  const copied = editor.plugins.getClipboardContent(editor.field.cloneNode(true) as HTMLElement);
  expect(marked(editor.plugins.importContents(copied, format.CLIPBOARD)).join('')).toBe('ne twoth');
  const elsewhere = editor.plugins.importContents(copied.replaceAll('n1', 'n2'), format.CLIPBOARD);
  expect([marked(elsewhere), elsewhere.textContent]).toEqual([[], 'one twothree']);
  editor.cleanup();
});

test('a comment on selected cells is about their text', async () => {
  const row = (...texts: string[]) => `<tr>${texts.map(text => `<td><div>${text}</div></td>`).join('')}</tr>`;
  const editor = await startEditor(
    `<vq-note><table>${row('a', 'b')}${row('c', 'd')}</table><div>e</div></vq-note>`,
  );
  editor.realtime = { change: (_, run) => run() } as Editor['realtime'];
  editor.enterEditMode();
  const cells = [...editor.field.querySelectorAll('td')];
  create(editor.field.querySelector<HTMLElement>('vq-table')!, editor.multirange, cells[1], cells[3]);
  expect(init(editor)).toBe(true);
  const marked = [...editor.field.querySelectorAll('vq-comment')];
  expect(marked.map(({ textContent }) => textContent)).toEqual(['b', 'd']);
  editor.cleanup();
});

test.each([
  [-1, false, [0, 104, 208]],
  [1, false, [-14, 98, 202]],
  [1, true, [60, 98, 202]],
])('cards make room for each other (anchor %i, bubbles %s)', (anchor, areBubbles, tops) => {
  const threads = [anchor < 0 ? 5 : 100, 110, 120].map((y, i) => ({ id: `t${i}`, y, active: i === anchor }));
  const { offsets } = placeCards(threads, anchor, new Map(threads.map(({ id }) => [id, 100])), areBubbles);
  expect(threads.map(({ id }) => offsets.get(id))).toEqual(tops);
});

test('a comment tells its time by how long ago that is', () => {
  loc.setLocale('en');
  const now = new Date(2031, 4, 10, 9).getTime();
  const ago = (hours: number) => commentTime(now - hours * 3_600_000, now);
  expect([ago(Number.NaN), ago(-0.001)]).toEqual(['Invalid Date', 'From the Future']);
  expect(ago(1)).toMatch(/8:00.* Today$/);
  expect(ago(10)).toMatch(/:00.* Yesterday$/);
  expect(ago(40)).not.toMatch(/day|203/);
  expect(ago(24 * 365)).toContain('2030');
});
