const pixels = (text: string) => Number.parseFloat(text) || 0;

/** Where the picture itself is, without its padding. */
export function contentBox(image: Element): DOMRect {
  const { left, top, width, height } = image.getBoundingClientRect();
  const style = getComputedStyle(image);
  const [above, right, below, before] = [
    style.paddingTop,
    style.paddingRight,
    style.paddingBottom,
    style.paddingLeft,
  ].map(pixels);
  return new DOMRect(left + before, top + above, width - before - right, height - above - below);
}

/** How much the page is magnified. */
export const getZoom = (): number => Number.parseFloat(getComputedStyle(document.body).zoom) || 1;
