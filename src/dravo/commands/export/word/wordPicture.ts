import { property } from '../../../../common/word/properties';
import { xml } from '../../../../common/word/xml';
import type { ExportAttributes } from './ExportNode';

/** The units of a picture's size in a pixel. */
const perPixel = 9525;
const unknownSize = 1_000_000;

const main = 'http://schemas.openxmlformats.org/drawingml/2006/main';
const picture = 'http://schemas.openxmlformats.org/drawingml/2006/picture';
const extension = 'http://schemas.microsoft.com/office/drawing/2010/main';

function shownSize(url = ''): { cx: number; cy: number } {
  const image = url && document.querySelector(`vq-note img[data-url="${CSS.escape(url)}"]`);
  const [cx, cy] = image ? [image.clientWidth * perPixel, image.clientHeight * perPixel] : [0, 0];
  return cx && cy ? { cx, cy } : { cx: unknownSize, cy: unknownSize };
}

/** A run that shows the picture of a relationship as large as the note does. */
export function pictureRun(
  relationship: string,
  number: number,
  { url, filename = '' }: ExportAttributes,
): string {
  const size = shownSize(url);
  const graphic = xml(
    'pic:pic',
    { 'xmlns:pic': picture },
    xml('pic:nvPicPr', {}, xml('pic:cNvPr', { id: number, name: filename }), '<pic:cNvPicPr/>'),
    xml(
      'pic:blipFill',
      {},
      xml(
        'a:blip',
        { 'r:embed': relationship },
        xml(
          'a:extLst',
          {},
          xml(
            'a:ext',
            { uri: '{28A0092B-C50C-407E-A947-70E740481C1C}' },
            xml('a14:useLocalDpi', { 'xmlns:a14': extension, val: 0 }),
          ),
        ),
      ),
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
    xml('wp:docPr', { id: number, name: filename }),
    xml('wp:cNvGraphicFramePr', {}, xml('a:graphicFrameLocks', { 'xmlns:a': main, noChangeAspect: 1 })),
    xml('a:graphic', { 'xmlns:a': main }, xml('a:graphicData', { uri: picture }, graphic)),
  );
  return xml('w:r', {}, xml('w:drawing', {}, inline));
}

/** Where the picture stands in its line. */
export const pictureAlignment = ({ imgAlign, textAlign }: ExportAttributes) =>
  (imgAlign || textAlign) && property('jc', { val: imgAlign || textAlign });
