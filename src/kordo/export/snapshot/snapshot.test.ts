/*
 * Lays out real elements in the browser's document and checks how they are shared out over pages
 * and which pictures reach the host. The earlier tests call pagination alone; the later ones go
 * through doSnapshot, whose messages a spy collects in a list instead of passing them on. Each
 * test begins a new note life with an empty list, and the body is cleared afterwards, because
 * heights and colours are read from the one document that they share.
 */
import { afterEach, beforeEach, expect, it, test, vi } from 'vitest';
import { noteLives } from '../../base/editor/noteLives';
import { HostNotifier } from '../../base/host/hostNotifier';
import { testPicture } from '../../base/testing/testNote';
import { doSnapshot } from './doSnapshot';
import { pagination } from './pagination';

let sent: Record<string, any>[];

beforeEach(() => {
  noteLives.begin();
  sent = [];
  vi.spyOn(HostNotifier, 'send').mockImplementation((_name, info) => sent.push(info as never) > 0);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(() => {
  document.body.replaceChildren();
  document.body.removeAttribute('style');
});

function noteOf(...blocks: string[]): HTMLElement {
  const note = document.body.appendChild(document.createElement('vq-note'));
  // A custom element is inline by default and would have no width of its own; the 400 pixels are
  // also what the picture sizes below are scaled by.
  note.style.cssText = 'display: block; width: 400px';
  note.innerHTML = blocks.join('');
  return note;
}

const block = (height: number) => `<div style="height: ${height}px"></div>`;

test.each([
  ['equal blocks', Array(8).fill(100), [2, 3, 3]],
  ['a tall first block', [400, 20, 20], [1, 2]],
  ['one short block', [20], [1]],
])('cuts pages of %s', async (_, heights, sizes) => {
  // With 400, 20 and 20 the first block counts 800 but stays, as its page is still empty; the
  // second then opens a page that has room for the third.
  const pages = await pagination(null, noteOf(...heights.map(block)));
  expect(pages.map(page => page.length)).toEqual(sizes);
});

it('shows code of thousands of lines in pieces, with each line once', async () => {
  const lines = Array.from({ length: 250 }, (_, index) => `<div>${index}</div>`).join('');
  const note = noteOf(
    block(20),
    `<div><div class="cm-tools">bar</div><div class="code-printed">${lines}</div></div>`,
  );
  // The short block is a whole piece and has no part; flat drops the page borders, so only the
  // line ranges are compared.
  const pages = (await pagination(null, note)).flat().map(({ part }) => part && [part.from, part.to]);
  expect(pages).toEqual([undefined, [0, 100], [100, 200], [200, 250]]);
});

it('cuts a long table between rows, and through no cell', async () => {
  // The cell in row 39 reaches down to row 41, so no cut may fall before row 42. The next piece
  // counts its 40 rows from there and ends at 82.
  const row = (index: number) =>
    `<tr style="height: 100px">${index === 39 ? '<td rowspan="3">a</td>' : ''}<td>${index}</td></tr>`;
  const rows = Array.from({ length: 100 }, (_, index) => row(index)).join('');
  const note = noteOf(`<div><table style="border-spacing: 0"><tbody>${rows}</tbody></table></div>`);
  const pages = await pagination(null, note);
  expect(pages.map(([{ part }]) => [part!.from, part!.to])).toEqual([
    [0, 42],
    [42, 82],
    [82, 100],
  ]);
});

it('shows the title on no page but the first', async () => {
  const sheet = document.head.appendChild(document.createElement('style'));
  // The rule gives an empty header 90 pixels as long as it has a data-title. If the copy kept that
  // attribute, the second and third pages would be 490 high instead of 400.
  sheet.textContent =
    '[data-title]:empty::before { content: attr(data-title); display: block; height: 90px }';
  const header = document.createElement('vq-noteheader');
  header.dataset.title = 'Title';
  header.innerHTML = block(30);
  const note = noteOf(block(400), block(400));
  note.before(header);
  await doSnapshot({ header, note });
  sheet.remove();
  const heights = await Promise.all(
    sent.map(async ({ data }) => {
      const image = new Image();
      image.src = data;
      await image.decode();
      // The picture may have more pixels than the page has units, depending on the screen, so its
      // height is brought back to a width of 400.
      return Math.round((image.height * 400) / image.width);
    }),
  );
  expect(heights).toEqual([30, 400, 400]);
});

it('sends no page of a note that has been left', async () => {
  const drawing = doSnapshot({ header: null, note: noteOf(block(300), block(300)) });
  // The drawing took its life before its first await, so this ends that life while the pages are
  // still being made.
  noteLives.begin();
  await drawing;
  expect(sent).toEqual([]);
  expect(document.getElementById('__snapshotWrapper__')).toBeNull();
});

async function pixelsOf(data: string) {
  const image = new Image();
  image.src = data;
  await image.decode();
  const canvas = new OffscreenCanvas(image.width, image.height);
  const context = canvas.getContext('2d')!;
  context.drawImage(image, 0, 0);
  const scale = image.width / 400;
  // Takes page coordinates, scales them to the picture's own pixels and leaves out the alpha
  // value.
  return (x: number, y: number) => [...context.getImageData(x * scale, y * scale, 1, 1).data].slice(0, 3);
}

// The points lie in the red block, in its pseudo-element at 300 to 350, on the bare background,
// and in the picture below the 40 pixels of the first block. The last image can't be loaded, yet
// the page must still be sent as a success.
it('draws what the page shows, and leaves a picture out that fails', async () => {
  document.body.style.background = 'rgb(10, 20, 30)';
  const sheet = document.head.appendChild(document.createElement('style'));
  sheet.textContent =
    '.dot::before { content: ""; position: absolute; left: 300px; width: 50px; height: 40px; background: lime }';
  const note = noteOf(
    '<div class="dot" style="position: relative; width: 100px; height: 40px; background: rgb(255, 0, 0)"></div>',
    `<img src="${testPicture()}" style="display: block"/>`,
    '<img src="https://127.0.0.1:1/none.png" style="display: block; width: 50px; height: 20px"/>',
  );
  expect(await doSnapshot({ header: null, note })).toBe(true);
  sheet.remove();
  expect(sent).toMatchObject([{ success: true, pageTotal: 1, pageIndex: 1 }]);
  const at = await pixelsOf(sent[0].data);
  expect([at(50, 20), at(320, 20), at(200, 20), at(10, 50)]).toEqual([
    [255, 0, 0],
    [0, 255, 0],
    [10, 20, 30],
    [0x33, 0x77, 0xdd],
  ]);
  expect(document.getElementById('__snapshotWrapper__')).toBeNull();
});
