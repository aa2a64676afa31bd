import { iconSprite } from '../../common/ui/icons/iconSprite';
import { platform } from '../base/config/platform';
import { parentDocument } from '../base/page/domNodes';

/** A media page keeps a place for the toolbar of the editor that it frames. */
export const parentToolbarPlace = parentDocument()?.getElementById('top-menu-container') ?? null;

const fullHeight = 48;
/** What the toolbar takes from the top of the page. */
export const toolbarHeight = parentToolbarPlace ? 0 : fullHeight;

/**
 * In the page that frames this one the toolbar stays at the top, and nothing is scrolled under it. It comes after the
 * note, which mustn't move under the pointer then.
 */
export function keepRoomInParent(hasToolbar: boolean): void {
  if (!parentToolbarPlace) return;
  const height = hasToolbar ? `${fullHeight}px` : '';
  parentToolbarPlace.style.minHeight = height;
  parentToolbarPlace.ownerDocument.documentElement.style.scrollPaddingTop = height;
}

/** The page that frames this one, or this page itself, may keep a place for the note's title too. */
export const titlePlace = () => (parentDocument() ?? document).getElementById('note-header-container');

const copyClass = 'style-sync-from-kordo';
const copiedSpriteId = 'editor-svg';

const styleCopies = new Map<Element, Element>();
const copiedIcons = new WeakSet<Node>();

/** The page that frames this one shows an audio or meeting note beside the editor. */
export function isInMediaCarrierPage(): boolean {
  return parentDocument()?.body?.classList.contains('multi-media-carrier-page') ?? false;
}

/** The toolbar stands in the parent's document, and needs its styles there. */
export function mirrorStylesToParent(): void {
  const head = parentDocument()?.head;
  if (!head || head === document.head) return;
  for (const style of document.querySelectorAll('style')) {
    const old = styleCopies.get(style);
    if (old?.textContent === style.textContent) continue;
    const copy = style.cloneNode(true) as Element;
    copy.classList.add(copyClass);
    if (old) old.replaceWith(copy);
    else head.prepend(copy);
    styleCopies.set(style, copy);
  }
  for (const [source, copy] of styleCopies) {
    if (source.isConnected) continue;
    copy.remove();
    styleCopies.delete(source);
  }
  const loaded = new Set([...head.querySelectorAll('link')].map(({ href }) => href));
  for (const link of document.querySelectorAll<HTMLLinkElement>('link[rel="stylesheet"]')) {
    if (styleCopies.has(link) || loaded.has(link.href)) continue;
    const copy = link.cloneNode(true) as HTMLLinkElement;
    // Relative to the page; the parent lies elsewhere.
    const address = link.getAttribute('href') ?? '';
    const isWhole = /^[a-z][a-z\d+.-]*:/i.test(address);
    copy.href = platform.getIsMac() && !isWhole ? `./telvaro-mac/${address}` : link.href;
    copy.classList.add(copyClass);
    head.prepend(copy);
    styleCopies.set(link, copy);
  }
}

export function mirrorIconsToParent(): void {
  const sprite = iconSprite();
  const parent = parentDocument();
  if (!parent?.body || parent === document) return;
  let copy = parent.getElementById(copiedSpriteId);
  if (!copy) {
    copy = sprite.cloneNode(false) as HTMLElement;
    copy.id = copiedSpriteId;
    parent.body.prepend(copy);
  }
  for (const icon of sprite.children) {
    if (copiedIcons.has(icon)) continue;
    copiedIcons.add(icon);
    copy.append(icon.cloneNode(true));
  }
}

function restartIconMirroring(): void {
  parentDocument()?.getElementById(copiedSpriteId)?.replaceChildren();
  mirrorIconsToParent();
  new MutationObserver(mirrorIconsToParent).observe(iconSprite(), { childList: true });
}

/** Keeps the parent's copies up to date for the page's life. It runs once, when the page's script loads. */
export function startMirroring(): void {
  // The toolbar of a page that stood in the frame before.
  parentToolbarPlace?.replaceChildren();
  if (!isInMediaCarrierPage()) return;
  for (const old of parentDocument()?.querySelectorAll(`.${copyClass}`) ?? []) old.remove();
  mirrorStylesToParent();
  new MutationObserver(mirrorStylesToParent).observe(document.head, { childList: true, subtree: true });
  const whenParsed = () => setTimeout(restartIconMirroring, 200);
  if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', whenParsed);
  else whenParsed();
}
