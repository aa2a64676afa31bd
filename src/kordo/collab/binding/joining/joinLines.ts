import { Fragment, type Mark, type Node } from 'prosemirror-model';
import { Transform } from 'prosemirror-transform';
import { hasRole } from '../../../base/schema/nodeRoles';
import { editsBetween, placeAfter, type TextEdit, textEdits } from '../../../base/text/textEdits';
import { charactersIn, type Piece, splitsWord, wordsIn } from '../../../base/text/words';
import { locksIn } from '../../locksIn';
import { formOf, namesOfBlocks } from './plainBlocks';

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
      tr.addMark(from, to, mark, { canAddCommentMark: true });
  };
  for (const [id, range] of threadsIn(other)) if (!known.has(id)) add(range, comment.create({ id }));
  other.descendants(({ marks, nodeSize }, pos) => {
    const found = marks.find(({ type }) => type === link);
    if (found) add([pos, pos + nodeSize], found);
  });
  return tr.doc;
}

/** What stands among the letters of a line reads as one of them, and the same in each line that holds it, ticked or not. */
function letterFor(thing: Node, things: string[]): string {
  const form = formOf('checked' in thing.attrs ? thing.type.create() : thing);
  if (!things.includes(form)) things.push(form);
  return String.fromCharCode(0xe000 + things.indexOf(form));
}

const lettersOf = (line: Node, things: string[]): string =>
  line.children.map(child => child.text ?? letterFor(child, things)).join('');

const withoutThings = (text: string): string => text.replace(/[\ue000-\uf8ff]/g, '');

const lettersLeft = (text: string, edits: readonly TextEdit[]): number =>
  edits.reduce((left, { from, to }) => left - (to - from), text.length);

/** Whether each letter of a line is new. */
type Letters = readonly (boolean | undefined)[];

/** What somebody knows of blocks of which another has made new ones. */
export interface Older {
  /** Whether a block stands as it did then. */
  isOutdated(block: Node): boolean;
  /** How a line stood then. Letters that were deleted before others had the note stand as `unknown` ones. */
  lineBefore?(line: Node, unknown: string): Node | undefined;
  /**
   * Which letters of a line weren't in the version that its page and that of another line both had, if it has told. Of
   * single ones nobody may know.
   */
  addedSince?(line: Node, other: Node): Letters | undefined;
  /** Which attributes somebody has set since, if the block is that old. */
  setSince?(block: Node): string[] | undefined;
}

/** What either has set stays; where nobody knows who has, that of the first. What one has ticked is done. */
export function joinedAttrs(kept: Node, other: Node, { setSince }: Older): Node['attrs'] {
  const ofOther = setSince?.(other);
  const ofKept = ofOther ? undefined : setSince?.(kept);
  const [newer, older] = ofKept ? [other, kept] : [kept, other];
  const attrs = { ...newer.attrs };
  for (const name of ofOther ?? ofKept ?? []) if (name in attrs) attrs[name] = older.attrs[name];
  if (!ofOther && !ofKept && other.attrs.checked) attrs.checked = other.attrs.checked;
  for (const name of namesOfBlocks) if (name in attrs) attrs[name] = kept.attrs[name];
  return attrs;
}

/** Stands for each letter of which nobody knows what it was. */
const unknownLetter = '\ufffd';

const readsAs = (text: string, before: string): boolean =>
  text.length === before.length &&
  before.split('').every((letter, i) => letter === text[i] || letter === unknownLetter);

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

/** Whether something is locked in some blocks that others have in the clear, or not at all. */
export function hasLocked(some: readonly Node[], others: readonly Node[]): boolean {
  const locks = locksIn(some);
  const known = locks.length ? locksIn(others).map(({ attrs }) => attrs.ciphertext) : [];
  return locks.some(({ attrs }) => !known.includes(attrs.ciphertext));
}

const knownWords = new WeakMap<Node, Piece[]>();

function wordsOf(block: Node): Piece[] {
  const inside = () => (block.isTextblock ? wordsIn(block.textContent) : block.children.flatMap(wordsOf));
  const words = knownWords.get(block) ?? inside();
  knownWords.set(block, words);
  return words;
}

/** What one can read in a block, and not in what has been made of it. */
export function goneFrom(block: Node, now: Node): string[] {
  const left = new Set(wordsOf(now).map(({ text }) => text));
  return wordsOf(block).flatMap(({ text, worth }) => (worth && !left.has(text) ? text : []));
}

const haveShared = ([words, others]: string[][]): boolean => words.some(word => others.includes(word));

/** What both versions of a block still have was deleted by neither. */
export const loseTheSame = (versions: readonly Node[], joined: Node): boolean =>
  haveShared(versions.map(block => goneFrom(block, joined)));

/** Lines of which neither holds half of the other's words needn't be compared, which takes long. */
function mayBeAlike(one: Node, other: Node): boolean {
  const holdsHalf = ({ textContent: all }: Node, line: Node) =>
    wordsOf(line).reduce((sum, { text, worth }) => sum + (all.includes(text) ? worth : -worth), 0) >= 0;
  return holdsHalf(one, other) || holdsHalf(other, one);
}

/** Which letters of a line are new to another's page, if both have told. */
function newIn(line: Node, other: Node, older: Older): Letters | undefined {
  const isNew = older.addedSince?.(line, other);
  return isNew?.length === line.content.size ? isNew : undefined;
}

/** One of two versions of a line. */
interface Version {
  line: Node;
  text: string;
  isNew?: Letters;
}

/** A word of a version, or what stands between two. */
interface Part extends Pick<Piece, 'text' | 'worth'> {
  version: Version;
  content: Fragment;
  stays: boolean;
}

/** Of words that the other has locked only the very letters stay that are new. */
function partsIn(version: Version, from: number, to: number, isLocked: boolean): Part[] {
  const { line, text, isNew } = version;
  return (isLocked ? charactersIn : wordsIn)(text.slice(from, to)).map(({ text, at, size, worth }) => {
    const start = from + at;
    const content = line.content.cut(start, start + size);
    const isThing = !content.firstChild!.isText;
    const isAdded = isNew ? isNew.slice(start, start + size).some(letter => letter ?? !isLocked) : !isLocked;
    return { text, worth: isThing ? 0 : worth, version, content, stays: isThing || isAdded };
  });
}

const isBlank = (text = '') => !text.trim();

/** What stays of these parts, with the blanks between. Nothing if words of both versions would run together. */
function partsLeft(parts: readonly Part[], before?: string, behind?: string): Part[] | undefined {
  const left: Part[] = [];
  let blank: Part | undefined;
  for (const part of parts) {
    const last = left.at(-1);
    if (part.stays) {
      const isApart = isBlank(last?.text ?? before) || isBlank(part.text);
      if (!isApart && blank) left.push(blank);
      else if (!isApart && last?.worth && part.worth && last.version !== part.version) return;
      left.push(part);
      blank = undefined;
    } else if (isBlank(part.text)) blank = part;
  }
  if (blank && !isBlank(left.at(-1)?.text) && !isBlank(behind)) left.push(blank);
  return left;
}

/** What two have made of one place. What has taken the place of words stands where the other still has them. */
function joinedPlace(own: Part[], others: Part[], before?: string, behind?: string): Part[] | undefined {
  const [written, writtenThere] = [own, others].map(parts =>
    parts.flatMap(({ text, stays }) => (stays ? text : [])).join(''),
  );
  const sides = [own, written === writtenThere ? [] : others];
  const ends = sides.map(
    parts => parts.map(({ text, stays }) => stays || isBlank(text)).lastIndexOf(false) + 1,
  );
  const heads = sides.flatMap((parts, side) => parts.slice(0, ends[side]));
  const [tail, tailThere] = sides.map((parts, side) => parts.slice(ends[side]));
  const orders = [
    [...heads, ...tailThere, ...tail],
    [...heads, ...tail, ...tailThere],
  ];
  if (ends[1]) orders.reverse();
  return partsLeft(orders[0], before, behind) ?? partsLeft(orders[1], before, behind);
}

/** Fewer letters may be the same by chance. */
const leastLikeness = 2;
const leastBesideLock = 4;
/** Fewer may be so if they stand around others, as "bus" stands around "buy sweets". */
const leastInPieces = 8;

const splitsNumber = (text: string, at: number) =>
  /\d/.test(text.charAt(at - 1)) && /\d/.test(text.charAt(at));

/**
 * What two have made of one line. What either lacks of the version that both had was deleted, or locked, there; all else
 * was added, and stays. Nothing if both have changed the same word, or if these are likely two lines, unless it is known
 * that it `isSame`.
 */
export function joinedLine(kept: Node, other: Node, older: Older, isSame = false): Node | undefined {
  const before = [kept, other].map(line => older.lineBefore?.(line, unknownLetter));
  const was = before[0] ?? before[1];
  if (!isSame && !was && !mayBeAlike(kept, other)) return;
  const things: string[] = [];
  const lines = before[0] ? [other, kept] : [kept, other];
  const versions = lines.map((line, i): Version => {
    return { line, text: lettersOf(line, things), isNew: newIn(line, lines[1 - i], older) };
  });
  const isNewLine = versions.map(({ isNew }) => !!isNew?.length && isNew.every(Boolean));
  if (!isSame && kept.type === other.type && isNewLine[0] !== isNewLine[1]) return;
  const hasLock = hasLocked([kept], [other]) || hasLocked([other], [kept]);
  const isAnew =
    isNewLine.includes(true) || (!hasLock && versions.some(({ isNew }) => isNew?.includes(undefined)));
  if (!was && isAnew) for (const version of versions) version.isNew = undefined;

  const places = versions.map(({ text, isNew }) => [...text.split('').keys()].filter(at => !isNew?.[at]));
  const left = versions.map(({ text }, i) => places[i].map(at => text[at]).join(''));
  const edits = textEdits(left[0], left[1]);
  const same = lettersLeft(left[0], edits);
  const isKnown = versions.some(({ isNew }) => isNew);
  if (!isSame || !isKnown) {
    const then = was ? lettersOf(was, things) : left[1];
    const known = then.split(unknownLetter).join('').length;
    const isStill = !!left[0] && readsAs(left[0], then) && (hasLock || known > 0);
    const [least, most] = [known, versions[0].text.length].sort((a, b) => a - b);
    const half = isKnown ? least / 2 : same < least ? most / 2 : 0;
    const needed = hasLock ? Math.min(half, leastBesideLock) : half;
    if (!isStill && same < Math.max(needed, isSame ? 1 : leastLikeness)) return;
  }
  // What isn't new was there before, or this is the line of another cell.
  if (isSame && isKnown) {
    const [text, then] = [left[0], was ? lettersOf(was, things) : left[1]].map(withoutThings);
    const unknown = then.split(unknownLetter).length - 1;
    const needed = was ? text.length - unknown : Math.min(text.length, then.length) / 2;
    if (lettersLeft(text, textEdits(text, then)) < needed) return;
  }
  if (was && older.isOutdated(lines[1])) return lines[0];

  const [{ text }, { text: textThere }] = versions;
  const shared = places[0].flatMap((from, i) => {
    const isGone = edits.some(edit => edit.from <= i && i < edit.to);
    return isGone ? [] : { from, newFrom: places[1][placeAfter(edits, i, true)], size: 1 };
  });
  const common = new Transform(lines[0]);
  for (const { from, newFrom } of shared) {
    const [thing, another] = [lines[0].nodeAt(from)!, lines[1].nodeAt(newFrom)!];
    if (!thing.isText) common.setNodeMarkup(from, null, joinedAttrs(thing, another, older), thing.marks);
  }
  let { content } = common.doc;
  for (const { from, to, newFrom, newTo } of editsBetween(shared, text.length, textThere.length).reverse()) {
    const [own, others] = [
      lines[0].copy(lines[0].content.cut(from, to)),
      lines[1].copy(lines[1].content.cut(newFrom, newTo)),
    ];
    const [isLocked, isLockedThere] = [hasLocked([own], [lines[1]]), hasLocked([others], [lines[0]])];
    if (!isKnown && isLocked === isLockedThere) {
      const [shorter, at, longer, start, end] =
        from < to ? [textThere, newFrom, text, from, to] : [text, from, textThere, newFrom, newTo];
      const isInPieces = same < leastInPieces && splitsWord(shorter, at);
      if (own.childCount && others.childCount) return;
      if (isInPieces || splitsNumber(longer, start) || splitsNumber(longer, end)) return;
    }
    const now = joinedPlace(
      partsIn(versions[0], from, to, isLockedThere),
      partsIn(versions[1], newFrom, newTo, isLocked),
      text[from - 1],
      text[to],
    );
    if (!now) return;
    const added = now.reduce((all, part) => all.append(part.content), Fragment.empty);
    content = content.cut(0, from).append(added).append(content.cut(to));
  }
  const line = content.eq(lines[0].content) ? lines[0] : lines[0].copy(content);
  // A word that neither has was written by neither.
  const made = lines.map(own => goneFrom(line, own));
  if (!hasLock && (loseTheSame(lines, line) || haveShared(made))) return;
  return lines.reduce((joined, source) => withMarksOf(source, joined, was), line);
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
    // A row without one of its cells has the others in wrong columns.
    if (!left.length) return hasRole(block, 'cell') ? block.type.createAndFill(block.attrs) : null;
    return block.type.validContent(Fragment.from(left)) ? block.copy(Fragment.from(left)) : undefined;
  }
  const isNew = newIn(block, others[0], older);
  const things = block.children.filter(part => !part.isText);
  // What stands behind a picture may have been there, and so may a new task.
  if (!isNew || things.some(({ attrs }) => !('checked' in attrs) || isNew.includes(undefined))) return;
  const known = new Set(others.flatMap(line => wordsOf(line).map(({ text }) => text)));
  let content = Fragment.empty;
  let stays = true;
  for (const { text, at, size, worth } of wordsIn(lettersOf(block, []))) {
    // A blank goes with the word before it.
    const isKnown: boolean = worth ? known.has(text) : stays;
    for (let i = at; i < at + size; i++) {
      stays = isNew[i] || isKnown;
      if (stays) content = content.append(block.content.cut(i, i + 1));
    }
  }
  const left = block.copy(content);
  return left.textContent ? left : null;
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
