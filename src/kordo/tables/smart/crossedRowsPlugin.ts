import type { Node } from 'prosemirror-model';
import { Plugin } from 'prosemirror-state';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { type CellTypeInfo, typeInfoOf } from '../../base/tables/cellTypeInfo';
import { findCellById, isTableCell } from '../../base/tables/tableFinders';
import { writeSoon } from '../cells/behaviors/cellWrites';
import { leavesIn } from '../cells/cellValues';
import { conversions } from '../cells/conversions.carried';
import { rewriteCell } from '../cells/setColumnType';
import { getColumnCellOffsets } from '../shared/tableStructure';

/** Cells by their names, which they keep wherever they go. */
function cellsOf(table: Node): Map<string, Node> {
  const cells = new Map<string, Node>();
  table.descendants(cell => {
    if (isTableCell(cell)) cells.set(cell.attrs.blockId, cell);
    return cell.type.name === 'tr';
  });
  return cells;
}

/** The smart tables among the blocks that a change has touched, as they were and as they are. */
function changedTables(before: Node, after: Node): [Node, Node][] {
  const [were, are] = [before.content.content, after.content.content];
  const most = Math.min(were.length, are.length);
  let [first, last] = [0, 0];
  while (first < most && were[first] === are[first]) first++;
  while (first + last < most && were[were.length - 1 - last] === are[are.length - 1 - last]) last++;
  const [old, now] = [were, are].map(blocks =>
    blocks.slice(first, blocks.length - last).filter(({ type }) => type.name === 'smarttable'),
  );
  return old.length === now.length ? old.map((table, i) => [table, now[i]]) : [];
}

/**
 * The own cells that have another type than their column has now. Of others' changes only those of a type tell it: else a
 * row that has yet to follow itself would be followed.
 */
function leftBehind(
  table: Node,
  before: Map<string, Node>,
  isOwn: (name: string) => boolean,
  isRemote: boolean,
) {
  const found: { name: string; typeInfo: CellTypeInfo }[] = [];
  for (let column = 0; column < table.firstChild!.childCount; column++) {
    const cells = getColumnCellOffsets(table, column)
      .map(offset => table.nodeAt(offset)!)
      .filter(({ attrs }) => attrs.colspan === 1);
    const others = cells.filter(cell => {
      const old = before.get(cell.attrs.blockId);
      const hasChanged = !!old && typeInfoOf(old).type !== typeInfoOf(cell).type;
      return !isOwn(cell.attrs.blockId) && (isRemote ? hasChanged : !!old);
    });
    if (!others.length) continue;
    const typeInfo = typeInfoOf(others[0]);
    for (const cell of cells)
      if (isOwn(cell.attrs.blockId) && typeInfoOf(cell).type !== typeInfo.type)
        found.push({ name: cell.attrs.blockId, typeInfo });
  }
  return found;
}

/** Whether a cell holds no more than one of a new row shows by itself: an empty box, or the least level. */
function isUntouched(cell: Node): boolean {
  // A date shows by its value alone.
  if (cell.attrs.cellValue || leavesIn(cell).some(({ attrs }) => attrs.checked)) return false;
  const blank = cell.type.create(cell.attrs, cell.type.schema.nodes.p.create());
  return String(conversions().convertCell(blank, typeInfoOf(cell))) === String(cell);
}

/** Two who change one type at once have their rows go after each other's, which has to end. */
const mostFollowed = 5;

/**
 * Who changes a column's type knows nothing of a row that is added here at the same time, or that an undo brings back.
 * The page that has brought the row makes it follow its columns, and no other: what two write is there twice.
 */
export function crossedRowsPlugin(): Plugin {
  /** The cells of rows that this page has brought, and how often each may still follow. */
  const own = new Map<string, number>();
  let waiting: ReturnType<typeof leftBehind> = [];
  return new Plugin({
    appendTransaction(transactions, old, state) {
      if (old.doc === state.doc) return null;
      const shared = transactions[0].getMeta(pluginKeys.ySync);
      const isRemote = !!shared?.isChangeOrigin && !shared.isUndoRedoOperation;
      if (isRemote && !own.size) return null;
      for (const [table, node] of changedTables(old.doc, state.doc)) {
        if (node === table || (!isRemote && node.childCount <= table.childCount)) continue;
        const before = cellsOf(table);
        if (!isRemote)
          for (const name of cellsOf(node).keys()) if (!before.has(name)) own.set(name, mostFollowed);
        if (!shared?.isChangeOrigin) continue;
        waiting.push(...leftBehind(node, before, name => own.has(name), isRemote));
      }
      return null;
    },
    view: () => ({
      update(view) {
        const found = waiting;
        waiting = [];
        for (const { name, typeInfo } of found) {
          const left = (own.get(name) ?? 0) - 1;
          if (left > 0) own.set(name, left);
          else own.delete(name);
          writeSoon(view, {
            kind: 'silent',
            getPos: () => findCellById(view.state.doc, name),
            apply(tr, pos, cell) {
              // A cell that would lose something keeps its type.
              const { arrivesWhole, carryCell, convertCell } = conversions();
              const isNew = isUntouched(cell);
              if (isNew || arrivesWhole(cell, typeInfo, carryCell))
                rewriteCell(tr, pos, (isNew ? convertCell : carryCell)(cell, typeInfo));
            },
          });
        }
      },
    }),
  });
}
