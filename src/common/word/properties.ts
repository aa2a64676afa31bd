import { parseColour, toHex } from '../colour/parseColour';
import { type XmlAttributes, xml } from './xml';

/** One property of a paragraph, run or cell. */
export interface Property {
  name: string;
  attributes?: XmlAttributes;
  content?: string;
}

/** `jc` with `{ val: 'center' }` is `<w:jc w:val="center"/>`. */
export function property(name: string, attributes: XmlAttributes = {}, content?: string): Property {
  const prefixed = Object.entries(attributes).map(([attribute, value]) => [`w:${attribute}`, value]);
  return { name, attributes: Object.fromEntries(prefixed), content };
}

/** Word processors refuse a file whose properties stand in another order, or twice. */
const orders = {
  pPr: 'pStyle numPr pBdr shd spacing ind jc',
  rPr: 'rStyle rFonts b bCs i iCs strike color sz szCs u shd vertAlign',
  tcPr: 'tcW gridSpan vMerge shd vAlign',
};

export function properties(
  kind: keyof typeof orders,
  list: readonly (Property | null | undefined | false)[],
): string {
  const merged = new Map<string, Property>();
  for (const given of list) {
    if (!given) continue;
    const before = merged.get(given.name);
    merged.set(given.name, {
      ...before,
      ...given,
      attributes: { ...before?.attributes, ...given.attributes },
    });
  }
  const written = orders[kind]
    .split(' ')
    .flatMap(name => merged.get(name) ?? [])
    .map(({ name, attributes, content = '' }) => xml(`w:${name}`, attributes, content));
  return written.length ? xml(`w:${kind}`, {}, ...written) : '';
}

/** Six hexadecimal digits, as these documents have their colours; nothing for what is no colour. */
export function wordColor(colour: unknown): string | undefined {
  const text = String(colour ?? '').trim();
  if (/^#?[\da-f]{6}$/i.test(text)) return text.replace('#', '');
  const parsed = parseColour(text);
  return parsed?.a ? toHex(parsed).replace('#', '') : undefined;
}

export function shading(colour: unknown): Property | null {
  const fill = wordColor(colour);
  return fill ? property('shd', { val: 'clear', color: 'auto', fill }) : null;
}

export function textColor(colour: unknown): Property | null {
  const val = wordColor(colour);
  return val ? property('color', { val }) : null;
}

/** In half points, from pixels. */
export function textSize(pixels: unknown): Property[] {
  const val = Math.round(1.5 * Number(pixels));
  return val > 0 ? [property('sz', { val }), property('szCs', { val })] : [];
}
