export type Pair = [old: number, now: number];

/** Beyond so many differences the search costs more than it saves. */
const mostEdits = 1500;

/** The shortest way from one list to the other, found by trying ever more edits. */
function searchPairs(olds: readonly string[], nows: readonly string[]): Pair[] {
  if (!olds.length || !nows.length) return [];
  /** For each number of edits, how far into the old list each diagonal gets. */
  const reached: Int32Array[] = [];
  const comesFromAbove = (edits: number, i: number) =>
    i === 0 || (i < edits && reached[edits - 1][i - 1] < reached[edits - 1][i]);
  const startOf = (edits: number, i: number) =>
    edits && (comesFromAbove(edits, i) ? reached[edits - 1][i] : reached[edits - 1][i - 1] + 1);

  function wayBack(last: number): Pair[] {
    const pairs: Pair[] = [];
    for (let edits = reached.length - 1, i = last; edits >= 0; edits--) {
      const diagonal = 2 * i - edits;
      for (let old = reached[edits][i] - 1; old >= startOf(edits, i); old--)
        pairs.push([old, old - diagonal]);
      if (edits && !comesFromAbove(edits, i)) i--;
    }
    return pairs.reverse();
  }

  for (let edits = 0; edits <= mostEdits; edits++) {
    const row = new Int32Array(edits + 1);
    reached.push(row);
    for (let i = 0; i <= edits; i++) {
      const diagonal = 2 * i - edits;
      let old = startOf(edits, i);
      while (old < olds.length && olds[old] === nows[old - diagonal]) old++;
      row[i] = old;
      if (old >= olds.length && old - diagonal >= nows.length) return wayBack(i);
    }
  }
  return [];
}

/**
 * How many keys two lists share at the start, and beyond those at the end. With `atEnd`, only so many at the end
 * can be shared, and those count first.
 */
export function sharedEnds(olds: readonly string[], nows: readonly string[], atEnd = 0): [number, number] {
  const most = Math.min(olds.length, nows.length);
  let [start, end] = [0, 0];
  const growEnd = (limit: number) => {
    while (end < limit && olds[olds.length - 1 - end] === nows[nows.length - 1 - end]) end++;
  };
  growEnd(Math.min(atEnd, most));
  while (start < most - end && olds[start] === nows[start]) start++;
  if (!atEnd) growEnd(most - start);
  return [start, end];
}

/** The most equal keys of two lists that keep their order. */
export function commonPairs(olds: readonly string[], nows: readonly string[]): Pair[] {
  const [start, end] = sharedEnds(olds, nows);
  const between = searchPairs(olds.slice(start, olds.length - end), nows.slice(start, nows.length - end));
  return [
    ...Array.from({ length: start }, (_, i): Pair => [i, i]),
    ...between.map(([old, now]): Pair => [old + start, now + start]),
    ...Array.from({ length: end }, (_, i): Pair => [olds.length - end + i, nows.length - end + i]),
  ];
}

/** A stretch of an old list, and the stretch of the new one that stands in its place. */
export interface Gap {
  from: number;
  to: number;
  newFrom: number;
  newTo: number;
}

/** What lies between the pairs. */
export function gapsBetween(pairs: readonly Pair[], oldLength: number, newLength: number): Gap[] {
  const gaps: Gap[] = [];
  let [from, newFrom] = [0, 0];
  for (const [to, newTo] of [...pairs, [oldLength, newLength]]) {
    if (to > from || newTo > newFrom) gaps.push({ from, to, newFrom, newTo });
    [from, newFrom] = [to + 1, newTo + 1];
  }
  return gaps;
}
