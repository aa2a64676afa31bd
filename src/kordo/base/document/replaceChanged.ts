import { Fragment, type Node, Slice } from 'prosemirror-model';
import type { Transaction } from 'prosemirror-state';
import { ReplaceStep } from 'prosemirror-transform';
import { longestInOrder, type Pair } from './alignChildren';

const isSame = (a: Node, b: Node) => a === b || a.eq(b);

/** What a block is known by, also once somebody has written in it. */
type NameOf = (block: Node) => unknown;

/** Blocks that stay between others that come and go. */
function keptBlocks(removed: readonly Node[], added: readonly Node[], nameOf: NameOf): Pair[] {
  const places = new Map(removed.map((node, old) => [nameOf(node), old]));
  const pairs = added.map((node, now) => [places.get(nameOf(node)) ?? -1, now] as Pair);
  return longestInOrder(pairs.filter(([old]) => old >= 0));
}

/** Somebody has deleted one block and written another in its place. */
function isAnother(old: Node, next: Node, nameOf: NameOf): boolean {
  const [name, now] = [nameOf(old), nameOf(next)];
  return name !== old && now !== next && name !== now;
}

const sizeOf = (nodes: readonly Node[]) => nodes.reduce((size, { nodeSize }) => size + nodeSize, 0);

function replaceBlocks(
  tr: Transaction,
  end: number,
  removed: readonly Node[],
  added: readonly Node[],
  nameOf: NameOf,
): void {
  // What comes below a single block leaves that as it is.
  if (removed.length === 1 && added.length > 1 && !isAnother(removed[0], added[0], nameOf)) {
    replaceBlocks(tr, end, [], added.slice(1), nameOf);
    replaceBlocks(tr, end, removed, added.slice(0, 1), nameOf);
    return;
  }
  if (removed.length !== added.length) {
    const slice = new Slice(Fragment.fromArray([...added]), 0, 0);
    tr.step(new ReplaceStep(end - sizeOf(removed), end, slice));
    return;
  }
  let to = end;
  // From the end, so that the places of the earlier ones stay.
  for (let i = removed.length - 1; i >= 0; i--) {
    const [old, next] = [removed[i], added[i]];
    to -= old.nodeSize;
    if (isSame(old, next)) continue;
    if (!old.isLeaf && old.type === next.type && !isAnother(old, next, nameOf)) {
      if (!old.sameMarkup(next)) tr.setNodeMarkup(to, null, next.attrs, next.marks);
      replaceChanged(tr, old, next, nameOf, to + 1);
    } else tr.step(new ReplaceStep(to, to + old.nodeSize, new Slice(Fragment.from(next), 0, 0)));
  }
}

/**
 * Makes the content of a node that starts at `start` equal to another's by replacing only what differs, so
 * that selections, decorations and a running composition elsewhere stay as they are.
 */
export function replaceChanged(
  tr: Transaction,
  before: Node,
  after: Node,
  nameOf: NameOf = block => block,
  start = 0,
): Transaction {
  if (before.inlineContent && after.inlineContent) {
    const from = before.content.findDiffStart(after.content);
    if (from === null) return tr;
    let { a, b } = before.content.findDiffEnd(after.content)!;
    // The same text before and behind must not count twice.
    const overlap = from - Math.min(a, b);
    if (overlap > 0) [a, b] = [a + overlap, b + overlap];
    const slice = after.slice(from, b);
    const removed = before.slice(from, a);
    if (![slice, removed].some(({ openStart, openEnd }) => openStart || openEnd))
      return tr.step(new ReplaceStep(start + from, start + a, slice));
  }
  const most = Math.min(before.childCount, after.childCount);
  let first = 0;
  let from = start;
  while (first < most && isSame(before.child(first), after.child(first)))
    from += before.child(first++).nodeSize;
  let last = 0;
  let to = start + before.content.size;
  const atEnd = (node: Node) => node.child(node.childCount - 1 - last);
  for (; last < most - first && isSame(atEnd(before), atEnd(after)); last++) to -= atEnd(before).nodeSize;
  const added = after.content.content.slice(first, after.childCount - last);
  if (from === to && !added.length) return tr;
  const removed = before.content.content.slice(first, before.childCount - last);
  if (before.inlineContent)
    return tr.step(new ReplaceStep(from, to, new Slice(Fragment.fromArray(added), 0, 0)));
  // A menu that is open on a block goes on with that one, and not with the next, when others move a block past it.
  let [oldEnd, nowEnd] = [removed.length, added.length];
  for (const [old, now] of [[-1, -1], ...keptBlocks(removed, added, nameOf)].reverse()) {
    const gone = removed.slice(old + 1, oldEnd);
    replaceBlocks(tr, to, gone, added.slice(now + 1, nowEnd), nameOf);
    to -= sizeOf(gone);
    if (old < 0) break;
    replaceBlocks(tr, to, [removed[old]], [added[now]], nameOf);
    to -= removed[old].nodeSize;
    [oldEnd, nowEnd] = [old, now];
  }
  return tr;
}
