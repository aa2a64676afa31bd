import { Fragment, type Node } from 'prosemirror-model';
import { Transform } from 'prosemirror-transform';
import { hasRole } from '../../base/schema/nodeRoles';
import { formOf } from './plainBlocks';
import { commonEnds, type TextEdit, textEdits } from './textEdits';

interface Joined {
  blocks: Node[];
  /** What takes the place of blocks that were kept. */
  changes: Map<Node, Node>;
  /** Lines that went, and those that hold their words. */
  twins: Map<Node, Node>;
  /** Whether the two have anything in common. */
  isRelated: boolean;
}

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
function withComments(kept: Node, other: Node): Node {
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
function joinedLine(kept: Node, other: Node): Node | undefined {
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
  const isSure = words >= leastLikeness && ![start, longer.length - end].some(at => splitsNumber(longer, at));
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
  /** How a line stood then. */
  lineBefore?(line: Node): Node | undefined;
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

/** What somebody has written, and deleted, in an older version of a line goes into the newer one. */
function withChanges(newer: Node, before: Node, now: Node): Node {
  const things: string[] = [];
  const [text, was, written] = [newer, before, now].map(line => lettersOf(line, things));
  const since = textEdits(was, text);
  let { content } = newer;
  for (const { from, to, newFrom, newTo } of textEdits(was, written).reverse()) {
    const [start, end] = [from, to].map(at => placeAfter(since, at));
    const isThere = text.slice(start, end) === was.slice(from, to);
    content = content
      .cut(0, start)
      .append(now.content.cut(newFrom, newTo))
      .append(content.cut(isThere ? end : start));
  }
  return content === newer.content ? newer : newer.copy(content);
}

/** One has changed a line, and the other has written in it as it was before. */
function changedByBoth(kept: Node, other: Node, { lineBefore }: Older): Node | undefined {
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

function joinedBlock(kept: Node, other: Node, twins: Joined['twins'], older: Older): Node | undefined {
  const { isOutdated } = older;
  if (hasRole(kept, 'line') && hasRole(other, 'line')) {
    const both = isOutdated(kept) || isOutdated(other) ? undefined : changedByBoth(kept, other, older);
    if (both) {
      twins.set(other, kept);
      return both;
    }
    const line = joinedLine(kept, other);
    if (!line || (isOutdated(kept) && formOf(kept.copy()) !== formOf(other.copy()))) return;
    twins.set(other, kept);
    if (isOutdated(other)) return kept;
    return isOutdated(kept) ? kept.copy(other.content) : line;
  }
  if (kept.type !== other.type || !hasRole(kept, 'list', 'item', 'box')) return;
  const inner = joinBlocks(kept.children, other.children, older);
  const content = Fragment.from(inner.blocks);
  if (!inner.isRelated || !kept.type.validContent(content)) return;
  for (const pair of inner.twins) twins.set(...pair);
  return kept.content.eq(content) ? kept : kept.copy(content);
}

const linesOf = (block: Node): Node[] => (block.isTextblock ? [block] : block.children.flatMap(linesOf));

/**
 * Makes one note of two that were the same once. What both have stands once, what only one of them has stays: behind
 * what it stood behind. Of what is outdated only that stays which the other has too.
 */
export function joinBlocks(
  kept: readonly Node[],
  others: readonly Node[],
  older: Older = { isOutdated: () => false },
): Joined {
  const { isOutdated } = older;
  const changes: Joined['changes'] = new Map();
  const twins: Joined['twins'] = new Map();
  const places = new Map<string, number[]>();
  for (const [i, block] of kept.entries()) {
    const form = formOf(block);
    if (!places.get(form)?.push(i)) places.set(form, [i]);
  }
  const placeOf = others.map(block => places.get(formOf(block))?.shift());
  const taken = new Set(placeOf);
  const isRelated = others.some(
    (block, i) => placeOf[i] !== undefined && (block.textContent || block.isAtom),
  );
  /** What comes behind each of the kept blocks; the first list comes before them all. */
  const behind: Node[][] = Array.from({ length: kept.length + 1 }, () => []);
  let last = -1;
  let hasJoined = false;
  for (const [i, block] of others.entries()) {
    let place = placeOf[i];
    if (place !== undefined) {
      const commented = withComments(kept[place], block);
      if (commented !== kept[place]) changes.set(kept[place], commented);
      const lines = linesOf(kept[place]);
      for (const [at, line] of linesOf(block).entries()) twins.set(line, lines[at]);
    } else {
      for (let next = last + 1; place === undefined && next < kept.length && !taken.has(next); next++) {
        const joined = joinedBlock(kept[next], block, twins, older);
        if (!joined) continue;
        place = next;
        taken.add(next);
        hasJoined = true;
        if (joined !== kept[next]) changes.set(kept[next], joined);
      }
    }
    if (place !== undefined) last = place;
    else if (!isOutdated(block)) behind[last + 1].push(block);
  }
  const blocks = [
    ...behind[0],
    ...kept.flatMap((block, i) => [
      ...(taken.has(i) || !isOutdated(block) ? [changes.get(block) ?? block] : []),
      ...behind[i + 1],
    ]),
  ];
  return { blocks, changes, twins, isRelated: isRelated || hasJoined };
}

/** The same for several versions, one after the other: a line that two of them have added stands once. */
export function joinAll(
  first: readonly Node[],
  versions: readonly (Older & { blocks: readonly Node[] })[],
): Omit<Joined, 'isRelated'> {
  let blocks = [...first];
  const changes: Joined['changes'] = new Map();
  const twins: Joined['twins'] = new Map();
  /** What the blocks were that have taken the place of others. */
  const sources = new Map<Node, Node>();
  for (const { blocks: others, ...older } of versions) {
    const joined = joinBlocks(blocks, others, older);
    for (const [kept, now] of joined.changes) {
      const source = sources.get(kept) ?? kept;
      changes.set(source, now);
      sources.set(now, source);
    }
    for (const pair of joined.twins) twins.set(...pair);
    blocks = joined.blocks;
  }
  return { blocks, changes, twins };
}
