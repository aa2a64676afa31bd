import { escapeMarkup } from '../../../common/text/escapeMarkup';
import type { RichTextValue } from '../../base/richText/RichTextEditor';
import { decodeHTMLEntities } from '../../base/tree/decodeHTMLEntities';
import { nameOf } from '../../base/tree/nameOf';
import type { MindMapNode } from '../../base/tree/treeRecord';
import { checkChildrenExist } from './findNodeById';

/** The outline that stands alone knows no formats, and holds a name as the markup of its letters. */
export function wordsOf({ name = '' }: MindMapNode, isStandalone: boolean): string {
  if (!isStandalone) return name;
  return name === '<br>' ? '' : decodeHTMLEntities(name);
}

export const asParagraphs = (text: string): string =>
  text
    .split(/\r\n?|\n/)
    .map(line => `<p>${escapeMarkup(line)}</p>`)
    .join('');

export const isTextAlone = (node: MindMapNode): boolean =>
  !checkChildrenExist(node) &&
  !(node.icons?.length || node.relatedUrl?.url || node.relatedImage?.hash || node.remark?.htmlContent);

/** A node's text as an editor opens it. */
export const markupOf = (node: MindMapNode, isStandalone: boolean): string =>
  (!isStandalone && node.html) || asParagraphs(wordsOf(node, isStandalone));

/** The node with a new text. Formats that can't follow it go: they would show the old words elsewhere. */
export function withText(node: MindMapNode, text: RichTextValue, isStandalone: boolean): MindMapNode {
  const name = nameOf(text.plain);
  if (!isStandalone) return { ...node, name, html: text.html };
  const { html: _formats, ...others } = node;
  return { ...others, name: name.replace(/[&<>]/g, escapeMarkup) };
}
