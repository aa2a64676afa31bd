import type { MindMapNode } from '../../base/tree/treeRecord';
import { newNodeId } from '../../base/tree/walkTree';
import { HISTORY_ACTION_TYPE } from '../history/historyTypes';
import type { TreeLayout } from '../TreeLayout';

/** The node and all below it get ids of their own. */
function renew(node: MindMapNode, parent: string): MindMapNode {
  const id = newNodeId();
  const { size: _size, wrappedText: _text, ...record } = node;
  const below = (children: MindMapNode[] | null | undefined) => children?.map(child => renew(child, id));
  return { ...record, id, parent, children: below(node.children), _children: below(node._children) };
}

const isRecord = (value: unknown): value is MindMapNode =>
  typeof value === 'object' && value !== null && 'id' in value;

/** Hangs copies of the records below the selected node. */
export function pasteNode(layout: TreeLayout, records: unknown): boolean {
  const target = layout.singleNode?.data;
  const nodes = [records].flat().filter(isRecord);
  if (!target || nodes.length === 0) return false;
  const copies = nodes.map(node => renew(node, target.id));
  for (const copy of copies) delete copy.direction;
  layout.handler.addBatch(target.id, copies);
  layout.handler.history.pushState({
    type: HISTORY_ACTION_TYPE.BATCH_ADD_NODES,
    payload: { parent: target.id, children: structuredClone(copies) },
  });
  return true;
}
