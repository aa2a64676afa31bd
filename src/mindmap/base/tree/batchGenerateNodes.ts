import { escapeMarkup } from '../../../common/text/escapeMarkup';
import type { MindMapNode } from './treeRecord';
import { newNodeId, walkTree } from './walkTree';

const isList = ({ nodeName }: Node) => nodeName === 'OL' || nodeName === 'UL';

/** The words of an item, without those of the lists in it. */
function ownText(item: Node): string {
  const parts = [...item.childNodes].map(part => {
    if (part.nodeType === Node.TEXT_NODE) return part.textContent;
    if (isList(part) || part.nodeName === 'LI') return ' ';
    return /^(?:BR|P|DIV|H\d)$/.test(part.nodeName) ? ` ${ownText(part)} ` : ownText(part);
  });
  return parts.join('');
}

function readItem(item: Element, parent: string): MindMapNode {
  const id = newNodeId();
  const name = ownText(item).replace(/\s+/g, ' ').trim();
  const html = `<p style='margin: 0;'>${escapeMarkup(name)}</p>`;
  return { id, parent, name, html, children: readItems(item, id) };
}

/** A list that follows an item directly holds its children, like one inside it. */
function readItems(holder: ParentNode, parent: string): MindMapNode[] {
  const nodes: MindMapNode[] = [];
  let item: MindMapNode | undefined;
  for (const element of holder.children) {
    if (element.tagName === 'LI') {
      item = readItem(element, parent);
      nodes.push(item);
    } else if (item && isList(element)) item.children?.push(...readItems(element, item.id));
    else nodes.push(...readItems(element, parent));
  }
  return nodes;
}

interface ListSource {
  /** Holds the items, bare or in lists. */
  node: ParentNode;
  /** Receives the new nodes. */
  parentId: string;
}

/** Makes nodes of the lists of an answer, and counts them. */
export function batchGenerateNodes({ node, parentId }: ListSource): [MindMapNode[], number] {
  const nodes = readItems(node, parentId);
  return [nodes, nodes.flatMap(made => [...walkTree(made)]).length];
}
