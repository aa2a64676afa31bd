import { changeTagName, flattenElement, wrap } from '../dom/changeNodes';
import { hasLayoutStyle, inlineStyles, writeLinesInFull } from '../dom/layoutStyle';
import {
  getTagName,
  isA,
  isBlockNode,
  isBr,
  isCodeBlock,
  isDiv,
  isElementNode,
  isHeader,
  isImg,
  isLi,
  isP,
  isTextNode,
  isVqnote,
  isWhitespaceNode,
  matches,
} from '../dom/nodeKinds';
import { hasMetadata, setMetadata } from '../styles/metadata';
import { legacySize } from '../styles/nodeStyle';
import { declarationsOf, writeStyle } from '../styles/styleText';
import type { NormalizeOptions } from './normalizeHtml';

/** The formatting that comes down to a node: style properties, and the link that it stands in. */
interface Inherited {
  styles: Map<string, string>;
  link?: HTMLElement;
}

export const tagFormats: Record<string, [property: string, value: string]> = {
  b: ['font-weight', 'bold'],
  strong: ['font-weight', 'bold'],
  i: ['font-style', 'italic'],
  em: ['font-style', 'italic'],
  s: ['text-decoration', 'line-through'],
  strike: ['text-decoration', 'line-through'],
  u: ['text-decoration', 'underline'],
  sub: ['vertical-align', 'sub'],
  sup: ['vertical-align', 'super'],
};

/** Marks a line that the stored note doesn't have. */
export const objectLine = 'data-object-line';

const simpleStyles = ['font-style', 'font-weight', 'text-decoration'];
/** On a block these speak of the block: its ground, and where a cell's content stands. */
const ownOfBlocks = ['background-color', 'vertical-align'];
const darkModeProperties = ['background-color', 'color', 'border-color'].map(
  name => `--inversion-type-${name}`,
);

/** A size that counts from the one around it: it can't move away from there. */
export const isRelativeSize = (size: string): boolean => /(?:[\d.]e[mx]|ch|%|smaller|larger)$/.test(size);

const sizedByTag = 'h1, h2, h3, h4, h5, h6, small, big';

/** Whether something in it counts its size from this one. */
const isMeasure = (element: HTMLElement) =>
  Boolean(element.style?.fontSize || (getTagName(element) === 'font' && element.getAttribute('size'))) &&
  [...element.querySelectorAll<HTMLElement>(`${sizedByTag}, [style*="font-size"]`)].some(
    ({ style }) => !style.fontSize || isRelativeSize(style.fontSize),
  );

/** Left as it is, with all that it holds. */
const isOpaque = (node: Node) =>
  matches(node, 'vq-crypt, vq-media, embed, object') || (node as HTMLElement).style?.display === 'none';

const carriesText = (node: Node) =>
  isTextNode(node) || isImg(node) || matches(node, 'vq-media, .vq-media, vq-todo, vq-crypt');

const isLink = (node: Node): boolean => matches(node, 'a[href]');

/** Their looks are all that they are, and can stand on another element. */
const isMovable = (element: HTMLElement) =>
  isBlockNode(element) || matches(element, 'a, span, font') || getTagName(element) in tagFormats;

/** What is said of an element beside its looks, and would be lost with it. */
const hasOwnMeaning = (element: HTMLElement) =>
  !isMovable(element) ||
  hasLayoutStyle(element) ||
  hasMetadata(element) ||
  isRelativeSize(element.style.fontSize) ||
  element.matches('[dir], [lang], [title], [align], [bgcolor], a[name], vq-cursor');

const dropEmptyStyle = (element: Element) => {
  if (element.getAttribute('style') === '') element.removeAttribute('style');
};

/** A `p` is a paragraph whose margins say so. */
export function normalizeParagraphStructure(element: HTMLElement): HTMLElement {
  if (!isP(element)) return element;
  const paragraph = changeTagName(element, 'div');
  if (!paragraph.style.marginTop && !paragraph.style.marginBottom) {
    paragraph.style.marginTop = '1em';
    paragraph.style.marginBottom = '1em';
    setMetadata(paragraph, '-vq-paragraph', true);
  }
  return paragraph;
}

function normalizeDisplay(element: HTMLElement): HTMLElement {
  const { display } = element.style;
  const tag = isBlockNode(element) ? display === 'inline' && 'span' : display === 'block' && 'div';
  if (!tag) return element;
  const changed = changeTagName(element, tag);
  changed.style.removeProperty('display');
  dropEmptyStyle(changed);
  return changed;
}

const isBlockLike = (node: Node) => {
  if (!isBlockNode(node)) return false;
  // Between a list and its items, or a row and its cells, stands nothing. A table that floats is edited as any other.
  if (node.matches('li, table, tbody, thead, tfoot, tr, td, th')) return true;
  const { cssFloat, display } = node.style;
  return !['left', 'right'].includes(cssFloat) && !['inline', 'inline-block'].includes(display);
};

/** Or the looks of blocks, which will be all that is left of it. */
const becomesBlocks = (node: Node): boolean =>
  isBlockLike(node) ||
  (isElementNode(node) &&
    !isBlockNode(node) &&
    !!node.firstChild &&
    [...node.childNodes].every(becomesBlocks) &&
    !isOpaque(node) &&
    !hasOwnMeaning(node));

/** Beside a block, text stands in a block of its own. */
function wrapRunsBesideBlocks(parent: ParentNode): void {
  const children = [...parent.childNodes];
  if (!children.some(becomesBlocks)) return;
  let run: ChildNode[] = [];
  const close = () => {
    if (!run.every(isWhitespaceNode)) {
      const paragraph = document.createElement('div');
      run[0].before(paragraph);
      paragraph.append(...run);
    }
    run = [];
  };
  for (const child of children)
    if (becomesBlocks(child)) close();
    else run.push(child);
  close();
}

/** The newer editor's pictures, files, formulas and cards are blocks to it. Here each gets a line, while it is edited. */
function giveObjectsLines(root: ParentNode): void {
  for (const child of [...root.children])
    if (child.matches(':is(img, vq-media, a)[style*="--vq-"]'))
      wrap(child, document.createElement('div')).toggleAttribute(objectLine, true);
}

function tidy(root: ParentNode & Node): void {
  const found: Node[] = [];
  const visit = (node: Node) => {
    if (!node.firstChild || isOpaque(node)) return;
    found.push(node);
    for (const child of node.childNodes) visit(child);
  };
  visit(root);
  for (const node of found.reverse()) {
    let element = node as HTMLElement;
    if (isElementNode(node) && node !== root) {
      if (getTagName(node) === 'span' && !node.getAttribute('style') && !hasOwnMeaning(node)) {
        flattenElement(node);
        continue;
      }
      element = normalizeDisplay(normalizeParagraphStructure(node));
    }
    wrapRunsBesideBlocks(element);
  }
}

const lines = ['underline', 'overline', 'line-through'];

/** Lines add up: one within another takes none away, and a value names each but once. */
function addLines(before: string, own: string): string {
  const [others, more] = [before, own].map(value => value.split(/\s+(?![^(]*\))/));
  const drawn = lines.filter(line => others.includes(line) || more.includes(line));
  const look = more.filter(word => word !== 'none' && !lines.includes(word));
  return [...drawn, ...look].join(' ') || 'none';
}

/** What the element itself says of its text, whatever stands around it. */
function ownLooks(element: HTMLElement): string[] {
  if (isA(element)) return ['color'];
  if (isHeader(element)) return ['font-size', 'font-weight'];
  if (matches(element, 'small, big')) return ['font-size'];
  return matches(element, 'code, kbd, samp, tt') ? ['font-family'] : [];
}

/** The formatting for what the element holds; the element gives up what can stand further down. */
function takeFormat(element: HTMLElement, inherited: Inherited, options: NormalizeOptions): Inherited {
  if (options.removeFormat || isOpaque(element)) return inherited;
  const { style } = element;
  writeLinesInFull(style);
  const styles = new Map(inherited.styles);
  const decorate = (own: string) =>
    styles.set('text-decoration', addLines(styles.get('text-decoration') ?? '', own));
  const [property, value] = tagFormats[getTagName(element)] ?? [];
  if (property === 'text-decoration') decorate(value);
  else if (property) styles.set(property, value);
  // It becomes a plain cell.
  if (getTagName(element) === 'th') styles.set('font-weight', 'bold');
  if (getTagName(element) === 'font' && !options.simplifyFormat) {
    const color = element.getAttribute('color');
    const face = element.getAttribute('face');
    const size = legacySize(element.getAttribute('size'));
    if (color) styles.set('color', color);
    if (face) styles.set('font-family', face);
    if (size && !style.fontSize) styles.set('font-size', size);
  }
  for (const name of ownLooks(element)) styles.delete(name);
  for (const name of options.simplifyFormat ? simpleStyles : inlineStyles) {
    const own = style.getPropertyValue(name);
    if (!own || own === 'inherit' || (isBlockNode(element) && ownOfBlocks.includes(name))) continue;
    if (name !== 'text-decoration') styles.set(name, own);
    // Only a link has a line of its own to take away.
    else if (own !== 'none' || isA(element)) decorate(own);
    // On a coloured cell, what is written later would be unreadable without it.
    if (name === 'color' && style.backgroundColor && matches(element, 'td')) continue;
    if (name !== 'background-color' && name !== 'font-size') style.removeProperty(name);
  }
  if (isRelativeSize(styles.get('font-size') ?? '')) styles.delete('font-size');
  if (options.simplifyFormat) element.removeAttribute('style');
  for (const name of darkModeProperties)
    if (style.getPropertyValue(name)) styles.set(name, style.getPropertyValue(name));
  dropEmptyStyle(element);
  // A link that stays needs no copies of itself within. Parts of one that is raised as a whole would rise again.
  const isWhole = !styles.has('vertical-align') || ![...element.children].some(child => child.firstChild);
  const stays =
    isLink(element) && ((isWhole && [...element.childNodes].some(carriesText)) || hasOwnMeaning(element));
  return { styles, link: stays ? undefined : isLink(element) ? element : inherited.link };
}

const isDissolvable = (element: HTMLElement) => {
  if (hasOwnMeaning(element) || isMeasure(element)) return false;
  // Code directly in an item would leave the item.
  if (isLi(element.parentElement) && [...element.children].some(isCodeBlock)) return false;
  return !isBlockNode(element) || (isDiv(element) && [...element.childNodes].every(isDiv));
};

function applyFormat(target: HTMLElement, { styles }: Inherited, { simplifyFormat }: NormalizeOptions): void {
  if (simplifyFormat) target.removeAttribute('style');
  for (const [name, value] of styles)
    if (value && !target.style.getPropertyValue(name)) target.style.setProperty(name, value);
  // One order, wherever each came from: an untouched note is saved as it was.
  const order = ([name]: [string, string]) => inlineStyles.indexOf(name);
  const declarations = declarationsOf(target.getAttribute('style') ?? '');
  writeStyle(
    target,
    declarations.sort((one, other) => order(one) - order(other)),
  );
  raiseWithin(target);
}

/** The size is that of the line: what is raised or lowered in it is smaller. */
function raiseWithin(target: HTMLElement): void {
  const { style } = target;
  const tag = { super: 'sup', sub: 'sub' }[style.verticalAlign];
  if (!tag || !style.fontSize || isBlockNode(target) || hasOwnMeaning(target)) return;
  style.removeProperty('vertical-align');
  const raised = document.createElement(tag);
  raised.append(...target.childNodes);
  target.append(raised);
}

function wrapperFor({ link }: Inherited): HTMLElement {
  if (!link) return document.createElement('span');
  const wrapper = link.cloneNode(false) as HTMLElement;
  wrapper.removeAttribute('style');
  return wrapper;
}

/** Puts the formatting on the node's own text, in the fewest elements. */
function restyle(node: HTMLElement, format: Inherited, options: NormalizeOptions): void {
  const runs: ChildNode[][] = [];
  let run: ChildNode[] | null = null;
  for (const child of node.childNodes) {
    if (!carriesText(child) && !isBr(child)) run = null;
    else if (run) run.push(child);
    else {
      run = [child];
      runs.push(run);
    }
  }
  // Around other elements it would format their text twice: raised text would rise again.
  const isWhole = getTagName(node) === 'span' && runs[0]?.length === node.childNodes.length;
  const needsWrappers = isLink(node) ? format.link === node : Boolean(format.link) || !isWhole;
  if (!needsWrappers) {
    applyFormat(node, format, options);
    return;
  }
  for (const nodes of runs) {
    // Line breaks alone have no looks, nor has white space between blocks.
    if (!nodes.some(carriesText)) continue;
    if (isBlockNode(node) && nodes.every(each => isTextNode(each) && !each.data.trim())) continue;
    const wrapper = wrapperFor(format);
    nodes[0].before(wrapper);
    wrapper.append(...nodes);
    applyFormat(wrapper, format, options);
  }
  if (!isBlockNode(node) && !hasOwnMeaning(node) && !isMeasure(node)) flattenElement(node);
}

/**
 * Keeps the blocks of the content, and moves the formatting of text from the elements around down
 * to the text itself, so that each run of text has all of its formatting on one element.
 */
export function partialNormalize(root: ParentNode & Node, options: NormalizeOptions = {}): void {
  if (!isElementNode(root)) giveObjectsLines(root);
  tidy(root);
  const none: Inherited = { styles: new Map() };
  const start = isElementNode(root) && !isVqnote(root) ? takeFormat(root, none, options) : none;
  const queue: [Node, Inherited][] = [[root, start]];
  const restyled: [HTMLElement, Inherited][] = [];
  const dissolved: HTMLElement[] = [];
  for (const [node, format] of queue) {
    if (isOpaque(node)) continue;
    for (const child of node.childNodes)
      if (isElementNode(child) && child.firstChild && !isCodeBlock(child))
        queue.push([child, takeFormat(child, format, options)]);
    const hasFormat = isLink(node) || format.link !== undefined || format.styles.size > 0;
    const element = node as HTMLElement;
    if (hasFormat && [...node.childNodes].some(carriesText)) restyled.push([element, format]);
    else if (node !== root && isDissolvable(element)) dissolved.push(element);
  }
  for (const element of dissolved) flattenElement(element);
  for (const [element, format] of restyled.reverse()) restyle(element, format, options);
}
