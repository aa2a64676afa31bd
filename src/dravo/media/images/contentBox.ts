/*
 * Measures the area inside an element's padding, in window coordinates.
 */
import { getZoom, windowRect } from '../../base/dom/zoom';

/**
 * Text without a leading number counts as 0. At a zoom of 1.5, a padding of 10px takes up 15.
 */
const pixels = (text: string) => (Number.parseFloat(text) || 0) * getZoom();

/** Where the picture itself is in the window, without its padding. */
export function contentBox(image: Element): DOMRect {
  const { left, top, width, height } = windowRect(image);
  const style = getComputedStyle(image);
  const [above, right, below, before] = [
    style.paddingTop,
    style.paddingRight,
    style.paddingBottom,
    style.paddingLeft,
  ].map(pixels);
  return new DOMRect(left + before, top + above, width - before - right, height - above - below);
}
