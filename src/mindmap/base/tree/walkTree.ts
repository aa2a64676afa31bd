import type { MindMapNode } from './treeRecord';

/** The node, then the subtrees of its shown children, then those of its folded ones. */
export function* walkTree(node: MindMapNode): Generator<MindMapNode> {
  yield node;
  for (const child of node.children ?? []) yield* walkTree(child);
  for (const child of node._children ?? []) yield* walkTree(child);
}

export interface Place {
  record: MindMapNode;
  parent?: MindMapNode;
  depth: number;
}

/** The nodes from the root down to that of the id; none when it isn't there. */
export function pathTo(root: MindMapNode, id: string | undefined, includesFolded = false): MindMapNode[] {
  const path: MindMapNode[] = [];
  const leadsThere = (node: MindMapNode): boolean => {
    path.push(node);
    if (node.id === id || node.children?.some(leadsThere)) return true;
    if (includesFolded && node._children?.some(leadsThere)) return true;
    path.pop();
    return false;
  };
  leadsThere(root);
  return path;
}

/** The record of that id, folded away or not, with where it stands. */
export function locate(root: MindMapNode, id: string | undefined): Place | undefined {
  const path = pathTo(root, id, true);
  const record = path.at(-1);
  return record && { record, parent: path.at(-2), depth: path.length - 1 };
}

function* walkShown(node: MindMapNode): Generator<MindMapNode> {
  yield node;
  for (const child of node.children ?? []) yield* walkShown(child);
}

/** Where one goes on whose node may be gone from the tree: there, or in what was shown above it. */
export function shownOrAbove(id: string, before: MindMapNode, after: MindMapNode): string | undefined {
  const left = new Set([...walkShown(after)].map(node => node.id));
  if (left.has(id)) return id;
  let above: string | undefined;
  for (const node of walkShown(before)) {
    if (node.id === id) return above;
    if (left.has(node.id)) above = node.id;
  }
}

/** A random identifier. Pages from local files have no `crypto.randomUUID`. */
export function newNodeId(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(16));
  bytes[6] = (bytes[6] & 0x0f) | 0x40;
  bytes[8] = (bytes[8] & 0x3f) | 0x80;
  const hex = Array.from(bytes, byte => byte.toString(16).padStart(2, '0')).join('');
  return hex.replace(/^(.{8})(.{4})(.{4})(.{4})(.{12})$/, '$1-$2-$3-$4-$5');
}
