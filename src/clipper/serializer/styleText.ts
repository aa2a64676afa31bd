import { inCascadeOrder, type StyleMap } from './cascade';
import { escapeAttr } from './escape';

/** Custom properties and counters have done their work in the page; the others run code in old engines. */
const isLeftOut = (name: string, value: string) =>
  /^(?:--|counter-|behavior$|-moz-binding$)/.test(name) || /expression\s*\(/i.test(value);

/** The declarations as the value of a `style` attribute. */
export function styleText(map: StyleMap): string {
  let text = '';
  for (const [name, { value }] of inCascadeOrder(map))
    if (!isLeftOut(name, value)) text += `${name}:${value};`;
  return escapeAttr(text);
}

/** A blank and the whole attribute, or the empty text. */
export function styleAttribute(map: StyleMap): string {
  const text = styleText(map);
  return text && ` style="${text}"`;
}
