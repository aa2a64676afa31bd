import { articleInDialog } from '../page/articleInDialog';
import { appendChild, computedStyleOf, isElement, matches, ownStyleOf, shadowRootOf } from '../page/dom';
import { textLength } from '../page/leadsAway';
import { serializeTree } from '../serializer/serializeTree';
import {
  backgroundPicture,
  liesBehindAnother,
  pictureToStandIn,
  resolved,
  waitingAddress,
} from '../utils/waitingPicture';
import { findContent } from './findContent';
import { furnitureTest } from './furniture';
import { hiddenTest } from './hiddenTest';
import { QZClipperBridge } from './QZClipperBridge';
import { beginsLineOfCode, copyOfText } from './shownLines';
import { isWithin, partsOf } from './shownTree';
import { isSite } from './sites';

export interface SiteClip {
  title: string;
  /** Clip markup with the styles that the site wrote into its elements. */
  content: string;
  imageSources: string[];
  videoSources: string[];
}

export type XiaohongshuClipResult = Pick<SiteClip, 'title' | 'content' | 'imageSources'>;

interface LikePlace {
  host: string;
  class: string;
  id?: string;
}

const bridge = (): QZClipperBridge =>
  (globalThis as { QZPageBridge?: QZClipperBridge }).QZPageBridge ?? new QZClipperBridge();

/** Of the places that other sites have for the same thing, the selectors of this one. */
function placesHere(json: string): string[] {
  try {
    const places = JSON.parse(json) as LikePlace[];
    return places
      .filter(place => location.host.includes(place.host))
      .flatMap(place => [place.class, place.id ? `#${place.id}` : ''])
      .filter(Boolean);
  } catch {
    return [];
  }
}

const findFirst = (selectors: string[]): Element | undefined =>
  selectors.map(selector => document.querySelector(selector)).find(found => found !== null) ?? undefined;

/** Images that load late have their address in another attribute until they are seen. */
function sourceOf(image: Element): string | undefined {
  const late = image.getAttribute('data-src');
  // One for all widths has yet to get its own.
  const isWhole = late && !late.includes('{width}');
  return resolved(isWhole ? late : waitingAddress(image) || image.getAttribute('src')?.trim(), image);
}

const sourcesIn = (root: ParentNode): string[] => [
  ...new Set(Array.from(root.querySelectorAll('img'), sourceOf).filter(source => source !== undefined)),
];

/** Such as the numbers that a style sheet draws beside code. */
const isEmptyList = (element: Element) =>
  matches(element, 'ul, ol') &&
  textLength(element) === 0 &&
  !element.querySelector('img, video, audio, canvas, svg, iframe, input, [style*="url("]');

function prepare(copy: Element): void {
  const settings = bridge();
  const placeholder = new RegExp(settings.weChatPlaceHolderPattern());
  const articleImage = new RegExp(settings.weChatImagePattern());
  for (const element of [copy, ...copy.querySelectorAll('*')]) {
    const names = element.getAttribute('class') ?? '';
    if (matches(element, 'img')) {
      const source = sourceOf(element);
      if (source) element.setAttribute('src', source);
      const width = element.getAttribute('data-w');
      if (width && articleImage.test(names) && !element.getAttribute('width'))
        element.setAttribute('width', width);
      for (const name of settings.wechatImageAttributes()) element.removeAttribute(name);
    } else if (element !== copy && placeholder.test(names) && !element.querySelector('img')) {
      element.remove();
    } else if (element !== copy && isEmptyList(element)) {
      element.remove();
    }
    const style = ownStyleOf(element);
    if (settings.eliminateBackgroundColor()) {
      style?.removeProperty('background-color');
      element.removeAttribute('bgcolor');
    }
    // A site shows its article when its scripts have run or the reader comes near; the clip shows it at once.
    style?.removeProperty('visibility');
    if (style?.display === 'none') style.removeProperty('display');
    if (style?.opacity === '0') style.removeProperty('opacity');
  }
}

/** Shorter texts are what is left of a page, such as the line that names its owner. */
const leastArticle = 100;

function emptyCopy(element: Element): Element {
  const picture = pictureToStandIn(element) ?? backgroundPicture(element);
  if (picture) return Object.assign(document.createElement('img'), picture);
  // The copy of an element that draws itself would do so again.
  if (shadowRootOf(element))
    return document.createElement(/^inline/.test(computedStyleOf(element).display) ? 'span' : 'div');
  const copy = element.cloneNode() as Element;
  // Only the page tells which picture is a blurred one that another is to replace.
  const sharp = matches(element, 'img') && waitingAddress(element);
  if (sharp) copy.setAttribute('src', sharp);
  return copy;
}

/** What each node of a copy stands for in the page. */
const originals = new WeakMap<Node, Node>();

function copied<T extends Node>(node: Node, copy: T): T {
  originals.set(copy, node);
  return copy;
}

/** A copy of the element without what is left out. Outside the page no rule would hide it any more. */
function copyWithout(root: Element, isLeftOut: (element: Element) => boolean): Element {
  const copy = copied(root, emptyCopy(root));
  for (const part of partsOf(root)) {
    if (!isElement(part)) {
      for (const piece of copyOfText(part)) appendChild(copy, isElement(piece) ? piece : copied(part, piece));
    } else if (!isLeftOut(part) && !liesBehindAnother(part)) {
      if (beginsLineOfCode(part)) appendChild(copy, document.createTextNode('\n'));
      appendChild(copy, copyWithout(part, isLeftOut));
    }
  }
  return copy;
}

/** Old pages are laid out in tables, whose cells hold texts. */
const laidOut = 'h1, h2, h3, h4, h5, h6, table, p + p, div + div, br + br';

/** A table of data comes whole, also where the article was found in a part of it. */
const withTable = (place: Element): Element =>
  (place.matches('thead, tbody, tfoot') && !place.querySelector(laidOut) && place.closest('table')) || place;

/** Cells that come without their table become boxes: their words would run together. */
function partCells(copy: Element): void {
  for (const cell of copy.querySelectorAll<HTMLTableCellElement>('td, th')) {
    if (cell.closest('table')) continue;
    const box = copied(originals.get(cell) as Element, document.createElement('div'));
    // Light words need their dark ground, which old pages name in an attribute, and often without its "#".
    const isColoured = cell.style.color || cell.querySelector('[color], [style*="color"]');
    const coloured = isColoured && cell.closest('[bgcolor]');
    const ground = coloured ? computedStyleOf(originals.get(coloured) as Element).backgroundColor : '';
    box.style.cssText = `background-color:${ground};${cell.style.cssText}`;
    // A text isn't as narrow as its column was.
    for (const name of ['width', 'height']) box.style.removeProperty(name);
    box.append(...cell.childNodes);
    cell.replaceWith(box);
  }
}

const saysNothing = (copy: Element) => textLength(copy) < leastArticle && !copy.querySelector('img, video');

function markupOf(copy: Element): string {
  prepare(copy);
  partCells(copy);
  const walk = serializeTree({
    element: copy,
    keepStyle: !bridge().ignoreQZStyle(),
    window,
    baseAddress: document.baseURI,
    originals,
  });
  for (;;) {
    const step = walk.next();
    if (step.done) return step.value;
  }
}

function titleHere(): string {
  const title = isSite('xiaohongshu') ? document.querySelector(bridge().xiaohongshuTitlePattern()) : null;
  return title?.textContent?.trim() || document.title;
}

/** The document of the frame that the host names for the article, else what lies over the page, or the page's. */
function articleBody(): Element {
  const source = bridge().articleIframeSrc();
  const frames = source ? [...document.querySelectorAll('iframe')] : [];
  return (
    frames.find(({ src }) => src.endsWith(source))?.contentDocument?.body ??
    articleInDialog() ??
    document.body
  );
}

/** What the host calls to clip the page of a content site. */
export const extension = {
  /** The image note of the page; no value on any other, such as a note whose pictures are a video. */
  clipXiaoHongshuArticle(): XiaohongshuClipResult | undefined {
    const settings = bridge();
    const text = findFirst([
      settings.xiaohongshuContentContainerClass(),
      ...placesHere(settings.otherXhsLikeContentContainerClass()),
    ]);
    const gallery = findFirst([
      settings.xiaohongshuImageGalleryClass(),
      ...placesHere(settings.otherXhsLikeImageGalleryClass()),
    ]);
    const imageSources = gallery ? sourcesIn(gallery) : [];
    if (imageSources.length === 0) return;
    return {
      title: titleHere(),
      content: text ? markupOf(copyWithout(text, hiddenTest(text))) : '',
      imageSources,
    };
  },

  /** The article of any other page. */
  clipArticle(): SiteClip {
    const body = articleBody();
    const clipWithout = (isLeftOut: (element: Element) => boolean) => {
      const { place, strangers } = findContent(body, bridge(), isLeftOut);
      const isOther = (element: Element) => strangers.has(element) || isLeftOut(element);
      return { place, copy: copyWithout(withTable(place), isOther) };
    };
    const isHidden = hiddenTest(body);
    const isFurniture = furnitureTest(bridge(), body);
    const { place, copy } = clipWithout(element => isHidden(element) || isFurniture(element));
    let content = copy;
    if (saysNothing(content)) {
      // Some pages name the box around everything after what stands at its side: only their foot is left.
      // What follows a short text is not its article but what others say to it.
      const any = clipWithout(element => element === place || isHidden(element));
      const follows = place.compareDocumentPosition(any.place) === Node.DOCUMENT_POSITION_FOLLOWING;
      const isAround = any.place !== place && isWithin(place, any.place);
      if (!follows && !isAround) content = any.copy;
    }
    const imageSources = sourcesIn(content);
    return {
      title: titleHere(),
      content: markupOf(content),
      imageSources,
      videoSources: Array.from(content.querySelectorAll('video'), video =>
        resolved(video.getAttribute('src'), video),
      ).filter(source => source !== undefined),
    };
  },
};

export const readability = {
  isDouyin: (): boolean => isSite('douyin'),
  isXiaohongshu: (): boolean => isSite('xiaohongshu'),
  isBilibili: (): boolean => isSite('bilibili'),
};
