/*
 * Walks blocks depth first and collects their crypt nodes in document order, counting a given
 * block itself too.
 */
import type { Node } from 'prosemirror-model';

export const isLockedText = ({ type }: Node): boolean => type.name === 'crypt';

/** The locked texts in some blocks. */
export function locksIn(blocks: readonly Node[]): Node[] {
  const locks: Node[] = [];
  const visit = (node: Node) => {
    if (isLockedText(node)) locks.push(node);
    node.forEach(visit);
  };
  blocks.forEach(visit);
  return locks;
}
