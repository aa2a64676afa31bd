import { escapeMarkup } from '../text/escapeMarkup';
import { withoutInvalidXml } from '../text/withoutInvalidXml';
import { fontRules } from './fonts';
import { styledMarkup } from './styledMarkup';

/** Larger canvases stay empty in some web views. */
const mostPixels = 16_384;

/** Elements have no look of their own in the picture: all that shows is written into their style. */
const noLook = 'div :not(svg,svg svg *,style){all:unset}';

interface PngOptions {
  /** In CSS pixels. */
  width: number;
  height: number;
  background: string;
  /** Fails rather than draw the texts too small to be read. */
  isWhole?: boolean;
}

async function drawingOf(
  markup: string,
  rules: string,
  { width, height }: PngOptions,
): Promise<HTMLImageElement> {
  const style = escapeMarkup(rules);
  const svg =
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">` +
    `<foreignObject width="100%" height="100%"><div xmlns="http://www.w3.org/1999/xhtml">` +
    `<style>${style}</style>${markup}</div></foreignObject></svg>`;
  const image = new Image();
  // One character that is invalid there would spoil the whole drawing.
  image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(withoutInvalidXml(svg))}`;
  await image.decode();
  return image;
}

const asDataUrl = (canvas: HTMLCanvasElement): Promise<string> =>
  new Promise((resolve, reject) => {
    canvas.toBlob(blob => {
      if (!blob) {
        reject(new Error('the picture is too large'));
        return;
      }
      const reader = new FileReader();
      reader.onload = () => resolve(String(reader.result));
      reader.onerror = () => reject(reader.error);
      reader.readAsDataURL(blob);
    }, 'image/png');
  });

/** Draws an element of the page, as it looks there, into a PNG. */
export async function elementToPng(element: Element, options: PngOptions): Promise<string> {
  const { markup, rules, families } = await styledMarkup(element);
  return markupToPng(markup, `${await fontRules(families)}\n${noLook}\n${rules}`, options);
}

/** Draws XHTML that loads nothing, in the looks that the style rules give it. */
export async function markupToPng(markup: string, rules: string, options: PngOptions): Promise<string> {
  const { width, height, background, isWhole } = options;
  const image = await drawingOf(markup, rules, options);
  const scale = Math.max(
    Math.min(window.devicePixelRatio || 1, mostPixels / Math.max(width, height)),
    isWhole ? 1 : 0,
  );
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round(width * scale));
  canvas.height = Math.max(1, Math.round(height * scale));
  const context = canvas.getContext('2d')!;
  // A canvas that is too large takes nothing.
  context.fillRect(0, 0, 1, 1);
  if (isWhole && !context.getImageData(0, 0, 1, 1).data[3]) throw new Error('the picture is too large');
  context.clearRect(0, 0, 1, 1);
  context.fillStyle = background;
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.drawImage(image, 0, 0, canvas.width, canvas.height);
  return asDataUrl(canvas);
}
