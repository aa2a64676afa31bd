import { isDarkmodeEnabled } from '../../base/store/dravoStoreSelectors';
import { createCanvas, fillText, rad, roundedRect } from '../tiles/canvas';
import { kindOfIcon } from '../tiles/fileKinds';
import { drawKind, drawRing, drawSymbol } from '../tiles/symbols';

export interface CardContent {
  /** The path that names the picture of the file's kind; none while the card is loading. */
  icon?: string;
  line1: string;
  line2: string;
  connectText?: string;
  thumbnail?: HTMLImageElement;
}

export interface Box {
  left: number;
  top: number;
  width: number;
  height: number;
}

type Context = CanvasRenderingContext2D;

/** The control for the card's menu takes this much of its right end. */
export const menuWidth = 40;

const iconSize = 40;

/** The middle of the picture, as a square. */
function renderThumbnail(context: Context, image: HTMLImageElement, x: number, y: number): void {
  const { naturalWidth: width, naturalHeight: height } = image;
  const side = Math.min(width, height);
  context.save();
  context.clip(roundedRect(x, y, iconSize, iconSize, [4, 4, 4, 4]));
  context.drawImage(image, (width - side) / 2, (height - side) / 2, side, side, x, y, iconSize, iconSize);
  context.restore();
}

/** A cloud, in a square of 20: the file is the service's. */
function renderBadge(context: Context, x: number, y: number): void {
  context.save();
  context.translate(x, y);
  context.fillStyle = '#fff';
  context.strokeStyle = '#d3d3d3';
  context.beginPath();
  context.arc(13, 13, 7.5, 0, rad(360));
  context.fill();
  context.stroke();
  context.fillStyle = '#3377dd';
  context.fill(new Path2D('M10 16a2.3 2.3 0 0 1-.2-4.6 3.3 3.3 0 0 1 6.3.4 2.1 2.1 0 0 1-.1 4.2z'));
  context.restore();
}

function renderIcon(context: Context, { icon, thumbnail }: CardContent, height: number): void {
  const [x, y] = [(64 - iconSize) / 2, Math.floor((height - iconSize) / 2)];
  if (!icon) {
    drawRing(context, 32, height / 2, 0.3);
    return;
  }
  if (thumbnail) renderThumbnail(context, thumbnail, x, y);
  else drawKind(context, kindOfIcon(icon), x, y, iconSize);
  renderBadge(context, x + iconSize - 16, y + iconSize - 18);
}

/** A picture of the card, and where on it the text to connect stands. */
export function drawCard(
  content: CardContent,
  { width, height }: { width: number; height: number },
): { src: string; connectBox: Box | null } {
  const { line1, line2, connectText } = content;
  const dark = isDarkmodeEnabled();
  // On a dark page the style sheet gives the ground.
  const canvas = createCanvas(width, height, dark ? undefined : '#fff');
  const context = canvas.getContext('2d')!;
  const write = (text: string, x: number, y: number, colour: string, font: string, room: number) => {
    context.font = font;
    context.fillStyle = colour;
    fillText(context, text, x, y, room);
    return context.measureText(text).width;
  };
  renderIcon(context, content, height);
  drawSymbol(context, 'More', width - 28, height / 2 - 9, 18, '#8e8e93');
  write(line1, 64, 25, dark ? '#dddddd' : '#2e2e2e', '500 14px sans-serif', width - 110);
  const taken = write(line2, 64, 43, dark ? '#a0a0a0' : '#727272', '10px sans-serif', width - 110);
  if (!connectText) return { src: canvas.toDataURL(), connectBox: null };
  const x = 84 + taken;
  const length = write(connectText, x, 43, '#37adfc', '12px sans-serif', 270);
  context.fillRect(x, 46, length, 1);
  return { src: canvas.toDataURL(), connectBox: { left: x - 5, top: 29, width: length + 10, height: 19 } };
}
