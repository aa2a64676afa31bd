import { matches } from '../../base/dom/nodeKinds';
import type { Editor } from '../../base/editor/Editor';
import { draw } from '../../base/field/draw';
import { removeStyle } from '../../base/styles/styleText';
import type { ResourceProps } from '../resources/ResourceProps';

export const allImages = (root: ParentNode): HTMLImageElement[] => [
  ...root.querySelectorAll<HTMLImageElement>('img.vq-media-image'),
];

export const isImageSlug = (node: Node | null | undefined): node is HTMLImageElement =>
  matches(node, 'img.vq-media-image');

const cssUrl = (url: string) => `url(${JSON.stringify(url)})`;

/** A picture of the note as itself. */
export function createImageSlug(props: ResourceProps, editor: Editor | null): HTMLImageElement {
  const image = document.createElement('img');
  const { hash, type, url, elementId, width, height, overlayImageURL, overlayOpacity } = props;
  image.className = 'vq-media vq-media-image';
  if (hash) image.dataset.hash = hash;
  if (type) image.dataset.type = type;
  if (url) image.dataset.url = url;
  if (elementId) image.id = elementId;
  if (width) {
    const pixels = String(width).replace(/px$/, '');
    image.setAttribute('width', pixels);
    image.dataset.width = pixels;
  }
  if (height && editor?.hasForeignSource()) image.setAttribute('height', String(height).replace(/px$/, ''));
  const src = overlayImageURL || url;
  if (src) image.src = src;
  if (overlayImageURL && url) {
    image.style.backgroundImage = cssUrl(url);
    image.style.backgroundSize = 'cover';
  }
  if (overlayOpacity !== undefined)
    image.style.opacity = String(1 - Number.parseInt(String(overlayOpacity), 10));
  return image;
}

/** Gives the picture a width, or with null its own. Whatever else was said of its size would distort it. */
export function setWidth(image: HTMLImageElement, width: number | null): void {
  for (const name of ['width', 'data-width'])
    if (width === null) image.removeAttribute(name);
    else image.setAttribute(name, String(width));
  for (const name of ['height', 'data-height']) image.removeAttribute(name);
  const stored = document.createElement('span');
  stored.setAttribute('style', image.dataset.style ?? '');
  for (const element of [image, stored]) for (const name of ['width', 'height']) removeStyle(element, name);
  if (stored.getAttribute('style')) image.dataset.style = stored.getAttribute('style')!;
  else delete image.dataset.style;
}

/** Asks again for those of the pictures that couldn't be fetched: they may be there by now. */
export function fetchMissing(images: Iterable<HTMLImageElement>, editor: Editor): void {
  const missing = [...images].filter(
    image => image.getAttribute('src') && image.complete && !image.naturalWidth,
  );
  draw(editor, () => {
    for (const image of missing) image.setAttribute('src', image.getAttribute('src')!);
  });
}

/** Shows the picture itself again, without what lay over it. */
export function removeOverlay(node: Node | null): void {
  if (!isImageSlug(node) || !node.style.backgroundImage) return;
  node.src = node.dataset.url ?? '';
  node.style.backgroundImage = '';
  node.style.backgroundSize = '';
  // A picture that was dimmed for its overlay would stay unseen.
  node.style.opacity = '';
}
