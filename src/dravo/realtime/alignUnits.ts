import { commonPairs, type Gap, gapsBetween, sharedEnds } from '../../common/data/commonPairs';
import { type Block, lineBounds, type Unit } from './units';

/** For each new unit the index of the old one that it is; -1 for one that is new. */
export type Alignment = Int32Array;

export interface Hints<Each> {
  /** What tells a line from others that read the same. */
  lineKey?: (end: Each, endBefore: Each | undefined) => string;
  objectKey?: (object: Each) => string;
  /** Whether an old unit was written over: a new one that reads the same is another. */
  isReplaced?: (unit: Each) => boolean;
  /** Before which new unit the caret stands: a change that could be told in several ways ends there. */
  caret?: number;
}

const endKey = '\u2029';
/** No line becomes a rule: words whose own line somebody has deleted stand before the rule that follows. */
const ruleKey = '\u2028';
const goneKey = '\0';
const movedKey = '\u0001';

const rowOf = (end: Unit | undefined) => end?.path.findLast(({ tag }) => tag === 'tr');

/** Empty cells differ only in where they stand. */
const placeInTable = (end: Unit, endBefore: Unit | undefined) =>
  rowOf(end) ? (rowOf(end) === rowOf(endBefore) ? 'cell' : 'row') : '';

/** Where each word, and each unit between words, begins; and where the last stops. */
function wordBounds(keys: readonly string[]): number[] {
  const isInWord = keys.map(key => /^[\p{L}\p{N}]$/u.test(key) && key < '\u2e80');
  return [...keys.keys(), keys.length].filter(i => !(isInWord[i] && isInWord[i - 1]));
}

const piecesOf = (keys: readonly string[], bounds: readonly number[]) =>
  bounds.slice(1).map((end, i) => keys.slice(bounds[i], end).join(''));

/** Finds the units that have stayed: whole lines first, then the ends of what is left, then words. */
export function alignUnits<Each extends Unit>(
  olds: readonly Each[],
  nows: readonly Each[],
  { lineKey = placeInTable, objectKey = ({ value }) => value, isReplaced, caret = -1 }: Hints<Each> = {},
): Alignment {
  const alignment = new Int32Array(nows.length).fill(-1);
  // The browser turns one kind of blank into the other as one types.
  const keyOf = (unit: Each) =>
    unit.kind === 'letter'
      ? unit.value.replace('\u00a0', ' ')
      : unit.kind === 'end'
        ? unit.path.at(-1)?.tag === 'hr'
          ? ruleKey
          : endKey
        : objectKey(unit);
  const [oldKeys, newKeys] = [
    olds.map(unit => (isReplaced?.(unit) ? goneKey : keyOf(unit))),
    nows.map(keyOf),
  ];
  const keep = (from: number, newFrom: number, length: number) => {
    for (let i = 0; i < length; i++)
      if (olds[from + i]?.kind === nows[newFrom + i].kind) alignment[newFrom + i] = from + i;
  };

  function alignWords({ from, to, newFrom, newTo }: Gap): void {
    const behindCaret = caret >= newFrom && caret <= newTo ? newTo - caret : 0;
    const [start, end] = sharedEnds(oldKeys.slice(from, to), newKeys.slice(newFrom, newTo), behindCaret);
    keep(from, newFrom, start);
    keep(to - end, newTo - end, end);
    const [was, is] = [oldKeys.slice(from + start, to - end), newKeys.slice(newFrom + start, newTo - end)];
    if (!was.length || !is.length) return;
    const [oldWords, newWords] = [wordBounds(was), wordBounds(is)];
    const pairs = commonPairs(piecesOf(was, oldWords), piecesOf(is, newWords));
    for (const [old, now] of pairs)
      keep(from + start + oldWords[old], newFrom + start + newWords[now], newWords[now + 1] - newWords[now]);
    // Of a word to which something was added the rest stays.
    for (const gap of gapsBetween(pairs, oldWords.length - 1, newWords.length - 1)) {
      const [old, now] = [oldWords[gap.from], newWords[gap.newFrom]];
      const [oldEnd, newEnd] = [oldWords[gap.to], newWords[gap.newTo]];
      const [first, last] = sharedEnds(was.slice(old, oldEnd), is.slice(now, newEnd));
      if (first + last < Math.min(oldEnd - old, newEnd - now)) continue;
      keep(from + start + old, newFrom + start + now, first);
      keep(from + start + oldEnd - last, newFrom + start + newEnd - last, last);
    }
  }

  const [oldLines, newLines] = [lineBounds(olds), lineBounds(nows)];
  const linesOf = (units: readonly Each[], keys: string[], bounds: number[]) =>
    piecesOf(keys, bounds).map((text, i) => text + lineKey(units[bounds[i + 1] - 1], units[bounds[i] - 1]));
  const [oldTexts, newTexts] = [linesOf(olds, oldKeys, oldLines), linesOf(nows, newKeys, newLines)];
  const pairs = commonPairs(oldTexts, newTexts);
  for (const [old, now] of pairs) keep(oldLines[old], newLines[now], newLines[now + 1] - newLines[now]);
  const gaps = gapsBetween(pairs, oldLines.length - 1, newLines.length - 1);
  // A column's cells that have moved past others aren't what stands in their places now.
  const moved = new Map<string, { now: number; gap: Gap }>();
  for (const gap of gaps)
    for (let now = gap.newFrom; now < gap.newTo; now++) moved.set(newTexts[now], { now, gap });
  for (const gap of gaps)
    for (let old = gap.from; old < gap.to; old++) {
      const found = moved.get(oldTexts[old]);
      // Among more changes than are compared stand lines that have stayed.
      if (!found || found.gap === gap) continue;
      oldKeys.fill(goneKey, oldLines[old], oldLines[old + 1]);
      newKeys.fill(movedKey, newLines[found.now], newLines[found.now + 1]);
    }
  const isEmpty = (bounds: readonly number[], line: number) => bounds[line + 1] - bounds[line] === 1;
  /** An empty line that has come or gone beside a changed one would be compared with that. */
  const withoutEmptyEdges = ({ from, to, newFrom, newTo }: Gap): Gap => {
    const more = () => (from < to && newFrom < newTo ? to - from - (newTo - newFrom) : 0);
    while (more() > 0 && isEmpty(oldLines, from) && !isEmpty(newLines, newFrom)) from++;
    while (more() > 0 && isEmpty(oldLines, to - 1) && !isEmpty(newLines, newTo - 1)) to--;
    while (more() < 0 && isEmpty(newLines, newFrom) && !isEmpty(oldLines, from)) newFrom++;
    while (more() < 0 && isEmpty(newLines, newTo - 1) && !isEmpty(oldLines, to - 1)) newTo--;
    return { from, to, newFrom, newTo };
  };
  const unitsOf = ({ from, to, newFrom, newTo }: Gap): Gap => ({
    from: oldLines[from],
    to: oldLines[to],
    newFrom: newLines[newFrom],
    newTo: newLines[newTo],
  });
  for (const gap of gaps) {
    const { from, to, newFrom, newTo } = withoutEmptyEdges(gap);
    if (to - from !== newTo - newFrom || to - from < manyLines)
      alignWords(unitsOf({ from, to, newFrom, newTo }));
    else
      for (let old = from, now = newFrom; old < to; old++, now++)
        alignWords(unitsOf({ from: old, to: old + 1, newFrom: now, newTo: now + 1 }));
  }
  return alignment;
}

/** So many lines have too many words to compare each with each; as many as before go line by line. */
const manyLines = 50;

/** Which old block each new one is: one of its kind that stood around a line that it holds. */
export function alignBlocks<Old extends Block, Now extends Block>(
  olds: readonly Unit<Old>[],
  nows: readonly Unit<Now>[],
  alignment: Alignment,
): Map<Now, Old> {
  const found = new Map<Now, Old>();
  const taken = new Set<Old>();
  // What looks the same comes first: code whose first line joins the one before stays the code that others write in.
  for (const isExact of [true, false])
    nows.forEach(({ path }, i) => {
      const before = path.length ? olds[alignment[i]]?.path : undefined;
      if (!before) return;
      path.forEach((block, depth) => {
        if (found.has(block)) return;
        const isOld = (each: Old | undefined) =>
          each?.tag === block.tag && !taken.has(each) && (!isExact || each.looks === block.looks);
        const old = (isExact ? [before[depth]] : [before[depth], ...before]).find(isOld);
        if (!old) return;
        found.set(block, old);
        taken.add(old);
      });
    });
  return found;
}
