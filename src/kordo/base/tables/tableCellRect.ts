import type { ResolvedPos } from 'prosemirror-model';
import { type Rect, TableMap } from 'prosemirror-tables';
import { findSmartTable, findTable, type TableInfo } from './tableFinders';

/** The columns and rows from one cell to another; both positions lie directly before a cell. */
export function getTableCellRect(
  $from: ResolvedPos,
  $to: ResolvedPos = $from,
): { tableInfo: TableInfo; rect: Rect } {
  const tableInfo = findTable($from) ?? findSmartTable($from);
  if (!tableInfo) throw new Error(`the pos ${$from.pos} is not in a table!`);
  const start = tableInfo.pos + 1;
  const rect = TableMap.get(tableInfo.node).rectBetween($from.pos - start, $to.pos - start);
  return { tableInfo, rect };
}
