import type { MindMapNode } from '../../base/tree/treeRecord';
import { walkTree } from '../../base/tree/walkTree';

export const lists = ['children', '_children'] as const;

export const byId = (tree: MindMapNode) => new Map([...walkTree(tree)].map(node => [node.id, node]));

/** Of a root with one side folded, both lists. */
export const below = (node?: MindMapNode) => lists.flatMap(list => node?.[list] ?? []);

/** The id of each node's parent, by its own. */
export const parentsOf = (tree: MindMapNode) =>
  new Map([...walkTree(tree)].flatMap(node => below(node).map(({ id }) => [id, node.id] as const)));

/** Behind the node that stood before it, or first. */
export function insert(node: MindMapNode, parent: MindMapNode, before: MindMapNode | undefined): void {
  const list = lists.find(name => before && parent[name]?.includes(before));
  const name = list ?? (parent._children?.length && !parent.children?.length ? '_children' : 'children');
  const nodes = [...(parent[name] ?? [])];
  nodes.splice(list ? nodes.indexOf(before!) + 1 : 0, 0, node);
  parent[name] = nodes;
  node.parent = parent.id;
}

export function remove(parent: MindMapNode, isGone: (node: MindMapNode) => boolean): void {
  for (const list of lists) if (parent[list]) parent[list] = parent[list].filter(node => !isGone(node));
}
