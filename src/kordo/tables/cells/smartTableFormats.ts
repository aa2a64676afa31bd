import type { Node } from 'prosemirror-model';
import { clockTime, twoDigits } from '../../base/dates/clockTime';
import {
  type CellTypeRecord,
  type CurrencyType,
  cellTypeTable,
  currencyTypeList,
  type DecimalRecord,
  dateFormatList,
  decimalList,
} from './cellTypes';

const lookup = <Entry>(list: readonly Entry[], keyOf: (entry: Entry) => string) => {
  const entries = new Map(list.map(entry => [keyOf(entry), entry]));
  return (key: string | null | undefined): Entry | undefined => entries.get(key ?? '');
};

export const getCellTypeRecord = lookup<CellTypeRecord>(cellTypeTable, ({ type }) => type);
export const getCurrencyType = lookup<CurrencyType>(currencyTypeList, ({ key }) => key);
export const getDecimalRecord = lookup<DecimalRecord>(decimalList, ({ value }) => value);
export const getDateFormatRecord = lookup<(typeof dateFormatList)[number]>(
  dateFormatList,
  ({ format }) => format,
);

/** The decimal places of the number that a text begins with. */
export function countDecimals(value: string | number): number {
  const number = Number.parseFloat(String(value));
  if (Number.isNaN(number)) throw new Error('the value is not number or it can not be transform to number!');
  return String(number).split('.')[1]?.length ?? 0;
}

export interface FormattedTime {
  timeObj: Date;
  formattedDate: string;
  /** Hours and minutes. */
  timeString: string;
}

/** Fills a pattern of the letters Y, M and D with the local date of a time stamp. */
export function formatTimestamp(timestamp: string | number, pattern: string): FormattedTime {
  const timeObj = new Date(Number.parseInt(String(timestamp), 10));
  if (Number.isNaN(timeObj.getTime())) throw new Error('timestamp can not be transform to number!');
  const formattedDate = pattern.replace(/Y+|M+|D+/g, run => {
    if (run[0] === 'Y') return String(timeObj.getFullYear());
    const value = run[0] === 'M' ? timeObj.getMonth() + 1 : timeObj.getDate();
    return run.length > 1 ? twoDigits(value) : String(value);
  });
  const timeString = clockTime(timeObj);
  return { timeObj, formattedDate, timeString };
}

const timesInRow = (row: Node, attribute: string): number[] =>
  row.content.content.map(cell => Number.parseInt(cell.attrs[attribute], 10)).filter(Boolean);

/** The earliest time at which a cell of the row was made. */
export const rowCreateTime = (row: Node): number => Math.min(Date.now(), ...timesInRow(row, 'createTime'));

export const rowUpdateTime = (row: Node): number => Math.max(0, ...timesInRow(row, 'updateTime'));

/** Takes out what binary fractions add to a computed number. */
export const roundToPrecision = (value: number, digits = 12): number => Number(value.toPrecision(digits));
