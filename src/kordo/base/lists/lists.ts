import type { Node, ResolvedPos } from 'prosemirror-model';
import { Selection, TextSelection, type Transaction } from 'prosemirror-state';
import { joinPoint } from 'prosemirror-transform';
import type { ResolvedRange } from '../document/findNodes';
import { markerOf } from '../schema/specs/lists';
import { allParPosFromRange } from './paragraphs';

export const listKinds = ['ol', 'ul', 'todolist'] as const;
export type ListKind = (typeof listKinds)[number];

export const isListKind = (name: string): name is ListKind => listKinds.some(kind => kind === name);

export const isList = (node: Node | null | undefined, kinds: readonly string[] = listKinds): node is Node =>
  !!node && kinds.includes(node.type.name);

export const inList = ($pos: ResolvedPos): boolean => innermostList($pos) !== null;

export function innermostList($pos: ResolvedPos): Node | null {
  for (let depth = $pos.depth; depth > 0; depth--) if (isList($pos.node(depth))) return $pos.node(depth);
  return null;
}

/** Before the outermost of the lists that stand directly in each other around the position. */
export function outermostListPos($pos: ResolvedPos): number | null {
  let depth = $pos.depth;
  while (depth > 0 && !isList($pos.node(depth))) depth--;
  while (depth > 1 && isList($pos.node(depth - 1))) depth--;
  return depth > 0 ? $pos.before(depth) : null;
}

const holdsItems = (list: Node) => list.children.some(child => child.type.name === 'li');

const alike = (a: Node, b: Node) =>
  a.type === b.type && (a.attrs.style || null) === (b.attrs.style || null) && markerOf(a) === markerOf(b);

/**
 * Joins the lists that meet next to the position, for as long as lists meet there. Of two kinds one gives
 * way when it only holds other lists; two lists with items of their own stay apart.
 */
export function joinAdjacentLists(tr: Transaction, { pos }: ResolvedPos, direction: 1 | -1): boolean {
  const start = tr.steps.length;
  let joined = false;
  for (;;) {
    const point = joinPoint(tr.doc, tr.mapping.slice(start).map(pos), direction);
    if (typeof point !== 'number' || !joinLists(tr, point)) return joined;
    joined = true;
  }
}

function joinLists(tr: Transaction, point: number): boolean {
  const { nodeBefore: first, nodeAfter: second } = tr.doc.resolve(point);
  if (!isList(first) || !isList(second)) return false;
  if (!alike(first, second)) {
    if (holdsItems(first) && holdsItems(second)) return false;
    if (holdsItems(second)) tr.setNodeMarkup(point - first.nodeSize, second.type, second.attrs);
    else tr.setNodeMarkup(point, first.type, first.attrs);
  }
  tr.join(point);
  return true;
}

/** Joins the lists that meet right at a position, and then those inside them. */
export function joinListsAt(tr: Transaction, pos: number): void {
  for (let point = pos; joinLists(tr, point); ) point--;
}

/** What stood between the caret's line and a list below is gone: the two lists go on as one. */
export function joinListsBelow(tr: Transaction): Transaction {
  const { $from } = tr.selection;
  let { depth } = $from;
  while (depth > 1 && $from.indexAfter(depth - 1) === $from.node(depth - 1).childCount) depth--;
  if (depth) joinListsAt(tr, $from.after(depth));
  return tr;
}

/** The place beside the list around a position. The list is parted only where items stand on both sides. */
export function besideList(tr: Transaction, pos: number): number {
  const $pos = tr.doc.resolve(pos);
  if (!$pos.nodeAfter) return $pos.after();
  if (!$pos.nodeBefore) return $pos.before();
  tr.split(pos);
  return pos + 1;
}

/** The items that a range touches, each once, and its paragraphs outside lists. */
export function paragraphsAndListItems(
  doc: Node,
  range: ResolvedRange,
): { listItems: ResolvedPos[]; paragraphs: ResolvedPos[] } {
  const listItems: ResolvedPos[] = [];
  const paragraphs: ResolvedPos[] = [];
  for (const $paragraph of allParPosFromRange(range)) {
    const { depth } = $paragraph;
    if ($paragraph.parent.type.name !== 'li' || !isList($paragraph.node(depth - 1))) {
      paragraphs.push($paragraph);
    } else if (listItems.at(-1)?.pos !== $paragraph.before(depth)) {
      listItems.push(doc.resolve($paragraph.before(depth)));
    }
  }
  return { listItems, paragraphs };
}

/** What is left empty around a block that goes away goes with it. */
export function rangeAround($inside: ResolvedPos): { from: number; to: number } {
  let { depth } = $inside;
  while (
    depth > 1 &&
    $inside.node(depth - 1).childCount === 1 &&
    !$inside.node(depth - 1).type.spec.isolating
  )
    depth--;
  return { from: $inside.before(depth), to: $inside.after(depth) };
}

/** Moves the text of the next text block behind the caret; an empty block just goes, but in lists or if it fills its box. */
export function pullNextTextblockIntoCaret(tr: Transaction, $caret: ResolvedPos, $start: ResolvedPos): true {
  const next = Selection.findFrom($start, 1, true);
  if (!next || next.$from.sameParent($caret) || next.$from.parent.type.spec.isolating) return true;
  const { parent } = next.$from;
  const isAll = $caret.depth > 1 && $caret.node(-1).childCount === 1;
  if ($caret.parent.childCount === 0 && !inList($caret) && !isAll) {
    const start = tr.steps.length;
    tr.delete($caret.before(), $caret.after());
    joinListsAt(tr, $caret.before());
    tr.setSelection(TextSelection.create(tr.doc, tr.mapping.slice(start).map(next.from)));
    return true;
  }
  const { from, to } = rangeAround(next.$from);
  tr.delete(from, to).insert($caret.pos, parent.content);
  tr.setSelection(TextSelection.create(tr.doc, $caret.pos));
  return true;
}
