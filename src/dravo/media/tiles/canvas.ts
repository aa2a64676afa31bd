import { getDevicePixelRatio } from '../getDevicePixelRatio';

export const rad = (degrees: number): number => (degrees * Math.PI) / 180;

/** A canvas with as many pixels as the screen has; what is drawn on it counts in those of the page. */
export function createCanvas(width: number, height: number, background?: string): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  const ratio = getDevicePixelRatio();
  canvas.width = width * ratio;
  canvas.height = height * ratio;
  canvas.style.width = `${width}px`;
  canvas.style.height = `${height}px`;
  const context = canvas.getContext('2d')!;
  context.scale(ratio, ratio);
  if (background) {
    context.fillStyle = background;
    context.fillRect(0, 0, width, height);
  }
  return canvas;
}

/** Cuts the text until it fits; `keepEnd` leaves that many characters, so that a file keeps its kind. */
export function fitText(
  context: CanvasRenderingContext2D,
  text: string,
  maxWidth: number,
  keepEnd = 0,
): string {
  const fits = (candidate: string) => context.measureText(candidate).width <= maxWidth;
  if (!text || fits(text)) return text;
  const end = keepEnd ? text.slice(-keepEnd) : '';
  // Half a character is none.
  const characters = [...text];
  for (let length = characters.length - Math.max(keepEnd, 4); length > 1; length--) {
    const candidate = `${characters.slice(0, length).join('')}...${end}`;
    if (fits(candidate)) return candidate;
  }
  return `${characters[0]}...${end}`;
}

export function fillText(
  context: CanvasRenderingContext2D,
  text: string | undefined,
  x: number,
  y: number,
  maxWidth: number,
): void {
  if (text) context.fillText(fitText(context, text, maxWidth), x, y);
}

/** The radii go clockwise from the top left corner. Older web views have no `roundRect`. */
export function roundedRect(x: number, y: number, width: number, height: number, radii: number[]): Path2D {
  const [right, bottom] = [x + width, y + height];
  const path = new Path2D();
  path.moveTo(x + radii[0], y);
  path.arcTo(right, y, right, bottom, radii[1]);
  path.arcTo(right, bottom, x, bottom, radii[2]);
  path.arcTo(x, bottom, x, y, radii[3]);
  path.arcTo(x, y, right, y, radii[0]);
  path.closePath();
  return path;
}
