import { parentWindow } from '../page/domNodes';
import { windowBottom, windowTop } from './domGeometry';

/** Whose page scrolls: a framed note is as high as its text, and the page around it moves. */
export const scrollingWindow = (): Window =>
  (document.body.classList.contains('framed') && parentWindow()) || window;

/** How far down in that window this page begins. */
export const frameTop = (): number =>
  scrollingWindow() === window ? 0 : (window.frameElement?.getBoundingClientRect().top ?? 0);

/** The element that scrolls there. */
export function scrollingPage(): Element {
  const { scrollingElement, documentElement } = scrollingWindow().document;
  return scrollingElement ?? documentElement;
}

/** The scroll top at which what stands at `y` in our window is at the top of what one sees. */
export const scrollTopFor = (y: number): number => scrollingWindow().scrollY + frameTop() + y;

/** Where the text begins in that window, below the toolbar. */
export const pageTop = (): number => windowTop(scrollingWindow());

/** Where it ends, above a phone's keyboard. */
export const pageBottom = (): number => windowBottom(scrollingWindow());

/** What stays free between the caret and the window's edge. */
const room = 8;

/** Editors scroll no further than to their frame's edge: the page around it goes along with the caret here. */
export function showInPage({ top, bottom }: Pick<DOMRect, 'top' | 'bottom'>): void {
  const page = scrollingWindow();
  if (page === window) return;
  const above = frameTop() + top - room - pageTop();
  const below = frameTop() + bottom + room - pageBottom();
  if (above < 0 || below > 0) page.scrollBy(0, above < 0 ? above : below);
}
