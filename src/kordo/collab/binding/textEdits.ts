/** A stretch of an old text, and the stretch of the new one that takes its place. */
export interface TextEdit {
  from: number;
  to: number;
  newFrom: number;
  newTo: number;
}

export type Stretch = Pick<TextEdit, 'from' | 'to'>;

/** A text, or a line as a list of its code units and the names of its elements. */
type Units = string | readonly string[];

const isHigh = (unit = '') => unit >= '\ud800' && unit < '\udc00';
const isLow = (unit = '') => unit >= '\udc00' && unit < '\ue000';

function commonStart(a: Units, b: Units, most: number): number {
  let length = 0;
  while (length < most && a[length] === b[length]) length++;
  return length - Number(length > 0 && isHigh(a[length - 1]));
}

function commonEnd(a: Units, b: Units, most: number): number {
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

/** Where no blanks part the words, each of these may begin or end one. */
export const wordCharacter = /[\p{scx=Han}\p{scx=Hiragana}\p{scx=Katakana}]/u;
const besideWords = /[\s\p{P}\p{S}]/u;

/** A text's end, or an element, ends a word too. */
const endsWord = (unit = '') => unit.length !== 1 || besideWords.test(unit) || wordCharacter.test(unit);

/** The words of a text; where no blanks part them, each two characters that stand together. */
export const wordsOf = (text: string): string[] =>
  text
    .split(besideWords)
    .flatMap(part =>
      wordCharacter.test(part)
        ? Array.from({ length: part.length - 1 }, (_, i) => part.slice(i, i + leastCharacters))
        : part,
    );

/** Whether both texts have a word's end at these places. */
const areApart = (before: Units, at: number, after: Units, now: number) =>
  (endsWord(before[at - 1]) && endsWord(after[now - 1])) || (endsWord(before[at]) && endsWord(after[now]));

/** Less than this may be the same by chance. */
const leastKept = 5;
const leastWord = 3;
export const leastCharacters = 2;
const mostComparisons = 1_000_000;

/** The longest stretch that both have. */
function longestBetween(before: Units, after: Units, edit: TextEdit): TextEdit | undefined {
  const { from, to, newFrom, newTo } = edit;
  const [removed, added] = [to - from, newTo - newFrom];
  if (removed * added > mostComparisons) return;
  const lengths = new Uint32Array(added + 1);
  let best = { length: 0, end: 0, newEnd: 0 };
  for (let i = from; i < to; i++) {
    for (let j = added - 1; j >= 0; j--) {
      const isSame = before[i] === after[newFrom + j] && (lengths[j] > 0 || !isLow(before[i]));
      const length = isSame ? lengths[j] + 1 : 0;
      lengths[j + 1] = length;
      if (length > best.length && !isHigh(before[i])) best = { length, end: i + 1, newEnd: newFrom + j + 1 };
    }
  }
  const { length, end, newEnd } = best;
  if (length) return { from: end - length, to: end, newFrom: newEnd - length, newTo: newEnd };
}

/** The same, unless it may be chance. */
function longestCommon(before: Units, after: Units, edit: TextEdit, hasWords: boolean): TextEdit | undefined {
  const least = hasWords ? leastCharacters : leastKept;
  if (Math.min(edit.to - edit.from, edit.newTo - edit.newFrom) < least) return;
  const best = longestBetween(before, after, edit);
  if (!best) return;
  const { from: start, to: end, newFrom: newStart, newTo: newEnd } = best;
  const length = end - start;
  const isWord = () =>
    (length >= leastWord || wordCharacter.test(before[start])) &&
    areApart(before, start, after, newStart) &&
    areApart(before, end, after, newEnd);
  return length < least || (length < leastKept && !isWord()) ? undefined : best;
}

const whole = (a: string, b: string): TextEdit => ({ from: 0, to: a.length, newFrom: 0, newTo: b.length });

/** The longest stretch that two texts share, wherever it stands in them. */
export const longestStretch = (a: string, b: string): TextEdit | undefined =>
  longestBetween(a, b, whole(a, b));

/** The same, unless it may be chance. */
export const commonStretch = (a: string, b: string): TextEdit | undefined =>
  longestCommon(a, b, whole(a, b), true);

/** Leaves the longest stretch that both have where it is, and so on beside it. */
function keepCommon(before: Units, after: Units, edit: TextEdit, hasWords: boolean): TextEdit[] {
  const { from, to, newFrom, newTo } = edit;
  if (from === to && newFrom === newTo) return [];
  const kept = longestCommon(before, after, edit, hasWords);
  if (!kept) return [edit];
  return [
    ...keepCommon(before, after, { from, to: kept.from, newFrom, newTo: kept.newFrom }, hasWords),
    ...keepCommon(before, after, { from: kept.to, to, newFrom: kept.newTo, newTo }, hasWords),
  ];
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
  if (from > 0 && to > end && caret >= from && common >= from && common < end)
    return [
      { from, to: end, newFrom: from, newTo: caret },
      { from: end, to: end, newFrom: caret, newTo: after.length },
    ];
  const isTyped = caret > from && caret - from < leastKept && behind === before.length - to;
  if (!isTyped || commonStart(before, after, from) < from || commonEnd(before, after, behind) < behind)
    return;
  return [{ from, to, newFrom: from, newTo: caret }];
}

/** The same ends of two texts without what begins or ends within a word: "remark" keeps nothing of "landmark". */
function wholeWords(before: Units, after: Units, ends: [start: number, end: number]): typeof ends {
  let [start, end] = ends;
  while (start && !areApart(before, start, after, start)) start--;
  while (end && !areApart(before, before.length - end, after, after.length - end)) end--;
  return [start, end];
}

/** "the p[rice p]lan" and "the [price ]plan" say the same: whole words come and go, and the others stay whole. */
function alongWords(before: Units, after: Units, edits: TextEdit[]): TextEdit[] {
  const moved: TextEdit[] = [];
  for (const [i, edit] of edits.entries()) {
    const { from, to, newFrom, newTo } = edit;
    const [text, start, end] = from === to ? [after, newFrom, newTo] : [before, from, to];
    const canMove = (from === to) !== (newFrom === newTo);
    const [least, most] = [moved.at(-1)?.to ?? 0, edits[i + 1]?.from ?? before.length];
    const isWhole = (by: number) => endsWord(text[start + by - 1]) || endsWord(text[start + by]);
    let by = 0;
    while (canMove && !isWhole(by) && from + by > least && text[start + by - 1] === text[end + by - 1]) by--;
    if (!isWhole(by)) by = 0;
    while (canMove && !isWhole(by) && to + by < most && text[start + by] === text[end + by]) by++;
    if (!isWhole(by)) by = 0;
    moved.push({ from: from + by, to: to + by, newFrom: newFrom + by, newTo: newTo + by });
  }
  return moved;
}

/**
 * What makes one text of another. `selected` is what the user had selected in the old one. Where it could be
 * said in several ways, as when a blank is typed beside a blank, the change ends at the caret: others who write
 * at the same time hold on to the letters that stay.
 */
export function textEdits(before: Units, after: Units, caret?: number, selected?: Stretch): TextEdit[] {
  const typed = selected && caret !== undefined && typedOver(before, after, caret, selected);
  if (typed) return typed;
  const most = Math.min(before.length, after.length);
  let [start, end] = commonEnds(before, after);
  const atEnd = commonEnd(before, after, most);
  const behindCaret = caret === undefined ? -1 : after.length - caret;
  if (behindCaret >= 0 && behindCaret <= atEnd && start >= most - behindCaret)
    [start, end] = [most - behindCaret, behindCaret];
  else if (start < most && atEnd === most) [start, end] = [0, most];
  const editsBetween = ([start, end]: [number, number]) =>
    keepCommon(
      before,
      after,
      {
        from: start,
        to: before.length - end,
        newFrom: start,
        newTo: after.length - end,
      },
      caret === undefined,
    );
  const edits = editsBetween([start, end]);
  if (caret !== undefined) return edits;
  const ofWords = editsBetween(wholeWords(before, after, [start, end]));
  const removed = (some: TextEdit[]) => some.reduce((sum, { from, to }) => sum + to - from, 0);
  return alongWords(before, after, removed(ofWords) <= removed(edits) ? ofWords : edits);
}
