import { isRecord } from '../data/isRecord';
import { escapeMarkup } from './escapeMarkup';

/** Marks what comes from a mind map; the last copy is kept under this key. */
export const COPY_PLACEHOLDER = '[_MORVELIN_MINDMAP_]';
/** Stands before each name in the text of several nodes. */
export const COPY_MUTI_NODE_TEXT = '[_MORVELIN_MUTI_TEXT_]';

/** On the list that an outline copies: the records of its rows. */
export const COPIED_NODES_ATTRIBUTE = 'data-mindmap-nodes';

/** What other programs can take of a node. */
interface Node {
  name?: string;
  children?: Node[] | null;
  _children?: Node[] | null;
}

const below = ({ children, _children }: Node) => [...(children ?? []), ...(_children ?? [])];
export const namesOf = (nodes: Node[]): string[] =>
  nodes.flatMap(node => [node.name ?? '', ...namesOf(below(node))]);
export const writeList = (nodes: Node[]): string => {
  const items = nodes.map(node => `<li>${escapeMarkup(node.name ?? '')}${writeList(below(node))}</li>`);
  return items.length ? `<ul>${items.join('')}</ul>` : '';
};

const ofNodes = [
  'html parent children _children isFolded display icons remark relatedUrl relatedImage',
  'initCreated treeDirection pathType treeTheme',
].flatMap(names => names.split(' '));

/** Data of other programs has ids, names and children, too. */
const isTree = (value: unknown): value is Node & Record<string, unknown> =>
  isRecord(value) &&
  [value.id, value.name ?? ''].every(field => typeof field === 'string') &&
  [value.children ?? [], value._children ?? []].every(list => Array.isArray(list) && list.every(isTree));

/** As a rule it has further fields, which no node has. */
const isNode = (value: unknown): value is Node =>
  isTree(value) &&
  value.name !== undefined &&
  (Object.keys(value).length === 2 ||
    ofNodes.some(field => field in value && (field !== 'remark' || isRecord(value[field]))));

/** Copied nodes are written as their records, to which a clipboard can add a document around them. */
function readNodes(text: string): Node[] {
  // The expression takes long over a large clipboard.
  if (!text.includes('{"')) return [];
  const records = /^(?:\s|<[^<>]+>)*(\[?\{".*\}\]?)(?:\s|<[^<>]+>)*$/s.exec(text)?.[1];
  try {
    const nodes: Node[] = records ? [JSON.parse(records)].flat() : [];
    return nodes.every(isNode) ? nodes : [];
  } catch {
    return [];
  }
}

/** One form of a clipboard as a note takes it in: what only a mind map reads would be shown as text there. */
export function withoutMindMapMarks(value: string, type: string): string {
  const text = value.replaceAll(`<p>${COPY_PLACEHOLDER}</p>`, '').replaceAll(COPY_PLACEHOLDER, '');
  if (type === 'text/html') {
    const nodes = readNodes(text);
    const [first] = nodes;
    return nodes.length > 1 || (first && below(first).length)
      ? writeList(nodes)
      : first
        ? escapeMarkup(first.name ?? '')
        : text.replace(new RegExp(` ${COPIED_NODES_ATTRIBUTE}="[^"]*"`), '');
  }
  const cut = value.startsWith(COPY_PLACEHOLDER) ? readNodes(text) : [];
  return cut.length
    ? namesOf(cut).join('\n')
    : text.replace(COPY_MUTI_NODE_TEXT, '').replaceAll(COPY_MUTI_NODE_TEXT, '\n');
}
