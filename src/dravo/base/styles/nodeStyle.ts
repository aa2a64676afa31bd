/*
 * Reads the formatting of an element into a flat map, writes such a map back as style text, and
 * merges one element into another by way of both. In the map, tags and common declarations become
 * flags such as `bold`, so that `<b>` and `font-weight: bold` count as the same; other properties
 * keep their CSS names. Old attributes are turned into styles before a merge, so that they take
 * part in it like any other style.
 */
import { getTagName, isElementNode } from '../dom/nodeKinds';
import { declarationsOf } from './styleText';

/** Flags such as `bold`, and CSS properties with their values. */
export type NodeStyle = Record<string, string | boolean>;

const tagFlags: Record<string, string> = {
  b: 'bold',
  strong: 'bold',
  i: 'italic',
  em: 'italic',
  u: 'underline',
  ins: 'underline',
  strike: 'strikethrough',
  s: 'strikethrough',
  del: 'strikethrough',
  sub: 'subscript',
  sup: 'superscript',
};

/** The sizes of the `font` element. */
export const legacySizes = ['', 'x-small', 'small', 'medium', 'large', 'x-large', 'xx-large', 'xxx-large'];

/** With a sign it counts from the usual size, which is the third. */
export function legacySize(attribute: string | null): string {
  // A missing or unreadable attribute leaves `digits` undefined and gives no size.
  const [, sign, digits] = /^\s*([+-]?)(\d+)/.exec(attribute ?? '') ?? [];
  if (!digits) return '';
  // "+2" is 3 + 2 = 5, `x-large`; "-1" is 2, `small`. The limits below turn "9" into 7 and "0"
  // into 1.
  const size = sign ? 3 + Number(sign + digits) : Number(digits);
  return legacySizes[Math.min(Math.max(size, 1), 7)];
}

function readDeclaration(style: NodeStyle, name: string, value: string): void {
  if (name === 'font-weight') {
    const weight = Number.parseInt(value, 10);
    // `normal` is stored as false rather than left out, so that it can override a bold that comes
    // from a tag or from the source of a merge. Words such as `bolder` are no number and are
    // dropped.
    if (value === 'bold' || value === 'normal') style.bold = value === 'bold';
    else if (!Number.isNaN(weight)) style.bold = weight >= 500;
  } else if (name === 'font-style') {
    if (value === 'italic' || value === 'oblique') style.italic = true;
  } else if (name === 'text-decoration') {
    // One declaration may hold both lines. Its colour and line style aren't kept, and `none` sets
    // nothing.
    if (value.includes('line-through')) style.strikethrough = true;
    if (value.includes('underline')) style.underline = true;
  } else if (name === 'vertical-align' && !['top', 'bottom', 'middle'].includes(value)) {
    // Other values that get here, such as `baseline`, are dropped; `top`, `bottom` and `middle`
    // stay ordinary properties.
    if (value === 'sub') style.subscript = true;
    if (value === 'super') style.superscript = true;
  } else style[name] = value;
}

/** The formatting of one element as a flat map; `ignoreTags` reads its style alone. */
export function getNodeStyle(element: Node | null | undefined, ignoreTags = false): NodeStyle {
  const style: NodeStyle = {};
  if (!isElementNode(element)) return style;
  const tag = getTagName(element);
  if (!ignoreTags) {
    if (tagFlags[tag]) style[tagFlags[tag]] = true;
    const color = element.getAttribute('color');
    const face = element.getAttribute('face');
    if (tag === 'font' && color) style.color = color;
    else if (tag === 'font' && face) style['font-family'] = face;
  }
  // Read after the tag, so the style wins: `<b style="font-weight: normal">` ends with `bold`
  // false.
  for (const [name, value] of declarationsOf(element.getAttribute('style') ?? ''))
    readDeclaration(style, name, value);
  return style;
}

export function getStyleString(style: NodeStyle): string {
  // Collected for a single declaration, because a second `text-decoration` would replace the
  // first.
  const decorations: string[] = [];
  let text = '';
  for (const [name, value] of Object.entries(style)) {
    if (value === 'inherit' || value === 'initial') continue;
    // False writes nothing, not `normal`: its work is done once it has overridden a true. For the
    // other flags it is their presence that counts, not their value.
    if (name === 'bold') text += value ? 'font-weight: bold; ' : '';
    else if (name === 'italic') text += 'font-style: italic; ';
    else if (name === 'underline') decorations.push('underline');
    else if (name === 'strikethrough') decorations.push('line-through');
    else if (name === 'superscript') text += 'vertical-align: super; font-size: smaller; ';
    else if (name === 'subscript') text += 'vertical-align: sub; font-size: smaller; ';
    else if (name !== 'background-color' || value !== 'transparent')
      text += value ? `${name}: ${value}; ` : '';
  }
  if (decorations.length) text += `text-decoration: ${decorations.join(' ')}; `;
  return text.trim();
}

/** Turns the attributes of old markup into styles, where the element has none of its own. */
export function convertAttributesToStyle(node: Node): void {
  if (!isElementNode(node)) return;
  const take = (attribute: string, property: string, convert = (value: string) => value) => {
    const value = node.getAttribute(attribute);
    if (value === null) return;
    // The attribute goes even where the element's own style wins over it.
    node.removeAttribute(attribute);
    if (!node.style.getPropertyValue(property)) node.style.setProperty(property, convert(value));
  };
  take('face', 'font-family');
  take('color', 'color');
  take('size', 'font-size', legacySize);
}

/**
 * Each is a regular expression for whole names, such as `color|font-size`. Styles are matched by
 * their names in the map, so bold text is `bold` here and not `font-weight`.
 */
interface MergeOptions {
  allowedStyles?: string;
  disallowedStyles?: string;
  allowedAttrs?: string;
  disallowedAttrs?: string;
}

const keptAttributes = /^(?:data-.*|title|class|id|name|bgcolor|dir|lang)$/;

const permits = (allowed?: string, disallowed?: string) => {
  // Without a list of allowed names every name passes; a disallowed one is refused even if it is
  // also allowed.
  const yes = allowed === undefined ? null : new RegExp(`^(?:${allowed})$`);
  const no = disallowed === undefined ? null : new RegExp(`^(?:${disallowed})$`);
  return (name: string) => !no?.test(name) && (!yes || yes.test(name));
};

/** Lays the source's attributes and styles under those of the target. */
export function mergeAttributes(
  source: HTMLElement,
  target: Node,
  ignoreTags = false,
  options: MergeOptions = {},
): void {
  if (!isElementNode(target)) return;
  // This changes the source as well: its `face`, `color` and `size` attributes become styles.
  convertAttributesToStyle(source);
  convertAttributesToStyle(target);
  // The target comes second, so its value replaces the source's under the same name.
  const attributes = new Map<string, string>();
  for (const element of [source, target])
    for (const { name, value } of [...element.attributes]) {
      if (name === 'style') continue;
      if (keptAttributes.test(name)) attributes.set(name, value);
      // Everything but the style is taken off the target; only kept attributes that the options
      // permit return at the end. The loop runs over a copy, since removing would shift the live
      // list.
      if (element === target) element.removeAttribute(name);
    }
  const takesStyle = permits(options.allowedStyles, options.disallowedStyles);
  // With `color: red; font-size: 20px` in the source and `color: blue` in the target, the result
  // is blue at 20px. Unless tags are ignored, a `b` as source makes the target bold through its
  // style.
  const styles = { ...getNodeStyle(source, ignoreTags), ...getNodeStyle(target, ignoreTags) };
  const text = getStyleString(
    Object.fromEntries(Object.entries(styles).filter(([name]) => takesStyle(name))),
  );
  if (text) target.setAttribute('style', text);
  else target.removeAttribute('style');
  const takesAttribute = permits(options.allowedAttrs, options.disallowedAttrs);
  for (const [name, value] of attributes) if (takesAttribute(name)) target.setAttribute(name, value);
}

export function getCustomProperties(element: HTMLElement): Record<string, string> {
  // Iterating a style yields the names of its declared properties, the custom ones among them.
  // With none the result is an empty object.
  const names = [...element.style].filter(name => name.startsWith('--'));
  return Object.fromEntries(names.map(name => [name, element.style.getPropertyValue(name)]));
}
