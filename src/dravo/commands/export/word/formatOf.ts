import { parseColour } from '../../../../common/colour/parseColour';
import { isBlockNode } from '../../../base/dom/nodeKinds';
import type { ExportAttributes, Mark } from './ExportNode';

/** The grey ground of summaries belongs to their frame. */
const isSummary = (element: HTMLElement, ground: string) =>
  (element.getAttribute('style') ?? '').includes('--vq-summary') && ground === 'rgb(247, 247, 247)';

/** On the page inline code tints what is behind it, which a document's colours can't. */
const codeGround = 'rgb(246, 246, 248)';

const alignments = ['start', 'center', 'right'];

const positions: Record<string, string> = { super: 'superscript', sub: 'subscript' };

/** The formatting that the element gives to its text. */
export function marksOf(element: HTMLElement): Mark[] {
  const style = getComputedStyle(element);
  const { color, backgroundColor, fontSize, fontFamily, textDecorationLine } = style;
  const marks: Mark[] = [];
  if (
    style.fontWeight === 'bold' ||
    Number(style.fontWeight) > 500 ||
    element.matches('h1, h2, h3, h4, h5, h6')
  )
    marks.push({ type: 'bold' });
  marks.push({ type: 'forecolor', attrs: { color } });
  // A ground that isn't there hides none below it.
  if (
    parseColour(backgroundColor)?.a &&
    !isSummary(element, backgroundColor) &&
    !element.matches('.vq-code, td, th')
  )
    marks.push({
      type: 'highlight',
      attrs: { bgColor: element.matches('code') ? codeGround : backgroundColor },
    });
  if (style.fontStyle === 'italic') marks.push({ type: 'italic' });
  if (textDecorationLine.includes('underline')) marks.push({ type: 'underline' });
  if (textDecorationLine.includes('line-through')) marks.push({ type: 'strikethrough' });
  const position = positions[style.verticalAlign];
  // Word makes it smaller itself.
  if (position) marks.push({ type: position });
  else marks.push({ type: 'fontsize', attrs: { value: String(Number.parseFloat(fontSize)) } });
  marks.push({ type: 'fontname', attrs: { fontname: fontFamily } });
  const href = element.matches('a') && element.getAttribute('href');
  if (href) marks.unshift({ type: 'link', attrs: { href } });
  return marks;
}

/** How the element places its paragraphs. */
export function placeOf(element: HTMLElement): ExportAttributes {
  if (!isBlockNode(element)) return {};
  const attrs: ExportAttributes = {};
  const { textIndent, textAlign } = getComputedStyle(element);
  const margin = Number.parseFloat(element.style.marginLeft);
  const first = Number.parseFloat(textIndent);
  if (margin > 0) attrs.indent = margin / 20;
  if (first > 0) attrs.firstIndent = first / 10;
  const align = alignments.find(each => each === textAlign || each === element.getAttribute('align'));
  if (align) attrs.textAlign = align;
  if (element.style.marginLeft === 'auto' && element.style.marginRight === 'auto') attrs.imgAlign = 'center';
  return attrs;
}
