import type { Node, Slice } from 'prosemirror-model';
import { NodeSelection, Selection, TextSelection, type Transaction } from 'prosemirror-state';
import { hasRole, isRunningText } from '../../base/schema/nodeRoles';

const takesNoText = new Set(
  'mathblock file audio img image video onlinevideo baidumap baidupan wemeet hr'.split(' '),
);

function positionOf(doc: Node, wanted: Node): number {
  let found = -1;
  doc.descendants((node, pos) => {
    if (node === wanted) found = pos;
    return found < 0;
  });
  return found;
}

/** Puts the caret at the end of what was pasted; after a block without text, or a table above none, into a new paragraph. */
export function selectAfterPaste(transaction: Transaction, slice: Slice): Selection | undefined {
  let node = slice.content.lastChild;
  if (!node || node.isText) return;
  let pos = positionOf(transaction.doc, node);
  if (pos < 0) return;
  const below = transaction.doc.nodeAt(pos + node.nodeSize);
  if (takesNoText.has(node.type.name) || (hasRole(node, 'table') && !(below && isRunningText(below)))) {
    pos += node.nodeSize;
    node = node.type.schema.nodes.p.create();
    transaction.insert(pos, node);
  }
  const { doc } = transaction;
  const end = pos + node.nodeSize;
  let selection: Selection;
  if (isRunningText(node))
    selection = TextSelection.near(doc.resolve(end - (hasRole(node, 'list') ? 3 : 1)), -1);
  else {
    const $end = doc.resolve(Math.min(end, doc.content.size));
    selection = Selection.near($end);
    // The picture below stays as it is, whatever key comes next.
    if (selection instanceof NodeSelection) selection = Selection.near($end, -1);
  }
  transaction.setSelection(selection);
  return selection;
}
