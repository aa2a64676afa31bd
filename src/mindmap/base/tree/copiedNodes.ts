import { parseInert } from '../../../common/dom/inertDocument';
import { escapeMarkup } from '../../../common/text/escapeMarkup';
import { COPIED_NODES_ATTRIBUTE as attribute, writeList } from '../../../common/text/mindMapMarks';
import { isNodeRecord } from './nodeRecords';
import type { MindMapNode } from './treeRecord';

/** Nodes for the clipboard: other programs take the list of their names, and a map takes them whole. */
export const writeCopiedNodes = (nodes: MindMapNode[]): string =>
  writeList(nodes).replace('<ul>', () => `<ul ${attribute}="${escapeMarkup(JSON.stringify(nodes))}">`);

/** The records that a copied list came from; none if it is another one. */
export function readCopiedNodes(html: string): MindMapNode[] {
  if (!html.includes(attribute)) return [];
  const written = parseInert(html).querySelector(`[${attribute}]`)?.getAttribute(attribute);
  try {
    const nodes: unknown = JSON.parse(written ?? '');
    return Array.isArray(nodes) && nodes.every(isNodeRecord) ? nodes : [];
  } catch {
    return [];
  }
}
