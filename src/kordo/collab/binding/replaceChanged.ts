import { Fragment, type Node, Slice } from 'prosemirror-model';
import type { Transaction } from 'prosemirror-state';
import { ReplaceStep } from 'prosemirror-transform';

const isSame = (a: Node, b: Node) => a === b || a.eq(b);

/**
 * Makes the content of a node that starts at `start` equal to another's by replacing only what differs, so
 * that selections, decorations and a running composition elsewhere stay as they are.
 */
export function replaceChanged(tr: Transaction, before: Node, after: Node, start = 0): Transaction {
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
  const [old, next] = [before.maybeChild(first), added[0]];
  const isOneEach = before.childCount - first - last === 1 && added.length === 1;
  if (isOneEach && old && !old.isLeaf && old.hasMarkup(next.type, next.attrs, next.marks))
    return replaceChanged(tr, old, next, from + 1);
  return tr.step(new ReplaceStep(from, to, new Slice(Fragment.fromArray(added), 0, 0)));
}
