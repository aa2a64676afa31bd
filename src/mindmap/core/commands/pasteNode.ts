import { isNodeRecord, readTree } from '../../base/tree/nodeRecords';
import { renewNode } from '../../base/tree/renewNode';
import type { TreeLayout } from '../TreeLayout';

/** Hangs copies of the records below the selected node; false unless all are records of nodes. */
export function pasteNode(layout: TreeLayout, records: unknown): boolean {
  const target = layout.singleNode?.data;
  const nodes = [records].flat();
  if (!target || nodes.length === 0 || !nodes.every(isNodeRecord)) return false;
  layout.changes.addNodes(
    target.id,
    nodes.map(node => renewNode(readTree(node), target.id)),
  );
  return true;
}
