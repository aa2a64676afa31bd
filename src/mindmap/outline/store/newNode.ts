import type { MindMapNode } from '../../base/tree/treeRecord';
import { newNodeId } from '../../base/tree/walkTree';
import type { NewNodeData } from './actions';

/** A node for the tree. What an editor has written comes with its bare words, which name the node. */
export function newNode({ plain, ...data }: NewNodeData = {}): MindMapNode {
  return { id: newNodeId(), html: '<p><br></p>', parent: '', ...data, name: data.name || plain || '' };
}
