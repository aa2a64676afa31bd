import { isFoldedAway } from '../dom/isFoldedAway';
import { type PageRoom, usualRoom } from './pageRoom';
import { xml } from './xml';

/** The units of a picture's size in a pixel. */
const perPixel = 9525;
/** What isn't laid out gets this size. */
const unknownSize = 1_000_000;
/** And in a twentieth of a point. */
const perTwentieth = 635;

const drawing = 'http://schemas.openxmlformats.org/drawingml/2006/';
const picture = `${drawing}picture`;
const main = { 'xmlns:a': `${drawing}main` };
const office2010Drawing = 'http://schemas.microsoft.com/office/drawing/2010/main';
const localDpi = '{28A0092B-C50C-407E-A947-70E740481C1C}';

interface PictureSize {
  width: number;
  height: number;
}

/** In pixels. A picture that isn't laid out may still have arrived. */
function pixelsOf({ shown, stored }: WordPicture): PictureSize | undefined {
  const { naturalWidth: width = 0, naturalHeight: height = 0 } = (shown ?? {}) as Partial<HTMLImageElement>;
  const own = { width, height };
  // A web view that isn't on screen may be a single pixel, and its pictures as small.
  const sizes = isFoldedAway() ? [stored, own] : [shown?.getBoundingClientRect(), own, stored];
  return sizes.find(size => size?.width && size.height);
}

/** How large the picture is in the note, as far as it fits the page. */
function sizeOf(image: WordPicture): { cx: number; cy: number } {
  const { width, height } = pixelsOf(image) ?? {};
  if (!width || !height) return { cx: unknownSize, cy: unknownSize };
  const { room = usualRoom } = image;
  const [wide, high] = [width * perPixel, height * perPixel];
  const scale = Math.min(1, (room.width * perTwentieth) / wide, (room.height * perTwentieth) / high);
  return { cx: Math.round(wide * scale), cy: Math.round(high * scale) };
}

export function imageExtension(mime: string | null | undefined): string {
  const extension = mime?.split('/')[1]?.split('+')[0];
  const isWindows = /windows/i.test(navigator.userAgent);
  return extension === 'jpeg' && isWindows ? 'jpg' : extension || 'png';
}

export interface WordPicture {
  relationship: string;
  /** Tells the pictures of one document apart. */
  number: number;
  name: string;
  /** The picture in the note. */
  shown: Element | null;
  /** Its size by the note's own record, for one that the page hasn't drawn. */
  stored?: PictureSize;
  room?: PageRoom;
}

/** A run that shows a picture as large as the note does. */
export function pictureRun(image: WordPicture): string {
  const { relationship, number, name } = image;
  const size = sizeOf(image);
  const dpi = xml('a14:useLocalDpi', { 'xmlns:a14': office2010Drawing, val: 0 });
  const extensions = xml('a:extLst', {}, xml('a:ext', { uri: localDpi }, dpi));
  const graphic = xml(
    'pic:pic',
    { 'xmlns:pic': picture },
    xml('pic:nvPicPr', {}, xml('pic:cNvPr', { id: number, name }), '<pic:cNvPicPr/>'),
    xml(
      'pic:blipFill',
      {},
      xml('a:blip', { 'r:embed': relationship }, extensions),
      '<a:stretch><a:fillRect/></a:stretch>',
    ),
    xml(
      'pic:spPr',
      {},
      xml('a:xfrm', {}, '<a:off x="0" y="0"/>', xml('a:ext', size)),
      '<a:prstGeom prst="rect"><a:avLst/></a:prstGeom>',
    ),
  );
  const inline = xml(
    'wp:inline',
    { distT: 0, distB: 0, distL: 0, distR: 0 },
    xml('wp:extent', size),
    '<wp:effectExtent l="0" t="0" r="2540" b="5080"/>',
    xml('wp:docPr', { id: number, name }),
    xml('wp:cNvGraphicFramePr', {}, xml('a:graphicFrameLocks', { ...main, noChangeAspect: 1 })),
    xml('a:graphic', main, xml('a:graphicData', { uri: picture }, graphic)),
  );
  return xml('w:r', {}, xml('w:drawing', {}, inline));
}
