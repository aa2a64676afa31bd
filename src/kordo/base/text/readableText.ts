import type { Node } from 'prosemirror-model';
import { parseInert } from '../../../common/dom/inertDocument';
import { chipText } from './chipText';
import { decodeLatex } from './latexCodec';
import { mapTitle } from './mapTitle';

const blocks = 'p, div, li, h1, h2, h3, h4, h5, h6, tr';

/** What markup says, each block on a line of its own. */
export function markupText(markup: string): string {
  const content = parseInert(markup);
  for (const unread of content.querySelectorAll('style, script')) unread.remove();
  for (const lineBreak of content.querySelectorAll('br')) lineBreak.replaceWith('\n');
  for (const cell of content.querySelectorAll('td, th')) if (cell.nextElementSibling) cell.append('\t');
  for (const block of content.querySelectorAll(`${blocks}, table, ul, ol`))
    if (block.nextSibling) block.append('\n');
  return content.textContent ?? '';
}

/** What a node without text of its own says. Encrypted text says nothing, even while it is revealed. */
export function leafText(leaf: Node): string {
  const { type, attrs } = leaf;
  if (leaf.isInline) return chipText(leaf);
  if (type.name === 'foreigncontent') return markupText(attrs.vqml ?? '');
  if (type.name === 'mathblock') return decodeLatex(attrs.latex);
  if (type.name === 'baidumap') return mapTitle(attrs);
  return type.name === 'image' ? '' : attrs.filename || attrs.title || attrs.name || '';
}

/** The note as one reads it, whether or not its blocks have been on screen. */
export const readableText = (doc: Node): string => doc.textBetween(0, doc.content.size, '\n', leafText);
