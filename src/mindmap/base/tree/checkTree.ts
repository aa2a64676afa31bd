import { isRecord } from '../../../common/data/isRecord';
import { escapeMarkup } from '../../../common/text/escapeMarkup';
import { ROOT_ID } from '../pageConstants';
import type { MindMapNode, MindMapRoot } from './treeRecord';

const isFilledText = (value: unknown): value is string => typeof value === 'string' && value !== '';

/**
 * A tree from outside as the editors rely on it: every node has an id of its own, ids and texts are texts, and
 * links and remarks are records. All else stays as it is. What is no tree at all is an error.
 */
export function checkTree(tree: unknown): MindMapRoot {
  const ids = new Set<string>();
  const made = new Map<string, number>();
  /** The same each time: the host may send the tree again while somebody writes in it. */
  const newId = (base: string): string => {
    const count = (made.get(base) ?? 0) + 1;
    made.set(base, count);
    const id = `${base}-${count}`;
    return ids.has(id) ? newId(base) : id;
  };
  const check = (given: unknown, parentId?: string): MindMapNode => {
    if (!isRecord(given)) throw new TypeError('a node is no record');
    const wanted = String(given.id ?? (parentId === undefined ? ROOT_ID : ''));
    // An edit of a node whose id is taken would go to the other one.
    const id = wanted && !ids.has(wanted) ? wanted : newId(wanted || parentId || ROOT_ID);
    ids.add(id);
    const node: Record<string, unknown> = { ...given, id };
    if (parentId !== undefined && 'parent' in node) node.parent = parentId;
    for (const field of ['name', 'html'])
      if (field in node && typeof node[field] !== 'string') node[field] = String(node[field] ?? '');
    // A list with nothing in it, in whatever way that is written.
    for (const list of ['icons', 'children', '_children']) if (list in node) node[list] ||= null;
    if (node.icons && !Array.isArray(node.icons)) node.icons = [String(node.icons)];
    const { relatedUrl, remark } = node;
    if (isFilledText(relatedUrl)) node.relatedUrl = { type: 'link', url: relatedUrl };
    if (isFilledText(remark)) node.remark = { htmlContent: `<p>${escapeMarkup(remark)}</p>` };
    for (const list of ['children', '_children']) {
      const nodes = node[list];
      if (nodes) node[list] = [nodes].flat().flatMap(child => (child ? [check(child, id)] : []));
    }
    return node as unknown as MindMapNode;
  };
  return check(tree);
}
