import { isEmpty, isEmptyContent, isFollowedByContent, placeSelector } from './emptiness';
import {
  getTagName,
  isBlockNode,
  isElementNode,
  isHeader,
  isInlineNode,
  isInlineStyleNode,
  isInvalidParent,
  isNoteSection,
  isWhitespaceNode,
  matches,
} from './nodeKinds';
import { blockAncestor } from './walkNodes';

/** All that its line holds: the line break keeps an empty line open. */
function standsAlone(br: Element): boolean {
  let at = br.parentNode;
  while (isInlineStyleNode(at) && at.firstChild === at.lastChild) at = at.parentNode;
  if (isBlockNode(at) && at.firstChild === at.lastChild) return true;
  // Beside it may stand the marks of a saved selection.
  const block = blockAncestor(br);
  return block !== null && isEmptyContent(block);
}

function paragraphFor(container: Node | null): HTMLElement {
  const isPlain =
    isInvalidParent(container) ||
    isInlineNode(container) ||
    isNoteSection(container) ||
    ['p', 'pre', 'dl', 'dt', 'dd', 'ul', 'ol', 'caption'].includes(getTagName(container));
  return document.createElement(isPlain ? 'div' : getTagName(container));
}

/** The formatted text that begins with it may follow on a block, too. */
function followsBlock(br: Element): boolean {
  let at: Node = br;
  while (!at.previousSibling && isInlineNode(at.parentNode)) at = at.parentNode!;
  return isBlockNode(at.previousSibling);
}

function replaceBr(br: Element): void {
  const block = blockAncestor(br);
  // A heading within a heading would grow: its lines stay lines.
  if (standsAlone(br) || isHeader(block) || br.closest('.vq-crypt-revealed')) return;
  if (block && !isEmpty(block) && !isFollowedByContent(br) && !followsBlock(br)) {
    br.remove();
    return;
  }
  let at: Node = br;
  let outermost: Node = br;
  let built: HTMLElement | null = null;
  let anchor: Node | null = null;
  let parent: Node | null = null;
  let found = false;
  // Formatting may hold blocks: the line stays behind the one that is before it.
  while (!anchor && isInlineNode(at) && at.parentNode) {
    const siblings: Node[] = [];
    let before = at.previousSibling;
    for (; before && isInlineNode(before); before = before.previousSibling) siblings.unshift(before);
    parent = at.parentNode;
    anchor = before;
    // White space alone has no height: an empty line of the markup stays one.
    found ||= !siblings.every(isWhitespaceNode);
    const level: HTMLElement =
      !anchor && isElementNode(parent) && isInlineNode(parent)
        ? (parent.cloneNode(false) as HTMLElement)
        : paragraphFor(parent);
    level.append(...siblings, ...(built ? [built] : []));
    built = level;
    outermost = at;
    at = parent;
  }
  if (!built || !parent) return;
  if (!found) {
    built = paragraphFor(parent);
    built.append(br);
  } else if (isEmpty(built) && built.querySelector(placeSelector)) built.append(br);
  else {
    br.remove();
    if (isEmpty(built)) return;
  }
  parent.insertBefore(built, anchor ? anchor.nextSibling : parent.firstChild);
  const rest = built.nextSibling;
  if (!isElementNode(rest) || !isInlineNode(rest) || matches(rest, `br, ${placeSelector}`)) return;
  // Formatting that the line break stood in goes when it is emptied, whatever room it took.
  const isIdle = rest === outermost ? isEmptyContent(rest) : isEmpty(rest);
  if (isIdle && !rest.querySelector(`br, ${placeSelector}`)) rest.remove();
}

/** Each line that a line break ends becomes a paragraph. */
export function replaceBrsByParagraphs(brs: Iterable<Element>): void {
  for (const br of brs) replaceBr(br);
}
