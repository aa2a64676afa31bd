import { bestInOrder } from '../document/alignChildren';
import { commonEnd, commonEnds, commonStart } from './commonEnds';
import { charactersIn, type Piece, type Units, wordsIn } from './words';

/** A stretch of an old text, and the stretch of the new one that takes its place. */
export interface TextEdit {
  from: number;
  to: number;
  newFrom: number;
  newTo: number;
}

export type Stretch = Pick<TextEdit, 'from' | 'to'>;

/** All that two texts don't share at their start and end, as one change. */
export function wholeEdit(before: Units, after: Units): TextEdit {
  const [head, tail] = commonEnds(before, after);
  return { from: head, to: before.length - tail, newFrom: head, newTo: after.length - tail };
}

/** What two texts share, and where it stands in each. */
export interface Shared {
  from: number;
  newFrom: number;
  size: number;
}

/** Fewer letters than these may be the same by chance, be they anywhere or whole words. */
const leastKept = 5;
const leastWord = 3;

const mostComparisons = 200_000;

/** How many pieces may still be compared, one run after the other. */
interface Patience {
  left: number;
}

/** The longest run of pieces that both have, wherever it stands in them, unless it tells less than `least`. */
export function commonRun(
  olds: readonly Piece[],
  nows: readonly Piece[],
  least = leastWord,
  patience?: Patience,
): (Shared & { start: number; newStart: number; count: number }) | undefined {
  const places = new Map<string, number[]>();
  for (const [j, { text, worth }] of nows.entries())
    if (worth && !places.get(text)?.push(j)) places.set(text, [j]);
  let best: ReturnType<typeof commonRun>;
  let comparisons = 0;
  /** What stands alike before here, by its end in the new text. */
  let runs = new Map<number, { count: number; size: number; worth: number }>();
  for (const [i, { text, size, worth }] of olds.entries()) {
    if (comparisons > mostComparisons) break;
    const longer: typeof runs = new Map();
    // A blank only goes on with what stands before it.
    const ends = worth
      ? (places.get(text) ?? [])
      : [...runs.keys()].map(j => j + 1).filter(j => nows[j]?.text === text);
    comparisons += ends.length;
    for (const j of ends) {
      const before = runs.get(j - 1) ?? { count: 0, size: 0, worth: 0 };
      const run = { count: before.count + 1, size: before.size + size, worth: before.worth + worth };
      longer.set(j, run);
      if (run.size <= (best?.size ?? 0) || run.worth < least) continue;
      const [start, newStart] = [i + 1 - run.count, j + 1 - run.count];
      best = { ...run, start, newStart, from: olds[start].at, newFrom: nows[newStart].at };
    }
    runs = longer;
  }
  if (patience) patience.left -= comparisons + olds.length + nows.length;
  // Nor does it begin one, but it belongs to what stands behind it.
  while (best?.start && best.newStart && olds[best.start - 1].text === nows[best.newStart - 1].text) {
    const [{ at, size }, { at: newAt }] = [olds[--best.start], nows[--best.newStart]];
    best = { ...best, from: at, newFrom: newAt, size: best.size + size, count: best.count + 1 };
  }
  return best;
}

/**
 * The shortest runs of pieces that tell enough. Texts have a run in common if they share one of these: that takes no
 * comparing of each text with each.
 */
export const tellingRuns = (pieces: readonly Piece[], least = leastWord): string[] =>
  [...pieces.keys()].flatMap(i => tellingRun(pieces, i, least) ?? []);

function tellingRun(pieces: readonly Piece[], start: number, least: number): string | undefined {
  let [text, worth, end] = ['', 0, start];
  while (pieces[start].worth && worth < least && end < pieces.length) {
    text += pieces[end].text;
    worth += pieces[end++].worth;
  }
  return worth < least ? undefined : text;
}

/** What stays of a text, read from its start on: behind each change it goes on with the nearest run that both have. */
function sharedInTurn(olds: readonly Piece[], nows: readonly Piece[], least: number): Shared[] {
  /** Where each run stands in the new text, the last place first. */
  const places = new Map<string, number[]>();
  for (let j = nows.length - 1; j >= 0; j--) {
    const run = tellingRun(nows, j, least);
    if (run && !places.get(run)?.push(j)) places.set(run, [j]);
  }
  const nextPlace = (run: string | undefined, from: number) => {
    const known = (run && places.get(run)) || [];
    while (known.length && known.at(-1)! < from) known.pop();
    return known.at(-1);
  };
  const shared: Shared[] = [];
  let [old, now] = [0, 0];
  for (;;) {
    let [start, newStart, nearest] = [olds.length, nows.length, Number.POSITIVE_INFINITY];
    for (let i = old; i < olds.length && i - old < nearest; i++) {
      const j = nextPlace(tellingRun(olds, i, least), now);
      if (j !== undefined && i - old + j - now < nearest)
        [start, newStart, nearest] = [i, j, i - old + j - now];
    }
    if (start === olds.length) return shared;
    while (start > old && newStart > now && olds[start - 1].text === nows[newStart - 1].text) {
      start--;
      newStart--;
    }
    [old, now] = [start, newStart];
    while (old < olds.length && now < nows.length && olds[old].text === nows[now].text) {
      old++;
      now++;
    }
    const { at, size } = olds[old - 1];
    shared.push({ from: olds[start].at, newFrom: nows[newStart].at, size: at + size - olds[start].at });
  }
}

/** A word that was corrected, or has another ending, is still that word: most of it stands at its ends. */
function alikeEnds({ text: old }: Piece, { text: now }: Piece): [start: number, end: number] {
  const [start, end] = commonEnds(old, now);
  const isSame = start + end >= leastWord && 2 * (start + end) > Math.min(old.length, now.length);
  return isSame ? [start, end] : [0, 0];
}

function sharedWords(olds: readonly Piece[], nows: readonly Piece[]): Shared[] {
  const [some, others] = [olds, nows].map(pieces =>
    [...pieces.keys()].filter(i => pieces[i].size >= leastWord),
  );
  const likeness = (i: number, j: number) => {
    const [a, b] = [olds[i].text, nows[j].text];
    if (a[0] !== b[0] && a.at(-1) !== b.at(-1)) return 0;
    const [start, end] = alikeEnds(olds[i], nows[j]);
    return start + end;
  };
  return bestInOrder(some, others, likeness).flatMap(([i, j]) => {
    const [old, now] = [olds[i], nows[j]];
    const [start, end] = alikeEnds(old, now);
    return [
      { from: old.at, newFrom: now.at, size: start },
      { from: old.at + old.size - end, newFrom: now.at + now.size - end, size: end },
    ];
  });
}

/**
 * What stays of a text: the longest run that both have, and so on beside it: a sentence that was dragged passes all
 * others. Of a long text that has changed at a thousand places, as when all commas are replaced, each of these would be
 * looked for in the whole.
 */
function sharedIn(
  olds: readonly Piece[],
  nows: readonly Piece[],
  least: number,
  patience: Patience = { left: 10 * mostComparisons },
): Shared[] {
  if (patience.left < 0) return sharedInTurn(olds, nows, least);
  const run = commonRun(olds, nows, least, patience);
  if (!run) return least === leastWord ? sharedWords(olds, nows) : [];
  const { start, newStart, count } = run;
  return [
    ...sharedIn(olds.slice(0, start), nows.slice(0, newStart), least, patience),
    run,
    ...sharedIn(olds.slice(start + count), nows.slice(newStart + count), least, patience),
  ];
}

/** What comes and goes between that which stays. */
export function editsBetween(shared: readonly Shared[], size: number, newSize: number): TextEdit[] {
  const edits: TextEdit[] = [];
  let [from, newFrom] = [0, 0];
  for (const next of [...shared.filter(({ size }) => size), { from: size, newFrom: newSize, size: 0 }]) {
    if (next.from > from || next.newFrom > newFrom)
      edits.push({ from, to: next.from, newFrom, newTo: next.newFrom });
    [from, newFrom] = [next.from + next.size, next.newFrom + next.size];
  }
  return edits;
}

/**
 * A letter that is typed over a selection is new, though the selection began with the same one: another may be
 * deleting that in this moment.
 */
function typedOver(
  before: Units,
  after: Units,
  caret: number,
  { from, to }: Stretch,
): TextEdit[] | undefined {
  const behind = after.length - caret;
  const end = before.length;
  // The rest of another line has come here, though it may end like this one did. It stands behind all that was here:
  // others may be writing there, and what was deleted may come back.
  const common = commonStart(before, after, Math.min(before.length, after.length));
  if (from > 0 && to > end && caret >= from && common >= from)
    return [
      { from, to: end, newFrom: from, newTo: caret },
      { from: end, to: end, newFrom: caret, newTo: after.length },
    ];
  // Where whole lines went, what stands behind the caret tells how much of this one did.
  const last = from || to <= end ? Math.min(to, end) : end - behind;
  // A phone, or the clipboard, writes several letters at once. Few of them may be the same by chance.
  const isOther = () =>
    caret - from < leastKept ||
    !commonRun(charactersIn(before, from, last), charactersIn(after, from, caret), leastKept);
  const isTyped = caret > from && behind === end - last && isOther();
  if (!isTyped || commonStart(before, after, from) < from || commonEnd(before, after, behind) < behind)
    return;
  return [{ from, to: last, newFrom: from, newTo: caret }];
}

/**
 * What makes one text of another where somebody writes. `selected` is what was selected in the old one. Where it could
 * be said in several ways, as when a blank is typed beside a blank, the change ends at the caret: others who write
 * at the same time hold on to the letters that stay.
 */
export function typedEdits(before: Units, after: Units, caret: number, selected?: Stretch): TextEdit[] {
  const typed = selected && typedOver(before, after, caret, selected);
  if (typed) return typed;
  const most = Math.min(before.length, after.length);
  let [start, end] = commonEnds(before, after);
  const atEnd = commonEnd(before, after, most);
  const behindCaret = after.length - caret;
  if (behindCaret <= atEnd && start >= most - behindCaret) [start, end] = [most - behindCaret, behindCaret];
  else if (start < most && atEnd === most) [start, end] = [0, most];
  const editsOf = (piecesIn: (text: Units) => Piece[], least: number) => {
    const shared = [
      { from: 0, newFrom: 0, size: start },
      ...sharedIn(piecesIn(before), piecesIn(after), least),
      { from: before.length - end, newFrom: after.length - end, size: end },
    ];
    return editsBetween(shared, before.length, after.length);
  };
  const wordsBetween = (text: Units) =>
    wordsIn(text.slice(start, text.length - end)).map(piece => ({ ...piece, at: start + piece.at }));
  // A sign or a word that was replaced everywhere wasn't typed: the short phrases between stay.
  const replaced = start + end < most ? editsOf(wordsBetween, leastWord) : [];
  const saysOf = ({ from, to, newFrom, newTo }: TextEdit) =>
    JSON.stringify([before.slice(from, to), after.slice(newFrom, newTo)]);
  if (replaced.length > 1 && new Set(replaced.map(saysOf)).size === 1) return replaced;
  return editsOf(text => charactersIn(text, start, text.length - end), leastKept);
}

/** What makes one text of another, whoever wrote it: words that are in both stay, and others come and go as a whole. */
export function textEdits(before: Units, after: Units): TextEdit[] {
  const [olds, nows] = [before, after].map(wordsIn);
  const most = Math.min(olds.length, nows.length);
  let [start, end] = [0, 0];
  while (start < most && olds[start].text === nows[start].text) start++;
  while (start + end < most && olds.at(-1 - end)!.text === nows.at(-1 - end)!.text) end++;
  const between = (pieces: Piece[]) => pieces.slice(start, pieces.length - end);
  const [at, newAt] = [olds, nows].map(pieces => pieces.at(-end));
  const shared = [
    { from: 0, newFrom: 0, size: olds[start]?.at ?? before.length },
    ...sharedIn(between(olds), between(nows), leastWord),
    ...(end ? [{ from: at!.at, newFrom: newAt!.at, size: before.length - at!.at }] : []),
  ];
  const edits = editsBetween(shared, before.length, after.length);
  // Something may have come into a word, or gone from it, that is no letter.
  const whole = wholeEdit(before, after);
  const fewest = Math.max(before.length - after.length, 0);
  const removed = edits.reduce((sum, { from, to }) => sum + to - from, 0);
  return whole.to - whole.from > fewest || removed <= fewest ? edits : [whole];
}

/** Where a place of a text is after these changes: behind what has taken the place of the letters around it. */
export function placeAfter(edits: readonly TextEdit[], at: number, isStart = false): number {
  let shift = 0;
  for (const { from, to, newTo } of edits) {
    if (isStart ? from > at : from >= at) break;
    if (to > at) return newTo;
    shift = newTo - to;
  }
  return at + shift;
}
