import { commonPairs, gapsBetween, sharedEnds } from '../../common/data/commonPairs';

/** What somebody has deleted of a text, what they have written before each of its letters, and where that ends now. */
function changesIn(base: string[], now: string[]) {
  const written = new Array<string>(base.length + 1).fill('');
  const deleted = new Set<number>();
  const ends = new Set<number>();
  for (const { from, to, newFrom, newTo } of gapsBetween(commonPairs(base, now), base.length, now.length)) {
    written[from] = now.slice(newFrom, newTo).join('');
    for (let at = from; at < to; at++) deleted.add(at);
    ends.add(newTo);
  }
  return { written, deleted, ends, cost: written.join('').length + 2 * deleted.size };
}

/** Fewer letters may be in both by chance. */
const leastHeard = 3;

/** Both hold, each once: what one has heard of the other is in both. */
function both(one: string, other: string, isOtherFirst: boolean): string {
  const [long, short] = one.length < other.length ? [other, one] : [one, other];
  const isHeard = short.length >= leastHeard ? long.includes(short) : !isOtherFirst && long.endsWith(short);
  if (long.startsWith(short) || isHeard) return long;
  const letters = Array.from(one);
  const [start] = sharedEnds(letters, Array.from(other));
  const same = letters.slice(0, start).join('');
  const rests = [other, one].map(text => text.slice(same.length));
  const [first, second] = isOtherFirst ? rests : rests.sort();
  // The first may end with what the second began with a moment ago.
  let heard = Math.min(first.length, second.length);
  while (!first.endsWith(second.slice(0, heard))) heard--;
  return same + first + second.slice(heard);
}

/**
 * Two people have written in one title at a time, and each only tells the whole of it. The other one began with what
 * is nearest to their text of all that the title has been. If that was `heard` of them, they go on with their own word
 * where they were writing, and nowhere else. Adds to `heard` what they tell now.
 */
export function joinTitles(
  known: Set<string>,
  shown: string,
  other: string,
  heard: Map<string, Set<number>>,
): string {
  const [mine, theirs] = [Array.from(shown), Array.from(other)];
  const versions = Array.from(known, title => ({
    base: Array.from(title),
    ...changesIn(Array.from(title), theirs),
  }));
  const { base, written, deleted, ends } = versions.reduce((best, each) =>
    each.cost < best.cost ? each : best,
  );
  const own = changesIn(base, mine);
  const places = heard.get(base.join(''));
  heard.set(other, ends);
  return written
    .map((text, at) => {
      const isKept = at < base.length && !deleted.has(at) && !own.deleted.has(at);
      return both(own.written[at], text, places?.has(at) === true) + (isKept ? base[at] : '');
    })
    .join('');
}

/** The caret stays behind the letter that it was behind, whatever others write before or after that. */
export function placeAfter(before: string, now: string, caret: number): number {
  const pairs = commonPairs(before.split(''), now.split(''));
  const last = pairs.findLast(([letter]) => letter < caret);
  return last ? last[1] + 1 : (pairs[0]?.[1] ?? now.length);
}
