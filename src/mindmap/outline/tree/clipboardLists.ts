import { escapeMarkup } from '../../../common/text/escapeMarkup';
import type { MindMapNode } from '../../base/tree/treeRecord';
import { newNodeId } from '../../base/tree/walkTree';
import { EMPTY_NODE_CONTENT_PLACEHOLDER, HTML_LIST_ELEMENT_NAME } from '../constants';
import { findNodeById } from './findNodeById';
import { withText, wordsOf } from './nodeText';

export const isList = ({ nodeName }: Node) => HTML_LIST_ELEMENT_NAME.has(nodeName);

const nodeOf = (plain: string, parent: string): MindMapNode =>
  withText({ id: newNodeId(), parent }, { plain: plain.trim(), html: '' }, true);

/** A list inside an item, or behind it, holds the children of the item before. */
function readList(list: Node, parent: string, before: MindMapNode[] = []): MindMapNode[] {
  if (!list.hasChildNodes()) return [nodeOf(list.textContent ?? '', parent)];
  const nodes: MindMapNode[] = [];
  for (const child of list.childNodes) {
    const owner = nodes.at(-1) ?? before.at(-1);
    if (isList(child) && owner) owner.children = [...(owner.children ?? []), ...readList(child, owner.id)];
    else if (isList(child)) nodes.push(...readList(child, parent));
    else if (child.nodeName === 'LI') nodes.push(...readList(child, parent, nodes));
    // Line breaks between the items are no items.
    else if (child.textContent?.trim() || (list.nodeName === 'LI' && nodes.length === 0))
      nodes.push(nodeOf(child.textContent ?? '', parent));
  }
  return nodes;
}

/** Makes nodes of one pasted element: of a list all its items, of anything else its text. */
export function transfromToData(element: Node, parentId: string): MindMapNode[] | null {
  if (isList(element)) return readList(element, parentId);
  const text = element.textContent ?? '';
  return text.trim() ? [nodeOf(text, parentId)] : null;
}

function writeList(nodes: readonly MindMapNode[]): string {
  const items = nodes.map(node => {
    const below = [...(node.children ?? []), ...(node._children ?? [])];
    const text = escapeMarkup(wordsOf(node, true)) || EMPTY_NODE_CONTENT_PLACEHOLDER;
    return `<li>${text}</li>${below.length ? writeList(below) : ''}`;
  });
  return `<ul>${items.join('')}</ul>`;
}

/** The shown nodes of those ids, with all below them, as lists for other programs. */
export function transfromToList(ids: Iterable<string>, root: MindMapNode): string {
  return [...ids]
    .map(id => findNodeById(id, root))
    .map(node => (node ? writeList([node]) : ''))
    .join('');
}
