import type { Units } from './words';

const isHigh = (unit = '') => unit >= '\ud800' && unit < '\udc00';
const isLow = (unit = '') => unit >= '\udc00' && unit < '\ue000';

export function commonStart(a: Units, b: Units, most: number): number {
  let length = 0;
  while (length < most && a[length] === b[length]) length++;
  return length - Number(length > 0 && isHigh(a[length - 1]));
}

export function commonEnd(a: Units, b: Units, most: number): number {
  let length = 0;
  while (length < most && a[a.length - 1 - length] === b[b.length - 1 - length]) length++;
  return length - Number(length > 0 && isLow(a[a.length - length]));
}

/** The length of what two texts share at the start, and beyond that at the end. No character is cut. */
export function commonEnds(a: Units, b: Units): [start: number, end: number] {
  const most = Math.min(a.length, b.length);
  const start = commonStart(a, b, most);
  return [start, commonEnd(a, b, most - start)];
}
