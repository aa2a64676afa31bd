import { flattenElement, wrap } from '../dom/changeNodes';
import { createElement } from '../dom/createElement';
import { liftOutOf, twinOf } from '../dom/liftOutOf';
import { isInlineStyleNode, isTextNode, isVqnote, matches } from '../dom/nodeKinds';
import { closest, getNodeLeaves } from '../dom/walkNodes';
import { isDarkmodeEnabled } from '../store/dravoStoreSelectors';
import { highlight } from './highlight';
import { canBeMarked, fitToGround, markTexts, unmarkTexts } from './markTexts';

/** The formats of text, by the commands that give them. */
export interface InlineStyle {
  bold: boolean;
  italic: boolean;
  underline: boolean;
  strikethrough: boolean;
  subscript: boolean;
  superscript: boolean;
  highlight: boolean;
  fontname: string;
  fontsize: string;
  forecolor: string;
}

/** A format that text has or hasn't. */
interface Toggle {
  /** The first is the one that is written. */
  tags: string[];
  property: string;
  /** The values of the property that give the format. */
  on: RegExp;
  /** Of an inherited property: the value that takes it away again. */
  off?: string;
  excludes?: string;
}

const toggles: Record<string, Toggle> = {
  bold: { tags: ['b', 'strong'], property: 'font-weight', on: /bold|[6-9]00/, off: 'normal' },
  italic: { tags: ['i', 'em'], property: 'font-style', on: /italic|oblique/, off: 'normal' },
  underline: { tags: ['u', 'ins'], property: 'text-decoration-line', on: /underline/ },
  strikethrough: { tags: ['strike', 's', 'del'], property: 'text-decoration-line', on: /line-through/ },
  subscript: { tags: ['sub'], property: 'vertical-align', on: /sub/, excludes: 'superscript' },
  superscript: { tags: ['sup'], property: 'vertical-align', on: /super/, excludes: 'subscript' },
};

/** The formats that have a value: the attribute by which old markup gives it, and the property. */
const settings: Record<string, [attribute: string, property: string]> = {
  fontname: ['face', 'font-family'],
  fontsize: ['size', 'font-size'],
  forecolor: ['color', 'color'],
};

/** What takes the looks of the text around it. */
export const isLeaf = (node: Node): boolean =>
  isTextNode(node)
    ? node.length > 0 && canBeMarked(node)
    : matches(node, 'br, img') && !node.matches('.tasklist') && !closest(node, '[contenteditable="false"]');

/** Neighbours share a wrapper. */
function wrapAll(leaves: Node[], tag: string, attributes: Record<string, string> = {}): void {
  let wrapper: HTMLElement | undefined;
  for (const leaf of leaves)
    if (wrapper && leaf.previousSibling === wrapper) wrapper.append(leaf);
    else wrapper = wrap(leaf, createElement(tag as 'span', attributes));
}

function tidy(element: HTMLElement): void {
  if (!element.getAttribute('style')) element.removeAttribute('style');
  if (element.matches('span, font') && !element.hasAttributes()) flattenElement(element);
}

/** The elements around the leaf that give it the format. */
function carriersOf(leaf: Node, { tags, property, on }: Toggle): HTMLElement[] {
  const found: HTMLElement[] = [];
  for (let at = leaf.parentElement; at && !isVqnote(at); at = (at as HTMLElement).parentElement)
    if (tags.includes(at.localName) || on.test(at.style.getPropertyValue(property))) found.push(at);
  return found;
}

const shows = (leaf: Node, toggle: Toggle) =>
  toggle.off
    ? toggle.on.test(getComputedStyle(leaf.parentElement!).getPropertyValue(toggle.property))
    : carriersOf(leaf, toggle).length > 0;

/** A link's own line doesn't count. */
export const hasFormat = (leaf: Node, name: keyof InlineStyle): boolean => shows(leaf, toggles[name]);

function switchOff(leaves: Node[], toggle: Toggle): void {
  const { tags, property, on, off } = toggle;
  const selected = new Set(leaves);
  const carriers = [...new Set(leaves.flatMap(leaf => carriersOf(leaf, toggle)))];
  const others = [...new Set(carriers.flatMap(carrier => getNodeLeaves(carrier)))].filter(
    leaf => !selected.has(leaf) && isLeaf(leaf) && shows(leaf, toggle),
  );
  for (const carrier of carriers) {
    const { style, localName, attributes } = carrier;
    const rest = off ? '' : style.getPropertyValue(property).replace(on, '').trim();
    if (property === 'text-decoration-line') style.removeProperty('text-decoration');
    style.setProperty(property === 'text-decoration-line' ? 'text-decoration' : property, rest);
    if (!tags.includes(localName)) tidy(carrier);
    else {
      const span = createElement('span', {}, ...carrier.childNodes);
      for (const { name, value } of attributes) span.setAttribute(name, value);
      carrier.replaceWith(span);
      tidy(span);
    }
  }
  wrapAll(others, tags[0]);
  // A heading is bold by itself.
  const stubborn = leaves.filter(leaf => shows(leaf, toggle));
  wrapAll(stubborn, 'span', { style: `${property}: ${off};` });
}

function switchOn(leaves: Node[], toggle: Toggle): void {
  if (toggle.excludes) switchOff(leaves, toggles[toggle.excludes]);
  const lacking = leaves.filter(leaf => !shows(leaf, toggle));
  wrapAll(lacking, toggle.tags[0]);
}

/** What is raised or lowered is smaller than the size of its line, which therefore stands around it. */
function liftSizes(leaves: Node[]): void {
  for (const sized of new Set(leaves.map(leaf => leaf.parentElement!))) {
    const raising = ['subscript', 'superscript'].flatMap(name => carriersOf(sized, toggles[name])).at(-1);
    if (!raising || !isInlineStyleNode(raising)) continue;
    const around: HTMLElement[] = [];
    for (let at = sized.parentElement!; around.at(-1) !== raising; at = at.parentElement!) around.push(at);
    liftOutOf(raising, sized);
    for (const element of around) {
      const twin = twinOf(element);
      twin.removeAttribute('size');
      twin.style.removeProperty('font-size');
      twin.append(...sized.childNodes);
      sized.append(twin);
      tidy(twin);
    }
  }
}

function setValue(leaves: Node[], [attribute, property]: [string, string], value: string): void {
  const look = createElement('span').style;
  look.setProperty(property, value);
  // The browser takes no other for a value.
  if (!look.length) return;
  const selected = new Set(leaves);
  const around = new Set<HTMLElement>();
  for (const leaf of leaves)
    for (let at = leaf.parentElement; isInlineStyleNode(at); at = at.parentElement) around.add(at);
  // Else each choice would add an element around the same text.
  for (const element of around) {
    if (!getNodeLeaves(element).every(leaf => selected.has(leaf))) continue;
    element.removeAttribute(attribute);
    element.style.removeProperty(property);
    element.style.removeProperty(`--light-${property}`);
    tidy(element);
  }
  wrapAll(leaves, 'font', { style: look.cssText });
  if (property === 'font-size') liftSizes(leaves);
}

/** Gives texts, line breaks and pictures a format, each as a whole. */
export function formatTexts<Name extends keyof InlineStyle>(
  leaves: Node[],
  name: Name,
  value: InlineStyle[Name],
): void {
  if (name === 'highlight') {
    const texts = leaves.filter(isTextNode);
    if (value) markTexts(texts, isDarkmodeEnabled() ? highlight.DARKMODE_COLOR : highlight.COLOR);
    else unmarkTexts(texts);
    fitToGround(texts, Boolean(value));
  } else if (settings[name]) setValue(leaves, settings[name], String(value));
  else (value ? switchOn : switchOff)(leaves, toggles[name]);
}
