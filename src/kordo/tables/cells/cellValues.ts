import { Fragment, type Node, type Schema } from 'prosemirror-model';
import { getLogger } from '../../../common/log/loggers';
import {
  type CellOption,
  type CellTypeData,
  type CellTypeInfo,
  optionNamed,
  typeInfoOf,
} from '../../base/tables/cellTypeInfo';
import type { CellTypeRecord } from './cellTypes';
import { countDecimals, formatTimestamp, getCellTypeRecord } from './smartTableFormats';

const log = getLogger('tables');

/** A type that this version doesn't have is taken as text. */
export const recordOf = (cell: Node): CellTypeRecord =>
  getCellTypeRecord(typeInfoOf(cell).type) ?? getCellTypeRecord('text')!;

export const dataOf = (cell: Node): CellTypeData => typeInfoOf(cell).data;

export const isSelect = (type: string): boolean => type === 'singleSelect' || type === 'multipleSelect';

/** All that a node holds besides text: pictures, files, boxes, capsules. */
export function leavesIn(parent: Node): Node[] {
  const leaves: Node[] = [];
  parent.descendants(node => {
    const isLeaf =
      !node.isText && (node.isAtom || (node.isTextblock && !node.type.isInGroup('tablecontent')));
    if (isLeaf) leaves.push(node);
    return !isLeaf;
  });
  return leaves;
}

export const isEmpty = (node: Node): boolean =>
  !node.isAtom && node.textContent.trim() === '' && leavesIn(node).length === 0;

/** What a cell says, line by line: 12 over 5 is no 125. */
export function textOf(cell: Node): string {
  const lines: string[] = [];
  cell.descendants(({ isTextblock, textContent }) => {
    if (isTextblock && textContent) lines.push(textContent);
    return !isTextblock;
  });
  return lines.join(' ');
}

export const isTyped = (type: string): boolean =>
  type === 'number' || type === 'percent' || type === 'currency';
export const isNumeric = (type: string): boolean =>
  isTyped(type) || type === 'degree' || type === 'progressBar';

/** Whether the cell holds one line of text and nothing else. */
export const isPlain = (cell: Node): boolean =>
  cell.firstChild!.isTextblock &&
  !leavesIn(cell).length &&
  cell.content.content.filter(block => !isEmpty(block)).length <= 1;

/** Whether there is more in a cell than the value that a layer over it shows: it was merged, or pasted there. */
export const holdsMore = (cell: Node): boolean =>
  leavesIn(cell).length > 0 || (!isPlain(cell) && /[^\d\s.%-]/.test(textOf(cell)));

/** The text of a cell that holds nothing else; else none. */
export const typedText = (cell: Node): string => (leavesIn(cell).length ? '' : textOf(cell).trim());

export const optionsIn = (cell: Node): CellOption[] =>
  leavesIn(cell)
    .filter(({ type }) => type.name === 'capsuletext')
    .map(({ attrs: { title, color, backgroundColor } }) => ({
      title: title ?? '',
      color: color ?? '',
      backgroundColor: backgroundColor ?? '',
    }));

/** The options that a text names: several stand between commas, where a cell can hold several. */
export function titlesIn(text: string, { type, data }: CellTypeInfo): string[] {
  const known = (name: string) => optionNamed(name, data.options ?? [])?.title;
  const whole = known(text);
  if (whole || type !== 'multipleSelect') return [whole ?? text];
  const names = text.split(/[,，]/).map(name => name.trim());
  return [...new Set(names.filter(Boolean).map(name => known(name) ?? name))];
}

export const capsules = ({ nodes }: Schema, options: readonly CellOption[]): Fragment =>
  Fragment.from(
    options.map(({ title, color, backgroundColor }) =>
      nodes.capsuletext.create({ title, color, backgroundColor }),
    ),
  );

/** The first number in a text. */
export const numberPattern = /-?\d+\.?\d*/;

const mostDecimals = 20;
const formats = new Map<string, Intl.NumberFormat>();

/** With commas between groups of three digits. */
export function formatNumber(value: number | bigint, decimal: CellTypeData['decimal']): string {
  const chosen = Number.parseInt(decimal ?? '', 10);
  const isChosen = chosen >= 0;
  // The text of a very small number has an exponent, and other digits behind the point.
  const own = typeof value === 'bigint' ? 0 : Math.abs(value) < 1e-6 ? mostDecimals : countDecimals(value);
  const most = Math.min(isChosen ? chosen : own, mostDecimals);
  const least = isChosen ? most : 0;
  const key = `${least} ${most}`;
  let format = formats.get(key);
  if (!format) {
    format = new Intl.NumberFormat('en-US', { minimumFractionDigits: least, maximumFractionDigits: most });
    formats.set(key, format);
  }
  return format.format(value);
}

export function dateText(value: unknown, { dateFormat, showTime }: CellTypeData): string {
  if (!value || value === '0') return '';
  try {
    const { formattedDate, timeString } = formatTimestamp(String(value), dateFormat || 'YYYY年MM月DD日');
    return (showTime ?? true) ? `${formattedDate} ${timeString}` : formattedDate;
  } catch (error) {
    log.warn('a date cell without a date', error);
    return '';
  }
}

const yearFirst = /^(\d{4})[-/.年](\d{1,2})[-/.月](\d{1,2})日?(?:[ T]+(\d{1,2}):(\d{2})(?::\d{2})?)?$/;
const yearLast = /^(\d{1,2})([/.])(\d{1,2})\2(\d{4})(?: +(\d{1,2}):(\d{2})(?::\d{2})?)?$/;

/** The local time that a text names in one of the forms in which cells show dates; null for any other text. */
export function timeIn(text: string, isDayFirst = false): number | null {
  const last = yearLast.exec(text);
  // Who writes points has the day first.
  const order = isDayFirst || last?.[2] === '.' ? [4, 3, 1] : [4, 1, 3];
  const parts = last
    ? [...order.map(place => last[place]), ...last.slice(5)]
    : yearFirst.exec(text)?.slice(1);
  if (!parts) return null;
  // A day alone is kept by its noon: further west its first minute belongs to the day before.
  const [year, month, day, hours, minutes] = parts.map((part, i) => Number(part ?? (i === 3 ? 12 : 0)));
  const time = new Date(year, month - 1, day, hours, minutes);
  // Where summer time begins at midnight, that day has no such hour.
  const isReal = time.getMonth() === month - 1 && time.getDate() === day && hours < 24 && minutes < 60;
  return isReal ? time.getTime() : null;
}

export const clamp = (value: number, [min, max]: readonly [number, number]): number =>
  Math.min(max, Math.max(min, value));

export const degreeBounds = ({ maxDegree }: CellTypeData): [number, number] => [
  0,
  clamp(Math.trunc(maxDegree || 5), [1, 10]),
];

export const progressBounds = ({ min, max }: CellTypeData): [number, number] => [min ?? 0, max ?? 100];
