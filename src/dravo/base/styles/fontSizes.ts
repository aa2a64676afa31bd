import type { Client } from '../editor/env';

type Size = string | number | null | undefined;

/** Windows speaks of sizes in points, every other client in pixels. */
let unit: 'px' | 'pt' = 'px';

export function setClient(client: Client): void {
  unit = client === 'win' ? 'pt' : 'px';
}

/** CSS fixes a point at 4/3 pixels. */
const pxsToPts = (pixels: string | number): number => Math.round((Number.parseFloat(String(pixels)) * 3) / 4);

export function prepareSize(size: Size): string {
  if (size === null || size === undefined) return '';
  const text = String(size);
  return Number.isNaN(Number(text)) ? text : text.trim() + unit;
}

const inPoints = (size: string) => (size.indexOf('px') > 0 ? `${pxsToPts(size)}pt` : size);

export function sizeEquals(a: Size, b: Size): boolean {
  const [one, other] = [prepareSize(a), prepareSize(b)];
  return one === other || inPoints(one) === inPoints(other);
}

/** `scale` undoes what shows the text smaller than its size. */
export function getSize(element: Element, scale = 1): number {
  const pixels = Math.floor(Number.parseFloat(getComputedStyle(element).fontSize) * scale + 0.01);
  return unit === 'pt' ? pxsToPts(pixels) : pixels;
}

export const getColor = (element: Element): string => getComputedStyle(element).color;
