import { getAttribute } from '../page/dom';

/** Where pages keep the address of a picture that loads when it comes into view. */
const attributes = ['data-src', 'data-original', 'data-lazy-src', 'data-lazy', 'data-srcset', 'srcset'];

/** Until then they show nothing, a dot, or a blurred stamp of it. */
function isPlaceholder({ currentSrc, naturalWidth }: HTMLImageElement): boolean {
  return naturalWidth <= 2 || (currentSrc.startsWith('data:') && naturalWidth <= 64);
}

/** The address of the picture that a placeholder stands for. */
export function lateSource(element: Element): string | undefined {
  if (!(element instanceof HTMLImageElement) || !isPlaceholder(element)) return;
  for (const name of attributes) {
    const written = getAttribute(element, name)?.trim().split(/[\s,]/, 1)[0];
    if (!written || written.startsWith('data:')) continue;
    try {
      const { href, protocol } = new URL(written, element.baseURI);
      if (protocol === 'http:' || protocol === 'https:') return href;
    } catch {
      // Some sites keep other things there.
    }
  }
}
