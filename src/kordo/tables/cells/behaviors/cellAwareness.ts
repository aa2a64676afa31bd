import type { Transaction } from 'prosemirror-state';
import type { Rect } from 'prosemirror-tables';
import { AwarenessInfoType } from '../../../base/document/decorationAwareness';
import { pluginKeys } from '../../../base/editor/pluginKeys';
import { findAnyTable, type TableInfo } from '../../../base/tables/tableFinders';
import { cellRectAt } from '../../../base/tables/tableSelection';

/** Tells the others of a real-time note which part of a table the user is at. */
export function publishTablePart(tr: Transaction, { pos, node }: TableInfo, rect: Rect): Transaction {
  const localAwarenessInfo = {
    anchor: pos,
    head: pos + node.nodeSize,
    type: AwarenessInfoType.NODE,
    detail: { rect },
  };
  return tr.setMeta(pluginKeys.remoteCursor, { localAwarenessInfo });
}

export function publishCell(tr: Transaction, cell: number): Transaction {
  const table = findAnyTable(tr.doc.resolve(cell));
  return table ? publishTablePart(tr, table, cellRectAt(table, cell)) : tr;
}
