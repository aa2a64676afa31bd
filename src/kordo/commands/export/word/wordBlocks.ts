/*
 * Turns single blocks of a note into WordprocessingML paragraphs, returned as strings: rules,
 * code, pictures, cards that link somewhere, and meetings. The exported functions build their
 * content and hand it, with a list of paragraph properties, to one helper that writes the `w:p`.
 * An `id` argument is written as a relationship id, so the caller must put a relationship with
 * that id into the document. No state is kept between calls, but picture sizes are read from the
 * live page.
 */
import {
  type Property,
  properties,
  property,
  shading,
  textColor,
  textSize,
} from '../../../../common/word/properties';
import { type XmlAttributes, xml } from '../../../../common/word/xml';
import { decodeBase64Text } from '../../../base/utils/textCodecUtils';
import type { ExportNode } from './exportNode';
import { wordBoxBorders, wordSpacing } from './wordParagraphProperties';
import { wordRun, wordText } from './wordRuns';

const paragraph = (list: readonly (Property | null)[], ...content: string[]) =>
  xml('w:p', {}, properties('pPr', list), ...content);

export function wordRuleParagraph(node: ExportNode): string {
  // The rule is the bottom border of a paragraph without text. Border widths count eighths of a
  // point, so 8 is one point.
  const line = xml('w:bottom', { 'w:val': 'thick', 'w:sz': 8, 'w:color': 'e6e6e6' });
  const spacing = property('spacing', { before: 200, after: 200 });
  return paragraph([property('pBdr', {}, line), spacing, ...wordSpacing(node)]);
}

/** One paragraph for all of the code, as one box. */
export function wordCodeParagraph(node: ExportNode): string {
  const size = textSize(16);
  const runs = (node.codeLines ?? []).map((line, index) => {
    // An empty code line has no first piece. The default still gives it a run, which carries its
    // line break, so blank lines survive.
    const [first = { text: '' }, ...more] = line;
    // The break stands before a line, not after it: three lines get two breaks, and the box
    // doesn't end in an empty line.
    const start = index ? '<w:br/>' : '';
    return [
      wordRun([...size, textColor(first.color)], start, first.text && wordText(first.text)),
      ...more.map(({ text, color }) => wordRun([...size, textColor(color)], wordText(text))),
    ].join('');
  });
  return paragraph(
    [wordBoxBorders(), shading('fafafc'), property('jc', { val: 'left' }), ...wordSpacing(node, 'codeblock')],
    ...runs,
  );
}

/**
 * Word measures drawings in units of 914,400 to the inch. With 96 CSS pixels to the inch, that
 * makes 9,525 for a pixel.
 */
const pixel = 9525;
/** What isn't laid out gets this size. */
const unknownSize = 1_000_000;
/** The room between the margins of the page. */
const textWidth = 6_120_000;

/** How large the picture is in the note, as far as it fits the page. */
function pictureSize({ type, attrs = {} }: ExportNode): { cx: number; cy: number } {
  const [name, value] = type === 'img' ? ['data-url', attrs.url] : ['reference', attrs.reference];
  // The value is escaped because it stands inside a quoted selector. A quote in an address would
  // otherwise make `querySelector` throw and stop the export.
  const shown = value && document.querySelector(`img[${name}="${CSS.escape(String(value))}"]`);
  // Second try, by the image's own `src`, when the attribute finds nothing but the node has an
  // address.
  const plain =
    !shown && attrs.url ? document.querySelector(`vq-note img[src="${CSS.escape(attrs.url)}"]`) : null;
  const { width = 0, height = 0 } = (shown || plain)?.getBoundingClientRect() ?? {};
  // Covers a picture that wasn't found as well as one without a layout box, whose rectangle is all
  // zeros. It also keeps the division below from a zero width.
  if (!width || !height) return { cx: unknownSize, cy: unknownSize };
  // At most 1, so small pictures aren't enlarged. One of 1000 by 500 pixels would be 9,525,000
  // wide; scaled by about 0.64, it becomes 6,120,000 by 3,060,000 and keeps its proportions.
  const scale = Math.min(1, textWidth / (width * pixel));
  return { cx: Math.round(width * pixel * scale), cy: Math.round(height * pixel * scale) };
}

const drawingNamespace = 'http://schemas.openxmlformats.org/drawingml/2006/';
const office2010Drawing = 'http://schemas.microsoft.com/office/drawing/2010/main';
const localDpi = '{28A0092B-C50C-407E-A947-70E740481C1C}';

/** `number` tells the pictures of one document apart. */
export function wordPictureParagraph(node: ExportNode, id: string, number: number): string {
  const name = node.attrs?.filename || `Picture ${number}`;
  // Used twice below, for the room in the text line and for the shape itself, so that the two
  // agree.
  const size: XmlAttributes = { ...pictureSize(node) };
  // Declares the prefix `a` on two elements, as neither encloses the other. The picture inherits
  // it from `a:graphic`.
  const main = { 'xmlns:a': `${drawingNamespace}main` };
  const picture = xml(
    'pic:pic',
    { 'xmlns:pic': `${drawingNamespace}picture` },
    xml('pic:nvPicPr', {}, xml('pic:cNvPr', { id: number, name }), '<pic:cNvPicPr/>'),
    xml(
      'pic:blipFill',
      {},
      xml(
        'a:blip',
        { 'r:embed': id },
        xml(
          'a:extLst',
          {},
          xml('a:ext', { uri: localDpi }, xml('a14:useLocalDpi', { 'xmlns:a14': office2010Drawing, val: 0 })),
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
  const drawing = xml(
    'wp:inline',
    { distT: 0, distB: 0, distL: 0, distR: 0 },
    xml('wp:extent', size),
    '<wp:effectExtent l="0" t="0" r="2540" b="5080"/>',
    xml('wp:docPr', { id: number, name }),
    xml('wp:cNvGraphicFramePr', {}, xml('a:graphicFrameLocks', { ...main, noChangeAspect: 1 })),
    xml('a:graphic', main, xml('a:graphicData', { uri: `${drawingNamespace}picture` }, picture)),
  );
  return paragraph(wordSpacing(node), xml('w:r', {}, xml('w:drawing', {}, drawing)));
}

/**
 * The run takes its look from the character style with the id `a5`, which the document's styles
 * have to define.
 */
const linked = (id: string, text: unknown) =>
  xml('w:hyperlink', { 'r:id': id }, wordRun([property('rStyle', { val: 'a5' })], wordText(text)));

export const wordLinkCardParagraph = (node: ExportNode, id: string): string =>
  paragraph(wordSpacing(node), linked(id, node.attrs?.title || node.attrs?.href));
export const wordMapParagraph = ({ attrs = {} }: ExportNode, id: string): string =>
  paragraph([], linked(id, `${attrs.poiName ?? ''} - 百度地图`));
export const wordVideoParagraph = ({ attrs = {} }: ExportNode, id: string): string =>
  paragraph([], linked(id, attrs.href));
export const wordCloudFileParagraph = ({ attrs = {} }: ExportNode, id: string): string =>
  paragraph([], linked(id, attrs.name));

/** Times and numbers of meetings are stored encoded, with a mark behind them. */
function meetingField(value: unknown): string {
  const text = String(value ?? '');
  // Only what stands before the mark is decoded. A value without the mark is taken as plain text,
  // and a missing one becomes empty.
  const end = text.indexOf('_wemeet');
  return end < 0 ? text : decodeBase64Text(text.slice(0, end));
}

export function wordMeetingParagraph({ attrs = {} }: ExportNode, id: string): string {
  // These sizes are half points, so 20 is 10 points; `szCs` sets the same for complex scripts.
  const small = [textColor('9898A1'), property('sz', { val: 20 }), property('szCs', { val: 20 })];
  const times = `会议时间：${meetingField(attrs.startTime)} - ${meetingField(attrs.endTime)}`;
  // Name, times and number are runs of one hyperlink in one paragraph, parted by breaks, so a
  // single box surrounds them and all of it is the link.
  return paragraph(
    [wordBoxBorders('CEEAD9'), shading('FCFFFE')],
    xml(
      'w:hyperlink',
      { 'r:id': id },
      wordRun([textColor('333333'), ...textSize(16), property('b')], wordText(attrs.name)),
      wordRun(small, '<w:br/>', wordText(times)),
      wordRun(small, '<w:br/>', wordText(`会议号：${meetingField(attrs.meetingCode)}`)),
    ),
  );
}
