import { isRecord } from '../../../common/data/isRecord';
import { parseInert } from '../../../common/dom/inertDocument';
import { escapeMarkup } from '../../../common/text/escapeMarkup';
import { addressRuns } from '../../../common/trust/addresses';
import { checkTree } from './checkTree';
import { decodeHTMLEntities } from './decodeHTMLEntities';
import type { MindMapNode, MindMapRoot, RelatedUrl } from './treeRecord';
import { walkTree } from './walkTree';

const isText = (value: unknown): value is string => typeof value === 'string';
const isId = (value: unknown) => (isText(value) && value !== '') || typeof value === 'number';

/** Other data has ids too: a node also has a text, and only nodes below it. */
export const isNodeRecord = (value: unknown): value is MindMapNode =>
  isRecord(value) &&
  isId(value.id) &&
  isText(value.name ?? value.html) &&
  [value.children ?? [], value._children ?? []].every(
    list => Array.isArray(list) && list.every(isNodeRecord),
  );

export const textRecord = (name: string) => ({ name, html: `<p>${escapeMarkup(name)}</p>` });

/** A node's link, unless opening it would run it. */
export const linkOf = ({ relatedUrl }: MindMapNode): RelatedUrl | undefined =>
  addressRuns(relatedUrl?.url) ? undefined : relatedUrl;

/** Where a node is drawn. Whoever draws the tree works that out anew. */
export const ofDrawing = ['size', 'realW', 'realH', 'translateX', 'translateY', 'wrappedText'] as const;

/** A copy of a stored or pasted tree, whose fields have the types that the map relies on. */
export function readTree(given: unknown): MindMapRoot {
  const root = checkTree(JSON.parse(JSON.stringify(given)));
  for (const node of walkTree(root)) {
    node.name ??= '';
    for (const field of ofDrawing) delete node[field];
    if (!node.icons) delete node.icons;
    for (const field of ['relatedUrl', 'relatedImage', 'remark'] as const)
      if (node[field] && !isRecord(node[field])) delete node[field];
    if (node.remark?.htmlContent) node.remark.htmlContent = String(node.remark.htmlContent);
  }
  return root;
}

const letters = (text: string | null) => text?.replace(/\s/g, '');

/** Only earlier clients wrote references into names: a name that reads like its rich text is meant as it stands. */
function decodeName(node: MindMapNode): void {
  const { name = '', html } = node;
  const decoded = decodeHTMLEntities(name);
  if (decoded === name || (html && letters(parseInert(html).textContent) === letters(name))) return;
  node.name = decoded;
  // Or the next opening would decode it once more.
  if (!html && decodeHTMLEntities(decoded) !== decoded) Object.assign(node, textRecord(decoded));
}

/** The map's own copy of a stored tree. */
export function openTree(stored: MindMapRoot | undefined): MindMapRoot {
  const root = readTree(stored ?? {});
  for (const node of walkTree(root)) decodeName(node);
  return root;
}
