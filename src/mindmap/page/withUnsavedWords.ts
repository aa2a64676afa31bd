import type { MindMapNode, MindMapRoot } from '../base/tree/treeRecord';
import { walkTree } from '../base/tree/walkTree';

/**
 * The host's newer tree with the words that were written since the host was last given them: one that comes while
 * somebody writes takes none of them away. Nothing where there are none.
 */
export function withUnsavedWords(
  newer: MindMapRoot,
  given: MindMapRoot,
  current: MindMapRoot,
): MindMapRoot | undefined {
  const known = new Map([...walkTree(given)].map(({ id, name }) => [id, name]));
  const written = new Map<string, MindMapNode>();
  for (const node of walkTree(current))
    if (known.has(node.id) && known.get(node.id) !== node.name) written.set(node.id, node);
  if (written.size === 0) return;
  const tree: MindMapRoot = JSON.parse(JSON.stringify(newer));
  let isKept = false;
  for (const node of walkTree(tree)) {
    const own = written.get(node.id);
    if (!own || own.name === node.name) continue;
    Object.assign(node, { name: own.name, html: own.html });
    isKept = true;
  }
  return isKept ? tree : undefined;
}
