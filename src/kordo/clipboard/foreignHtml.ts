import type { ResolvedPos } from 'prosemirror-model';
import { findAncestorPos } from '../base/document/findNodes';
import { removeZeroWidthSpaces } from '../base/page/domNodes';
import { regularElements } from '../base/vqml/foreignContent';
import { normalizeDoc } from '../base/vqml/markupNormalizer';
import { normalizeMarkup } from '../base/vqml/readMarkup';
import { collapseWhitespace } from './collapseWhitespace';
import { isOwnMarkup } from './ownMarkup';
import { repairSourceQuirks, tidyEmptyElements } from './sourceQuirks';

/** A block that holds nothing but embedded files gets a character for the paragraph around them. */
export function spaceEmbedBlocks(root: ParentNode): void {
  for (const block of root.querySelectorAll('[style*="-vq-clipboard"]'))
    if (block.firstChild && Array.from(block.childNodes).every(child => child.nodeName === 'EMBED'))
      block.prepend('\u3000');
}

/**
 * Brings HTML from elsewhere into the shape of note markup; inside an unsplittable block it stays as it is.
 * `fromNote`: its looks are those of a note.
 */
export function normalizeForeignMarkup(
  node: Element | DocumentFragment,
  $context?: ResolvedPos,
  fromNote = false,
): Element | DocumentFragment {
  if (isOwnMarkup(node)) return node;
  repairSourceQuirks(node);
  collapseWhitespace(node);
  tidyEmptyElements(node);
  if ($context && findAncestorPos($context, ancestor => !!ancestor.type.spec.unsplittable)) return node;
  const fragment = normalizeMarkup(node, doc => normalizeDoc(doc, false, true));
  removeZeroWidthSpaces(fragment);
  // What was set aside becomes ordinary blocks: at once with all its formats, or right after the paste.
  for (const aside of fragment.querySelectorAll('foreign-content'))
    if (fromNote) aside.replaceWith(...regularElements(aside.getAttribute('vqml'), true).childNodes);
    else aside.setAttribute('data-simplify-on-paste', 'true');
  return fragment;
}
