import type { Node, NodeType, ResolvedPos } from 'prosemirror-model';
import type { Transaction } from 'prosemirror-state';
import { findInRange, isInGroup, type ResolvedRange } from '../document/findNodes';
import { maxIndent } from '../schema/editorConstants';
import { isList, joinAdjacentLists } from './lists';
import { paragraphFor } from './paragraphs';

export const isLi = (node: Node | null | undefined): node is Node => node?.type.name === 'li';

/** The item right after the position, when asked, else the innermost one around it. */
export function liFor($pos: ResolvedPos, orAfter = false): { node: Node; pos: number } | null {
  if (orAfter && isLi($pos.nodeAfter)) return { node: $pos.nodeAfter, pos: $pos.pos };
  for (let depth = $pos.depth; depth > 0; depth--) {
    if (isLi($pos.node(depth))) return { node: $pos.node(depth), pos: $pos.before(depth) };
  }
  return null;
}

export const allLiPosFromRange = (range: ResolvedRange): ResolvedPos[] =>
  findInRange(range, node => isInGroup(node, 'listitem'));

/** The lists around a position that stand directly in each other. */
function listDepth($pos: ResolvedPos): number {
  let count = 0;
  while (count < $pos.depth && isList($pos.node($pos.depth - count))) count++;
  return count;
}

const joinAround = (tr: Transaction, inside: number): void => {
  const start = tr.steps.length;
  joinAdjacentLists(tr, tr.doc.resolve(inside), 1);
  joinAdjacentLists(tr, tr.doc.resolve(tr.mapping.slice(start).map(inside)), -1);
};

/** Moves the item into a list of its own kind, one level deeper. */
export function indent(tr: Transaction, $li: ResolvedPos): void {
  const item = $li.nodeAfter;
  if (!isLi(item) || !isList($li.parent) || listDepth($li) > maxIndent) return;
  const range = $li.blockRange(tr.doc.resolve($li.pos + item.nodeSize));
  if (!range) return;
  tr.wrap(range, [{ type: $li.parent.type }]);
  joinAround(tr, $li.pos + 2);
}

/** An item says whether it is checked in check lists only. */
function fitChecked(tr: Transaction, pos: number): void {
  const $li = tr.doc.resolve(pos);
  const { checked } = $li.nodeAfter!.attrs;
  const wanted = $li.parent.type.name === 'todolist' ? !!checked : null;
  if (checked !== wanted) tr.setNodeAttribute(pos, 'checked', wanted);
}

/** Moves the item one level up, out of its list: into the enclosing one, or out of all lists. */
export function outdent(tr: Transaction, $li: ResolvedPos): { $li: ResolvedPos; inList: boolean } {
  const item = $li.nodeAfter!;
  const nested = listDepth($li) > 1;
  const $start = nested ? $li : tr.doc.resolve($li.pos + 1);
  const $end = tr.doc.resolve($start.pos + (nested ? item.nodeSize : item.content.size));
  const start = tr.steps.length;
  const range = $start.blockRange($end);
  if (range) tr.lift(range, $li.depth - 1);
  const inside = tr.mapping.slice(start).map($li.pos + 2);
  const pos = tr.doc.resolve(inside).before();
  if (!nested) return { $li: tr.doc.resolve(pos), inList: false };
  fitChecked(tr, pos - 1);
  return { $li: tr.doc.resolve(pos - 1), inList: true };
}

/** Turns an item back into paragraphs, the first indented as far as the item was nested. */
export function flattenLi(tr: Transaction, $li: ResolvedPos): void {
  let at = outdent(tr, $li);
  let level = 0;
  while (at.inList) {
    at = outdent(tr, at.$li);
    level++;
  }
  const first = at.$li.nodeAfter;
  if (first?.type.name === 'p' && first.attrs.indent !== level) {
    tr.setNodeAttribute(at.$li.pos, 'indent', level);
  }
}

/**
 * Turns a paragraph's indent into list nesting: of a new list of the given kind, or, for a paragraph that is
 * in an item already, of the item's list.
 */
export function applyIndent(
  tr: Transaction,
  $pos: ResolvedPos,
  listType: NodeType | null = null,
  checked: boolean | null = null,
): Transaction {
  const paragraph = paragraphFor($pos);
  if (!paragraph) return tr;
  const { pos, node } = paragraph;
  const levels: number = node.attrs.indent || 0;
  const $before = tr.doc.resolve(pos);
  const wrapped = listType ? node : $before.parent;
  const $start = listType ? $before : tr.doc.resolve($before.before());
  const type = listType ?? $start.parent.type;
  if (levels) tr.setNodeAttribute(pos, 'indent', 0);
  if (!isListType(type)) return tr;

  const lists = Array.from({ length: listType ? levels + 1 : levels }, () => ({ type }));
  const item = listType ? [{ type: type.schema.nodes.li, attrs: { checked } }] : [];
  const $from = tr.doc.resolve($start.pos);
  const range = $from.blockRange(tr.doc.resolve($start.pos + wrapped.nodeSize));
  const fits = range?.parent.canReplaceWith(range.startIndex, range.endIndex, type);
  if (!range || !fits || !lists.length) return tr;
  tr.wrap(range, [...lists, ...item]);
  joinAdjacentLists(tr, tr.doc.resolve($start.pos + lists.length + 1), -1);
  return tr;
}

const isListType = (type: NodeType) => type.isInGroup('list');
