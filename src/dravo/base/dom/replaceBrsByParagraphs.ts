import { isEmpty, isEmptyContent, isFollowedByContent, placeSelector } from './emptiness';
import {
  getTagName,
  isBlockNode,
  isCodeBlock,
  isElementNode,
  isHeader,
  isInlineNode,
  isInlineStyleNode,
  isInvalidParent,
  isNoteSection,
  isWhitespaceNode,
  matches,
} from './nodeKinds';
import { beside, blockAncestor, getAncestor } from './walkNodes';

/** White space, or formatting that holds nothing. What is hidden says something by being there. */
const isBlank = (node: Node | null): node is ChildNode =>
  isWhitespaceNode(node) ||
  (isInlineStyleNode(node) && !node.firstChild && !node.style.display && isEmpty(node));

/** Outside of code, nobody sees blanks that have a line for themselves: it is an empty one. */
function removeBlanks(br: Element): void {
  if (getAncestor(br, isCodeBlock)) return;
  for (const side of ['previousSibling', 'nextSibling'] as const) {
    const blanks: ChildNode[] = [];
    let next = beside(br, side);
    for (; isBlank(next); next = beside(next, side)) blanks.push(next);
    if (!next || isBlockNode(next) || getTagName(next) === 'br') for (const blank of blanks) blank.remove();
  }
}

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

/** With nothing before it in its line, it is an empty line, also where a block follows. */
function beginsLine(br: Element): boolean {
  const before = beside(br, 'previousSibling');
  return !before || isBlockNode(before);
}

function replaceBr(br: Element): void {
  if (br.closest('.vq-crypt-revealed')) return;
  removeBlanks(br);
  const block = blockAncestor(br);
  // A heading within a heading would grow: its lines stay lines.
  if (standsAlone(br) || isHeader(block)) return;
  if (block && !isEmpty(block) && !isFollowedByContent(br) && !beginsLine(br)) {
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
    found ||= siblings.length > 0;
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
