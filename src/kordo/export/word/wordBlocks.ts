/*
 * Writes single blocks of a note as WordprocessingML paragraphs, returned as strings. The writers
 * share one helper that puts the paragraph properties in front of the runs. Those that link take
 * the id of a relationship, which the caller has to register first, since nothing here adds to the
 * relationships.
 */
import { pictureRun } from '../../../common/word/pictureRun';
import {
  type Property,
  properties,
  property,
  shading,
  textColor,
  textSize,
} from '../../../common/word/properties';
import { hyperlink, linkStyle, wordRun, wordText } from '../../../common/word/runs';
import { xml } from '../../../common/word/xml';
import { meetingValueCodec } from '../../base/schema/meetingValueCodec';
import { mapTitle } from '../../base/text/mapTitle';
import type { ExportNode } from './exportNode';
import { wordBoxBorders, wordSpacing } from './wordParagraphProperties';

const paragraph = (list: readonly (Property | null)[], ...content: string[]) =>
  xml('w:p', {}, properties('pPr', list), ...content);

export function wordRuleParagraph(node: ExportNode): string {
  // The rule is the bottom border of a paragraph without runs. `w:sz` counts eighths of a point,
  // so 8 is one point.
  const line = xml('w:bottom', { 'w:val': 'thick', 'w:sz': 8, 'w:color': 'e6e6e6' });
  const spacing = property('spacing', { before: 200, after: 200 });
  return paragraph([property('pBdr', {}, line), spacing, ...wordSpacing(node)]);
}

/** One paragraph for all of the code, as one box. */
export function wordCodeParagraph(node: ExportNode): string {
  const size = textSize(16);
  // An empty line has no tokens and falls back to an empty text, so its run holds just the break
  // and the line isn't lost. The lines `a`, nothing and `b` give three runs, of which the last two
  // begin with `<w:br/>`.
  const runs = (node.codeLines ?? []).map((line, index) => {
    const [first = { text: '' }, ...more] = line;
    const start = index ? '<w:br/>' : '';
    return [
      wordRun([...size, textColor(first.color)], start, first.text && wordText(first.text)),
      ...more.map(({ text, color }) => wordRun([...size, textColor(color)], wordText(text))),
    ].join('');
  });
  return paragraph(
    [wordBoxBorders(), shading('fafafc'), property('jc', { val: 'left' }), ...wordSpacing(node, 'codeblock')],
    runs.join(''),
  );
}

/** `number` tells the pictures of one document apart. */
export function wordPictureParagraph(node: ExportNode, relationship: string, number: number): string {
  // Sizes count by their leading number: "300px" gives 300, and a missing or unreadable one gives
  // 0.
  const { filename, width, height } = node.attrs ?? {};
  const picture = {
    relationship,
    number,
    name: filename || `Picture ${number}`,
    shown: node.shown ?? null,
    stored: { width: Number.parseFloat(width) || 0, height: Number.parseFloat(height) || 0 },
  };
  return paragraph(wordSpacing(node), pictureRun(picture));
}

const linked = (id: string, text: unknown) => hyperlink(id, wordRun([linkStyle], wordText(text)));

/**
 * An empty title falls back to the address as well, not just a missing one.
 */
export const wordLinkCardParagraph = (node: ExportNode, id: string): string =>
  paragraph(wordSpacing(node), linked(id, node.attrs?.title || node.attrs?.href));
export const wordMapParagraph = ({ attrs = {} }: ExportNode, id: string): string =>
  paragraph([], linked(id, `${mapTitle(attrs)} - 百度地图`));
export const wordVideoParagraph = ({ attrs = {} }: ExportNode, id: string): string =>
  paragraph([], linked(id, attrs.href));
export const wordCloudFileParagraph = ({ attrs = {} }: ExportNode, id: string): string =>
  paragraph([], linked(id, attrs.name));

/**
 * What decodes to null or undefined becomes empty text instead of the word "null".
 */
const meetingField = (value: unknown) => String(meetingValueCodec.decode(value) ?? '');

/**
 * One hyperlink holds the three runs, so name, times and number lead to the same place, and breaks
 * instead of paragraphs keep them in one box.
 */
export function wordMeetingParagraph({ attrs = {} }: ExportNode, id: string): string {
  // In half points, so 20 is ten points; `szCs` says the same for complex scripts.
  const small = [textColor('9898A1'), property('sz', { val: 20 }), property('szCs', { val: 20 })];
  const times = `会议时间：${meetingField(attrs.startTime)} - ${meetingField(attrs.endTime)}`;
  return paragraph(
    [wordBoxBorders('CEEAD9'), shading('FCFFFE')],
    hyperlink(
      id,
      wordRun([textColor('333333'), ...textSize(16), property('b')], wordText(attrs.name)),
      wordRun(small, '<w:br/>', wordText(times)),
      wordRun(small, '<w:br/>', wordText(`会议号：${meetingField(attrs.meetingCode)}`)),
    ),
  );
}
