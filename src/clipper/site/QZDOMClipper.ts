import { computedStyleOf } from '../page/dom';
import { waitingAddress } from '../serializer/attributeText';
import { serializeTree } from '../serializer/serializeTree';
import { findContent, unlikelyTest } from './findContent';
import { QZClipperBridge } from './QZClipperBridge';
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
const sourceOf = (image: Element): string =>
  image.getAttribute('data-src') || waitingAddress(image) || image.getAttribute('src') || '';

const sourcesIn = (root: ParentNode): string[] => [
  ...new Set(Array.from(root.querySelectorAll('img'), sourceOf).filter(Boolean)),
];

function prepare(copy: Element): void {
  const settings = bridge();
  const placeholder = new RegExp(settings.weChatPlaceHolderPattern());
  const articleImage = new RegExp(settings.weChatImagePattern());
  for (const element of [copy, ...copy.querySelectorAll<HTMLElement>('*')] as HTMLElement[]) {
    const names = element.getAttribute('class') ?? '';
    if (element.matches('img')) {
      const source = sourceOf(element);
      if (source) element.setAttribute('src', source);
      const width = element.getAttribute('data-w');
      if (width && articleImage.test(names) && !element.getAttribute('width'))
        element.setAttribute('width', width);
      for (const name of settings.wechatImageAttributes()) element.removeAttribute(name);
    } else if (element !== copy && placeholder.test(names) && !element.querySelector('img')) {
      element.remove();
    }
    if (settings.eliminateBackgroundColor()) {
      element.style?.removeProperty('background-color');
      element.removeAttribute('bgcolor');
    }
    // A site shows its article when its scripts have run; the clip shows it at once.
    if (element === copy) element.style?.removeProperty('visibility');
  }
}

/** Shorter texts are what is left of a page, such as the line that names its owner. */
const leastArticle = 100;
const longestNotice = 1000;

/** Headings, paragraphs and code are named after what they say: a "comment" there is part of the article. */
const boxes = 'div, section, aside, nav, header, footer, form, ul, ol';

const textLength = (element: Element) => element.textContent?.trim().length ?? 0;

/** An article's notes, and boxes that hold a heading, are named like the foot and the head of a page. */
function isPartOfText(box: Element): boolean {
  const names = `${box.getAttribute('class') ?? ''} ${box.id}`;
  const heading = box.querySelector('h2, h3, h4, h5, h6')?.textContent ?? '';
  return /footnote/i.test(names) || (/header/i.test(names) && heading.length * 2 > textLength(box));
}

/** A copy of the element without what the page hides. Outside the page no rule would hide it any more. */
function shownCopy(root: Element, isUnwanted?: (element: Element) => boolean): Element {
  const copy = root.cloneNode(true) as Element;
  const copies = copy.querySelectorAll('*');
  const isRevealed = computedStyleOf(root).visibility === 'visible';
  root.querySelectorAll('*').forEach((element, i) => {
    const { display, visibility } = computedStyleOf(element);
    if (display === 'none' || (isRevealed && visibility === 'hidden') || isUnwanted?.(element))
      copies[i].remove();
  });
  return copy;
}

const saysNothing = (copy: Element) => textLength(copy) < leastArticle && !copy.querySelector('img, video');

/** Whether the page's title stands with the one text and not with the other, which is a notice or the foot. */
function hasTitle(text: Element, other: Element): boolean {
  if (text.contains(other) || other.contains(text)) return false;
  let branch = text;
  while (branch.parentElement && !branch.parentElement.contains(other)) branch = branch.parentElement;
  return branch.querySelector('h1') !== null;
}

function markupOf(copy: Element): string {
  prepare(copy);
  const walk = serializeTree({
    element: copy,
    keepStyle: !bridge().ignoreQZStyle(),
    window,
    baseAddress: document.baseURI,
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

/** The document of the frame that the host names for the article, else the page's. */
function articleBody(): HTMLElement {
  const source = bridge().articleIframeSrc();
  const frames = source ? [...document.querySelectorAll('iframe')] : [];
  return frames.find(({ src }) => src.endsWith(source))?.contentDocument?.body ?? document.body;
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
    return { title: titleHere(), content: text ? markupOf(shownCopy(text)) : '', imageSources };
  },

  /** The article of any other page. */
  clipArticle(): SiteClip {
    const body = articleBody();
    const copyOf = (place: Element, isUnlikely: (element: Element) => boolean) =>
      shownCopy(
        place,
        element =>
          element.matches(boxes) &&
          !element.closest('pre, code') &&
          isUnlikely(element) &&
          !isPartOfText(element),
      );
    const isUnlikely = unlikelyTest(bridge());
    const place = findContent(body, bridge(), isUnlikely);
    let content = copyOf(place, isUnlikely);
    const length = textLength(content);
    if (length < longestNotice) {
      // Some pages name the box around everything after what stands at its side: a notice or their foot is left.
      // What follows a short text is not its article but what others say to it, unless the title is there.
      const any = findContent(body, bridge(), () => false);
      const follows = place.compareDocumentPosition(any) === Node.DOCUMENT_POSITION_FOLLOWING;
      const isArticle = hasTitle(any, place) && textLength(any) > length * 3;
      if (isArticle || (saysNothing(content) && !follows)) content = copyOf(any, () => false);
    }
    const imageSources = sourcesIn(content);
    return {
      title: titleHere(),
      content: markupOf(content),
      imageSources,
      videoSources: Array.from(
        content.querySelectorAll('video'),
        video => video.getAttribute('src') ?? '',
      ).filter(Boolean),
    };
  },
};

export const readability = {
  isDouyin: (): boolean => isSite('douyin'),
  isXiaohongshu: (): boolean => isSite('xiaohongshu'),
  isBilibili: (): boolean => isSite('bilibili'),
};
