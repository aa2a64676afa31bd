import type { Node } from 'prosemirror-model';
import { Transform } from 'prosemirror-transform';
import { formOf } from './plainBlocks';
import { commonEnds, type TextEdit, textEdits } from './textEdits';

const threadsIn = (node: Node): Map<string, [from: number, to: number]> => {
  const threads = new Map<string, [number, number]>();
  node.descendants((inner, pos) => {
    for (const { type, attrs } of inner.marks)
      if (type.name === 'comment')
        threads.set(attrs.id, [threads.get(attrs.id)?.[0] ?? pos, pos + inner.nodeSize]);
  });
  return threads;
};

/** Both read the same, but each may have been commented. */
export function withComments(kept: Node, other: Node): Node {
  const tr = new Transform(kept);
  const known = threadsIn(kept);
  for (const [id, range] of threadsIn(other))
    if (!known.has(id)) tr.addMark(...range, kept.type.schema.marks.comment.create({ id }));
  return tr.doc;
}

/** A line of one letter, or of a number, may be the start of another by chance. */
const leastLikeness = 2;
const splitsNumber = (text: string, at: number) =>
  /\d/.test(text.charAt(at - 1)) && /\d/.test(text.charAt(at));

/** A shorter line that another only holds in two pieces, as "buy sweets" holds "bus", is another line. */
const leastInPieces = 8;
const splitsWord = (text: string, at: number) =>
  /\p{L}/u.test(text.charAt(at - 1)) && /^(?!\p{Script=Han})\p{L}/u.test(text.charAt(at));

/** Whether words were added to a line, and not letters that happen to stand between its own. */
const holdsWords = (longer: string, shorter: string): boolean =>
  shorter.length >= leastInPieces ||
  Array.from({ length: shorter.length + 1 }, (_, at) => at).some(
    at =>
      !splitsWord(shorter, at) &&
      longer.startsWith(shorter.slice(0, at)) &&
      longer.endsWith(shorter.slice(at)),
  );

/** What stands among the letters of a line reads as one of them, and the same in each line that holds it. */
function letterFor(thing: Node, things: string[]): string {
  const form = formOf(thing);
  if (!things.includes(form)) things.push(form);
  return String.fromCharCode(0xe000 + things.indexOf(form));
}

const lettersOf = (line: Node, things: string[]): string =>
  line.children.map(child => child.text ?? letterFor(child, things)).join('');

/** Fewer letters beside a locked text don't tell which line it was. */
const leastBesideLock = 4;

/** Whether one line reads as the other, with these `letters`, did before some of its words were locked. */
function isLocked(line: Node, letters: string, things: string[]): boolean {
  const texts = [''];
  for (const child of line.children) {
    const text = child.text ?? letterFor(child, things);
    if (child.type.name === 'crypt' && !letters.includes(text)) texts.push('');
    else texts.push(texts.pop() + text);
  }
  const [first, last] = [texts[0], texts.at(-1)!];
  if (texts.length < 2 || texts.join('').trim().length < leastBesideLock) return false;
  let end = letters.startsWith(first) ? first.length : -1;
  for (const text of texts.slice(1, -1)) {
    const at = end < 0 ? -1 : letters.indexOf(text, end);
    end = at < 0 ? -1 : at + text.length;
  }
  return end >= 0 && letters.length >= end + last.length && letters.endsWith(last);
}

/** A line to which words were added holds the one without them. */
export function joinedLine(kept: Node, other: Node, leastWords = leastLikeness): Node | undefined {
  const things: string[] = [];
  const [text, added] = [kept, other].map(line => lettersOf(line, things));
  // What somebody has locked isn't in the clear again.
  if (isLocked(kept, added, things)) return kept;
  if (isLocked(other, text, things)) return kept.copy(other.content);
  const [start, end] = commonEnds(text, added);
  const least = Math.min(text.length, added.length);
  const [shorter, longer] = text.length < added.length ? [text, added] : [added, text];
  const isAddition = start + end === least && holdsWords(longer, shorter);
  const words = Math.min(kept.textContent.length, other.textContent.length);
  const isSure = words >= leastWords && ![start, longer.length - end].some(at => splitsNumber(longer, at));
  const threads = threadsIn(kept);
  if (!isAddition || !isSure || [...threadsIn(other).keys()].some(id => !threads.has(id))) return;
  if (longer === text) return kept;
  const addition = other.content.cut(start, added.length - end);
  return kept.copy(kept.content.cut(0, start).append(addition).append(kept.content.cut(start)));
}

/** What somebody knows of blocks of which another has made new ones. */
export interface Older {
  /** Whether a block stands as it did then. */
  isOutdated(block: Node): boolean;
  /**
   * How a line stood then. Nobody knows the letters that were deleted before others had the note: they are left out, or
   * stand as `unknown` ones.
   */
  lineBefore?(line: Node, unknown?: string): Node | undefined;
  /** Which attributes somebody has set since, if the block is that old. */
  setSince?(block: Node): string[] | undefined;
}

/** Where a place of a text is after these changes: behind what has taken the place of the letters around it. */
function placeAfter(edits: readonly TextEdit[], at: number): number {
  let shift = 0;
  for (const { from, to, newTo } of edits) {
    if (from >= at) break;
    if (to > at) return newTo;
    shift = newTo - to;
  }
  return at + shift;
}

const unknownLetter = '\ufffd';

const readsAs = (text: string, before: string): boolean =>
  text.length === before.length &&
  before.split('').every((letter, i) => letter === text[i] || letter === unknownLetter);

/** Whether a line still reads as it did before another wrote in it. */
function isStill(line: Node, before: Node): boolean {
  const things: string[] = [];
  const [text, was] = [line, before].map(line => lettersOf(line, things));
  return readsAs(text, was);
}

/** What somebody has written, and deleted, in an older version of a line goes into the newer one. */
function withChanges(newer: Node, before: Node, now: Node): Node {
  const things: string[] = [];
  const [text, was, written] = [newer, before, now].map(line => lettersOf(line, things));
  const since = textEdits(was, text);
  let { content } = newer;
  for (const { from, to, newFrom, newTo } of textEdits(was, written).reverse()) {
    const [start, end] = [from, to].map(at => placeAfter(since, at));
    const isThere = readsAs(text.slice(start, end), was.slice(from, to));
    content = content
      .cut(0, start)
      .append(now.content.cut(newFrom, newTo))
      .append(content.cut(isThere ? end : start));
  }
  return content === newer.content ? newer : newer.copy(content);
}

const locksIn = (blocks: readonly Node[]): string[] => {
  const locks: string[] = [];
  for (const block of blocks)
    block.descendants(({ type, attrs }) => {
      if (type.name === 'crypt') locks.push(attrs.ciphertext);
    });
  return locks;
};

/** Whether something is locked in some blocks that others have in the clear, or not at all. */
export function hasLocked(some: readonly Node[], others: readonly Node[]): boolean {
  const locks = locksIn(some);
  const known = locks.length ? locksIn(others) : [];
  return locks.some(lock => !known.includes(lock));
}

/** One has changed a line, and the other has written in it as it was before. */
export function changedByBoth(kept: Node, other: Node, { lineBefore }: Older): Node | undefined {
  const isLockedSince = (line: Node, another: Node) => {
    const before = lineBefore?.(line, unknownLetter);
    return !!before && hasLocked([line], [before]) && isStill(another, before);
  };
  if (isLockedSince(other, kept)) return kept.copy(other.content);
  if (isLockedSince(kept, other)) return kept;
  if (threadsIn(kept).size || threadsIn(other).size) return;
  const changedSince = (newer: Node, line: Node) => {
    const before = lineBefore?.(line);
    return before?.textContent === newer.textContent ? undefined : before;
  };
  const otherBefore = changedSince(kept, other);
  if (otherBefore && joinedLine(kept, otherBefore)) return withChanges(kept, otherBefore, other);
  const keptBefore = changedSince(other, kept);
  if (keptBefore && formOf(kept.copy()) === formOf(other.copy()) && joinedLine(keptBefore, other))
    return kept.copy(withChanges(other, keptBefore, kept).content);
}

/**
 * What was written in a line since another has locked what it said, if he has: the line as it is while `others` have it as
 * it was. Nobody knows that of a line which isn't so old.
 */
export function addedTo(line: Node, others: readonly Node[], { lineBefore }: Older): Node | null | undefined {
  const before = line.isTextblock ? lineBefore?.(line, unknownLetter) : undefined;
  if (!before) return;
  if (others.some(other => isStill(other, before))) return line;
  const added = withChanges(line.copy(), before, line);
  return added.content.size ? added : null;
}

/** Another version of a line takes its place. */
const inPlaceOf = ({ attrs }: Node, line: Node): Node =>
  line.type.create({ ...line.attrs, blockId: attrs.blockId }, line.content, line.marks);

/** The only line of a cell is the same one in both versions, however little they have in common. */
export function lineInCell(kept: Node, other: Node, older: Older): Node | undefined {
  const { isOutdated, lineBefore } = older;
  if (isOutdated(other)) return kept;
  if (isOutdated(kept)) return inPlaceOf(kept, other);
  const [keptBefore, otherBefore] = [kept, other].map(line => lineBefore?.(line, unknownLetter));
  if (otherBefore && isStill(kept, otherBefore)) return kept.copy(other.content);
  if (keptBefore && isStill(other, keptBefore)) return kept;
  if (otherBefore && hasLocked([kept], [otherBefore])) return withChanges(kept, otherBefore, other);
  if (keptBefore && hasLocked([other], [keptBefore]))
    return inPlaceOf(kept, withChanges(other, keptBefore, kept));
  const joined = changedByBoth(kept, other, older) ?? joinedLine(kept, other, 1);
  if (joined || (kept.childCount && other.childCount)) return joined;
  return other.childCount ? inPlaceOf(kept, other) : kept;
}
