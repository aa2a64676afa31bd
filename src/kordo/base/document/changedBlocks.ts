import type { Node } from 'prosemirror-model';

interface ChangedBlocks {
  readonly olds: readonly Node[];
  readonly news: readonly Node[];
  /** The index of the first. */
  readonly start: number;
}

/** Several ask the same at each key. */
let last: { before: Node; after: Node; found: ChangedBlocks } | undefined;
const forget = () => {
  last = undefined;
};

/** The blocks between those that two documents have in common at their start and end. */
export function changedBlocks(before: Node, after: Node): ChangedBlocks {
  if (last?.before === before && last.after === after) return last.found;
  // All ask while the change is made. Held any longer, a closed note would stay in memory.
  if (!last) queueMicrotask(forget);
  last = { before, after, found: findChanged(before, after) };
  return last.found;
}

function findChanged(before: Node, after: Node): ChangedBlocks {
  const most = Math.min(before.childCount, after.childCount);
  let start = 0;
  while (start < most && before.child(start) === after.child(start)) start++;
  let end = 0;
  const atEnd = (node: Node) => node.child(node.childCount - 1 - end);
  while (end < most - start && atEnd(before) === atEnd(after)) end++;
  const between = (node: Node) => node.children.slice(start, node.childCount - end);
  return { olds: between(before), news: between(after), start };
}
