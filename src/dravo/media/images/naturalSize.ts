import type { Editor } from '../../base/editor/Editor';
import { draw } from '../../base/field/draw';
import { getDevicePixelRatio } from '../getDevicePixelRatio';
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

/** By an attribute, or by the style that it came with. */
const hasSize = (image: HTMLImageElement) =>
  image.hasAttribute('width') || /\d/.test(image.style.width + image.style.height);

/** True: the picture has another size now. */
async function ratioResizeIfNeeded(image: HTMLImageElement, editor: Editor): Promise<boolean> {
  if (!image.parentNode || hasSize(image) || getDevicePixelRatio() === 1) return false;
  // While the host fetches it a tile may stand for it, and that has a size of its own.
  while (!image.naturalWidth || image.matches('.vq-media-rendered')) {
    await new Promise(resolve => image.addEventListener('load', resolve, { once: true }));
    if (hasSize(image)) return false;
  }
  // The picture came with this size: an undo takes both back, or neither.
  draw(editor, () => setWidth(image, naturalWidthOf(image)));
  return true;
}

/**
 * New pictures are shown as large as they were on the screen that they were taken from. Each is told of by itself: pages
 * have pictures that never come.
 */
export async function fitNewPictures(pictures: HTMLImageElement[], editor: Editor): Promise<void> {
  const fit = async (image: HTMLImageElement) => {
    const isResized = await editor.life.inTime(ratioResizeIfNeeded(image, editor));
    if (isResized && image.isConnected) editor.dispatchChange();
  };
  await Promise.all(pictures.map(fit));
}
