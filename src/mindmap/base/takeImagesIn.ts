import { toDataUrl } from '../../common/snapshot/dataUrls';

const nodeImages = 'img[data-hash]';

/** A drawing may load nothing: the images become part of the copy. Answers whether all could be read. */
export async function takeImagesIn(shown: Element, copy: Element): Promise<boolean> {
  const images = [...shown.querySelectorAll<HTMLImageElement>(nodeImages)];
  const read = await Promise.all(
    [...copy.querySelectorAll<HTMLImageElement>(nodeImages)].map(async (image, i) => {
      const { thumbnail } = image.dataset;
      const data = (await toDataUrl(images[i].src, images[i])) ?? (thumbnail && (await toDataUrl(thumbnail)));
      if (data) image.setAttribute('src', data);
      // One that the page doesn't show either isn't missed.
      return Boolean(data) || images[i].naturalWidth === 0;
    }),
  );
  return read.every(Boolean);
}
