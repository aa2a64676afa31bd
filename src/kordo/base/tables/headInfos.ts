import type { Node } from 'prosemirror-model';
import { kordoL10n } from '../l10n/localizer';
import { cellPalette } from './cellPalette';

export type CountType = 'count' | 'sum' | 'avg' | 'max' | 'min';

/** What stands over one column of a smart table, and which figure stands under it. */
export interface HeadInfo {
  style: Record<string, any>;
  text: string;
  cellStyle: Record<string, any>;
  countType: CountType;
}

export const defaultHeadHeight = 30;
export const defaultHeadBackground = '#FAFAFC';

/** A copy of the records: those in the document are never changed in place. */
export function headInfosOf(table: Node): HeadInfo[] {
  const { headInfos } = table.attrs;
  return Array.isArray(headInfos) ? structuredClone(headInfos) : [];
}

export const headHeight = (heads: readonly Partial<HeadInfo>[]): number =>
  Number.parseInt(heads[0]?.cellStyle?.height, 10) || defaultHeadHeight;

export const newHeadInfo = (column: number, cellStyle: Record<string, any> = {}): HeadInfo => ({
  style: {},
  text: `${kordoL10n.t('Column')}${column + 1}`,
  cellStyle,
  countType: 'count',
});

/** Text that was made to suit one background is made to suit the next. */
export function suitText(style: Record<string, any>, background: string): Record<string, any> {
  if (cellPalette.deep.includes(background) && !style.color) return { ...style, color: '#FFFFFF' };
  if (cellPalette.light.includes(background) && style.color === '#FFFFFF')
    return { ...style, color: '#606066' };
  return style;
}
