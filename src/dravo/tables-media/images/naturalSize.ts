import { isImg } from '../../base/dom/nodeKinds';
import type { Editor } from '../../base/editor/Editor';
import { layoutResizer } from './imageSelection';

const ratio = () => window.devicePixelRatio || 1;

/** Pixels of the page for pixels of the picture: on a fine screen fewer. */
const naturalWidthOf = (image: HTMLImageElement) => Math.round(image.naturalWidth / ratio());

function setWidth(image: HTMLImageElement, width: number): void {
  image.setAttribute('width', String(width));
  image.dataset.width = String(width);
}

export function isNaturalSize(image: Node): boolean | undefined {
  if (!isImg(image)) return undefined;
  const width = Number(image.getAttribute('width') || Number.NaN);
  const natural = (image as HTMLImageElement).naturalWidth / ratio();
  return !image.hasAttribute('height') && (Number.isNaN(width) || width >= natural);
}

/** Takes back what a person did to the size. */
export function restoreNaturalSize(node: Node, editor: Editor): boolean | undefined {
  if (!isImg(node)) return undefined;
  const image = node as HTMLImageElement;
  if (ratio() !== 1 && !image.naturalWidth) return false;
  if (ratio() === 1) for (const name of ['width', 'data-width']) image.removeAttribute(name);
  else setWidth(image, naturalWidthOf(image));
  for (const name of ['height', 'data-height']) image.removeAttribute(name);
  setTimeout(layoutResizer);
  editor.dispatchChange();
  return true;
}

/** A new picture is shown as large as it was on the screen that it was taken from. */
export async function ratioResizeIfNeeded(image: HTMLImageElement): Promise<HTMLImageElement | false> {
  if (!image.parentNode || image.hasAttribute('width') || ratio() === 1) return false;
  if (!image.naturalWidth) {
    const hasLoaded = await new Promise<boolean>(resolve => {
      image.addEventListener('load', () => resolve(true), { once: true });
      image.addEventListener('error', () => resolve(false), { once: true });
    });
    if (!hasLoaded) return false;
  }
  setWidth(image, naturalWidthOf(image));
  return image;
}
