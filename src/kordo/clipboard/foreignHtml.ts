import { removeZeroWidthSpaces, replaceElementTag, replaceWithAll } from '../base/page/domNodes';
import { regularElements } from '../base/vqml/foreignContent';
import { normalizeDoc } from '../base/vqml/markupNormalizer';
import { normalizeMarkup } from '../base/vqml/readMarkup';
import { isInCodeBlock } from '../base/vqml/staging/codeBlocks';
import { collapseWhitespace } from '../base/vqml/staging/collapseWhitespace';
import { textNodes } from '../base/vqml/staging/layoutSpace';
import { oldAttributesAsStyles } from '../base/vqml/staging/oldAttributes';
import { spreadBlockStyles } from '../base/vqml/staging/spreadBlockStyles';
import { repairSourceQuirks, tidyEmptyElements } from './sourceQuirks';

/** A block that holds nothing but embedded files gets a character for the paragraph around them. */
export function spaceEmbedBlocks(root: ParentNode): void {
  for (const block of root.querySelectorAll('[style*="-vq-clipboard"]'))
    if (block.firstChild && Array.from(block.childNodes).every(child => child.nodeName === 'EMBED'))
      block.prepend('\u3000');
}

/** Brings HTML from elsewhere into the shape of note markup. `inBox`: it goes into a quote or callout. */
export function normalizeForeignMarkup(node: Element | DocumentFragment, inBox: boolean): DocumentFragment {
  repairSourceQuirks(node);
  collapseWhitespace(node);
  tidyEmptyElements(node);
  const fragment = normalizeMarkup(node, doc => normalizeDoc(doc, false, true));
  removeZeroWidthSpaces(fragment);
  // What was set aside becomes ordinary blocks right after the paste. A box takes in their lines only.
  for (const aside of fragment.querySelectorAll('foreign-content'))
    if (inBox) replaceWithAll(aside, regularElements(aside.getAttribute('vqml'), false).childNodes);
    else aside.setAttribute('data-simplify-on-paste', 'true');
  return fragment;
}

/** Another program that it came through may have broken its lines. */
const hasLayout = (root: Element) =>
  textNodes(root).some(({ data, parentElement }) => /[\r\n]/.test(data) && !isInCodeBlock(parentElement!));

/** What the other editor has copied keeps all its looks, as when its note is opened. */
export function normalizeNoteMarkup(node: Element): Element {
  // Hidden there, it would be text here. A card's title and the like stand hidden in it.
  for (const part of node.querySelectorAll<HTMLElement>('[style*="display"]:not(a *)'))
    if (part.style.display === 'none' && part.textContent) part.remove();
  if (hasLayout(node)) collapseWhitespace(node);
  oldAttributesAsStyles(node);
  node.replaceChildren(normalizeMarkup(node, doc => normalizeDoc(doc, false, false)));
  removeZeroWidthSpaces(node);
  for (const aside of node.querySelectorAll('foreign-content'))
    replaceWithAll(aside, regularElements(aside.getAttribute('vqml'), true).childNodes);
  spreadBlockStyles(node);
  // It only indents: a box of quoted lines says so in its style.
  for (const indented of node.querySelectorAll('blockquote:not([style*="-vq-"])'))
    replaceElementTag(indented, 'div');
  return node;
}
