/**
 * What the page around ours shows of it, in our window's coordinates: a frame may be as high as its content, and
 * scroll with that page. Undefined where our window is all there is to see.
 */
export function shownPart(): DOMRect | undefined {
  const frame = window.frameElement?.getBoundingClientRect();
  if (!frame) return undefined;
  // What stands above the scrolled text there covers the frame too.
  const covered = Number.parseFloat(window.parent.document.documentElement.style.scrollPaddingTop) || 0;
  const top = Math.max(0, covered - frame.top);
  const bottom = Math.min(window.innerHeight, window.parent.innerHeight - frame.top);
  if (bottom <= top || bottom - top >= window.innerHeight) return undefined;
  return new DOMRect(0, top, window.innerWidth, bottom - top);
}

/** Where what is seen of our window ends. */
export const shownBottom = (): number => shownPart()?.bottom ?? window.innerHeight;
