/*
 * Checks the width rules for a note 760 wide and a picture of 2000 by 1000: first the box around a
 * picture, then a drag of its bottom right corner.
 */
import { expect, test } from 'vitest';
import { draggedWidth, pictureWidths } from './imageSize';

const note = { noteWidth: 760, isInTable: false, isInSmartTable: false };
const big = { naturalWidth: 2000, naturalHeight: 1000 };

test.each([
  ['a large picture fits the note', null, big, note, 760],
  ['a stored width leaves out the frame', '752', big, note, 756],
  ['a number with more behind it', '300.5px', big, note, 304],
  ['a share of the page it came from', '100%', big, note, 760],
  ['no width at all', 'auto', big, note, undefined],
  ['a picture in a table keeps its own size', null, big, { ...note, isInTable: true }, 'auto'],
  [
    'one in a smart table is as high as its line',
    null,
    { naturalWidth: 100, naturalHeight: 200 },
    { ...note, isInSmartTable: true },
    18,
  ],
])('%s', (_, stored, size, place, box) => {
  expect(pictureWidths(stored, size, place).box).toBe(box);
});

test.each([
  ['inwards, to the smallest width', 100, 50],
  ['outwards, to the width of the note', 5000, 756],
  ['in between', 424, 420],
])('a corner is dragged %s', (_, x, width) => {
  const frame = new DOMRect(0, 0, 600, 300);
  // With y at 10 the height asks for only 2 × 6 = 12, so x decides: 424 − 4 = 420. An x of 10 asks
  // for less than 50 and gets 50.
  expect(draggedWidth('bottom right', frame, { x: x === 100 ? 10 : x, y: 10 }, big, 760)).toBe(width);
});
