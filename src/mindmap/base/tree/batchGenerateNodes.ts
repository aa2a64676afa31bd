import { escapeMarkup } from '../../../common/text/escapeMarkup';
import type { MindMapNode } from './treeRecord';
import { newNodeId } from './walkTree';

const isList = (element: Element | undefined) => element?.tagName === 'OL';

interface ListSource {
  /** Holds the list. */
  node: Element;
  /** Receives the new nodes. */
  parentId: string;
  /** The answer's own level, where items may stand bare or in several lists. */
  flatten?: boolean;
}

/** Makes nodes of the numbered lists of an answer, and counts them. */
export function batchGenerateNodes({ node, parentId, flatten = true }: ListSource): [MindMapNode[], number] {
  let items = [...node.children];
  if (flatten)
    items = items.flatMap(item => (isList(item) ? [...item.children] : item.tagName === 'LI' ? [item] : []));
  else if (items.length === 1 && isList(items[0])) items = [...items[0].children];

  const nodes: MindMapNode[] = [];
  let count = 0;
  items.forEach((item, i) => {
    if (isList(item)) return;
    const id = newNodeId();
    const name = (item.firstChild?.textContent ?? '').replaceAll('\n', '').trim();
    let children: MindMapNode[] = [];
    const convert = (source: Element) => {
      const [made, below] = batchGenerateNodes({ node: source, parentId: id, flatten: false });
      children = made;
      count += below;
    };
    if (item.childNodes.length > 1) convert(item);
    if (isList(items[i + 1])) convert(items[i + 1]);
    const html = `<p style='margin: 0;'>${escapeMarkup(name)}</p>`;
    nodes.push({ id, parent: parentId, name, html, children });
    count += 1;
  });
  return [nodes, count];
}
