import type { PositionMap } from './LayoutNode';

/**
 * A tree that grows would push all its branches away from the root. Instead, what most nodes would move by is
 * taken from all of them: those stay where they were drawn, and the few others move.
 */
export function keepPlaces(before: PositionMap, after: PositionMap): void {
  const counts = new Map<number, number>();
  let most = 0;
  let shift = 0;
  for (const [id, { x }] of after) {
    const old = before.get(id);
    if (!old) continue;
    const moved = Math.round((x - old.x) * 100) / 100;
    const count = (counts.get(moved) ?? 0) + 1;
    counts.set(moved, count);
    if (count > most) [most, shift] = [count, moved];
  }
  for (const [id, place] of after) {
    const old = before.get(id);
    const x = place.x - shift;
    place.x = old && Math.abs(x - old.x) < 0.02 ? old.x : x;
  }
}
