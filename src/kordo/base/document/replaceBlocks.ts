import { Fragment, type Node } from 'prosemirror-model';
import type { Transaction } from 'prosemirror-state';

/** Gives the note these blocks. Those that it has already, at its start and its end, stay. */
export function replaceBlocks(tr: Transaction, blocks: readonly Node[]): Transaction {
  const [left, wanted] = [[...tr.doc.children], [...blocks]];
  let from = 0;
  while (left.length && left[0] === wanted[0]) {
    from += left.shift()!.nodeSize;
    wanted.shift();
  }
  while (left.length && left.at(-1) === wanted.at(-1)) {
    left.pop();
    wanted.pop();
  }
  return tr.replaceWith(from, from + Fragment.from(left).size, wanted);
}
