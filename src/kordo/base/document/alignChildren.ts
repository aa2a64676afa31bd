/** An old child and the new one that it stands for, by their indices. */
export type Pair = [old: number, now: number];

/** The most pairs that keep their order; they come in the order of the new children. */
export function longestInOrder(pairs: readonly Pair[]): Pair[] {
  const ends: number[] = [];
  const before = pairs.map(([old], i) => {
    let [low, high] = [0, ends.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (pairs[ends[middle]][0] < old) low = middle + 1;
      else high = middle;
    }
    ends[low] = i;
    return low ? ends[low - 1] : -1;
  });
  const found: Pair[] = [];
  for (let i = ends.at(-1) ?? -1; i >= 0; i = before[i]) found.push(pairs[i]);
  return found.reverse();
}

/** More pairs than these aren't compared each with each, but in turn. */
export const mostComparisons = 10_000;

/** The pairs in order whose likeness adds up to the most. Children without likeness are never paired. */
export function bestInOrder(
  olds: readonly number[],
  nows: readonly number[],
  likeness: (old: number, now: number) => number,
): Pair[] {
  if (olds.length * nows.length > mostComparisons) {
    const inTurn = olds.slice(0, nows.length).map((old, i): Pair => [old, nows[i]]);
    return inTurn.filter(pair => likeness(...pair) > 0);
  }
  const best = Array.from({ length: olds.length + 1 }, () => new Float64Array(nows.length + 1));
  const alike = olds.map(old => nows.map(now => likeness(old, now)));
  for (let i = olds.length - 1; i >= 0; i--)
    for (let j = nows.length - 1; j >= 0; j--)
      best[i][j] = Math.max(best[i + 1][j], best[i][j + 1], alike[i][j] + best[i + 1][j + 1]);
  const pairs: Pair[] = [];
  for (let i = 0, j = 0; i < olds.length && j < nows.length; ) {
    if (alike[i][j] > 0 && best[i][j] === alike[i][j] + best[i + 1][j + 1])
      pairs.push([olds[i++], nows[j++]]);
    else if (best[i][j] === best[i + 1][j]) i++;
    else j++;
  }
  return pairs;
}
