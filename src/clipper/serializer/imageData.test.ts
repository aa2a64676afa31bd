/*
 * Draws a four-coloured picture, loads it at a chosen display size, passes it through `imageData`
 * and loads the result again to compare its size and colours. The address handed over is only a
 * name on the page's own origin, apart from the image's real source: its origin lets the drawing
 * happen, and its ending picks JPEG or PNG.
 */
import { expect, onTestFinished, test } from 'vitest';
import { imageData } from './imageData';

const quarters = [
  [0, 0],
  [1, 0],
  [0, 1],
  [1, 1],
];
const colours = ['#f00', '#0f0', '#00f', '#ff0'];

function canvasOf(width: number, height: number) {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  return { canvas, pen: canvas.getContext('2d')! };
}

/**
 * Waits for decoding, since `imageData` hands back the bare address while the natural size is
 * still zero.
 */
async function load(src: string, ...size: number[]): Promise<HTMLImageElement> {
  const image = new Image(...size);
  image.src = src;
  await image.decode();
  return image;
}

/** A picture with a colour of its own in each quarter. */
function drawing(width: number, height: number): string {
  const { canvas, pen } = canvasOf(width, height);
  for (const [i, [x, y]] of quarters.entries()) {
    pen.fillStyle = colours[i];
    pen.fillRect((x * width) / 2, (y * height) / 2, width / 2, height / 2);
  }
  return canvas.toDataURL();
}

function coloursOf(image: HTMLImageElement): string[] {
  const { naturalWidth: width, naturalHeight: height } = image;
  const { pen } = canvasOf(width, height);
  pen.drawImage(image, 0, 0);
  const digits = (x: number, y: number) => [...pen.getImageData(x, y, 1, 1).data.slice(0, 3)];
  // Samples the middle of each quarter, x = 15 and 45 at a width of 60, and rounds each channel to
  // f or 0, so small losses from JPEG don't matter.
  return quarters.map(
    ([x, y]) =>
      `#${digits(((x + 0.5) * width) / 2, ((y + 0.5) * height) / 2)
        .map(value => (value > 127 ? 'f' : '0'))
        .join('')}`,
  );
}

test.each([
  ['as large as it is', 'a.png', 60, false, 60],
  ['smaller', 'a.png', 30, false, 30],
  ['larger', 'a.jpg', 120, false, 120],
  ['smaller, and is wanted in full', 'a.jpg', 30, true, 60],
])('a picture that the page shows %s is clipped whole', async (_, name, shown, inFull, width) => {
  const image = await load(drawing(60, 40), shown, (shown * 2) / 3);
  const clipped = await load(imageData(image, `${location.origin}/${name}`, inFull, window));
  expect([clipped.naturalWidth, clipped.naturalHeight]).toEqual([width, (width * 2) / 3]);
  expect(coloursOf(clipped)).toEqual(colours);
});

test('a picture that the page crops is clipped in its own shape', async () => {
  const image = await load(drawing(60, 40), 20, 20);
  const clipped = await load(imageData(image, `${location.origin}/a.png`, false, window));
  // The scales are 20/60 and 20/40; the larger, 0.5, turns 60 by 40 into 30 by 20.
  expect([clipped.naturalWidth, clipped.naturalHeight]).toEqual([30, 20]);
  expect(coloursOf(clipped)).toEqual(colours);
});

test('a page may name a picture like what makes elements', async () => {
  const image = await load(drawing(60, 40));
  // From here `document.createElement` yields this image, so the drawing must be made before.
  const named = document.body.appendChild(new Image());
  onTestFinished(() => named.remove());
  named.name = 'createElement';
  expect(imageData(image, `${location.origin}/a.png`, false, window)).toMatch(/^data:/);
});
