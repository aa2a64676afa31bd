import { parentWindow } from '../page/domNodes';

/** Whose page scrolls: a framed note is as high as its text, and the page around it moves. */
export const scrollingWindow = (): Window =>
  (document.body.classList.contains('framed') && parentWindow()) || window;

/** How far down in that window this page begins. */
export const frameTop = (): number =>
  scrollingWindow() === window ? 0 : (window.frameElement?.getBoundingClientRect().top ?? 0);
