/*
 * Turns inline nodes of the export tree into strings of Word runs. The marks of a text go through
 * a table of writers, while what its surroundings ask for, such as a ticked task or a typed table
 * cell, is found through the node's parent links. The strings belong inside a paragraph that the
 * caller has opened. A revealed secret closes that paragraph, writes one of its own and opens
 * another, so the caller's closing tag still fits.
 */
import type { Attrs } from 'prosemirror-model';
import {
  type Property,
  properties,
  property,
  shading,
  textColor,
  textSize,
} from '../../../common/word/properties';
import { checkBoxRuns, hyperlink, linkStyle, textFont, wordRun, wordText } from '../../../common/word/runs';
import { clockTime, twoDigits } from '../../base/dates/clockTime';
import { colorToHex } from '../../base/looks/colourConversion';
import { fontPixels } from '../../base/looks/fonts';
import { isBoldWeight } from '../../base/schema/boldMarks';
import type { ExportNode } from './exportNode';
import { wordBoxBorders } from './wordParagraphProperties';

const currencies: { readonly [type: string]: string } = { RMB: '¥', dollar: '$', EURO: '€' };

/**
 * Digits are grouped by three: 1234.5 with 0 to 20 places gives 1,234.5. A bigint keeps the digits
 * that a number would round away.
 */
const written = (value: number | bigint, minimumFractionDigits: number, maximumFractionDigits: number) =>
  new Intl.NumberFormat('zh-CN', { minimumFractionDigits, maximumFractionDigits }).format(value);

/** The text of a run in a table cell, in the form that its column's type gives it. */
function formatSmartCellValue({ text = '', parent }: ExportNode): string {
  const { type, data = {} } = parent?.parent?.attrs?.typeInfo ?? {};
  const value = Number(text);
  // A part that looks different is no number of its own.
  if (!text.trim() || Number.isNaN(value) || parent?.content?.length !== 1) return text;
  // The number of a card or a document has more digits than others keep.
  const whole = /^\s*-?\d{16,}\s*$/.test(text) ? BigInt(text) : value;
  // Columns store their choice as text; with "none" a value keeps the places that it has.
  const chosen = Number.parseInt(data.decimal, 10);
  // A choice of "2" writes 3 as 3.00. With "none" the parsed value is NaN, which fails the
  // comparison and leaves up to 20 places. The cap keeps the formatter from throwing in engines
  // that refuse more.
  const [least, most] = chosen >= 0 ? [Math.min(chosen, 20), Math.min(chosen, 20)] : [0, 20];
  switch (type) {
    // The value is taken as a percentage already: 12.3456 gives 12.346%, whatever places the
    // column has chosen.
    case 'percent':
      return `${written(value, 0, 3)}%`;
    case 'number':
      return written(whole, least, most);
    case 'currency':
      return (currencies[data.currencyType] ?? '') + written(whole, least, most);
    // Points out of five become a share: 3 gives 60%.
    case 'degree':
      return `${(value / 5) * 100}%`;
    case 'progressBar':
      return `${text}%`;
    default:
      return text;
  }
}

type MarkWriter = (attrs: Attrs, node?: ExportNode) => (Property | null)[];

/**
 * Null stands for a property that is left out. Only the highlight looks at the node, since inside
 * a summary it adds no shading.
 */
const markWriters: { readonly [mark: string]: MarkWriter } = {
  forecolor: ({ color }) => [textColor(color)],
  underline: () => [property('u', { val: 'single' })],
  italic: () => [property('i')],
  strikethrough: () => [property('strike')],
  bold: () => [property('b')],
  fontweight: attrs => [isBoldWeight(attrs) ? property('b') : null],
  fontsize: attrs => textSize(fontPixels(attrs)),
  highlight: ({ bgColor }, node) => [node?.parent?.attrs?.summary ? null : shading(bgColor)],
  code: () => [shading('F2F2F7')],
  fontname: ({ fontname }) => [textFont(fontname)],
  // 10² is not 102.
  superscript: () => [property('vertAlign', { val: 'superscript' })],
  subscript: () => [property('vertAlign', { val: 'subscript' })],
};

/**
 * A mark without a writer adds nothing. Without a node, as for hyperlinks, a highlight is shaded
 * even in a summary, because the parent can't be asked.
 */
export function wordRunProperties(marks: ExportNode['marks'] = [], node?: ExportNode): (Property | null)[] {
  const hasGround = marks.some(({ type }) => type === 'highlight' || type === 'code');
  return marks.flatMap(({ type, attrs = {} }) => {
    // The white that a dark cell gives its words can't be read there. Without a colour they have one that suits.
    if (hasGround && type === 'forecolor' && colorToHex(attrs.color) === '#FFFFFF') return [];
    return markWriters[type]?.(attrs, node) ?? [];
  });
}

/**
 * Word counts font sizes in half points, so 18 means 9 points; szCs is the same size for complex
 * scripts.
 */
const small = (color: string) => [
  textColor(color),
  property('sz', { val: 18 }),
  property('szCs', { val: 18 }),
];
const finished = [property('strike'), textColor('94999d')];

/**
 * Both checks look exactly two levels up: text nested deeper in a td, as in a list there, isn't
 * formatted by the column's type. Properties from the surroundings stand before those of the
 * marks.
 */
export function wordTextRun(node: ExportNode): string {
  const around = node.parent?.parent;
  const isFinished = around?.type === 'li' && around.attrs?.checked && around.parent?.type === 'todolist';
  const text = around?.type === 'td' ? formatSmartCellValue(node) : node.text;
  return wordRun(
    [
      ...(isFinished ? finished : []),
      ...(around?.look?.smallTextColor ? small(around.look.smallTextColor) : []),
      ...wordRunProperties(node.marks, node),
    ],
    wordText(text),
  );
}

export const wordHyperlinkRun = ({ text, marks }: Pick<ExportNode, 'text' | 'marks'>, id: string): string =>
  hyperlink(id, wordRun([linkStyle, ...wordRunProperties(marks)], wordText(text)));

/** What the writer has opened stands in a box; what is still closed isn't given away. */
export function wordCryptRun({ attrs = {} }: ExportNode): string {
  // The asterisks are the same for every secret, so not even its length reaches the document.
  if (!attrs.revealed) return wordRun([], wordText('******'));
  const box = properties('pPr', [wordBoxBorders(), shading('f2f2f2')]);
  // Each line becomes a text of its own, so that the breaks joined between them are elements and
  // not characters. A missing plaintext gives one empty text.
  const lines = String(attrs.plaintext ?? '')
    .split('\n')
    .map(wordText);
  return `</w:p><w:p>${box}${wordRun([], lines.join('<w:br/>'))}</w:p><w:p>`;
}

const monthAndDay = (date: Date) => `${twoDigits(date.getMonth() + 1)}月${twoDigits(date.getDate())}日`;

/**
 * A missing timestamp turns into NaN and writes nothing, as does an unknown type. Days and years
 * are those of the local time zone.
 */
export function wordDateRun({ attrs = {} }: ExportNode, now = new Date()): string {
  const date = new Date(Number(attrs.timestamp));
  const type = attrs.type ?? 'date';
  if (Number.isNaN(date.getTime()) || !['date', 'datetime'].includes(type)) return '';
  const isThisYear = date.getFullYear() === now.getFullYear();
  let text = monthAndDay(date);
  // Only a date of this year is compared with today, or the same day of another year would read 今天
  // as well.
  if (!isThisYear) text = `${date.getFullYear()}年${text}`;
  else if (text === monthAndDay(now)) text = '今天';
  if (type === 'datetime') text += ` ${clockTime(date)}`;
  return wordRun([], wordText(text));
}

export const wordTodoSymbol = ({ attrs = {} }: ExportNode): string => checkBoxRuns(attrs.checked);

/**
 * The break is in the same run behind the title, so what follows starts on a new line.
 */
export const wordCapsuleRun = ({ attrs = {} }: ExportNode): string =>
  wordRun([shading(attrs.backgroundColor), textColor(attrs.color)], wordText(attrs.title), '<w:br/>');

export const wordMemberRun = ({ attrs = {} }: ExportNode): string =>
  wordRun([], wordText(`@${attrs.name ?? ''} `));
