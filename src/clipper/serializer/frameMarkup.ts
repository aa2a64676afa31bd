import { sourceRuns } from '../../common/trust/addresses';
import { addressOf, createElement, getAttribute } from '../page/dom';
import { hasOwn } from '../page/hasOwn';
import { pictureToStandIn, waitingAddress } from '../utils/waitingPicture';
import type { StyleMap } from './cascade';
import { escapeAttr } from './escape';
import { drawnSize } from './imageData';
import { styleAttribute } from './styleText';

/** The markup of frames serialized beforehand, by the id that marks their elements. */
export type FrameData = Record<string, string | undefined>;

/** The still picture of a video player, linked to its page. */
export function serializeYoutubeVideo(element: Element, pageAddress: string): string {
  const video = /v=([^&]+)/.exec(pageAddress)?.[1];
  if (getAttribute(element, 'id') !== 'movie_player' || !video) return '';
  const picture = `http://img.youtube.com/vi/${video}/0.jpg`;
  return `<a href="${escapeAttr(pageAddress)}" target="_blank"><img src="${escapeAttr(picture)}"></img></a>`;
}

/** The picture whose place an empty box keeps. */
export function serializePictureToCome(element: Element): string {
  const picture = pictureToStandIn(element);
  if (!picture || sourceRuns(picture.src)) return '';
  return `<img src="${escapeAttr(picture.src)}" width="${picture.width}" height="${picture.height}"></img>`;
}

/** The entry that stands for the frame in the frame data, if there is one. */
export function frameEntry(element: Element, frameData: FrameData | undefined): string | undefined {
  const id = frameData && getAttribute(element, 'data-vq_id');
  return id && hasOwn(frameData, id) ? frameData[id] : undefined;
}

export function serializeIframe(element: Element, entry: string, map: StyleMap): string {
  for (const side of ['width', 'height']) {
    const size = getAttribute(element, side);
    if (size) map.set(side, { value: /^\d+$/.test(size) ? `${size}px` : size });
  }
  const position = map.get('position');
  if (!position || position.value === 'static') map.set('position', { value: 'relative' });
  return `<div${styleAttribute(map)}>${entry}</div>`;
}

const variable = (text: string, name: string) => new RegExp(`(?:^|&)${name}=([^&]+)`).exec(text)?.[1];

/** An old Flash video gets its still picture and a link to its page. */
export function addPicEmbeddedYoutubeVideo(element: Element): void {
  const flashvars = getAttribute(element, 'flashvars');
  if (!flashvars || getAttribute(element, 'type') !== 'application/x-shockwave-flash') return;
  try {
    const picture = variable(flashvars, 'iurlsd') ?? variable(flashvars, 'iurl');
    if (picture) {
      const { style } = element as HTMLElement;
      style.backgroundImage = `url("${encodeURI(decodeURIComponent(picture))}")`;
      style.backgroundPosition = '50%';
      style.backgroundRepeat = 'no-repeat';
    }
    const video = variable(flashvars, 'video_id');
    if (video) {
      const link = createElement(element.ownerDocument, 'a');
      link.href = `https://www.youtube.com/watch?v=${video}`;
      link.target = '_blank';
      link.style.cssText = 'display: block; width: 100%; height: 100%;';
      element.appendChild(link);
    }
  } catch {
    console.warn('problem with adding pic to embedded youtube video');
  }
}

/**
 * The size attributes that an image lacks, as it is drawn. They go into the markup only: set in the page, each
 * would cost a layout. The sign of a picture that didn't load has the size of a sign, and gives none.
 */
export function specifyImgDims(image: HTMLImageElement, shown: HTMLImageElement): string {
  if (image.naturalWidth === 0 || waitingAddress(image) || waitingAddress(shown)) return '';
  const [width, height] = drawnSize(shown);
  const sides = Object.entries({ width, height }).filter(([, length]) => length > 0);
  // A narrow page draws it smaller than one attribute may say: the other goes with that.
  const [said, length] = sides.find(([side]) => /^[1-9]\d*$/.test(getAttribute(image, side) ?? '')) ?? [];
  const scale = said && length ? Number(getAttribute(image, said)) / length : 1;
  return sides
    .filter(([side]) => getAttribute(image, side) === null)
    .map(([side, length]) => ` ${side}="${Math.round(length * scale)}"`)
    .join('');
}

export const pageAddress = (pageWindow: Window): string => addressOf(pageWindow.document);
