/*
 * Paints a link card on a canvas and returns it as a data URL, with the box of the connect text if
 * there is one. The box is in canvas pixels, so a caller has to scale a click to the card's drawn
 * size before comparing.
 */
import { createCanvas, fitText } from '../tiles/canvas';
import { drawFile } from '../tiles/drawTile';

export interface CardContent {
  /** Tells the file's kind. */
  filename: string;
  line1: string;
  line2: string;
  connectText?: string;
}

export interface Box {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** The control for the card's menu takes this much of its right end. */
export const menuWidth = 40;

/** A picture of the card, and where on it the text to connect stands. */
export function drawCard(
  { filename, line1, line2, connectText }: CardContent,
  { width, height }: { width: number; height: number },
): { src: string; connectBox: Box | null } {
  const canvas = createCanvas(width, height, '#fff');
  const context = canvas.getContext('2d')!;
  // The font has to be set first, since both the fitting and the measuring of the text go by it.
  const write = (text: string, x: number, y: number, colour: string, font: string, room: number) => {
    context.font = font;
    context.fillStyle = colour;
    context.fillText(fitText(context, text, room), x, y);
    return context.measureText(text).width;
  };
  // Centres the 36 pixel file picture: a card 55 high puts it at 9, one 60 high at 12.
  drawFile(context, filename, 14, Math.floor((height - 36) / 2), 36);
  write(line1, 64, 25, '#2e2e2e', '500 14px sans-serif', width - 110);
  const taken = write(line2, 64, 43, '#727272', '10px sans-serif', width - 110);
  context.fillStyle = '#8e8e93';
  for (const dot of [-6, 0, 6]) context.fillRect(width - 20, height / 2 + dot - 1, 3, 3);
  if (!connectText) return { src: canvas.toDataURL(), connectBox: null };
  // The second line starts at 64, so this leaves a gap of 20 after it. If that line is 60 wide,
  // the text starts at 144 and its box at 139, five pixels wider on either side.
  const x = 84 + taken;
  const length = write(connectText, x, 43, '#37adfc', '12px sans-serif', 270);
  context.fillRect(x, 46, length, 1);
  return { src: canvas.toDataURL(), connectBox: { left: x - 5, top: 29, width: length + 10, height: 19 } };
}
