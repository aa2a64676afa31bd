import { parseColour } from '../../../common/colour/parseColour';
import { codeFont } from '../../../common/dom/codeFont';
import { luminance } from '../colours/luminance';
import { changeTagName, flattenElement, unflattenElement, wrap } from '../dom/changeNodes';
import { inlineStyles } from '../dom/layoutStyle';
import {
  getTagName,
  isBlockNode,
  isCodeBlock,
  isDiv,
  isElementNode,
  isHeader,
  isInlineNode,
  isInlineObject,
  isNoteSection,
  isRevealedCrypt,
  isTextNode,
  matches,
  newerCard,
} from '../dom/nodeKinds';
import { blockAncestor } from '../dom/walkNodes';
import { vqmlElements } from '../editor/vqmlElements';
import {
  convertAttributesToStyle,
  getNodeStyle,
  getStyleString,
  mergeAttributes,
  type NodeStyle,
} from '../styles/nodeStyle';
import type { NormalizeOptions } from './normalizeHtml';
import { isRelativeSize, normalizeParagraphStructure } from './partialNormalize';

/* The pass for what comes from the clipboard: afterwards it is lines, each a flat run of styled text. */

const isHidden = (node: Node) => isElementNode(node) && node.style.display === 'none';

/** Stays as it is, with all that it holds. */
const isOpaque = (node: Node) =>
  isInlineObject(node) ||
  isCodeBlock(node) ||
  isRevealedCrypt(node) ||
  isHidden(node) ||
  matches(node, newerCard);

/** Every element that the pass may change, the outer ones first. */
function openElements(root: ParentNode): HTMLElement[] {
  const found: HTMLElement[] = [];
  const visit = (parent: ParentNode) => {
    for (let child = parent.firstElementChild; child; child = child.nextElementSibling)
      if (!isOpaque(child)) {
        found.push(child as HTMLElement);
        visit(child);
      }
  };
  visit(root);
  return found;
}

const holdsBlocks = (parent: ParentNode) => [...parent.children].some(isBlockNode);

/** Text beside a block, or directly in an item, a cell or a quote, gets a paragraph. */
function ensureValidParagraph(root: ParentNode): void {
  for (const element of openElements(root))
    if (holdsBlocks(element) || isNoteSection(element)) unflattenElement(element);
  if (holdsBlocks(root)) unflattenElement(root as HTMLElement);
}

/** Old markup says how a block is aligned in an attribute. */
function migrateFormattingAttributesToStyles(root: ParentNode): void {
  for (const block of root.querySelectorAll<HTMLElement>('[align]')) {
    const align = block.getAttribute('align')!.toLowerCase();
    if (!isBlockNode(block) || !/^(?:left|center|right|justify)$/.test(align)) continue;
    block.style.textAlign ||= align;
    block.removeAttribute('align');
  }
}

/** Code comes in the colours of its program, often for a dark window: the text takes that ground along into any line. */
function keepDarkGround(root: ParentNode): void {
  for (const block of openElements(root)) {
    const { backgroundColor, fontFamily } = block.style;
    const ground = isDiv(block) && codeFont.test(fontFamily) ? parseColour(backgroundColor) : null;
    if (!ground || ground.a < 0.5 || luminance(ground) > 0.2) continue;
    const text = document.createElement('span');
    text.style.backgroundColor = backgroundColor;
    text.append(...block.childNodes);
    block.append(text);
  }
}

const isLine = (element: Element) =>
  isBlockNode(element) && !holdsBlocks(element) && [...element.childNodes].some(isInlineNode);

const inheritedStyles = 'bold|italic|underline|strikethrough|color|font-.*|text-align|white-space';

/** Blocks within formatting get that formatting inside; blocks that only group others give way to them. */
function flattenRedundantNodes(root: ParentNode, { externalContent }: NormalizeOptions): void {
  for (const element of openElements(root).reverse()) {
    if (!holdsBlocks(element)) continue;
    unflattenElement(element);
    if (isInlineNode(element)) {
      for (const line of openElements(element).filter(isLine)) {
        const inside = element.cloneNode(false) as HTMLElement;
        inside.append(...line.childNodes);
        line.append(inside);
      }
      flattenElement(element);
    } else if (isDiv(element)) {
      const style = element.getAttribute('style');
      // A quote or a box of the newer editor is such a group.
      if (style && (!externalContent || style.includes('--vq-'))) continue;
      if (style || element.dir)
        for (const child of element.children) if (!isOpaque(child)) passDown(element, child as HTMLElement);
      flattenElement(element);
    } else if (isHeader(element)) {
      // Each of its lines is one: Enter behind a block within would lead into the heading again.
      for (const line of element.querySelectorAll<HTMLElement>(':scope > div, :scope > p')) {
        passDown(element, line);
        changeTagName(line, element.localName);
      }
      flattenElement(element);
    }
  }
}

function passDown(group: HTMLElement, block: HTMLElement): void {
  const holder = document.createElement('div');
  mergeAttributes(group, holder, true, { allowedStyles: inheritedStyles });
  if (group.dir) block.dir ||= group.dir;
  const style = [holder, block].map(each => each.getAttribute('style') ?? '').join(' ');
  if (style.trim()) block.setAttribute('style', style.trim());
}

/** What lays a page out has no place on text. */
const layoutStyles =
  /^(?:align.*|animation.*|display|flex.*|float|grid.*|justify.*|left|list.*|margin.*|padding.*|position|shape.*|text-align|transition.*)$/;

/** Their looks are all that they are, or all that a stored note can have of them. */
const isFormatting = (element: Element) =>
  element.matches('span, font, b, strong, i, em, u, ins, s, strike, del, sub, sup, a') ||
  !(vqmlElements.has(getTagName(element)) || getTagName(element).startsWith('vq-'));

/** What a line says of its text. The rest stays with the line. */
function textStyleOf(line: HTMLElement): NodeStyle {
  const isInherited = ([name, value]: [string, string | boolean]) =>
    typeof value === 'boolean' ||
    name === 'white-space' ||
    (inlineStyles.includes(name) &&
      !['background-color', 'vertical-align'].includes(name) &&
      !(name === 'font-size' && isRelativeSize(value)));
  const style = Object.fromEntries(Object.entries(getNodeStyle(line, true)).filter(isInherited));
  // A heading cell becomes a plain one.
  if (line.closest('th')?.style.fontWeight === '') style.bold ??= true;
  // The blanks that a cell or an item keeps stand in its lines.
  const around = line.closest<HTMLElement>('[style*="white-space"]');
  if (around) style['white-space'] ??= around.style.whiteSpace;
  return style;
}

/** One piece of a line, within the elements around it, the outermost first. */
function flatPiece(leaf: Node, around: HTMLElement[], lineStyle: NodeStyle, options: NormalizeOptions): Node {
  const link = around.filter(element => element.matches('a[href]')).at(-1);
  const carrier = document.createElement(link ? 'a' : 'span');
  for (const name of ['href', 'rev', 'target'])
    if (link?.hasAttribute(name)) carrier.setAttribute(name, link.getAttribute(name)!);
  if (!isTextNode(leaf)) return link && matches(leaf, 'img, vq-media') ? wrap(leaf, carrier) : leaf;
  const style = { ...lineStyle };
  for (const element of around.filter(isFormatting)) {
    convertAttributesToStyle(element);
    Object.assign(style, getNodeStyle(element));
    for (const { name, value } of element.attributes)
      if (/^(?:data-.*|title|lang|dir)$/.test(name)) carrier.setAttribute(name, value);
  }
  const keepsBlanks = /^(?:pre|break-spaces)/.test(String(style['white-space']));
  if (options.externalContent && !keepsBlanks) leaf.data = leaf.data.replace(/[ \t\r\n]+/g, ' ');
  // Alone in its line, it would have no height here.
  if (keepsBlanks && leaf.data === ' ' && blockAncestor(leaf)?.textContent === ' ') leaf.data = '\u00a0';
  if (!/[\t\n]| {2}/.test(leaf.data)) delete style['white-space'];
  const text = getStyleString(
    Object.fromEntries(Object.entries(style).filter(([name]) => !layoutStyles.test(name))),
  );
  if (text && !options.removeFormat) carrier.setAttribute('style', text);
  let piece: Node = carrier.attributes.length ? wrap(leaf, carrier) : leaf;
  // Code, keys and the like say what the text is, not how it looks.
  for (const element of [...around].reverse())
    if (!isFormatting(element)) piece = wrap(piece, element.cloneNode(false) as HTMLElement);
  return piece;
}

function inlineLine(line: HTMLElement, options: NormalizeOptions): void {
  const lineStyle = textStyleOf(line);
  const leaves: [Node, HTMLElement[]][] = [];
  const visit = (parent: Node, around: HTMLElement[]) => {
    for (const child of parent.childNodes)
      if (isTextNode(child) || isOpaque(child)) leaves.push([child, around]);
      else visit(child, [...around, child as HTMLElement]);
  };
  visit(line, []);
  const pieces = leaves.map(([leaf, around]) => flatPiece(leaf, around, lineStyle, options));
  line.replaceChildren();
  for (const piece of pieces) line.append(piece);
  // The text has all of that now.
  for (const name of [...inlineStyles, 'white-space'])
    if (name !== 'background-color' && !isRelativeSize(line.style.getPropertyValue(name)))
      line.style.removeProperty(name);
  if (options.removeFormat || !line.getAttribute('style')) line.removeAttribute('style');
}

/** Each line becomes text, styled spans, links and objects, side by side. */
function inlineNodes(root: ParentNode, options: NormalizeOptions): void {
  for (const element of openElements(root)) {
    if (!isBlockNode(element)) continue;
    const block = normalizeParagraphStructure(element);
    if (isLine(block)) inlineLine(block, options);
  }
}

export function fullNormalize(root: ParentNode, options: NormalizeOptions): void {
  ensureValidParagraph(root);
  migrateFormattingAttributesToStyles(root);
  if (options.externalContent) keepDarkGround(root);
  flattenRedundantNodes(root, options);
  // Formatting that held blocks has left them beside text.
  ensureValidParagraph(root);
  inlineNodes(root, options);
}
