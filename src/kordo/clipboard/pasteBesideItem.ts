import { Fragment, type Node, Slice } from 'prosemirror-model';
import { Selection, type Transaction } from 'prosemirror-state';
import { itemEdge } from '../base/lists/itemEdge';
import { hasRole } from '../base/schema/nodeRoles';
import { selectAfterPaste } from './selectAfterPaste';

const itemsOf = (node: Node): readonly Node[] => (hasRole(node, 'list') ? node.children : [node]);

/** A check list says for all of its items whether they are done. */
const isCheckList = (list: Node) => list.type.name === 'todolist';
const joins = (node: Node, list: Node) =>
  !hasRole(node, 'list') ||
  (isCheckList(node) || isCheckList(list)
    ? node.type === list.type && node.attrs.checked === list.attrs.checked
    : true);

/**
 * Items and blocks that are pasted at the end or start of a list item go below or above it: inside, they would
 * run into its text or leave an empty item. False: the content or the caret is another.
 */
export function pasteBesideItem(tr: Transaction, { content, openStart }: Slice): boolean {
  const nodes = content.content;
  let pos = itemEdge(tr.selection);
  if (pos === null || openStart || !nodes.length) return false;
  if (nodes.some(node => node.isInline || node.type.name === 'p')) return false;
  const list = tr.doc.resolve(pos).parent;
  if (nodes.every(node => hasRole(node, 'list', 'item') && joins(node, list))) {
    const items = Fragment.from(nodes.flatMap(itemsOf));
    tr.insert(pos, items).setSelection(Selection.near(tr.doc.resolve(pos + items.size), -1));
    return true;
  }
  if (nodes.some(node => hasRole(node, 'item'))) return false;
  // At the edge of its list there is nothing to part.
  for (let $pos = tr.doc.resolve(pos); hasRole($pos.parent, 'list'); $pos = tr.doc.resolve(pos)) {
    if (!$pos.nodeAfter) pos = $pos.after();
    else if (!$pos.nodeBefore) pos = $pos.before();
    else break;
  }
  const closed = new Slice(content, 0, 0);
  tr.replace(pos, pos, closed);
  selectAfterPaste(tr, closed);
  return true;
}
