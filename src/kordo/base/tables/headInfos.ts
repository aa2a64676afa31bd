import type { Node } from 'prosemirror-model';
import { TableMap } from 'prosemirror-tables';
import { isRecord } from '../../../common/data/isRecord';
import { kordoL10n } from '../l10n/localizer';
import { cellPalette } from './cellPalette';

const countTypes = ['count', 'sum', 'avg', 'max', 'min'] as const;

export type CountType = (typeof countTypes)[number];

export type HeadStyle = Record<string, string | number | undefined>;

/** What stands over one column of a smart table, and which figure stands under it. */
export interface HeadInfo {
  /** Of the title. */
  style: HeadStyle;
  text: string;
  cellStyle: HeadStyle;
  countType: CountType;
}

export const defaultHeadHeight = 30;
export const defaultHeadBackground = '#FAFAFC';

const isPlain = (value: unknown): value is string | number =>
  typeof value === 'string' || typeof value === 'number';

const readStyle = (style: unknown) =>
  Object.fromEntries(
    Object.entries(isRecord(style) ? style : {}).filter(([, value]) => isPlain(value)),
  ) as HeadStyle;

function readHeadInfo(value: unknown): HeadInfo {
  const given = isRecord(value) ? value : {};
  return {
    ...given,
    style: readStyle(given.style),
    text: isPlain(given.text) ? String(given.text) : '',
    cellStyle: readStyle(given.cellStyle),
    countType: countTypes.find(type => type === given.countType) ?? 'count',
  };
}

/** What a note or a collaborator calls the heads of a table, as records that can be drawn and saved. */
export const readHeadInfos = (value: unknown): HeadInfo[] =>
  Array.isArray(value) ? value.map(readHeadInfo) : [];

export const headHeight = (heads: readonly HeadInfo[]): number =>
  Number.parseInt(String(heads[0]?.cellStyle.height), 10) || defaultHeadHeight;

/** A record for each column, also where the table has stored none. They are copies, free to be changed. */
export function headInfosOf(table: Node): HeadInfo[] {
  const heads = readHeadInfos(table.attrs.headInfos);
  const { width } = TableMap.get(table);
  while (heads.length < width)
    heads.push(readHeadInfo({ cellStyle: { height: heads[0]?.cellStyle.height } }));
  return heads;
}

export const newHeadInfo = (column: number, cellStyle: HeadStyle = {}): HeadInfo => ({
  style: {},
  text: `${kordoL10n.t('Column')}${column + 1}`,
  cellStyle,
  countType: 'count',
});

/** Text that was made to suit one background is made to suit the next. */
export function suitText(style: HeadStyle, background: string): HeadStyle {
  if (cellPalette.deep.includes(background) && !style.color) return { ...style, color: '#FFFFFF' };
  if (cellPalette.light.includes(background) && style.color === '#FFFFFF')
    return { ...style, color: '#606066' };
  return style;
}
