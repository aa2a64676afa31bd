/*
 * Turns the editor's blocks into two forms of one text, HTML and plain letters. The blocks are
 * walked twice: once down to the leaves, where the formats are wrapped around escaped letters, and
 * once for the letters alone, with a new line between the outermost blocks only.
 */
import { escapeMarkup } from '../../../common/text/escapeMarkup';
import { blockTags, createNodeStyle, isContainer } from './blocks';
import { isMark, marks } from './marks';
import type { RichTextBlock, RichTextLeaf, RichTextValue } from './RichTextEditor';

type RichTextNode = RichTextBlock | RichTextLeaf;
const isLeaf = (node: RichTextNode): node is RichTextLeaf => 'text' in node;

function writeLeaf({ text, color, fontSize, ...others }: RichTextLeaf): string {
  const wraps = Object.entries(others).filter(([, value]) => value) as [string, unknown][];
  if (color) wraps.push(['color', color]);
  if (fontSize) wraps.push(['fontSize', fontSize]);
  // Each mark goes around what the ones before it made, so color and then fontSize end up
  // outermost. Names that are no marks are passed over.
  return wraps.reduce(
    (inner, [name, value]) => (isMark(name) ? marks[name].toHTML(inner, value) : inner),
    escapeMarkup(text).replaceAll('\n', '<br>') || '<br>',
  );
}

function writeNode(node: RichTextNode): string {
  if (isLeaf(node)) return writeLeaf(node);
  const last = node.children.at(-1);
  // A line break that ends a block counts only when another one follows.
  const filler = last && isLeaf(last) && last.text.endsWith('\n') ? '<br>' : '';
  // A block whose last leaf is 'a\n' gives a<br><br>.
  const inner = node.children.map(writeNode).join('') + filler;
  // A block without a known type leaves its content bare, with no tag around it.
  const tag = node.type && Object.hasOwn(blockTags, node.type) ? blockTags[node.type] : undefined;
  if (!tag) return inner;
  return isContainer(node.type)
    ? `<${tag}>${inner}</${tag}>`
    : `<${tag} style='${createNodeStyle(node)}'>${inner}</${tag}>`;
}

const textOf = (node: RichTextNode): string =>
  isLeaf(node) ? node.text : node.children.map(textOf).join('');

export function writeRichText(blocks: readonly RichTextNode[]): RichTextValue {
  return { html: blocks.map(writeNode).join(''), plain: blocks.map(textOf).join('\n') };
}
