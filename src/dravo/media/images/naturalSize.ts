import type { Editor } from '../../base/editor/Editor';
import { getDevicePixelRatio } from '../../base/styles/getDevicePixelRatio';
import { layoutResizer } from './imageSelection';
import { setWidth } from './imageSlug';

/** Pixels of the page for pixels of the picture: on a fine screen fewer. */
const naturalWidthOf = (image: HTMLImageElement) => Math.round(image.naturalWidth / getDevicePixelRatio());

export function isNaturalSize(image: Node): boolean | undefined {
  if (!(image instanceof HTMLImageElement)) return undefined;
  const width = Number(image.getAttribute('width') || Number.NaN);
  const natural = image.naturalWidth / getDevicePixelRatio();
  return !image.hasAttribute('height') && (Number.isNaN(width) || width >= natural);
}

/** Takes back what a person did to the size. */
export function restoreNaturalSize(image: Node, editor: Editor): boolean | undefined {
  if (!(image instanceof HTMLImageElement)) return undefined;
  if (getDevicePixelRatio() !== 1 && !image.naturalWidth) return false;
  setWidth(image, getDevicePixelRatio() === 1 ? null : naturalWidthOf(image));
  setTimeout(layoutResizer);
  editor.dispatchWholeChange();
  return true;
}

/** A new picture is shown as large as it was on the screen that it was taken from. */
export async function ratioResizeIfNeeded(
  image: HTMLImageElement,
  editor: Editor,
): Promise<HTMLImageElement | false> {
  if (!image.parentNode || image.hasAttribute('width') || getDevicePixelRatio() === 1) return false;
  if (!image.naturalWidth) {
    const hasLoaded = await new Promise<boolean>(resolve => {
      image.addEventListener('load', () => resolve(true), { once: true });
      image.addEventListener('error', () => resolve(false), { once: true });
    });
    if (!hasLoaded || image.hasAttribute('width')) return false;
  }
  const resize = () => setWidth(image, naturalWidthOf(image));
  // The picture came with this size: an undo takes both back, or neither.
  if (editor.undoRedo) editor.undoRedo.unrecorded(resize);
  else resize();
  return image;
}
