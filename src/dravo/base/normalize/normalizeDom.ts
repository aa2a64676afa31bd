import { changeTagName, flattenElement } from '../dom/changeNodes';
import { isEmpty, isEmptyContent } from '../dom/emptiness';
import {
  getTagName,
  inlineObjects,
  isA,
  isBlockNode,
  isElementNode,
  isTextNode,
  tableObjects,
} from '../dom/nodeKinds';
import { replaceBrsByParagraphs } from '../dom/replaceBrsByParagraphs';
import { getNodeLeaves } from '../dom/walkNodes';
import { normalizeLists } from '../lists/normalizeLists';
import type { NormalizeOptions } from './normalizeHtml';
import { partialNormalize } from './partialNormalize';

const unsupportedTags = 'vq-note, script, meta, style, input, option, select, button';

function removeUnsupportedNodes(root: ParentNode & Node): void {
  const comments = document.createNodeIterator(root, NodeFilter.SHOW_COMMENT);
  for (let comment = comments.nextNode(); comment; comment = comments.nextNode())
    comment.parentNode?.removeChild(comment);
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
    if (becomesInline || (!isBlock && display === 'block')) {
      if (isA(element) && element.getAttribute('href')) moveLinkInside(element);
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
  link.append(...element.childNodes);
  element.append(link);
}

export function isEmptyNode(node: Node, keep: readonly string[] = [], partial = false): boolean {
  const tag = getTagName(node);
  if (inlineObjects.includes(tag) || tableObjects.includes(tag) || keep.includes(tag)) return false;
  return partial ? isEmpty(node) : isEmptyContent(node);
}

/** White space around blocks takes no room. */
function isBetweenBlocks(node: Node): boolean {
  const { previousSibling: before, nextSibling: after } = node;
  if (!isTextNode(node) || node.data.trim() || !(before || after)) return false;
  return (!before || isBlockNode(before)) && (!after || isBlockNode(after));
}

export function removeEmptyNodes(root: Node, keep: readonly string[] = [], partial = false): void {
  for (const leaf of getNodeLeaves(root, inlineObjects).reverse()) {
    let node: Node | null = leaf;
    while (node && node !== root && (isEmptyNode(node, keep, partial) || isBetweenBlocks(node))) {
      const parent: Node | null = node.parentNode;
      parent?.removeChild(node);
      node = isElementNode(parent) ? parent : null;
    }
  }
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

/** What another page's editor needed while it ran. */
function removeExternalPasteRuntimeStyles(root: ParentNode): void {
  for (const element of root.querySelectorAll<HTMLElement>('[style*="caret-color"]')) {
    element.style.removeProperty('caret-color');
    if (element.getAttribute('style') === '') element.removeAttribute('style');
  }
}

/** Brings content into the editor's form, in place. */
export function normalizeDom(root: ParentNode & Node, options: NormalizeOptions = {}): void {
  root.normalize();
  removeUnsupportedNodes(root);
  normalizeRenderingBox(root);
  replaceBrsByParagraphs(root.querySelectorAll('br'));
  removeEmptyNodes(root, [], options.partial);
  normalizeLists(root);
  if (!options.partial) migrateFormattingAttributesToStyles(root);
  if (options.externalContent) removeExternalPasteRuntimeStyles(root);
  partialNormalize(root, options);
}
