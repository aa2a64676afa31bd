import type { Node } from 'prosemirror-model';
import { XmlElement } from 'yjs';
import { deepEqual } from '../../../common/data/deepEqual';
import { newHeadInfo } from '../../base/tables/headInfos';
import { cellName } from '../moves/letters';
import { numberOf } from '../steadyNames';
import type { Attributes } from './sharedMarks';

/**
 * The heads of a shared smart table are one list, of which only one stays when two people change it at once. So each
 * column's head also stands in an attribute of its own, which no other client reads and all of them keep:
 * `column-CELL` says to which column a cell belongs, `base-COLUMN` is the head that the column was found or made with,
 * and `head-COLUMN` what somebody has made of it. `heads-SIGN` marks a list that was written along with them: any
 * other comes from a client that knows only lists, and counts as it is.
 */
const cellMark = 'column-';
const baseMark = 'base-';
const headMark = 'head-';
const listMark = 'heads-';

/** At least so many rows know their columns: somebody may delete some of them at the same time. */
const markedRows = 4;
/** So far down are they looked for. */
const mostRows = 50;

export const isColumnHead = (name: string): boolean => name.startsWith(headMark);

/** What a column's head was before anybody changed it. */
export const baseOfHead = (name: string): string => baseMark + name.slice(headMark.length);

/** They say what is what, and stay when the change that they came with is undone. */
export const isColumnMark = (name: string): boolean => name.startsWith(cellMark) || name.startsWith(baseMark);

const signOf = (value: unknown): string =>
  numberOf(Array.from(JSON.stringify(value) ?? '', char => char.charCodeAt(0))).toString(36);

const markOf = (attrs: Attributes) => `${listMark}${signOf(attrs.headInfos)}`;

const isKnownList = (attrs: Attributes) => markOf(attrs) in attrs;

const nameOf = (cell: XmlElement): string => cellName(cell._item!);

/** The column that a cell is known to belong to. */
export const columnNameOf = (table: XmlElement, cell: string): string | undefined =>
  table.getAttribute(cellMark + cell);

export const writeColumnName = (cell: XmlElement, column: string): void =>
  (cell.parent!.parent as XmlElement).setAttribute(cellMark + nameOf(cell), column);

const spanOf = (cell: XmlElement, name: 'colspan' | 'rowspan') => Number(cell.getAttribute(name) ?? 1);

/** The cells of the first rows in which each stands for the column of its number. The last may be missing. */
function plainRows(table: XmlElement): XmlElement[][] {
  const rows: XmlElement[][] = [];
  let covered = 0;
  for (const row of table.toArray().slice(0, mostRows)) {
    const cells = row instanceof XmlElement ? row.toArray().filter(cell => cell instanceof XmlElement) : [];
    if (!covered && cells.length && cells.every(cell => spanOf(cell, 'colspan') === 1)) rows.push(cells);
    covered = cells.reduce((most, cell) => Math.max(most, spanOf(cell, 'rowspan')), covered) - 1;
    covered = Math.max(covered, 0);
  }
  return rows;
}

const widthOf = (rows: readonly XmlElement[][]) => Math.max(0, ...rows.map(({ length }) => length));

/** Cells may be merged in each row: none tells which columns there are. */
const isWiderThan = (table: XmlElement, width: number) =>
  table.toArray().some(row => {
    const cells = row instanceof XmlElement ? row.toArray().filter(cell => cell instanceof XmlElement) : [];
    return cells.reduce((sum, cell) => sum + spanOf(cell, 'colspan'), 0) > width;
  });

/** Which column each number stands for, as far as it is known: a row that lacks cells may lack its first. */
function columnsOf(rows: XmlElement[][], attrs: Attributes): (string | undefined)[] {
  const longestFirst = [...rows].sort((a, b) => b.length - a.length);
  return Array.from({ length: widthOf(rows) }, (_, i) => {
    const names = longestFirst.flatMap(cells => (cells[i] ? cellMark + nameOf(cells[i]) : []));
    return attrs[names.find(name => name in attrs) ?? ''];
  });
}

const firstOf = (rows: XmlElement[][], column: number) => nameOf(rows.find(cells => cells[column])![column]);

const headOf = (attrs: Attributes, column: string | undefined): unknown =>
  attrs[headMark + column] ?? attrs[baseMark + column];

/**
 * The heads of all columns as their writers left them; nothing where a client that knows only lists wrote last. An undo
 * may bring a list back without its mark.
 */
export function headsByColumn(table: XmlElement, isBack = false): unknown[] | undefined {
  const attrs: Attributes = table.getAttributes();
  const list = attrs.headInfos;
  if (!Array.isArray(list) || !list.length) return;
  const columns = columnsOf(plainRows(table), attrs);
  // Two may have deleted all rows: the heads wait until one comes back.
  if (!columns.length || isWiderThan(table, columns.length)) return;
  if (!isKnownList(attrs) && !(isBack && columns.every(Boolean))) return;
  return columns.map(
    (column, i) => headOf(attrs, column) ?? (list.length === columns.length ? list[i] : newHeadInfo(i)),
  );
}

export const isMarkedList = (table: XmlElement): boolean => isKnownList(table.getAttributes());

/** Whether an undo that has set these attributes, or taken them back, has brought the list or taken its mark. */
export const isListTouched = (table: XmlElement, names: ReadonlySet<string | null>): boolean =>
  names.has('headInfos') || names.has(markOf(table.getAttributes()));

/** Writes the list for those who know nothing else. */
export function writeHeadList(table: XmlElement, heads: readonly unknown[]): void {
  const before = listMark + signOf(table.getAttribute('headInfos'));
  const now = listMark + signOf(heads);
  table.setAttribute('headInfos', heads as never);
  table.setAttribute(now, '1');
  if (before !== now) table.removeAttribute(before);
}

/** Rows that know their columns go on to do so: a table to which rows are added every day gathers no marks. */
function markCells(table: XmlElement, rows: XmlElement[][], columns: readonly string[]): void {
  const isMarked = (cells: XmlElement[]) => cells.some(cell => table.hasAttribute(cellMark + nameOf(cell)));
  const near = rows.slice(0, mostRows / 2);
  const marked = near.filter(isMarked);
  for (const cells of [...marked, ...near.filter(cells => !marked.includes(cells))].slice(0, markedRows))
    for (const [i, cell] of cells.entries()) {
      const name = cellMark + nameOf(cell);
      if (table.getAttribute(name) !== columns[i]) table.setAttribute(name, columns[i]);
    }
}

/** Of the first row, and of each below it that may know its columns. */
const cellsAbove = ({ content }: Node) =>
  content.content
    .slice(0, mostRows)
    .map((row, i) => row.content.content.slice(0, i ? 1 : row.childCount).map(({ attrs }) => attrs.blockId));

/**
 * Follows a change of a smart table's columns or their heads. Runs before the table itself is written, and answers what
 * is to be done after that.
 */
export function followHeads(table: XmlElement, before: Node, now: Node): (() => void) | undefined {
  const [were, heads]: unknown[][] = [before.attrs.headInfos ?? [], now.attrs.headInfos ?? []];
  if (!were.length || !heads.length) return;
  if (deepEqual(were, heads) && deepEqual(cellsAbove(before), cellsAbove(now))) return;
  const attrs: Attributes = table.getAttributes();
  const rows = plainRows(table);
  if (widthOf(rows) !== were.length) return;

  const isKnown = isKnownList(attrs);
  const found = isKnown ? columnsOf(rows, attrs) : [];
  // Two who begin with the same list at once give its columns the same names.
  const sign = signOf(attrs.headInfos);
  const columns = were.map((head, i) => {
    if (found[i]) return found[i];
    const column = `${firstOf(rows, i)}.${sign}`;
    table.setAttribute(baseMark + column, head as never);
    return column;
  });
  markCells(table, rows, columns);
  if (!isKnown || !deepEqual(attrs.headInfos, heads)) writeHeadList(table, heads);

  return () => {
    const attrs: Attributes = table.getAttributes();
    const rows = plainRows(table);
    if (widthOf(rows) !== heads.length) return;
    const known = columnsOf(rows, attrs);
    const all = heads.map((head, i) => {
      const column = known[i];
      if (!column) {
        const added = firstOf(rows, i);
        table.setAttribute(baseMark + added, head as never);
        return added;
      }
      const shown = were[columns.indexOf(column)];
      if (!deepEqual(head, shown) && !deepEqual(head, headOf(attrs, column)))
        table.setAttribute(headMark + column, head as never);
      return column;
    });
    markCells(table, rows, all);
  };
}
