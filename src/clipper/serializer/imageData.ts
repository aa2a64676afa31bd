import { createElement, nodeName } from '../page/dom';

/** A page may also have made the picture itself: that address ends with the page. */
const originOf = (address: string): string | undefined => /^(?:blob:)?(https?:\/\/[^/]+)/.exec(address)?.[1];

/** As large as the page shows it, but in its own shape: what the page crops would come out squeezed. */
export function drawnSize({ naturalWidth, naturalHeight, width, height }: HTMLImageElement): number[] {
  const [less, more] = [width / naturalWidth, height / naturalHeight].sort((a, b) => a - b);
  const scale = Math.min(more, Math.max(1, less));
  return [naturalWidth, naturalHeight].map(length => Math.round(length * scale));
}

/**
 * A data address for a picture of the page's own origin, drawn as the page shows it; any other address
 * comes back as it is.
 */
export function imageData(
  element: Element | null | undefined,
  address: string,
  naturalSize: boolean,
  pageWindow: Window,
): string {
  if (!element || nodeName(element).toUpperCase() !== 'IMG') return address;
  if (/\.gif(?:$|\?)/i.test(address)) return address;
  const image = element as HTMLImageElement;
  if (!image.naturalWidth && !image.naturalHeight) return address;
  if (originOf(address) === undefined || originOf(address) !== pageWindow.location.origin) return address;

  const [width, height] = naturalSize ? [image.naturalWidth, image.naturalHeight] : drawnSize(image);
  const canvas = createElement(pageWindow.document, 'canvas');
  canvas.width = width || 1;
  canvas.height = height || 1;
  canvas.getContext('2d')?.drawImage(image, 0, 0, width, height);
  try {
    const data = canvas.toDataURL(/\.jpe?g$/.test(address) ? 'image/jpeg' : 'image/png');
    // A canvas larger than the engine makes them is empty.
    return data === 'data:,' ? address : data;
  } catch (error) {
    // A picture that was sent on to another origin may be shown, but not read.
    if ((error as DOMException).code === 18) return address;
    throw error;
  }
}
