import type { MindMapNode } from '../../base/tree/treeRecord';
import { newNodeId } from '../../base/tree/walkTree';
import { isNodeRecord, linkOf, readTree } from '../nodeRecords';
import type { TreeLayout } from '../TreeLayout';

/** The node and all below it get ids of their own. What belonged to its old place, or to its map, stays behind. */
function renew(node: MindMapNode, parent: string): MindMapNode {
  const id = newNodeId();
  const { name, html, relatedImage, remark, icons } = node;
  // A root with one side folded has both lists.
  const below = [...(node.children ?? []), ...(node._children ?? [])].map(child => renew(child, id));
  const isFolded = below.length > 0 && !node.children?.length;
  return {
    ...{ id, parent, name, html, relatedUrl: linkOf(node), relatedImage, remark, icons, isFolded },
    ...(below.length > 0 && { [isFolded ? '_children' : 'children']: below }),
  };
}

/** Hangs copies of the records below the selected node; false unless all are records of nodes. */
export function pasteNode(layout: TreeLayout, records: unknown): boolean {
  const target = layout.singleNode?.data;
  const nodes = [records].flat();
  if (!target || nodes.length === 0 || !nodes.every(isNodeRecord)) return false;
  layout.changes.addNodes(
    target.id,
    nodes.map(node => renew(readTree(node), target.id)),
  );
  return true;
}
