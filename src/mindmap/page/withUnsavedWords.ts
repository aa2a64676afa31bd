import type { MindMapNode, MindMapRoot } from '../base/tree/treeRecord';
import { walkTree } from '../base/tree/walkTree';
import { isSameTree } from './isSameTree';

const lists = ['children', '_children'] as const;
const besideText = ['remark', 'relatedUrl', 'relatedImage', 'icons'] as const;

const byId = (tree: MindMapNode) => new Map([...walkTree(tree)].map(node => [node.id, node]));

const isSame = (one: unknown, other: unknown): boolean =>
  one === other || isSameTree({ it: one }, { it: other });

/** What has been put into the node since it was given. Formats alone give way to another's words. */
function ownFields(node: MindMapNode, given: MindMapNode, newer: MindMapNode): (keyof MindMapNode)[] {
  const { name, html } = node;
  const isWritten = name !== given.name || (html !== given.html && name === newer.name);
  const isNews = isWritten && (name !== newer.name || html !== newer.html);
  const beside = besideText.filter(
    field => !isSame(node[field], given[field]) && !isSame(node[field], newer[field]),
  );
  return isNews ? ['name', 'html', ...beside] : beside;
}

/** Behind the node that stood before it, or first. */
function insert(node: MindMapNode, parent: MindMapNode, before: MindMapNode | undefined): void {
  const list = lists.find(name => before && parent[name]?.includes(before));
  const name = list ?? (parent._children?.length && !parent.children?.length ? '_children' : 'children');
  const nodes = [...(parent[name] ?? [])];
  nodes.splice(before ? nodes.indexOf(before) + 1 : 0, 0, node);
  parent[name] = nodes;
}

/**
 * The host's newer tree with what was written since the host was last given the note: one that comes while
 * somebody writes takes neither words nor new nodes away. Nothing where there are none.
 */
export function withUnsavedWords(
  newer: MindMapRoot,
  given: MindMapRoot,
  current: MindMapRoot,
): MindMapRoot | undefined {
  if (newer.id !== current.id || isSameTree(given, current)) return;
  const tree: MindMapRoot = JSON.parse(JSON.stringify(newer));
  const known = byId(given);
  const there = byId(tree);
  let isKept = false;

  const keep = (node: MindMapNode, parent: MindMapNode, before?: MindMapNode): MindMapNode | undefined => {
    const former = known.get(node.id);
    let kept = there.get(node.id);
    if (kept && former) {
      for (const field of ownFields(node, former, kept)) {
        Object.assign(kept, { [field]: node[field] });
        isKept = true;
      }
    } else if (!kept && former?.name !== node.name) {
      kept = { ...node, parent: parent.id, children: [], _children: [], isFolded: false };
      insert(kept, parent, before);
      isKept = true;
    }
    for (const list of lists) {
      let last: MindMapNode | undefined;
      for (const child of node[list] ?? []) last = keep(child, kept ?? parent, last) ?? last;
    }
    return kept;
  };
  keep(current, tree);
  return isKept ? tree : undefined;
}
