import { Fragment, type Node, type NodeType, type ResolvedPos, Slice } from 'prosemirror-model';
import type { Selection, Transaction } from 'prosemirror-state';

export interface ResolvedRange {
  readonly $from: ResolvedPos;
  readonly $to: ResolvedPos;
}

type Answer = boolean | null | undefined;

export function isInGroup(node: Node, group: string): boolean {
  return node.type.isInGroup(group);
}

export function positionAfterNode($pos: ResolvedPos): ResolvedPos | null {
  const next = $pos.nodeAfter;
  return next && $pos.doc.resolve($pos.pos + next.nodeSize);
}

/** The text of a node, with its text blocks on lines of their own. */
export function blockText(at: Node | ResolvedPos | null | undefined): string {
  const node = at && 'nodeAfter' in at ? at.nodeAfter : at;
  if (!node) return '';
  if (node.isTextblock) return node.textContent;
  const lines: string[] = [];
  node.descendants(inner => {
    if (!inner.isTextblock) return true;
    lines.push(inner.textContent);
    return false;
  });
  return lines.join('\n');
}

export function nonBlankChildren(parent: Node | Fragment): readonly Node[] {
  const children = parent instanceof Fragment ? parent.content : parent.children;
  return children.filter(child => !child.isTextblock || child.textContent.trim() !== '');
}

export function childrenText(node: Node): string {
  return node.children.map(blockText).join('\n');
}

/**
 * The positions of the nodes in a range that match, in document order, after that of the nearest
 * matching ancestor of the range's start. Of text that begins before the range, the predicate
 * sees only the part inside.
 */
export function findInRange({ $from, $to }: ResolvedRange, predicate: (node: Node) => Answer): ResolvedPos[] {
  const { doc, pos: from } = $from;
  const to = $to.pos;
  if ($to.doc !== doc) throw new Error('Range positions are not resolved from the same root');
  const found: ResolvedPos[] = [];
  doc.nodesBetween(from, to, (node, pos) => {
    const isInside = pos >= from && pos < to;
    if (!isInside && (!node.isText || from >= to)) return;
    const part = isInside ? node : node.cut(from - pos, Math.min(to - pos, node.nodeSize));
    // To resolve a position takes the longer, the more blocks are above it.
    if (predicate(part)) found.push(isInside ? doc.resolve(pos) : $from);
  });
  const $ancestor = findAncestorPos($from, predicate);
  return $ancestor ? [$ancestor, ...found] : found;
}

export function findInSelection(selection: Selection, predicate: (node: Node) => Answer): ResolvedPos[] {
  return selection.ranges.flatMap(range => findInRange(range, predicate));
}

/**
 * The position before the nearest ancestor for which the predicate is true. An answer of null, or
 * none, ends the search there.
 */
export function findAncestorPos(
  $pos: ResolvedPos,
  predicate: (node: Node, $pos: ResolvedPos) => Answer,
): ResolvedPos | null {
  for (let depth = $pos.depth; depth > 0; depth--) {
    const $before = $pos.doc.resolve($pos.before(depth));
    const answer = predicate($pos.node(depth), $before);
    if (answer) return $before;
    if (answer === null || answer === undefined) return null;
  }
  return null;
}

export function findAncestorNode(
  $pos: ResolvedPos,
  predicate: (node: Node, $pos: ResolvedPos) => Answer,
): Node | null {
  return findAncestorPos($pos, predicate)?.nodeAfter ?? null;
}

/** The blocks that a place is in, the outermost first. */
export const blocksAround = ($pos: ResolvedPos): Node[] =>
  Array.from({ length: $pos.depth }, (_, i) => $pos.node(i + 1));

export function findFirstDescendant(node: Node, predicate: (node: Node) => Answer): ResolvedPos | null {
  const search = (parent: Node, start: number): number | null => {
    let pos = start;
    for (const child of parent.children) {
      if (predicate(child)) return pos;
      const inside = child.isLeaf ? null : search(child, pos + 1);
      if (inside !== null) return inside;
      pos += child.nodeSize;
    }
    return null;
  };
  const pos = search(node, 0);
  return pos === null ? null : node.resolve(pos);
}

/** Matching descendants in document order; a matching node isn't searched inside. */
export function findDescendants(
  node: Node,
  predicate: (node: Node, parent: Node | null) => Answer,
): ResolvedPos[] {
  const found: ResolvedPos[] = [];
  node.descendants((child, pos, parent) => {
    if (!predicate(child, parent)) return true;
    found.push(node.resolve(pos));
    return false;
  });
  return found;
}

export function hasChildOfType(node: Node, type: NodeType): boolean {
  return node.children.some(child => child.type === type);
}

export function mapPosThrough(transaction: Transaction, pos: number, association?: number): ResolvedPos {
  return transaction.doc.resolve(transaction.mapping.map(pos, association));
}

export function mapPosFromStep(
  transaction: Transaction,
  step: number,
  pos: number,
  association?: number,
): ResolvedPos {
  return transaction.doc.resolve(transaction.mapping.slice(step).map(pos, association));
}

/** Takes off the wrappers that a slice merely passes through, and names their types. */
export function unwrapSlice(
  slice: Slice,
  stop?: (first: Node, openStart: number, openEnd: number) => boolean,
): { slice: Slice; extraContext: NodeType[] } {
  const extraContext: NodeType[] = [];
  let { content, openStart, openEnd } = slice;
  while (content.childCount === 1 && openStart > 0 && openEnd > 0) {
    const wrapper = content.child(0);
    if (stop?.(wrapper, openStart, openEnd)) break;
    extraContext.push(wrapper.type);
    content = wrapper.content;
    openStart--;
    openEnd--;
  }
  return { slice: extraContext.length ? new Slice(content, openStart, openEnd) : slice, extraContext };
}
