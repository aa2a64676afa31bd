import { isBlockNode } from './nodeKinds';

/** The formatting that belongs to text, whichever element carries it. */
export const inlineStyles: readonly string[] = [
  'background-color',
  'color',
  'font-family',
  'font-size',
  'font-style',
  'font-weight',
  'text-decoration',
  'vertical-align',
];

const inlineProperties =
  /^(?:background-color|color|font-(?:family|size|style|weight)|text-decoration.*|vertical-align|display)$/;

/** A page may make lines of phrases, as by "flex", and tables of lines. Without that, text runs into what is beside it. */
const standsApart = (element: HTMLElement) =>
  (isBlockNode(element) ? /^table/ : /^(?!inline|none|contents)./).test(element.style.display);

/** Whether the element's own style does more than format the text in it. */
export function hasLayoutStyle(element: HTMLElement): boolean {
  if (standsApart(element)) return true;
  for (const property of element.style) {
    if (!inlineProperties.test(property) && !property.startsWith('--inversion-type-')) return true;
    if (property === 'background-color' && isBlockNode(element)) return true;
  }
  return false;
}

/** Where the browser itself joins lines, it writes only which lines a text has. Stored notes say it in full. */
export function writeLinesInFull(style: CSSStyleDeclaration): void {
  const { textDecorationLine } = style;
  if (textDecorationLine && !style.textDecoration) style.textDecoration = textDecorationLine;
}
