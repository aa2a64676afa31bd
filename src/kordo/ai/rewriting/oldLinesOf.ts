import { bestInOrder } from '../../base/document/alignChildren';
import { type Piece, wordsIn } from '../../base/text/words';

/** Capitals and punctuation make no other words. */
export const plainWords = (text: string): string => text.toLowerCase().replace(/[\s\p{P}]+/gu, '');

const worthOf = (words: readonly Piece[]) => words.reduce((sum, { worth }) => sum + worth, 0);

/** How much the words tell that a line shares with another one. */
function worthOfShared(old: readonly Piece[], now: readonly Piece[]): number {
  const left = old.map(({ text }) => text);
  const shared = now.filter(({ text }) => {
    const at = left.indexOf(text);
    if (at >= 0) left.splice(at, 1);
    return at >= 0;
  });
  return worthOf(shared);
}

const likeness = (old: readonly Piece[], now: readonly Piece[]) =>
  worthOfShared(old, now) / Math.max(worthOf(old), worthOf(now), 1);

/** Whether more than half of a line's words are in another one. */
export function isPartOf(text: string, whole: string): boolean {
  const [part, all] = [text, whole].map(line => wordsIn(line.toLowerCase()));
  return 2 * worthOfShared(all, part) > worthOf(part);
}

const range = (from: number, to: number) =>
  Array.from({ length: Math.max(to - from, 0) }, (_, i) => from + i);

/**
 * Between lines that are known, as many others are the old ones there in other words. Where there are more, an old one is
 * that which has most of its words.
 */
function pairBetween(
  found: (number | undefined)[],
  size: number,
  partIn: (old: number, now: number) => number,
): void {
  const known = new Set(found);
  let [start, first] = [0, 0];
  for (const [end, next] of [...found, size].entries()) {
    if (next === undefined) continue;
    const [olds, news] = [range(first, next), range(start, end)];
    if (!olds.some(old => known.has(old))) {
      if (olds.length === news.length) for (const [i, old] of olds.entries()) found[news[i]] = old;
      else if (olds.length < news.length)
        for (const [old, now] of bestInOrder(olds, news, partIn)) found[now] = old;
    }
    [start, first] = [end + 1, next + 1];
  }
}

/**
 * For each line of an answer the old one that it repeats, wherever that stands, or rewrites: the one with which it shares
 * half of the words, or that stands between the same lines.
 */
export function oldLinesOf(olds: readonly string[], news: readonly string[]): (number | undefined)[] {
  const places = new Map<string, number[]>();
  for (const [i, text] of olds.entries()) {
    const words = plainWords(text);
    if (!places.get(words)?.push(i)) places.set(words, [i]);
  }
  const found = news.map(text => places.get(plainWords(text))?.shift());
  const rest = [...places.values()].flat().sort((a, b) => a - b);
  const others = [...news.keys()].filter(i => found[i] === undefined);
  const [oldWords, newWords] = [olds, news].map(lines => lines.map(text => wordsIn(text.toLowerCase())));
  const alike = (old: number, now: number) => {
    const part = likeness(oldWords[old], newWords[now]);
    return part < 0.5 ? 0 : part;
  };
  for (const [old, now] of bestInOrder(rest, others, alike)) found[now] = old;
  const partIn = (old: number, now: number) => {
    const part = worthOfShared(oldWords[old], newWords[now]) / Math.max(worthOf(oldWords[old]), 1);
    return part > 0.5 ? part : 0;
  };
  pairBetween(found, olds.length, partIn);
  // Those that it has put elsewhere, in other words.
  const known = new Set(found);
  const left = rest.filter(old => !known.has(old));
  if (left.length > 100) return found;
  for (const now of news.keys()) {
    if (found[now] !== undefined || !left.length) continue;
    const likest = left.reduce((best, other) => (alike(other, now) > alike(best, now) ? other : best));
    if (alike(likest, now)) found[now] = left.splice(left.indexOf(likest), 1)[0];
  }
  // Or in more words. Where it has fewer lines, one may be about several.
  const unknown = [...news.keys()].filter(now => found[now] === undefined);
  if (left.length <= unknown.length)
    for (const [old, now] of bestInOrder(left, unknown, partIn)) found[now] = old;
  return found;
}
