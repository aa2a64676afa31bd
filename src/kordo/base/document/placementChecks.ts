import { type ContentMatch, Fragment, type NodeType, type ResolvedPos } from 'prosemirror-model';
import { type Selection, TextSelection, type Transaction } from 'prosemirror-state';
import { hasRole } from '../schema/nodeRoles';
import type { Attrs } from '../schema/specTypes';
import { topLevelBlocksInRange } from './sectionNodes';

/** What truly belongs inside a type, where its content lets more through while editing. */
export const strictMatch = (type: NodeType): ContentMatch =>
  (type as NodeType & { strictContentMatch?: ContentMatch }).strictContentMatch ?? type.contentMatch;

/** Whether the content belongs inside the type, directly or in wrappers of its own. */
export function canWrapIn(type: NodeType, content: NodeType | Fragment): boolean {
  if (content instanceof Fragment) return content.content.every(child => canWrapIn(type, child.type));
  const match = strictMatch(type);
  return !!match.matchType(content) || !!match.findWrapping(content);
}

/** Whether the ancestors of the selection's ends take the type; a negative depth counts from the innermost. */
export function selectionFitsParents(selection: Selection, depth: number, type: NodeType): boolean {
  const fits = ($pos: ResolvedPos) =>
    canWrapIn($pos.node(Math.max(0, depth < 0 ? $pos.depth + depth : depth)).type, type);
  return selection.ranges.every(({ $from, $to }) => fits($from) && fits($to));
}

/** Whether each top-level block that the selection touches is of the type, or could become one. */
export function topBlocksCanBecome(
  selection: Selection,
  useContent: boolean,
  type: NodeType,
  _attrs?: Attrs | null,
  skipFitCheck = false,
): boolean {
  const isFirstChild = !!strictMatch(selection.$from.doc.type).matchType(type);
  for (const range of selection.ranges) {
    for (const { node: block } of topLevelBlocksInRange(range)) {
      if (block.type === type) continue;
      if (!isFirstChild) return false;
      if (!skipFitCheck && !canWrapIn(type, useContent ? block.content : block.type)) return false;
      // Without a look at the content one block speaks for all.
      if (skipFitCheck) return true;
    }
  }
  return true;
}

export function selectionOutsideContainers(selection: Selection, allowInContainers = false): boolean {
  return [selection.$anchor, selection.$head].every($pos => {
    for (let depth = $pos.depth; depth > 0; depth--) {
      if (hasRole($pos.node(depth), 'code', 'box')) return allowInContainers;
      if (hasRole($pos.node(depth), 'table')) return false;
    }
    return true;
  });
}

const atEnd = ($pos: ResolvedPos) => $pos.parentOffset === $pos.parent.content.size;

/** Where the selection reaches the edges of blocks, it takes the blocks in whole. */
export function extendSelectionToBlockEdges(transaction: Transaction): Transaction {
  const { doc } = transaction;
  const select = (anchor: number, head: number) =>
    transaction.setSelection(new TextSelection(doc.resolve(anchor), doc.resolve(head)));
  while (transaction.selection.$to.depth > 1 && atEnd(transaction.selection.$to))
    select(transaction.selection.to + 1, transaction.selection.from);
  while (transaction.selection.$from.depth > 1 && transaction.selection.$from.parentOffset === 0)
    select(transaction.selection.to, transaction.selection.from - 1);
  return transaction;
}
