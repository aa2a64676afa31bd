/*
 * Decides which links become cards, marks them, and turns them back into links. A link goes
 * through decorate, which records provider, title and address in data attributes and settles the
 * display type before the provider takes over. From then on data-provider leads events, redraws
 * and undecorate to the same provider. On the way back the provider rebuilds the link first, and
 * only then are the marks removed, because it reads them.
 */
import { isBlockNode, isP, matches } from '../../base/dom/nodeKinds';
import { closest } from '../../base/dom/walkNodes';
import type { Editor } from '../../base/editor/Editor';
import { isMetadataAttribute } from '../../base/styles/metadata';
import { DISPLAY_TYPE } from './displayType';
import { googledrive } from './googledrive';
import type { RichlinkProvider } from './RichlinkProvider';

const cardClass = 'vq-richlink';
const pendingClass = 'vq-richlink-pending';
/**
 * The first provider that accepts an address gets it. Names must differ, since a card finds its
 * provider again by name.
 */
const richlinkProviders: readonly RichlinkProvider[] = [googledrive];

export const componentElementFor = (node: Node | null): HTMLElement | null => closest(node, `.${cardClass}`);

const find = <Found extends HTMLElement>(root: ParentNode, selector: string): Found[] => [
  ...root.querySelectorAll<Found>(selector),
];
export const all = (root: ParentNode) => find(root, `.${cardClass}`);
export const allPlain = (root: ParentNode) => find<HTMLAnchorElement>(root, `a:not(.${cardClass})`);
export const allPending = (root: ParentNode) => find<HTMLAnchorElement>(root, `a.${pendingClass}`);
/**
 * A link without rev, or with an empty one, is left out, so loading a note does not turn its
 * ordinary links into cards.
 */
export const allUndecorated = (root: ParentNode) =>
  allPlain(root).filter(({ rev }) => (Object.values(DISPLAY_TYPE) as string[]).includes(rev));

const getProvider = (anchor: Element) =>
  richlinkProviders.find(provider => provider.canDecorate(anchor.getAttribute('href') ?? ''));
const providerOf = (card: HTMLElement) =>
  richlinkProviders.find(({ name }) => name === card.dataset.provider);

export const canDecorate = (anchor: Element): boolean => getProvider(anchor) !== undefined;

export function setPending(element: Element, isPending: boolean): void {
  element.classList.toggle(pendingClass, isPending);
  // Otherwise an empty class attribute would stay on the link.
  if (!element.className) element.removeAttribute('class');
}

function hasNeighbourInLine(element: Node, counts: (sibling: Node) => boolean): boolean {
  // Climbs through inline parents up to the enclosing block, so in "see <b><a>Plan</a></b>" the
  // text beside the b counts as well.
  for (let at: Node | null = element; at && !isBlockNode(at); at = at.parentNode)
    for (const sibling of at.parentNode?.childNodes ?? []) {
      if (sibling === at || isBlockNode(sibling)) continue;
      if (counts(sibling)) return true;
    }
  return false;
}

const hasTextNextToIt = (node: Node) => hasNeighbourInLine(node, other => Boolean(other.textContent?.trim()));
const hasTodoNextToIt = (node: Node) =>
  hasNeighbourInLine(node, other => matches(other, '.vq-todo, vq-todo'));

/** In running text a link stays a link; alone in its line it becomes a card. */
function getDisplayType(element: Element): string {
  const rev = element.getAttribute('rev');
  // An empty rev means a small card; only a missing one lets the place decide.
  if (rev !== null) return rev || DISPLAY_TYPE.SMALL;
  const isInText = closest(element, 'ul, ol, dl, td') || hasTextNextToIt(element) || hasTodoNextToIt(element);
  return isInText ? DISPLAY_TYPE.MINIMAL : DISPLAY_TYPE.SMALL;
}

const hasNonDecoratableChildren = (anchor: Element) =>
  [...anchor.querySelectorAll('*')].some(
    child => matches(child, 'img') || (isBlockNode(child) && !isP(child)),
  );

export function decorate(anchor: HTMLAnchorElement, editor: Editor): void {
  const href = anchor.getAttribute('href');
  if (!editor.config.richlinks.enabled || !href || hasNonDecoratableChildren(anchor)) return;
  const text = anchor.textContent ?? '';
  const provider = getProvider(anchor);
  // Without a rev only a bare address qualifies, one whose text equals its href. A link that
  // somebody gave a text of its own stays a link.
  if ((!anchor.rev && text !== href) || !provider) return;
  // Has to happen before the provider runs, because a picture card takes its attributes from the
  // anchor.
  Object.assign(anchor.dataset, { provider: provider.name, title: text, href });
  anchor.setAttribute('rev', getDisplayType(anchor));
  provider.decorate(anchor, editor);
}

/** What says that an element is a card, and what only a card knows. */
export function removeCardMarks(element: Element): void {
  // getAttributeNames returns an array of its own, so removing while looping skips none.
  for (const name of element.getAttributeNames())
    if (name.startsWith('data-') && !isMetadataAttribute(name)) element.removeAttribute(name);
  element.removeAttribute('class');
}

/** The plain link again, for the note. */
export function undecorate(card: HTMLElement): void {
  const provider = providerOf(card);
  if (!provider) return;
  const { href = '' } = card.dataset;
  const anchor = provider.undecorate(card);
  // The stored address is used only when the link has lost its own and the provider's pattern
  // accepts it; a javascript: address does not pass.
  if (!anchor.hasAttribute('href') && provider.canDecorate(href)) anchor.setAttribute('href', href);
  removeCardMarks(anchor);
}

export const redraw = (card: HTMLElement, editor: Editor): void => providerOf(card)?.redraw(card, editor);

type CardEvent = 'handleClick' | 'handleMouseMove' | 'handleMouseOut';

/** Lets the card's service have the event. */
export const offer = (name: CardEvent, card: HTMLElement, event: MouseEvent, editor: Editor): boolean =>
  providerOf(card)?.[name](card, event, editor) ?? false;
