import { computedStyleOf, getAttribute, parentNode, queryFirst, textContent } from '../page/dom';
import { escapeHTML } from './escape';

export const mathMl = 'http://www.w3.org/1998/Math/MathML';

/** Names that the parts behind the first get, by the element around them. */
const scripts: Record<string, readonly ('sub' | 'sup')[] | undefined> = {
  msup: ['sup'],
  msub: ['sub'],
  msubsup: ['sub', 'sup'],
  mover: ['sup'],
  munder: ['sub'],
  munderover: ['sub', 'sup'],
};

/** How a part of a formula is written in a line. */
export interface FormulaPart {
  name?: 'sub' | 'sup';
  before: string;
  after: string;
}

const isRow = ({ localName }: Element) => /^(?:mrow|mstyle|mpadded|msqrt)$/.test(localName);

/** Signs that only tell a program how to read the formula say nothing. */
const saysSomething = (part: Element) => /[^\s\u2061-\u2064]/.test(textContent(part) ?? '');

/** Whether the part reads as several beside a sign. */
function isCompound(part: Element): boolean {
  const [first, second] = Array.from(part.children).filter(saysSomething);
  if (!isRow(part) || !first) return part.localName === 'mfrac';
  return second !== undefined || isCompound(first);
}

/** What a note's line needs to say of a formula's layout; nothing for other elements. */
export function formulaPart(element: Element): FormulaPart | undefined {
  if (element.namespaceURI !== mathMl) return;
  const { localName, parentElement: outer } = element;
  const [open, close] = isCompound(element) ? ['(', ')'] : ['', ''];
  if (localName === 'msqrt') return { before: `√${open}`, after: close };
  // Rows and columns, as in `(a b; c d)`.
  if (localName === 'mtd' || localName === 'mtr')
    return { before: '', after: element.nextElementSibling ? (localName === 'mtd' ? ' ' : '; ') : '' };
  const place = outer?.namespaceURI === mathMl ? Array.from(outer.children).indexOf(element) : 0;
  const within = outer?.localName ?? '';
  if (within === 'mfrac') {
    const hasLine = !/^0/.test(outer?.getAttribute('linethickness') ?? '');
    return { before: (place === 0 ? '' : hasLine ? '/' : ' ') + open, after: close };
  }
  if (within === 'mroot') {
    const index = escapeHTML(outer?.children[1]?.textContent ?? '');
    return { before: `<sup>${index}</sup>√${open}`, after: close };
  }
  const name = place > 0 ? scripts[within]?.[place - 1] : undefined;
  const isBase = place === 0 && /^m(?:sub|sup|subsup)$/.test(within);
  return isBase ? { before: open, after: close } : { name, before: '', after: '' };
}

/** The source that a formula was drawn from, and which root it is: that stands before the sign. */
export const isNoFormulaPart = (element: Element) =>
  element.namespaceURI === mathMl &&
  (/^annotation(?:-xml)?$/.test(element.localName) ||
    (element.parentElement?.localName === 'mroot' && element.previousElementSibling !== null));

/** Beside a formula that they draw, pages keep a copy for those who listen, clipped away. */
export function isHeardFormula(element: Element): boolean {
  if (!queryFirst(element, 'math')) return false;
  const { clip, clipPath } = computedStyleOf(element);
  return clip.startsWith('rect(') || clipPath.startsWith('inset(');
}

/** What clips it away. */
export const clippingProperties = ['position', 'clip', 'clip-path', 'width', 'height', 'overflow'];

/** The copy has the words of the drawing, and says how they stand to each other. */
export function isDrawnFormula(element: Element): boolean {
  if (getAttribute(element, 'aria-hidden') !== 'true') return false;
  const around = parentNode(element) as Element | null;
  return Array.from(around?.children ?? []).some(other => other !== element && isHeardFormula(other));
}
