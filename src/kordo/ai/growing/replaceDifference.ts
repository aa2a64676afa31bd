import { type Attrs, Fragment, type Node } from 'prosemirror-model';
import { Selection, type Transaction } from 'prosemirror-state';
import { Transform } from 'prosemirror-transform';
import { replaceChanged } from '../../base/document/replaceChanged';
import { isList } from '../../base/lists/lists';
import { idsIn } from './idsIn';
import { lendFormats } from './lendFormats';

/** What is new at every reading stays as the note has it, where the rest is the same. */
const localAttributes = ['blockId', 'guid'];

function keepAttributes(known: Fragment, fresh: Fragment, names?: readonly string[]): Fragment {
  return Fragment.fromArray(
    fresh.content.map((node, i) => {
      const old = known.maybeChild(i);
      if (!old || old.type !== node.type || node.isText) return node;
      const attrs: Record<string, unknown> = { ...(names ? node.attrs : old.attrs) };
      for (const name of names ?? []) if (old.attrs[name]) attrs[name] = old.attrs[name];
      return node.type.create(attrs as Attrs, keepAttributes(old.content, node.content, names), node.marks);
    }),
  );
}

/** A block has what somebody has set on it, an item's tick for instance, where the answer doesn't change that. */
function keepSettings(written: Node, known: Node, fresh: Node): Node {
  const lent = keepAttributes(Fragment.from(known), Fragment.from(fresh), localAttributes).child(0);
  if (fresh.type !== known.type || fresh.type !== written.type) return lent;
  const attrs: Record<string, unknown> = { ...lent.attrs };
  for (const name of Object.keys(attrs))
    if (fresh.attrs[name] === written.attrs[name]) attrs[name] = known.attrs[name];
  return fresh.type.create(attrs as Attrs, lent.content, fresh.marks);
}

/** How many of a text's last letters stand together in another one, and where they end there. */
function findEnd(text: string, other: string): { length: number; end: number } {
  let length = 0;
  while (length < text.length && other.includes(text.slice(-length - 1))) length++;
  return { length, end: other.lastIndexOf(text.slice(text.length - length)) + length };
}

/** How much another text looks like the rest of a text: most if it's all of its end. An empty one is like an empty one. */
function likenessOf(text: string, other: string): number {
  if (!text && !other) return 1;
  const { length, end } = findEnd(text, other);
  const isEnd = length > 0 && end === other.length;
  return length + (isEnd ? text.length : 0) + (isEnd && length === end ? text.length : 0);
}

const isSameKind = (block: Node, other?: Node) =>
  block.type === other?.type || (block.isTextblock && !!other?.isTextblock);

/** Somebody may have made a list of a line, or lines of a list. */
const isMadeOf = (block: Node, other: Node) =>
  isSameKind(block, other) || findEnd(block.textContent, other.textContent).length > 0;

/** The same where somebody has moved blocks past each other; -1 for one that is gone. */
function findMoved(written: Node, known: Node): number[] | undefined {
  const ids = written.children.map(({ attrs }) => attrs.aiBlockId);
  const order = known.children.map(({ attrs }) => (attrs.aiBlockId ? ids.indexOf(attrs.aiBlockId) : -1));
  const found = order.filter(i => i >= 0);
  if (found.every((i, at) => at === 0 || found[at - 1] <= i)) return;
  return written.children.map(({ textContent }, i) => {
    const places = [...order.keys()].filter(at => order[at] === i);
    const likeness = (at: number) => likenessOf(textContent, known.child(at).textContent);
    return places.reduce((best, at) => (best >= 0 && likeness(best) >= likeness(at) ? best : at), -1);
  });
}

/** Which of the known blocks goes on as each of the written ones: Enter may have made several of one. */
function findPlaces(written: Node, known: Node): number[] | undefined {
  const moved = findMoved(written, known);
  if (moved) return moved;
  let next = 0;
  const places = written.children.map((block, i) => {
    const last = known.childCount - written.childCount + i;
    let place = -1;
    let most = -1;
    for (let at = next; at <= last; at++) {
      const other = known.child(at);
      const likeness = last === next ? 0 : likenessOf(block.textContent, other.textContent);
      if (likeness > most && (last === next || isMadeOf(block, other))) {
        most = likeness;
        place = at;
      }
    }
    next = place + 1;
    return place;
  });
  return places.includes(-1) ? undefined : places;
}

/**
 * What somebody has typed at several places of a stretch, without the answer's `own` words between: the grown answer has
 * those already.
 */
function withoutOwn(stretch: Fragment, own: string): Fragment {
  let passed = 0;
  const typed = stretch.content.flatMap(node => {
    if (!node.isText) return node;
    const text = node.text!.replace(/./gsu, letter => {
      if (!own.startsWith(letter, passed)) return letter;
      passed += letter.length;
      return '';
    });
    return text ? node.type.schema.text(text, node.marks) : [];
  });
  return passed === own.length ? Fragment.fromArray(typed) : stretch;
}

/**
 * Takes along what somebody has typed since the blocks were written: in its place, or at the block's end.
 * `isSplit`: the start of what was written stands in a line of its own now.
 */
function keepTyping(given: Node, known: Node, next: Node, isSplit = false, isJoined = false): Node {
  if (!known.inlineContent) return keepBlocks(given, known, next, isSplit, isJoined);
  // What the answer leaves as it was is as somebody has it.
  if (given.content.eq(next.content)) return next.copy(known.content);
  // What it has been joined to stands before it, whatever letters both begin with.
  const own = known.content.size - given.content.size;
  if (isJoined && own > 0 && next.inlineContent && known.textContent.endsWith(given.textContent)) {
    const grown = keepTyping(given, known.cut(own), next, isSplit);
    return grown.copy(known.content.cut(0, own).append(grown.content));
  }
  const [written, fresh] = lendFormats(given, known, next);
  const before = keepAttributes(known.content, written.content);
  const start = before.findDiffStart(known.content);
  if (start === null) return fresh;
  const end = before.findDiffEnd(known.content)!;
  const overlap = Math.max(0, start - Math.min(end.a, end.b));
  const [to, stop] = [end.a + overlap, end.b + overlap];
  const news = before.findDiffStart(fresh.content) ?? before.size;
  const grown = new Transform(fresh);
  if (start === stop) {
    // Letters that are deleted at the end, where the answer grows, come back.
    const isGone = isSplit || start < known.content.size;
    return isGone
      ? grown.delete(start - overlap, Math.max(start - overlap, Math.min(end.a, news))).doc
      : fresh;
  }
  if (start < to && to === written.content.size) {
    const [old, now] = [before, known.content].map(content =>
      content.textBetween(0, content.size, '', '\ufffc'),
    );
    const last = findEnd(old, now);
    if (last.end > start && last.end < known.content.size && now.length === known.content.size) {
      const rest = new Transform(keepTyping(written, known.cut(0, last.end), fresh, isSplit));
      return rest.replace(Selection.atEnd(rest.doc).to, undefined, known.slice(last.end)).doc;
    }
  }
  const typed = known.slice(start, stop);
  if (to < news) return grown.replace(start, to, typed).doc;
  const at = Selection.atEnd(grown.doc).to;
  return grown.insert(at, withoutOwn(typed.content, written.textBetween(start, to))).doc;
}

/** What a text has behind the end of a block that was written before. */
function textBehind(block: Node | null, { textContent }: Node): string {
  const text = block?.textContent ?? '';
  // The next paragraph may begin with the words of its heading.
  const start = textContent.indexOf(text);
  if (start >= 0) return textContent.slice(start + text.length);
  const { length, end } = findEnd(text, textContent);
  return length ? textContent.slice(end) : '';
}

/** The last line that a list, or one within it, had before, how that is now, and what has come below. */
function partBelowLine(old: Node, next: Node): { line: Node; grown: Node; rest: Node[] } {
  const last = old.childCount - 1;
  const [line, grown] = [old, next].map(list => list.child(last));
  const isInner = isList(line) && isList(grown);
  const inner = isInner ? partBelowLine(line, grown) : { line, grown, rest: [] };
  const rest = [...inner.rest, ...next.children.slice(last + 1)];
  return { ...inner, rest: rest.length ? [next.copy(Fragment.fromArray(rest))] : [] };
}

/** The same for lines, items and other blocks. */
function keepBlocks(given: Node, known: Node, next: Node, isSplit: boolean, isWithin: boolean): Node {
  // What has been deleted isn't written again, nor what is done and has been joined to another. What still grows goes on
  // where it has been joined to, or comes whole: somebody may have made something of its start elsewhere.
  const ids = idsIn(known);
  const isDone = (i: number) => given.child(i).textContent === next.maybeChild(i)?.textContent;
  const isDeleted = (block: Node, i: number) => {
    const own = ids.length ? idsIn(block) : [];
    const isGone = own.length > 0 && !own.some(id => ids.includes(id));
    const isKept = !isDone(i) && textBehind(given.maybeChild(i - 1), known).includes(block.textContent);
    return isGone && !isKept && next.maybeChild(i)?.type === block.type;
  };
  const dropped = new Set([...given.children.keys()].filter(i => isDeleted(given.child(i), i)));
  const isJoined = isWithin || given.childCount - dropped.size > known.childCount;
  // What still grows has been joined to the last one before it.
  for (let i = given.childCount - 1; i >= 0; i--)
    if (given.childCount - dropped.size > known.childCount && isDone(i)) dropped.add(i);
  const written = given.copy(Fragment.fromArray(given.children.filter((_, i) => !dropped.has(i))));
  const isLeft = (i: number) => !dropped.has(i) || (i === given.childCount - 1 && !isDone(i));
  const fresh = next.copy(Fragment.fromArray(next.children.filter((_, i) => isLeft(i))));
  const places = findPlaces(written, known);
  if (!places) {
    // What somebody has written where nothing can be found again is theirs, and the answer goes on behind it.
    const isOwn = !written.textContent.includes(known.textContent);
    return isOwn ? fresh.copy(known.content.append(fresh.content)) : fresh;
  }
  // The caret goes along with the answer: one word may stand in several blocks.
  const merged = known.children.flatMap((child, at) => {
    const i = places.indexOf(at);
    if (i < 0) return child;
    let old = written.child(i);
    let next = fresh.maybeChild(i);
    // What the answer takes back stays where somebody has written in it.
    if (!next) return child.textContent === old.textContent ? [] : child;
    // It goes on as the heading or the kind of list that somebody has made of it.
    const isRemade = old.type === next.type && old.isTextblock && child.type.validContent(next.content);
    if (old.type !== child.type && (isRemade || [old, child, next].every(node => isList(node))))
      [old, next] = [child.copy(old.content), child.copy(next.content)];
    if (isList(old) && isList(next) && !isList(child)) {
      // Further items stand below the line or quote that somebody has made of the last one.
      const { line, grown, rest } = partBelowLine(old, next);
      return [growWithin(line, child, grown), ...rest];
    }
    if (!isSameKind(old, child)) return growWithin(old, child, next);
    const isRest = isSplit || (at > 0 && !places.includes(at - 1));
    // The first items stand in a list of their own now.
    const gone = isRest && isList(child) ? old.childCount - child.childCount : 0;
    if (gone > 0 && gone < next.childCount)
      [old, next] = [old, next].map(list => list.copy(Fragment.fromArray(list.children.slice(gone))));
    const lent = keepSettings(old, child, next);
    // A picture can't hold what was typed behind its address, nor a line what was typed in a list or table.
    if (next.isLeaf || (next.isTextblock && !old.isTextblock))
      return child.textContent === old.textContent ? lent : [lent, child];
    const kept = keepTyping(old, child, lent, isRest, isJoined);
    // A list whose last item goes, goes with that.
    return kept.type.validContent(kept.content) ? kept : [];
  });
  return fresh.copy(Fragment.fromArray([...merged, ...fresh.children.slice(written.childCount)]));
}

/** A block of one line is as good as that. */
const onlyLine = (block: Node): Node =>
  block.childCount === 1 && block.firstChild!.isBlock ? onlyLine(block.firstChild!) : block;

/** Somebody has made another kind of block of one: what the answer adds goes on in its likeliest line. */
function growWithin(given: Node, known: Node, next: Node): Node {
  const [written, fresh] = [given, next].map(onlyLine);
  const { schema } = known.type;
  const box = new Transform(schema.topNodeType.create(null, known));
  let best = { likeness: -1, node: known, pos: 0 };
  box.doc.descendants((node, pos) => {
    const likeness = node.isTextblock ? likenessOf(written.textContent, node.textContent) : -1;
    // Of two that say the same, the last one grows.
    if (likeness >= best.likeness) best = { likeness, node, pos };
  });
  const { likeness, node, pos } = best;
  if (likeness < 0) return known;
  const end = pos + node.nodeSize;
  const [old, now] = [written.textContent, fresh.textContent];
  if (written.isTextblock && fresh.isTextblock && node.type.validContent(fresh.content))
    box.replaceWith(pos, end, keepTyping(written, node, node.copy(fresh.content), true));
  else if (now !== old && now.startsWith(old)) box.insert(end - 1, schema.text(now.slice(old.length)));
  return box.doc.firstChild!;
}

/** A line that the writer has made between the blocks; kinds that can't carry the id are the answer's. */
const isWriters = ({ attrs }: Node) => attrs.aiBlockId === '';

/**
 * Puts blocks in place of others and changes only where they differ, so that views, carets and peers see no
 * more than what is new. `written` is what the old ones were at first. Answers where the new blocks end.
 */
export function replaceDifference(
  tr: Transaction,
  from: number,
  to: number,
  nodes: readonly Node[],
  written?: readonly Node[],
): number {
  const known = tr.doc.slice(from, to).content;
  let fresh = Fragment.fromArray([...nodes]);
  const note = (content: Fragment) => tr.doc.type.create(null, content);
  if (written) {
    const own = known.content.filter(isWriters);
    const answer = Fragment.fromArray(known.content.filter(node => !own.includes(node)));
    const before = note(Fragment.fromArray([...written]));
    const lent = note(keepAttributes(answer, fresh, localAttributes));
    const merged = [...keepTyping(before, note(answer), lent).children];
    for (const node of own) merged.splice(known.content.indexOf(node), 0, node);
    fresh = Fragment.fromArray(merged);
  }
  // What somebody has done in a block can still be undone when the answer goes on in that and below it.
  const nameOf = (block: Node) => idsIn(block)[0] ?? block;
  replaceChanged(tr, note(known), note(fresh), nameOf, from);
  return from + fresh.size;
}
