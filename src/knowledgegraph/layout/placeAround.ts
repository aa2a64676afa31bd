import type { Bodies } from './bodies';

/**
 * Places for notes without links: rows of them, around the bodies that stand already.
 */
export function placeAround(
  { x, y }: Bodies,
  halfWidths: Float64Array,
  halfHeight: number,
  stretch: number,
): [x: number, y: number][] {
  const widest = halfWidths.reduce((most, width) => Math.max(most, width), 0);
  const seatWidth = 2 * Math.min(widest, 70) + 8;
  const seatHeight = halfHeight * 2 + 14;

  // What stands already fills an ellipse, with the half axes a and b; the seats fill one of the area's shape.
  const half = (values: Float64Array, room: number) =>
    values.reduce((most, value) => Math.max(most, Math.abs(value)), 1) + room;
  const a = half(x, seatWidth);
  const b = half(y, seatHeight);
  let taken = 0;
  for (let i = 0; i < x.length; i++)
    taken = Math.max(taken, Math.hypot(x[i] / (a - seatWidth), y[i] / (b - seatHeight)));
  const away = ([px, py]: [number, number]) => Math.hypot(px / stretch, py * stretch);
  const inner = Math.max(a / stretch, b * stretch) * taken;
  const room = (halfWidths.length * seatWidth * seatHeight * 1.2) / Math.PI;
  const outer = Math.sqrt(inner * inner + room) + seatWidth;
  const rows = Math.ceil(outer / stretch / seatHeight);
  const columns = Math.ceil((outer * stretch) / seatWidth);
  const seats: [number, number][] = [];
  for (let row = -rows; row <= rows; row++) {
    for (let column = -columns; column <= columns; column++) {
      const px = (column + (row & 1) / 2) * seatWidth;
      const py = row * seatHeight;
      if (Math.hypot(px / a, py / b) >= taken) seats.push([px, py]);
    }
  }
  return seats.sort((one, other) => away(one) - away(other)).slice(0, halfWidths.length);
}
