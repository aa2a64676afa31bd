import type { Bodies } from './bodies';

/**
 * Places for notes without links: rows of them, around the bodies that stand already.
 *
 * The layout thread gets this function as source text: it must use nothing from outside itself.
 */
export function placeAround(
  { x, y }: Bodies,
  halfWidths: Float64Array,
  halfHeight: number,
  stretch: number,
): [x: number, y: number][] {
  const isFirst = x.length === 0;
  const half = (values: Float64Array) =>
    values.reduce((most, value) => Math.max(most, Math.abs(value)), halfHeight);
  const a = isFirst ? stretch : half(x);
  const b = isFirst ? 1 / stretch : half(y);
  // 1 on the ellipse with the half axes a and b.
  const reach = (px: number, py: number) => Math.hypot(px / a, py / b);
  const widest = halfWidths.reduce((most, width) => Math.max(most, width), 0);
  const seatWidth = 2 * Math.min(widest, 70) + 8;
  const seatHeight = halfHeight * 2 + 14;
  let taken = 0;
  for (let i = 0; i < x.length; i++) taken = Math.max(taken, reach(x[i], y[i]));
  if (!isFirst) taken += (seatWidth + halfHeight) / Math.min(a, b);
  const room = (halfWidths.length * seatWidth * seatHeight * 1.2) / (Math.PI * a * b);
  const edge = Math.sqrt(taken * taken + room) + seatWidth / Math.min(a, b);
  const rows = Math.ceil((edge * b) / seatHeight);
  const columns = Math.ceil((edge * a) / seatWidth);
  const seats: [number, number][] = [];
  for (let row = -rows; row <= rows; row++) {
    for (let column = -columns; column <= columns; column++) {
      const px = (column + (row & 1) / 2) * seatWidth;
      const py = row * seatHeight;
      if (reach(px, py) >= taken) seats.push([px, py]);
    }
  }
  return seats.sort((one, other) => reach(...one) - reach(...other)).slice(0, halfWidths.length);
}
