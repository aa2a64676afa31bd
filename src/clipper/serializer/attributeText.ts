import { addressRuns, parseAddress, sourceRuns } from '../../common/trust/addresses';
import { getAttribute, linkAddress, windowOf } from '../page/dom';
import { waitingAddress } from '../utils/waitingPicture';
import { escapeAttr } from './escape';
import { imageData } from './imageData';

const addressAttributes = new Set(['cite', 'longdesc', 'usemap', 'corvanta_attachment_url']);

function addressOfLink(element: Element): string {
  // The document doesn't resolve the link of a drawing.
  const address = linkAddress(element) || ((element as SVGAElement).href?.animVal ?? '');
  if (addressRuns(address)) return '#';
  if (parseAddress(address)) return address;
  try {
    return new URL(address, element.baseURI).href;
  } catch {
    return address;
  }
}

/**
 * The address of what an image shows: where its own source says nothing, that of the candidate in use. `drawn` is the
 * one in the page, which the element may be a copy of.
 */
export function pictureAddress(element: Element, drawn = element): string {
  const waiting = waitingAddress(element);
  if (waiting) return sourceRuns(waiting) ? '#' : waiting;
  const { src = '', currentSrc } = element as Partial<HTMLImageElement>;
  const own = getAttribute(element, 'src')?.trim() ? src : '';
  // Of a picture without an address, some views say that it shows the page itself.
  const candidate = currentSrc === element.baseURI.split('#', 1)[0] ? '' : currentSrc;
  const shown = (own === '' || own.startsWith('data:') ? candidate : own) || own;
  if (sourceRuns(shown)) return '#';
  const isDrawn = [(drawn as HTMLImageElement).src, (drawn as HTMLImageElement).currentSrc].includes(shown);
  return isDrawn ? imageData(drawn, shown, false, windowOf(element)) : shown;
}

/** One admitted attribute: its name, an equals sign and its escaped value in double quotes. */
export function transformAttribute(element: Element, { name, value }: Attr, drawn = element): string {
  const kind = name.toLowerCase();
  let text = value.replaceAll('\n', '');
  if (kind === 'href') text = addressOfLink(element);
  else if (kind === 'src') text = pictureAddress(element, drawn);
  else if (addressAttributes.has(kind) && addressRuns(text)) text = '#';
  return `${name}="${escapeAttr(text)}"`;
}
