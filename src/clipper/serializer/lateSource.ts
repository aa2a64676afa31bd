import { getAttribute, nodeName, parentNode, queryAll } from '../page/dom';

/** Where pages keep the address of a picture that loads when it comes into view. */
const addressAttributes = ['data-src', 'data-original', 'data-lazy-src', 'data-lazy'];
/** A picture wider than this is no sharper in a note. */
const widest = 2000;

const saysNothing = (source: string) => source === '' || source.startsWith('data:');

/** Until it loads, an image shows nothing, a dot, or a blurred stamp of its picture. */
function isPlaceholder({ currentSrc, naturalWidth }: HTMLImageElement): boolean {
  return naturalWidth <= 2 || (currentSrc.startsWith('data:') && naturalWidth <= 64);
}

/** The sharpest candidate of a `srcset` that a note has a use for. */
function bestCandidate(written: string): string {
  let [best, most] = ['', 0];
  for (const [, address, size = '1'] of written.matchAll(/([^\s,]\S*[^\s,])(?:\s+([\d.]+)[wx])?/g)) {
    if (best && (Number(size) <= most || Number(size) > widest)) continue;
    [best, most] = [address, Number(size)];
  }
  return best;
}

function webAddress(written: string, base: string): string | undefined {
  if (saysNothing(written)) return;
  try {
    const { href, protocol } = new URL(written, base);
    if (protocol === 'http:' || protocol === 'https:') return href;
  } catch {
    // Some sites keep other things there.
  }
}

/** The address of the picture that a placeholder stands for. */
export function lateSource(element: Element): string | undefined {
  if (!(element instanceof HTMLImageElement) || !isPlaceholder(element)) return;
  const parent = parentNode(element);
  const isChoice = parent !== null && nodeName(parent).toUpperCase() === 'PICTURE';
  const holders = [element, ...(isChoice ? queryAll(parent as Element, 'source') : [])];
  const candidatesOf = (name: string) =>
    holders.map(holder => bestCandidate(getAttribute(holder, name) ?? ''));
  const written = [
    ...addressAttributes.map(name => getAttribute(element, name)?.trim().split(/[\s,]/, 1)[0] ?? ''),
    ...candidatesOf('data-srcset'),
    // An image that names its picture itself has only not been seen yet.
    ...(saysNothing(getAttribute(element, 'src')?.trim() ?? '') ? candidatesOf('srcset') : []),
  ];
  for (const text of written) {
    const address = webAddress(text, element.baseURI);
    if (address) return address;
  }
}

/** The address of what an image shows: where its own source says nothing, that of the candidate in use. */
export function shownSource(element: Element): string {
  const { src, currentSrc } = element as HTMLImageElement;
  const own = getAttribute(element, 'src')?.trim() && typeof src === 'string' ? src : '';
  return saysNothing(own) && typeof currentSrc === 'string' && currentSrc ? currentSrc : own;
}
