import type { Node } from 'prosemirror-model';

/** The blocks between those that two documents have in common at their start and end, and the index of the first. */
export function changedBlocks(before: Node, after: Node): { olds: Node[]; news: Node[]; start: number } {
  const most = Math.min(before.childCount, after.childCount);
  let start = 0;
  while (start < most && before.child(start) === after.child(start)) start++;
  let end = 0;
  const atEnd = (node: Node) => node.child(node.childCount - 1 - end);
  while (end < most - start && atEnd(before) === atEnd(after)) end++;
  const between = (node: Node) => node.children.slice(start, node.childCount - end);
  return { olds: between(before), news: between(after), start };
}
