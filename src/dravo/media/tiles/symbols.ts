/*
 * Paints the small pictures on the tiles: line symbols, file sheets with a label, and the progress
 * ring. Symbols and sheets are paths in a fixed square that is moved and scaled to the place asked
 * for, with the context put back afterwards. The ring is drawn straight in the caller's
 * coordinates.
 */
import { rad } from './canvas';
import type { FileKind } from './fileKinds';

type Context = CanvasRenderingContext2D;

export const family = 'BlinkMacSystemFont, "Helvetica Neue", Helvetica, Arial, sans-serif';

/** Each in a square of 16. */
const symbols = {
  Annotation: 'M3 13l1-4 7-7 3 3-7 7zM9 4l3 3',
  Play: 'M4 2l10 6-10 6z',
  Preview: 'M1 8c4-6 10-6 14 0-4 6-10 6-14 0zM8 6a2 2 0 1 0 0 4 2 2 0 0 0 0-4z',
  Download: 'M8 2v8M4 7l4 4 4-4M2 14h12',
  Ai: 'M8 1l1.8 5.2L15 8l-5.2 1.8L8 15l-1.8-5.2L1 8l5.2-1.8z',
  AudioToText: 'M2 5v6M5 3v10M9 5h5M9 8h5M9 11h3',
  More: 'M8 2.4v.2M8 7.9v.2M8 13.4v.2',
  Open: 'M7 3H3v10h10V9M10 2h4v4M14 2L8 8',
  DeepFind: 'M7 2a5 5 0 1 0 0 10A5 5 0 0 0 7 2zM11 11l4 4',
};

export function drawSymbol(
  context: Context,
  name: keyof typeof symbols,
  x: number,
  y: number,
  size: number,
  colour: string,
): void {
  context.save();
  context.translate(x, y);
  // The scale applies to the line width too: at size 20 a line of 1.3 comes out 1.625 wide.
  context.scale(size / 16, size / 16);
  context.strokeStyle = colour;
  // The dots of More are strokes just 0.2 long; the round caps and the thicker line turn them into
  // dots.
  context.lineWidth = name === 'More' ? 2.6 : 1.3;
  context.lineJoin = 'round';
  context.lineCap = 'round';
  context.stroke(new Path2D(symbols[name]));
  context.restore();
}

/** The picture for a kind of file. */
export function drawKind(
  context: Context,
  { label, colour }: Pick<FileKind, 'label' | 'colour'>,
  x: number,
  y: number,
  size: number,
): void {
  // Besides the position, this guards the caller's font, alignment and fill colour, all of which
  // change below.
  context.save();
  context.translate(x, y);
  context.scale(size / 40, size / 40);
  context.fillStyle = colour;
  context.fill(new Path2D('M9 2h15l9 9v24a3 3 0 0 1-3 3H9a3 3 0 0 1-3-3V5a3 3 0 0 1 3-3z'));
  context.fillStyle = 'rgba(255, 255, 255, 0.45)';
  context.fill(new Path2D('M24 2l9 9h-7a2 2 0 0 1-2-2z'));
  context.fillStyle = '#fff';
  // Three letters such as PDF need the smaller font to fit on the sheet; one or two get 14.
  context.font = `700 ${label.length > 2 ? 10 : 14}px ${family}`;
  context.textAlign = 'center';
  // The sheet reaches from 6 to 33, so its middle is 19.5, not 20.
  context.fillText(label, 19.5, 28);
  context.restore();
}

export const drawError = (context: Context, x: number, y: number, size: number): void =>
  drawKind(context, { label: '!', colour: '#c9453f' }, x, y, size);

/** What is still to come is light. */
export function drawRing(context: Context, x: number, y: number, progress: unknown): void {
  // Takes numbers and numeric strings; what is missing or not a number becomes 0, and the rest is
  // held between 0 and 1.
  const done = Math.min(Math.max(Number(progress) || 0, 0), 1);
  // The fill colour isn't restored, so whatever is drawn after the ring has to set its own.
  context.fillStyle = '#a1a1a1';
  context.beginPath();
  context.arc(x, y, 14, 0, rad(360));
  context.fill();
  if (done === 1) return;
  context.fillStyle = '#dedede';
  context.beginPath();
  context.moveTo(x, y);
  // Angles count clockwise from the right, so -90 is the top. At 0.25 the light part runs from 0
  // to 270 degrees, which leaves the first quarter after the top dark; at 0 it goes all the way
  // round.
  context.arc(x, y, 14, rad(360 * done - 90), rad(270));
  context.fill();
}
