import { Fragment, type Mark, type Node } from 'prosemirror-model';
import { Transform } from 'prosemirror-transform';
import { formOf } from './plainBlocks';
import { type TextEdit, textEdits } from './textEdits';
import { endOfWord, type Piece, splitsWord, startOfWord, wordsIn } from './words';

const threadsIn = (node: Node): Map<string, [from: number, to: number]> => {
  const threads = new Map<string, [number, number]>();
  node.descendants((inner, pos) => {
    for (const { type, attrs } of inner.marks)
      if (type.name === 'comment')
        threads.set(attrs.id, [threads.get(attrs.id)?.[0] ?? pos, pos + inner.nodeSize]);
  });
  return threads;
};

/** Where a place of one text is in another: behind what came there, if something starts with the letter at this place. */
type PlaceOf = (at: number, isStart?: boolean) => number;

/**
 * What was said of words, and where they lead, goes with them into another version, in which they stand at `placeOf`.
 */
export function withMarks(kept: Node, other: Node, placeOf: PlaceOf = at => at): Node {
  const tr = new Transform(kept);
  const { comment, link } = kept.type.schema.marks;
  const known = threadsIn(kept);
  const add = ([start, end]: [number, number], mark: Mark) => {
    const [from, to] = [placeOf(start, true), placeOf(end)];
    if (from < to && (mark.type === comment || !tr.doc.rangeHasMark(from, to, link)))
      tr.addMark(from, to, mark);
  };
  for (const [id, range] of threadsIn(other)) if (!known.has(id)) add(range, comment.create({ id }));
  other.descendants(({ marks, nodeSize }, pos) => {
    const found = marks.find(({ type }) => type === link);
    if (found) add([pos, pos + nodeSize], found);
  });
  return tr.doc;
}

/** A line of one letter, or of a number, may be the start of another by chance. */
const leastLikeness = 2;
const splitsNumber = (text: string, at: number) =>
  /\d/.test(text.charAt(at - 1)) && /\d/.test(text.charAt(at));

/** Fewer letters that stay may stand around those that came by chance, as "bus" stands around "buy sweets". */
const leastInPieces = 8;

/** What stands among the letters of a line reads as one of them, and the same in each line that holds it. */
function letterFor(thing: Node, things: string[]): string {
  const form = formOf(thing);
  if (!things.includes(form)) things.push(form);
  return String.fromCharCode(0xe000 + things.indexOf(form));
}

const lettersOf = (line: Node, things: string[]): string =>
  line.children.map(child => child.text ?? letterFor(child, things)).join('');

const lettersLeft = (text: string, edits: readonly TextEdit[]): number =>
  edits.reduce((left, { from, to }) => left - (to - from), text.length);

/** Fewer letters beside a locked text don't tell which line it was. */
const leastBesideLock = 4;

/**
 * What two have made of a line of which nobody knows how it was: the words of both, if each has only added some, or
 * deleted some. What one has locked isn't in the clear again.
 */
function united(kept: Node, other: Node, leastWords: number): Node | undefined {
  const things: string[] = [];
  const [text, added] = [kept, other].map(line => lettersOf(line, things));
  const edits = textEdits(text, added);
  const same = lettersLeft(text, edits);
  let least =
    Math.min(text.length, added.length) === same ? leastWords : Math.max(text.length, added.length) / 2;
  let { content } = kept;
  for (const { from, to, newFrom, newTo } of edits.reverse()) {
    const [own, others] = [kept.content.cut(from, to), other.content.cut(newFrom, newTo)];
    const [isLocked, isLockedThere] = [
      hasLocked([kept.copy(own)], [other]),
      hasLocked([other.copy(others)], [kept]),
    ];
    if (isLocked || isLockedThere) least = leastBesideLock;
    if (isLocked && isLockedThere) return;
    if (isLocked) continue;
    const [line, at] = from < to ? [text, from] : [added, newFrom];
    const isAddition = from === to || newFrom === newTo;
    const isInPieces =
      same < leastInPieces && splitsWord(from < to ? added : text, from < to ? newFrom : from);
    if (
      !isLockedThere &&
      (!isAddition ||
        isInPieces ||
        splitsNumber(line, at) ||
        splitsNumber(line, at + to - from + newTo - newFrom))
    )
      return;
    if (newFrom < newTo)
      content = content
        .cut(0, from)
        .append(others)
        .append(content.cut(isLockedThere ? to : from));
  }
  return same < least ? undefined : content === kept.content ? kept : kept.copy(content);
}

/** What somebody knows of blocks of which another has made new ones. */
export interface Older {
  /** Whether a block stands as it did then. */
  isOutdated(block: Node): boolean;
  /** How a line stood then. Letters that were deleted before others had the note stand as `unknown` ones. */
  lineBefore?(line: Node, unknown: string): Node | undefined;
  /** Which letters of a line weren't in the version that its page and that of another line both had, if it has told. */
  addedSince?(line: Node, other: Node): boolean[] | undefined;
  /** Which attributes somebody has set since, if the block is that old. */
  setSince?(block: Node): string[] | undefined;
}

/** Stands for each letter of which nobody knows what it was. */
const unknownLetter = '\ufffd';

/** Stands for each letter that wasn't there at all. Unlike the other it is no part of a word. */
const newLetter = '\ufffc';

/** Which letters of a line are new to another's page. What stands behind a new lock or picture is written anew. */
function newIn(line: Node, other: Node, older: Older): boolean[] | undefined {
  const isNew = older.addedSince?.(line, other);
  return line.children.every(child => child.isText) && isNew?.length === line.content.size
    ? isNew
    : undefined;
}

const withoutNew = (text: string, isNew?: readonly boolean[], instead = newLetter): string =>
  isNew
    ? text
        .split('')
        .map((letter, at) => (isNew[at] ? instead : letter))
        .join('')
    : text;

const readsAs = (text: string, before: string): boolean =>
  text.length === before.length &&
  before
    .split('')
    .every((letter, i) => letter === text[i] || (letter === unknownLetter && text[i] !== newLetter));

/** Whether a line still reads as it did before another wrote in it. */
function isStill(line: Node, before: Node, isNew?: readonly boolean[]): boolean {
  const things: string[] = [];
  const [text, was] = [line, before].map(line => lettersOf(line, things));
  return readsAs(withoutNew(text, isNew), was);
}

/** Where a place of a text is after these changes: behind what has taken the place of the letters around it. */
function placeAfter(edits: readonly TextEdit[], at: number, isStart = false): number {
  let shift = 0;
  for (const { from, to, newTo } of edits) {
    if (isStart ? from > at : from >= at) break;
    if (to > at) return newTo;
    shift = newTo - to;
  }
  return at + shift;
}

/** Where new letters stand in a text that is the old one otherwise. */
function additionsIn(text: string): TextEdit[] {
  let added = 0;
  return [...text.matchAll(/\ufffc+/g)].map(({ index, 0: { length } }) => {
    const at = index - added;
    added += length;
    return { from: at, to: at, newFrom: index, newTo: index + length };
  });
}

/** How a text has changed. If letters that nobody knows are still there, the ones beside them are new. */
function editsSince(was: string, text: string): TextEdit[] {
  if (text.includes(newLetter) && readsAs(text.split(newLetter).join(''), was)) return additionsIn(text);
  return textEdits(was, text).flatMap(edit => {
    const { from, to, newFrom, newTo } = edit;
    const size = to - from;
    const isUnknown = size > 0 && was.slice(from, to) === unknownLetter.repeat(size);
    if (!isUnknown || newTo - newFrom < size) return edit;
    const written = text.slice(newFrom, newTo);
    if (written.includes(newLetter)) {
      const left = written.split(newLetter).join('');
      if (left.length !== size || !written.includes(left)) return edit;
      const start = newFrom + written.indexOf(left);
      return [
        { from, to: from, newFrom, newTo: start },
        { from: to, to, newFrom: start + size, newTo },
      ].filter(({ newFrom, newTo }) => newFrom < newTo);
    }
    const [behind, before] = [newFrom + size, newTo - size];
    const isSplit = splitsWord(text, behind);
    if (behind !== newTo && isSplit === splitsWord(text, before)) return edit;
    return isSplit ? { from, to: from, newFrom, newTo: before } : { from: to, to, newFrom: behind, newTo };
  });
}

/**
 * What somebody has written, and deleted, in an older version of a line goes into the newer one. Nothing if both have
 * changed the same word, unless that one `isLocked` in the newer.
 */
function withChanges(
  newer: Node,
  before: Node,
  written: Node,
  isLocked: boolean,
  isNew?: readonly boolean[],
): Node | undefined {
  const things: string[] = [];
  const [text, then, now] = [newer, before, written].map(line => lettersOf(line, things));
  const left = withoutNew(text, isNew);
  const old = left.split(newLetter).join('');
  const was = readsAs(old, then) ? old : then;
  const since = editsSince(was, left);
  let { content } = newer;
  for (const { from, to, newFrom, newTo } of textEdits(was, now).reverse()) {
    const end = placeAfter(since, to);
    const first = end - (to - from);
    const isThere =
      !since.some(edit => edit.from < to && edit.to > from) &&
      readsAs(left.slice(first, end), was.slice(from, to));
    const start = isThere ? first : placeAfter(since, from);
    const addition = written.content.cut(newFrom, newTo);
    if (isNew && hasLocked([written.copy(addition)], [before])) {
      // Of what one has locked nothing stays in the clear but what the other has written there since.
      let rest = Fragment.empty;
      for (let at = start; at < end; at++) if (isNew[at]) rest = rest.append(content.cut(at, at + 1));
      content = content.cut(0, start).append(rest).append(addition).append(content.cut(end));
      continue;
    }
    const added = now.slice(newFrom, newTo);
    const isInWord =
      (startOfWord(added) && !readsAs(endOfWord(text.slice(0, start)), endOfWord(was.slice(0, from)))) ||
      (endOfWord(added) && !readsAs(startOfWord(text.slice(end)), startOfWord(was.slice(to))));
    if (!isLocked && added && (isInWord || (!isThere && start < end))) return;
    const isJoining = !added && start < end && !splitsWord(now, newFrom);
    if (isJoining && splitsWord(text.slice(0, start) + text.slice(end), start)) continue;
    content = content
      .cut(0, start)
      .append(addition)
      .append(isInWord ? Fragment.from(newer.type.schema.text(' ')) : Fragment.empty)
      .append(content.cut(isThere ? end : start));
  }
  return content === newer.content ? newer : newer.copy(content);
}

/** What somebody has made bold, or plain, in one version of a line is so where it stands in another. */
function withFormats(line: Node, before: Node, written: Node, placeOf: PlaceOf): Node {
  const things: string[] = [];
  const [was, now] = [before, written].map(line => lettersOf(line, things));
  const edits = textEdits(was, now);
  const tr = new Transform(line);
  const { comment, link } = line.type.schema.marks;
  const missing = (some: readonly Mark[], others: readonly Mark[]) =>
    some.filter(mark => ![comment, link].includes(mark.type) && !mark.isInSet(others));
  before.forEach((old, at) => {
    const [start, end] = [placeAfter(edits, at, true), placeAfter(edits, at + old.nodeSize)];
    written.forEach(({ marks, nodeSize }, first) => {
      const [from, to] = [placeOf(Math.max(start, first), true), placeOf(Math.min(end, first + nodeSize))];
      if (from >= to) return;
      for (const mark of missing(old.marks, marks)) tr.removeMark(from, to, mark);
      for (const mark of missing(marks, old.marks)) tr.addMark(from, to, mark);
    });
  });
  return tr.doc;
}

const unmarked = (line: Node): Node => line.copy(Fragment.from(line.children.map(child => child.mark([]))));

/** What was said of a line, and how it was formatted since `before`, is so in what has been made of it and another. */
function withMarksOf(source: Node, line: Node, before = unmarked(source)): Node {
  const things: string[] = [];
  const [from, to] = [source, line].map(line => lettersOf(line, things));
  const edits = textEdits(from, to);
  // What has only come before a word isn't part of it; what has taken the place of its first letters is.
  const isInsertion = (at: number) => edits.some(({ from, to }) => from === at && to === at);
  const placeOf: PlaceOf = (at, isStart) => placeAfter(edits, at, isStart && isInsertion(at));
  return withMarks(withFormats(line, before, source, placeOf), source, placeOf);
}

/** Whether a line is a newer version of one that read like this before, of which somebody may have locked all words. */
function isVersionOf(line: Node, before: Node, isLocked: boolean, isNew?: readonly boolean[]): boolean {
  const things: string[] = [];
  const [text, was] = [line, before].map(line => lettersOf(line, things));
  const known = was.split(unknownLetter).join('').length;
  const left = withoutNew(text, isNew, '');
  // A new line may be as long by chance.
  if (text && !left) return false;
  if (readsAs(text, was)) return known > 0 || isLocked;
  if (isLocked && !known && left !== text) return readsAs(left, was);
  const changed = textEdits(was, text).map(({ from, to }) =>
    was.slice(from, to).split(unknownLetter).join(''),
  );
  const same = known - changed.join('').length;
  return same >= leastLikeness && 2 * same >= Math.min(known, text.length);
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

const isNewLine = (line: Node, other: Node, older: Older): boolean =>
  !!line.childCount && !!newIn(line, other, older)?.every(Boolean);

/** How a line stood in the version that its page had, and that of `other`, too, as far as either has left it so. */
function lineBefore(line: Node, other: Node, older: Older): Node | undefined {
  const before = older.lineBefore?.(line, unknownLetter);
  if (before || older.lineBefore?.(other, unknownLetter)) return before;
  const [isNew, isNewThere] = [newIn(line, other, older), newIn(other, line, older)];
  if (!isNew || isNewLine(line, other, older) || isNewLine(other, line, older)) return;
  let text = withoutNew(line.textContent, isNew, '');
  const left = isNewThere ? withoutNew(other.textContent, isNewThere, '') : text;
  const edits = textEdits(text, left);
  if (2 * lettersLeft(text, edits) > Math.min(text.length, left.length))
    for (const { from, newFrom, newTo } of edits.reverse())
      text = text.slice(0, from) + left.slice(newFrom, newTo) + text.slice(from);
  return line.copy(text ? Fragment.from(line.type.schema.text(text)) : Fragment.empty);
}

const knownWords = new WeakMap<Node, Piece[]>();

function wordsOf(line: Node): Piece[] {
  const words = knownWords.get(line) ?? wordsIn(line.textContent);
  knownWords.set(line, words);
  return words;
}

/** What one can read in a block, and not in what has been made of it. */
export function goneFrom(block: Node, now: Node): string[] {
  const left = new Set(wordsOf(now).map(({ text }) => text));
  return wordsOf(block).flatMap(({ text, worth }) => (worth && !left.has(text) ? text : []));
}

/** Lines of which neither holds half of the other's words needn't be compared, which takes long. */
function mayBeAlike(one: Node, other: Node): boolean {
  const holdsHalf = ({ textContent: all }: Node, line: Node) =>
    wordsOf(line).reduce((sum, { text, worth }) => sum + (all.includes(text) ? worth : -worth), 0) >= 0;
  return holdsHalf(one, other) || holdsHalf(other, one);
}

/**
 * What two have made of a line in which one has locked something: of what stood there before, that which both still have,
 * and all that has come since. Nothing if nobody knows what has, or if both have written in one place.
 */
function unitedBesideLock(kept: Node, other: Node, older: Older): Node | undefined {
  const lines = [kept, other];
  const hasNewLock = (i: number, from = 0, to = lines[i].content.size) =>
    hasLocked([lines[i].copy(lines[i].content.cut(from, to))], [lines[1 - i]]);
  if (!hasNewLock(0) && !hasNewLock(1)) return;
  const things: string[] = [];
  const texts = lines.map(line => lettersOf(line, things));
  const isNew = lines.map((line, i) => older.addedSince?.(line, lines[1 - i]) ?? []);
  const edits = textEdits(texts[0], texts[1]);
  if (isNew.some(({ length }, i) => length !== texts[i].length)) return;
  if (lettersLeft(texts[0], edits) < leastBesideLock) return;
  /** What has come between two places, with the blank beside it. */
  const addedIn = (i: number, from: number, to: number) => {
    const isBehind = isNew[i][to - 1] && !isNew[i][from];
    let content = Fragment.empty;
    for (let at = from; at < to; at++) {
      const part = lines[i].content.cut(at, at + 1);
      const isBlank = texts[i][at] === ' ' && isNew[i][at + (isBehind ? 1 : -1)];
      if (isNew[i][at] || isBlank || !part.firstChild!.isText) content = content.append(part);
    }
    return { content, isBehind };
  };
  let { content } = kept;
  for (const { from, to, newFrom, newTo } of edits.reverse()) {
    const isLocked = [hasNewLock(0, from, to), hasNewLock(1, newFrom, newTo)];
    const own = addedIn(0, from, to);
    const others = addedIn(1, newFrom, newTo);
    if (!isLocked.includes(true) && own.content.size && others.content.size) return;
    const isOwnFirst = isLocked[0] ? others.isBehind : !own.isBehind;
    const added = isOwnFirst ? own.content.append(others.content) : others.content.append(own.content);
    content = content.cut(0, from).append(added).append(content.cut(to));
  }
  return kept.copy(content);
}

/**
 * What two have made of one line. Nothing if these are likely two lines, unless it is known that it `isSame`. What both
 * have of an older version is where the newer one has it.
 */
export function joinedLine(kept: Node, other: Node, older: Older, isSame = false): Node | undefined {
  if (
    !isSame &&
    !mayBeAlike(kept, other) &&
    ![kept, other].some(line => older.lineBefore?.(line, unknownLetter))
  )
    return;
  const isOther = !isSame && kept.type === other.type;
  if (isOther && isNewLine(kept, other, older) !== isNewLine(other, kept, older)) return;
  const besideLock = unitedBesideLock(kept, other, older);
  if (besideLock) return withMarksOf(kept, withMarksOf(other, besideLock));
  for (const [newer, written] of [
    [kept, other],
    [other, kept],
  ]) {
    const before = lineBefore(written, newer, older);
    if (!before) continue;
    const isNew = newIn(newer, written, older);
    if (!isSame && !isVersionOf(newer, before, hasLocked([written], [before]), isNew)) continue;
    if (older.isOutdated(written)) return newer;
    const isUntouched = isStill(newer, before, isNew) && formOf(newer.copy()) === formOf(written.copy());
    const line = isUntouched
      ? written
      : withChanges(newer, before, written, hasLocked([newer], [before]), isNew);
    return line && withMarksOf(line === written ? newer : written, line, before);
  }
  const line = united(kept, other, isSame ? 1 : leastLikeness);
  return line && withMarksOf(kept, withMarksOf(other, line));
}

/**
 * What stays of a block beside what `others` have locked: what has come since, and the words that they still have.
 * Nothing if nobody knows what has come.
 */
export function addedTo(block: Node, others: readonly Node[], older: Older): Node | null | undefined {
  if (!block.isTextblock) {
    const parts = block.children.map(part => addedTo(part, others, older));
    if (parts.every(part => part === undefined)) return;
    const left = parts.flatMap((part, i) => (part === undefined ? block.child(i) : (part ?? [])));
    if (!left.length) return null;
    return block.type.validContent(Fragment.from(left)) ? block.copy(Fragment.from(left)) : undefined;
  }
  const isNew = newIn(block, others[0], older);
  if (!isNew) return;
  const known = new Set(others.flatMap(line => wordsOf(line).map(({ text }) => text)));
  let content = Fragment.empty;
  let stays = true;
  for (const { text, at, size, worth } of wordsOf(block)) {
    // A blank goes with the word before it.
    const isKnown: boolean = worth ? known.has(text) : stays;
    for (let i = at; i < at + size; i++) {
      stays = isNew[i] || isKnown;
      if (stays) content = content.append(block.content.cut(i, i + 1));
    }
  }
  return content.size ? block.copy(content) : null;
}

/** Another version of a line takes its place. */
const inPlaceOf = ({ attrs }: Node, line: Node): Node =>
  line.type.create({ ...line.attrs, blockId: attrs.blockId }, line.content, line.marks);

/** The only line of a cell is the same one in both versions, however little they have in common. */
export function lineInCell(kept: Node, other: Node, older: Older): Node | undefined {
  const joined = joinedLine(kept, other, older, true);
  if (!joined && kept.childCount && other.childCount) return;
  const line = joined ?? (other.childCount ? other : kept);
  return line === kept ? kept : inPlaceOf(kept, line);
}
