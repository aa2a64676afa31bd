import { changeTagName, flattenElement, wrap } from '../dom/changeNodes';
import { isEmpty, isEmptyContent, placeSelector } from '../dom/emptiness';
import {
  getTagName,
  inlineObjects,
  isA,
  isBlockNode,
  isCodeBlock,
  isElementNode,
  isHeader,
  isInlineNode,
  isList,
  isVqtable,
  isWhitespaceNode,
  tableObjects,
} from '../dom/nodeKinds';
import { replaceBrsByParagraphs } from '../dom/replaceBrsByParagraphs';
import { beside, getNodeLeaves } from '../dom/walkNodes';
import { vqmlElements } from '../editor/vqmlElements';
import { normalizeLists } from '../lists/normalizeLists';
import { hasMetadata } from '../styles/metadata';
import { dropForeignMarks, keepNoteStyles } from './foreignMarks';
import { fullNormalize } from './fullNormalize';
import type { NormalizeOptions } from './normalizeHtml';
import { partialNormalize } from './partialNormalize';

const unsupportedTags = 'vq-note, script, meta, style, input, option, select, button';

function removeUnsupportedNodes(root: ParentNode & Node): void {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_COMMENT);
  const comments: Comment[] = [];
  while (walker.nextNode()) comments.push(walker.currentNode as Comment);
  for (const comment of comments) comment.remove();
}

function removeUnsupportedTags(root: ParentNode): void {
  for (const element of [...root.querySelectorAll(unsupportedTags)].reverse()) element.remove();
  for (const detected of root.querySelectorAll('a[x-apple-data-detectors="true"]')) flattenElement(detected);
}

/** An element that is shown as something else becomes that; a link keeps working inside. */
function normalizeRenderingBox(root: ParentNode): void {
  for (const element of [...root.querySelectorAll<HTMLElement>('[style*="display"]')].reverse()) {
    const { display } = element.style;
    if (inlineObjects.includes(getTagName(element))) continue;
    const isBlock = isBlockNode(element);
    const becomesInline = isBlock && /^inline(?:-block)?$/.test(display);
    let changed = element;
    // A cell that is none any more would go from its row, with its text, and a list would lose its numbers.
    const isStructure = isList(element) || tableObjects.includes(getTagName(element));
    if (becomesInline && isStructure) element.style.removeProperty('display');
    else if (becomesInline || (!isBlock && display === 'block')) {
      if (isA(element) && element.getAttribute('href')) moveLinkInside(element);
      else if (!isBlock && getTagName(element) !== 'span') moveTagInside(element);
      else if (isHeader(element)) element.style.fontWeight ||= 'bold';
      changed = changeTagName(element, becomesInline ? 'span' : 'div');
    }
    if (display === (isBlockNode(changed) ? 'block' : 'inline')) changed.style.removeProperty('display');
    if (changed.getAttribute('style') === '') changed.removeAttribute('style');
  }
}

function moveLinkInside(element: HTMLElement): void {
  const link = document.createElement('a');
  for (const name of ['href', 'target']) {
    const value = element.getAttribute(name);
    if (value !== null) link.setAttribute(name, value);
    element.removeAttribute(name);
  }
  // A link has looks of its own where it is given none.
  for (const name of ['color', 'text-decoration']) {
    const value = element.style.getPropertyValue(name);
    if (value) link.style.setProperty(name, value);
    element.style.removeProperty(name);
  }
  link.append(...element.childNodes);
  element.append(link);
}

/** Bold text that is a line of its own is bold all the same. */
function moveTagInside(element: HTMLElement): void {
  const inside = element.cloneNode(false) as HTMLElement;
  for (const name of element.getAttributeNames())
    (name === 'style' || name === 'dir' ? inside : element).removeAttribute(name);
  inside.append(...element.childNodes);
  element.append(inside);
}

/** An anchor, a part of a picture, a section break, a hidden field or a line: they count without content. */
const saysSomething = (element: HTMLElement) =>
  element.matches(`${placeSelector}, br`) ||
  element.style?.display === 'none' ||
  isCodeBlock(element) ||
  (isBlockNode(element) && hasMetadata(element));

function isEmptyNode(node: Node, keep: readonly string[] = [], partial = false): boolean {
  const tag = getTagName(node);
  if (inlineObjects.includes(tag) || tableObjects.includes(tag) || keep.includes(tag)) return false;
  if (!(partial ? isEmpty(node) : isEmptyContent(node))) return false;
  return !isElementNode(node) || ![node, ...node.querySelectorAll<HTMLElement>('*')].some(saysSomething);
}

/** White space around blocks takes no room. */
function isBetweenBlocks(node: Node): boolean {
  const { previousSibling: before, nextSibling: after } = node;
  if (!isWhitespaceNode(node) || !(before || after)) return false;
  return (!before || isBlockNode(before)) && (!after || isBlockNode(after));
}

/** An empty block between texts takes no room, but the texts are two lines. */
function partLines(block: Node): void {
  if (!isBlockNode(block) || block.style.cssFloat || !isInlineNode(beside(block, 'previousSibling'))) return;
  const line: Node[] = [];
  for (let at = beside(block, 'nextSibling'); at && isInlineNode(at); at = at.nextSibling) line.push(at);
  if (!line.every(isWhitespaceNode)) wrap(line[0], document.createElement('div')).append(...line);
}

function removeEmptyNodes(root: Node, keep: readonly string[] = [], partial = false): void {
  for (const leaf of getNodeLeaves(root, inlineObjects).reverse()) {
    let node: Node | null = leaf;
    while (node && node !== root && (isEmptyNode(node, keep, partial) || isBetweenBlocks(node))) {
      const parent: Node | null = node.parentNode;
      partLines(node);
      parent?.removeChild(node);
      node = isElementNode(parent) ? parent : null;
    }
  }
}

/** A stored note has no such blocks: without their tags, their lines would run together. */
function replaceUnknownBlocks(root: ParentNode): void {
  for (const element of root.querySelectorAll<HTMLElement>('*'))
    if (isBlockNode(element) && !vqmlElements.has(getTagName(element)) && !isVqtable(element))
      changeTagName(element, 'div');
}

/** Brings content into the editor's form, in place. Tables have a filter of their own. */
export function normalizeDom(root: ParentNode & Node, options: NormalizeOptions = {}): void {
  root.normalize();
  removeUnsupportedNodes(root);
  removeUnsupportedTags(root);
  if (!options.partial) dropForeignMarks(root);
  replaceUnknownBlocks(root);
  normalizeRenderingBox(root);
  replaceBrsByParagraphs(root.querySelectorAll('br'));
  removeEmptyNodes(root, [], options.partial);
  normalizeLists(root);
  if (options.externalContent) keepNoteStyles(root);
  if (options.partial) partialNormalize(root, options);
  else fullNormalize(root, options);
}
