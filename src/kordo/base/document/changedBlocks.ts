import type { Node } from 'prosemirror-model';

interface ChangedBlocks {
  readonly olds: readonly Node[];
  readonly news: readonly Node[];
  /** The index of the first. */
  readonly start: number;
}

/** Several ask the same at each key. Held any longer, a closed note would stay in memory. */
const answers = new Map<Node, { before: Node; found: ChangedBlocks }>();

/** The blocks between those that two documents have in common at their start and end. */
export function changedBlocks(before: Node, after: Node): ChangedBlocks {
  const known = answers.get(after);
  if (known?.before === before) return known.found;
  if (!answers.size) queueMicrotask(() => answers.clear());
  const found = findChanged(before, after);
  answers.set(after, { before, found });
  return found;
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
