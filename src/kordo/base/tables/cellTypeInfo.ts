import type { Node, ResolvedPos } from 'prosemirror-model';
import { isRecord } from '../../../common/data/isRecord';
import { findDataCell, findSmartTable, type TableInfo } from './tableFinders';

export interface CellOption {
  id?: string;
  title: string;
  color: string;
  backgroundColor: string;
}

/**
 * The option that a text names. A phone's keyboard puts a blank behind a word that it suggests, also where the
 * column got its options.
 */
export const optionNamed = (name: string, options: readonly CellOption[]): CellOption | undefined =>
  options.find(({ title }) => title === name) ?? options.find(({ title }) => title.trim() === name);

/** The settings of a type; any may be missing. */
export interface CellTypeData {
  /** "none" for as many places as were typed, or "0" to "4". */
  decimal?: string | null;
  currencyType?: string | null;
  dateFormat?: string | null;
  showTime?: boolean | null;
  options?: CellOption[] | null;
  min?: number | null;
  max?: number | null;
  icons?: string | null;
  maxDegree?: number | null;
}

export interface CellTypeInfo {
  /** Notes from elsewhere may name a type that this version doesn't have. */
  type: string;
  data: CellTypeData;
}

const text = (value: unknown) => (typeof value === 'string' ? value : null);

function number(value: unknown): number | null {
  const read = typeof value === 'string' ? Number.parseFloat(value) : value;
  return typeof read === 'number' && Number.isFinite(read) ? read : null;
}

const options = (list: unknown) =>
  Array.isArray(list)
    ? list
        .filter(option => isRecord(option) && typeof option.title === 'string')
        .map(option => ({
          ...option,
          color: text(option.color) ?? '',
          backgroundColor: text(option.backgroundColor) ?? '',
        }))
    : null;

const settings: { readonly [Name in keyof CellTypeData]-?: (value: unknown) => CellTypeData[Name] } = {
  decimal: value => (/^(none|1?\d)$/.test(JSON.stringify(value).replace(/"/g, '')) ? String(value) : null),
  currencyType: text,
  dateFormat: text,
  showTime: value => (typeof value === 'boolean' ? value : null),
  options,
  min: number,
  max: number,
  icons: text,
  maxDegree: number,
};

/** What a note or a collaborator calls a cell's type, as one that can be drawn. Fields that we don't know stay. */
export function readTypeInfo(value: unknown): CellTypeInfo {
  const given = isRecord(value) ? value : {};
  const data = isRecord(given.data) ? { ...given.data } : {};
  for (const [name, read] of Object.entries(settings))
    if (data[name] !== undefined) data[name] = read(data[name]);
  return { ...given, type: text(given.type) || 'text', data };
}

export const typeInfoOf = (cell: Node): CellTypeInfo => cell.attrs.typeInfo;

/** The types of a smart table's cells that take typed text; the others have a picker or a control. */
export const typingCellTypes: readonly string[] = ['text', 'number', 'percent', 'currency'];

/** A cell around a place whose value is picked, with its table. */
export function pickedCellAround($pos: ResolvedPos): { table: TableInfo; type: string } | null {
  const table = findSmartTable($pos);
  const cell = table && findDataCell($pos);
  const type = cell && typeInfoOf(cell.node).type;
  return type && !typingCellTypes.includes(type) ? { table, type } : null;
}
