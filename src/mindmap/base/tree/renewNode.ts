import { inertDocument, parseInert } from '../../../common/dom/inertDocument';
import { cleanStoredMarkup } from '../../../common/trust/cleanMarkup';
import { linkOf } from './nodeRecords';
import type { MindMapNode } from './treeRecord';
import { newNodeId } from './walkTree';

/** What belonged to a node's old place, or to its map, stays behind. */
const ofOldPlace = new Set([
  ...['children', '_children', 'direction', 'display'],
  ...['treeDirection', 'treeDirectionNewClient', 'pathType', 'treeTheme', 'mode', 'module', 'initCreated'],
]);

/** Markup that has nothing to lose keeps its spelling. */
function cleaned(html: string | undefined): string | undefined {
  if (!html) return html;
  const holder = inertDocument.createElement('div');
  holder.append(cleanStoredMarkup(html));
  return holder.isEqualNode(parseInert(html)) ? html : holder.innerHTML;
}

/** The node and all below it get ids of their own. Fields of newer clients come along. */
export function renewNode(node: MindMapNode, parent: string): MindMapNode {
  const id = newNodeId();
  const remark = node.remark && { ...node.remark, htmlContent: cleaned(node.remark.htmlContent) };
  // A root with one side folded has both lists.
  const below = [...(node.children ?? []), ...(node._children ?? [])].map(child => renewNode(child, id));
  const isFolded = below.length > 0 && !node.children?.length;
  return {
    ...Object.fromEntries(Object.entries(node).filter(([field]) => !ofOldPlace.has(field))),
    ...{ id, parent, html: cleaned(node.html), relatedUrl: linkOf(node), remark, isFolded },
    ...(below.length > 0 && { [isFolded ? '_children' : 'children']: below }),
  };
}
