/*
 * Computes count, sum, average, maximum and minimum for each column of a table, as texts in the
 * column's own format apart from the count. The table map gives the cell in each row, numberIn
 * reads its number through a cache, and show formats the results. Columns of a type outside
 * withFigures give a count of 0 alone.
 */
import type { Node } from 'prosemirror-model';
import { TableMap } from 'prosemirror-tables';
import { type CellTypeInfo, typeInfoOf } from '../../base/tables/cellTypeInfo';
import type { CountType } from '../../base/tables/headInfos';
import { formatNumber, textOf } from '../cells/cellValues';
import { getCurrencyType, roundToPrecision } from '../cells/smartTableFormats';
import { typeOfColumn } from '../shared/tableStructure';

/** The figures that can stand under a column; without numbers only their count. */
export type ColumnStatistics = Partial<Record<CountType, string | number>> & { count: number };

const withFigures = ['text', 'number', 'percent', 'currency', 'degree', 'progressBar'];

/**
 * Null is stored too, for a cell without a number; undefined means not looked up yet. Nodes are
 * immutable, so an edited cell is a new key and old entries can be collected.
 */
const numbers = new WeakMap<Node, number | null>();

/** The number that a cell stands for; looked for once in each version of a cell. */
function numberIn(cell: Node): number | null {
  const known = numbers.get(cell);
  if (known !== undefined) return known;
  const { type } = typeInfoOf(cell);
  // A merged date that reaches into a column of numbers is none of them.
  if (!withFigures.includes(type)) return null;
  const isSigned = ['percent', 'currency'].includes(type);
  const text = textOf(cell).trim();
  const { cellValue } = cell.attrs;
  const isValue = typeof cellValue === 'string' || typeof cellValue === 'number';
  // An empty or zero cellValue falls through to the text, where "$5" becomes "5" and "12%" becomes
  // "12".
  const value = (isValue && cellValue) || (isSigned ? text.replace(/^[¥$€]|%$/g, '') : text);
  // Number('') is 0, so without this check empty cells would count as zeros.
  const number = value === '' ? Number.NaN : Number(value);
  const found = Number.isFinite(number) ? number : null;
  numbers.set(cell, found);
  return found;
}

function show(value: number, { type, data }: CellTypeInfo): string {
  const text = formatNumber(value, data.decimal);
  if (type === 'percent') return `${text}%`;
  return type === 'currency' ? `${getCurrencyType(data.currencyType)?.symbol ?? ''}${text}` : text;
}

/** The cents of billions are digits, too. */
const computed = (value: number) => roundToPrecision(value, Math.abs(value) < 1e9 ? 12 : 15);

export function columnStatistics(table: Node): ColumnStatistics[] {
  const { map, width, height } = TableMap.get(table);
  return Array.from({ length: width }, (_, column) => {
    const typeInfo = typeOfColumn(table, column);
    if (!withFigures.includes(typeInfo.type)) return { count: 0 };
    let [count, sum] = [0, 0];
    let [max, min] = [Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY];
    for (let row = 0; row < height; row++) {
      const number = numberIn(table.nodeAt(map[row * width + column])!);
      if (number === null) continue;
      count++;
      sum += number;
      max = Math.max(max, number);
      min = Math.min(min, number);
    }
    // With no numbers the average would be 0 / 0 and the extremes infinite.
    if (!count) return { count };
    const figure = (value: number) => show(value, typeInfo);
    // Empty cells don't weigh on the average: 1, 2 and an empty cell give sum 3 and average 1.5.
    const [total, average] = [sum, sum / count].map(value => figure(computed(value)));
    return { count, sum: total, avg: average, max: figure(max), min: figure(min) };
  });
}
