import type { Node } from 'prosemirror-model';
import { TableMap } from 'prosemirror-tables';
import type { TableInfo } from '../../base/tables/tableFinders';
import { getColumnCellOffsets } from './tableStructure';

/**
 * A column of a smart table for whoever acts on it later: a menu, a sheet, a field, an answer of the host. Its
 * number is another's once a column has come or gone before it; its cells keep their names.
 */
export class KeptColumn {
  /** How many columns the cell reaches to the left of this one. */
  private readonly cells: ReadonlyMap<string, number>;

  constructor(table: Node, column: number) {
    const map = TableMap.get(table);
    const cells = getColumnCellOffsets(table, column).map((offset): [string, number] => [
      table.nodeAt(offset)!.attrs.blockId,
      column - map.findCell(offset).left,
    ]);
    this.cells = new Map(cells.filter(([name]) => name));
  }

  /** The column's number in its table now; -1 once it has been deleted. */
  in(table: Node): number {
    const map = TableMap.get(table);
    let merged = -1;
    for (const offset of new Set(map.map)) {
      const before = this.cells.get(table.nodeAt(offset)?.attrs.blockId);
      if (before === 0) return map.findCell(offset).left;
      if (before && merged < 0) merged = Math.min(map.findCell(offset).left + before, map.width - 1);
    }
    return merged;
  }

  find(doc: Node): (TableInfo & { column: number }) | null {
    let found: (TableInfo & { column: number }) | null = null;
    doc.descendants((node, pos) => {
      const column = !found && node.type.name === 'smarttable' ? this.in(node) : -1;
      if (column >= 0) found = { pos, node, column };
      return !found && !node.isTextblock && node.type.name !== 'smarttable';
    });
    return found;
  }
}
