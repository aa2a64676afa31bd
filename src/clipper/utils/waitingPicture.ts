import {
  attributes,
  childNodes,
  computedStyleOf,
  getAttribute,
  isElement,
  nodeName,
  nodeType,
  nodeValue,
  parentNode,
  queryAll,
  textContent,
} from '../page/dom';
import { unescapeXML } from './escaping';

/** Where pages keep a picture's address until the reader comes near it. */
const waitingAddresses = ['data-src', 'data-original', 'data-lazy-src', 'data-actualsrc'];
const waitingSets = ['data-srcset', 'data-lazy-srcset'];

/** Other names for it are countless; the address tells. */
const isPictureFile = (address: string) =>
  address.includes('/') &&
  !/[\s"'{}]/.test(address) &&
  /\.(?:jpe?g|png|gif|webp|avif)$/i.test(address.split(/[?#!]/, 1)[0]);

function otherWaitingAddress(element: Element): string | undefined {
  const found = Array.from(attributes(element)).find(
    ({ name, value }) =>
      !/^(?:src|alt|title)$|error|default|holder|fallback/i.test(name) &&
      isPictureFile(value.trim()) &&
      isPicture(value.trim()),
  );
  return found?.value.trim();
}

const isForNoScripts = (node: Node | null): node is Element =>
  node !== null && /^noscript$/i.test(nodeName(node));

/** One that nobody is to see only counts the readers. */
const countsReaders = /\s(?:width|height)=["']?[01]\b|display:\s*none/i;

/** Some pages write it only for browsers that run no scripts, beside the picture or where that will be. */
function addressWithoutScripts(element: Element | null): string | undefined {
  if (!isForNoScripts(element)) return;
  const [picture = ''] = /<img\s[^>]*>/i.exec(textContent(element) ?? '') ?? [];
  const [, , address = ''] = /\ssrc=(["'])(.+?)\1/i.exec(picture) ?? [];
  return isPicture(address) && !countsReaders.test(picture) ? unescapeXML(address) : undefined;
}

/** Wide enough for a note, where the page doesn't tell yet how wide the picture will be. */
const usualWidth = 800;

/**
 * The address in a set whose picture is as wide as it will be drawn, or the widest; nothing where the set names what
 * stands there until the picture comes.
 */
function bestOfSet(set: string, { width = 0 }: Partial<HTMLImageElement>): string {
  const wanted = Math.max(width, usualWidth);
  let best = { address: '', width: 0 };
  for (const [, address, descriptor] of set.matchAll(/([^\s,]\S*[^\s,])([^,]*)/g)) {
    const [, size = '1', unit = 'x'] = /([\d.]+)([wx])/.exec(descriptor) ?? [];
    const found = { address, width: Number(size) * (unit === 'w' ? 1 : wanted) };
    const isBetter =
      best.width < wanted ? found.width > best.width : found.width >= wanted && found.width < best.width;
    if (isBetter) best = found;
  }
  return isPicture(best.address) ? best.address : '';
}

/** Shops have one address for all widths, such as "sea_{width}x.jpg", and beside it those that there are. */
function withWidth(address: string, element: Element): string {
  if (!address.includes('{width}')) return address;
  const widths = getAttribute(element, 'data-widths')?.match(/\d+/g) ?? ['1080'];
  const set = widths.map(width => `${address.split('{width}').join(width)} ${width}w`);
  return bestOfSet(set.join(', '), element);
}

const placeholderNames =
  /(?:^|[^a-z])(?:blank|spacer|transparent|pixel|placeholder|loading|loader|spinner|lazy|1x1|gr[ae]y)[^/]*$/i;

/** Pictures are named like that, too: it is a placeholder where the page keeps another address beside it. */
const doubtfulNames =
  /(?:^|[^a-z])(?:default|dummy|empty|none|no[-_]?(?:image|img|photo|pic)|preload)[^/]*$|\.(?:svg|gif)$/i;

/** A photo named like a placeholder, such as a grey heron's, may have addresses of others beside it. */
const isPhoto = /\.(?:jpe?g|webp|avif)(?:[?#]|$)/i;

/** Whether the address is that of a picture, and not of what stands there until it comes. */
const isPicture = (
  address: string,
  { naturalWidth = 0, naturalHeight = 0 }: Partial<HTMLImageElement> = {},
) =>
  address !== '' &&
  !address.startsWith('data:') &&
  !placeholderNames.test(address.split(/[?#]/, 1)[0]) &&
  (naturalWidth === 0 || naturalWidth * naturalHeight > 4);

/** Whether the page draws a blurred picture of few points, which the true one replaces when the reader comes near. */
const isPreview = ({ naturalWidth = 0, width = 0 }: Partial<HTMLImageElement>) =>
  naturalWidth > 0 && naturalWidth * 4 < width;

export function resolved(
  address: string | null | undefined,
  { baseURI }: Pick<Element, 'baseURI'>,
): string | undefined {
  try {
    return address ? new URL(address, baseURI).href : undefined;
  } catch {
    return;
  }
}

/** The address of a picture that the page has yet to load; nothing for one that has an address of its own. */
export function waitingAddress(element: Element): string | undefined {
  const { currentSrc = '' } = element as Partial<HTMLImageElement>;
  const own = getAttribute(element, 'src')?.trim() ?? '';
  // Safari takes an empty address for that of the page.
  const isPage = currentSrc === element.baseURI.split('#', 1)[0];
  const hasOwnPicture = isPicture(own, element) || (!isPage && isPicture(currentSrc, element));
  const isDoubtful = hasOwnPicture && doubtfulNames.test(own.split(/[?#]/, 1)[0]);
  if (hasOwnPicture && !isDoubtful && !isPreview(element)) return;
  const parent = parentNode(element);
  const sources =
    isElement(parent) && nodeName(parent).toUpperCase() === 'PICTURE' ? queryAll(parent, 'source') : [];
  const find = (names: string[], read = (value: string) => value) => {
    for (const holder of [element, ...Array.from(sources)])
      for (const name of names) {
        const address = read(getAttribute(holder, name)?.trim() ?? '');
        if (address) return address;
      }
  };
  const ofSet = (set: string) => bestOfSet(set, element);
  let address = find(waitingAddresses, value => withWidth(value, element)) ?? find(waitingSets, ofSet);
  // What stands elsewhere is a guess, and the page's own choice is better.
  if (!hasOwnPicture) {
    address ??= find(['srcset'], ofSet);
    if (!isPhoto.test(own))
      address ??= otherWaitingAddress(element) ?? addressWithoutScripts(element.nextElementSibling);
  }
  const found = resolved(address, element);
  // Pages leave the address where it was when its picture has come.
  return isDoubtful && found === resolved(own, element) ? undefined : found;
}

const isNothing = (node: Node) =>
  isElement(node) ? isForNoScripts(node) : nodeType(node) !== 3 || !nodeValue(node)?.trim();

const isEmpty = (element: Element) => Array.from(childNodes(element)).every(isNothing);

interface StandIn {
  src: string;
  width: number;
  height: number;
}

/** Newspapers have pages for phones whose pictures are elements of their own kind, empty until one comes near. */
const phonePicture = (element: Element): string | null =>
  /^amp-(?:img|anim)$/i.test(nodeName(element)) && queryAll(element, 'img').length === 0
    ? getAttribute(element, 'src')
    : null;

/** The picture of a box that only keeps its place until the reader comes near. */
export function pictureToStandIn(element: Element): StandIn | undefined {
  const phone = phonePicture(element);
  if (!phone && (!/^(?:div|span|figure|i)$/i.test(nodeName(element)) || !isEmpty(element))) return;
  const { firstElementChild, nextElementSibling: next, previousElementSibling: before } = element;
  const following = isForNoScripts(next) ? next.nextElementSibling : next;
  const hasCome = following !== null && /^(?:img|picture)$/i.test(nodeName(following));
  // What something else stands before belongs to that.
  const beside = hasCome ? [] : [firstElementChild, next, before?.previousElementSibling ? null : before];
  const own =
    phone ?? waitingAddresses.map(name => getAttribute(element, name)?.trim() ?? '').find(isPictureFile);
  const src = resolved(own ?? beside.map(addressWithoutScripts).find(Boolean), element);
  if (!src) return;
  const { width, height } = element.getBoundingClientRect();
  if (width * height > 4) return { src, width: Math.round(width), height: Math.round(height) };
}

const isImage = (element: Element): element is HTMLImageElement => /^img$/i.test(nodeName(element));

export const isPictureToCome = (element: Element): element is HTMLImageElement =>
  isImage(element) && (element.naturalWidth === 0 || waitingAddress(element) !== undefined);

const largeArea = 50_000;

/** Larger than signs and buttons are. */
export const isLargePicture = (element: Element): element is HTMLImageElement =>
  isImage(element) && element.width * element.height >= largeArea;

/** What a picture counts beside a large one: posts show theirs side by side. Faces and signs are smaller. */
export function shareOfPicture(element: Element): number {
  const area = isImage(element) ? element.width * element.height : 0;
  return area < 10_000 ? 0 : Math.min(area / largeArea, 1);
}

/** Apps for phones draw their photos as the ground of a box, and lay the picture over it unseen, to be saved from there. */
export function isDrawnByBox(element: Element): boolean {
  const box = element.previousElementSibling;
  return (
    box !== null &&
    shareOfPicture(element) > 0 &&
    computedStyleOf(box).backgroundImage === `url("${(element as HTMLImageElement).src}")`
  );
}

/** Whether it holds a picture that says something, or may do so when it has come. */
export const hasPicture = (element: Element): boolean =>
  Array.from(queryAll(element, 'img')).some(picture => isLargePicture(picture) || isPictureToCome(picture));

const leastSide = 100;

/** The picture that an empty box shows as its background. Patterns repeat, and beside a picture it is its blurred one. */
export function backgroundPicture(element: Element): StandIn | undefined {
  if (!/^(?:div|span|figure|i|a)$/i.test(nodeName(element)) || !isEmpty(element)) return;
  const { backgroundImage, backgroundSize, backgroundRepeat } = computedStyleOf(element);
  const [, src = ''] = /url\("(.+?)"\)/.exec(backgroundImage) ?? [];
  const isWhole = /cover|contain/.test(backgroundSize) || backgroundRepeat === 'no-repeat';
  if (!isWhole || !isPicture(src) || queryAll(parentNode(element) as Element, 'img').length > 0) return;
  const { width, height } = element.getBoundingClientRect();
  if (Math.min(width, height) >= leastSide && width * height >= largeArea)
    return { src, width: Math.round(width), height: Math.round(height) };
}

/** Pages give a picture its place by a drawing of its size that has nothing in it. */
function isEmptyDrawing(address: string): boolean {
  const [, kind, data = ''] = /^data:image\/svg\+xml([^,]*),(.{1,999})$/is.exec(address) ?? [];
  try {
    const markup = /;base64/i.test(kind) ? atob(data) : decodeURIComponent(data);
    return /^\s*<svg[^>]*(?:\/>|>\s*<\/svg>)\s*$/i.test(markup);
  } catch {
    return false;
  }
}

/** Blurred, or grey all over. Shops show a shirt called "grey" or a phone called "Pixel" over what hovering shows. */
const standsForAnother = (image: HTMLImageElement) =>
  isPreview(image) || /placeholder[^/]*$/i.test(image.src.split(/[?#]/, 1)[0]);

/** What stands for a picture lies behind it until that has come, and often stays there. */
export function liesBehindAnother(element: Element): boolean {
  if (!isImage(element)) return false;
  if (isEmptyDrawing(getAttribute(element, 'src') ?? '') && !getAttribute(element, 'alt'))
    return !waitingAddress(element);
  if (!standsForAnother(element)) return false;
  // Slides that are yet to come lie over one another, too.
  const own = waitingAddress(element);
  const box = parentNode(element);
  const place = element.getBoundingClientRect();
  // Outside the page, as in a copy of it, all pictures have the same place.
  if (place.width === 0) return false;
  return Array.from(isElement(box) ? queryAll<HTMLImageElement>(box, 'img') : []).some(other => {
    const { left, top } = other.getBoundingClientRect();
    const isThere = Math.abs(left - place.left) < 2 && Math.abs(top - place.top) < 2;
    return isThere && !standsForAnother(other) && (!own || own === (waitingAddress(other) ?? other.src));
  });
}
