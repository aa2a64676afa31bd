import { Fragment, type Node, Slice } from 'prosemirror-model';
import { Selection, type Transaction } from 'prosemirror-state';
import { isAtEnd, isAtStart, isInOneTextblock } from '../../base/document/places';
import { itemEdge } from '../../base/lists/itemEdge';
import { besideList, joinListsAt } from '../../base/lists/lists';
import { hasRole } from '../../base/schema/nodeRoles';
import { selectAfterPaste } from './selectAfterPaste';

interface ItemRange {
  from: number;
  to: number;
}

const itemsOf = (node: Node): readonly Node[] => (hasRole(node, 'list') ? node.children : [node]);

const isCheckList = (list: Node) => list.type.name === 'todolist';
const joins = (node: Node, list: Node) => !hasRole(node, 'list') || isCheckList(node) === isCheckList(list);

/** The item that holds nothing but what the paste replaces. */
function replacedItem(selection: Selection): ItemRange | null {
  const { $from, $to } = selection;
  const item = $from.depth - 1;
  const isAll = isInOneTextblock(selection) && isAtStart($from) && isAtEnd($to);
  if (!isAll || !hasRole($from.node(item), 'item') || $from.node(item).childCount > 1) return null;
  return { from: $from.before(item), to: $from.after(item) };
}

/** Also takes the lists that held nothing else. */
function deleteItem(tr: Transaction, { from, to }: ItemRange): void {
  const $item = tr.doc.resolve(from);
  let depth = $item.depth;
  while (depth && hasRole($item.node(depth), 'list') && $item.node(depth).childCount === 1) depth--;
  if (depth === $item.depth) tr.delete(from, to);
  else tr.delete($item.before(depth + 1), $item.after(depth + 1));
}

/**
 * Items and blocks that are pasted at the end or start of a list item go below or above it: inside, they would
 * run into its text or leave an empty item. False: the content or the caret is another.
 */
export function pasteBesideItem(tr: Transaction, { content, openStart }: Slice): boolean {
  const nodes = content.content;
  const replaced = replacedItem(tr.selection);
  let pos = replaced?.to ?? itemEdge(tr.selection);
  if (pos === null || openStart || !nodes.length) return false;
  // Lines go into the item: with what stands in it, or as the first of what replaces it.
  const lines = replaced ? nodes.slice(0, 1) : nodes;
  if (lines.some(node => node.isInline || node.type.name === 'p')) return false;
  const list = tr.doc.resolve(pos).parent;
  if (nodes.every(node => hasRole(node, 'list', 'item') && joins(node, list))) {
    const items = Fragment.from(nodes.flatMap(itemsOf));
    tr.insert(pos, items).setSelection(Selection.near(tr.doc.resolve(pos + items.size), -1));
    if (replaced) deleteItem(tr, replaced);
    return true;
  }
  if (nodes.some(node => hasRole(node, 'item'))) return false;
  // Lists stay in those around the list.
  const levels = nodes.every(node => hasRole(node, 'list')) ? 1 : Infinity;
  for (let level = 0; level < levels && hasRole(tr.doc.resolve(pos).parent, 'list'); level++)
    pos = besideList(tr, pos);
  const start = tr.steps.length + 1;
  const closed = new Slice(content, 0, 0);
  tr.replace(pos, pos, closed);
  selectAfterPaste(tr, closed);
  if (replaced) deleteItem(tr, replaced);
  // Items at its ends go on in the lists around it.
  for (const edge of [pos + content.size, pos]) joinListsAt(tr, tr.mapping.slice(start).map(edge));
  return true;
}
