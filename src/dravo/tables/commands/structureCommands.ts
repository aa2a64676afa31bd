/*
 * Inserts, deletes, merges and splits parts of a table, and turns a plain table into an editable
 * one. The insert and delete commands start from one cell: the active one when whole cells are
 * selected, otherwise the one at the editor's range. The model functions do the structural work,
 * and the commands then restore the cell selection, the caret and the active table. Whatever is
 * needed for that, such as the table's offset in its parent, is noted before the change, because a
 * removed node can no longer tell it.
 */
import { index } from '../../base/dom/walkNodes';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { normalize } from '../../base/range/normalize';
import { fromInfo, selectRange } from '../../base/range/rangePoints';
import { keepingSelection } from '../../base/range/saveCursor';
import { getActive, getActiveCell, setActive } from '../adornments/activeTable';
import { attachAdornments, layout } from '../adornments/adornments';
import { deleteColumns, deleteRows, deleteTable, insertColumns, insertRows } from '../model/editStructure';
import { type Cell, cellForStructureChange, tableFor, vqTablefor } from '../model/findTables';
import { colIndex, infoForCell, matrix, rowIndex } from '../model/matrix';
import { mergeable, mergeCells, splitCells, unmergeable } from '../model/mergeCells';
import { flatten } from '../normalizing/flattenTables';
import { isCompatible, markCompatible } from '../normalizing/isCompatible';
import { normalizeColgroup } from '../normalizing/normalizeColgroup';
import {
  normalizeDOMPlacement,
  normalizeStructure,
  normalize as normalizeTables,
} from '../normalizing/normalizeTable';
import { clear, create, exists, getCells, getColumnIndexes, getRowIndexes } from '../selection/cellSelection';

class StructureCommand extends SingleCommand {
  /** While cells are selected as wholes, the caret is in none of them. */
  protected get cell(): Cell | null {
    return exists() ? getActiveCell() : cellForStructureChange(this.editor!.getRange());
  }

  /** The cell that a change starts from, with the table as it is edited, or the plain one. */
  protected target(): { table: HTMLElement; cell: Cell } | null {
    const { cell } = this;
    const table = vqTablefor(cell) ?? tableFor(cell);
    // Either both are present or the result is null, so a caller can give up before it has changed
    // anything.
    return table && cell ? { table, cell } : null;
  }

  override queryCommandEnabled(): boolean {
    return this.cell !== null;
  }
}

/**
 * Returns whether anything was inserted; the selection is only rebuilt after a true.
 */
type Insert = (table: Element, index: number) => boolean;
/**
 * Turns a cell and the wanted side of it into the index that the insert function takes.
 */
type IndexOf = (cell: Cell, after: boolean) => number;

class InsertCommand extends StructureCommand {
  override readonly activeOnRangeOutsideOfEditor = false;

  /**
   * Rows and columns differ only in the two functions handed in here.
   */
  constructor(
    className: string,
    command: string,
    private readonly insert: Insert,
    private readonly indexOf: IndexOf,
  ) {
    super(className, command);
  }

  override execCommandInternal(_: string, side?: string): boolean {
    const target = this.target();
    if (!target) return false;
    const { table, cell } = target;
    // Only 'after' goes behind the cell; any other value, or none, goes before it.
    const isInserted = this.insert(table, this.indexOf(cell, side === 'after'));
    // The grid under a cell selection has changed, so the selection is made again, but only if
    // this table had one.
    if (isInserted && exists(table)) create(table, this.editor!.multirange);
    return isInserted;
  }
}

export class InsertTableCol extends InsertCommand {
  constructor() {
    super('InsertTableCol', 'inserttablecol', insertColumns, colIndex);
  }
}

export class InsertTableRow extends InsertCommand {
  constructor() {
    super('InsertTableRow', 'inserttablerow', insertRows, rowIndex);
  }
}

export class DeleteTable extends StructureCommand {
  constructor() {
    super('DeleteTable', 'deletetable');
  }

  override execCommandInternal(): boolean {
    const { cell } = this;
    const whole = vqTablefor(cell) ?? tableFor(cell);
    // Parent and offset must be read while the table is still in place, since the caret goes there
    // afterwards.
    const parent = whole?.parentNode;
    if (!whole || !parent) return false;
    const offset = index(whole);
    // The cell selection goes first, as its cells are about to disappear.
    clear();
    if (!deleteTable(whole)) return false;
    setActive();
    const range = fromInfo({ container: parent, offset });
    // When no normalized position is found, the plain range where the table stood is used.
    selectRange(normalize(range) ?? range);
    return true;
  }
}

type Delete = (table: Element, indexes: number[]) => boolean;

class DeleteLines extends StructureCommand {
  constructor(
    className: string,
    command: string,
    private readonly isColumn: boolean,
    private readonly remove: Delete,
  ) {
    super(className, command);
  }

  /**
   * A merged cell stands for every line it covers: start column 1 and end column 3 give [1, 2, 3].
   * A cell without grid information gives an empty list.
   */
  private indexes(cell: Cell): number[] {
    const info = infoForCell(cell);
    if (!info) return [];
    const [first, last] = this.isColumn
      ? [info.startColIndex, info.endColIndex]
      : [info.startRowIndex, info.endRowIndex];
    return Array.from({ length: last - first + 1 }, (_, at) => first + at);
  }

  override execCommandInternal(): boolean {
    const target = this.target();
    if (!target) return false;
    const { table, cell } = target;
    const selected = exists(table) && (this.isColumn ? getColumnIndexes() : getRowIndexes());
    // Only `false`, meaning no selection in this table, leads to the lines of the caret's cell. An
    // empty array is truthy and would be kept.
    const indexes = selected || this.indexes(cell);
    // Read before the removal, while the cell still has its place in the grid.
    const { startRowIndex = 0, startColIndex = 0 } = infoForCell(cell) ?? {};
    const place = { container: table.parentNode!, offset: index(table) };
    clear();
    if (!this.remove(table, indexes)) return false;
    // The removal can take the whole table out of the document; the caret then goes to where it
    // stood.
    if (!table.isConnected) {
      setActive();
      selectRange(normalize(fromInfo(place)));
    } else if (selected || !cell.isConnected) {
      // The caret went with its cell: it goes to the one that has moved up into the gap.
      const grid = matrix(table)!;
      // Both indexes are clamped to the grid that is left. Deleting rows 2 and 3 of four, counted
      // from zero, leaves two rows, so 2 becomes 1 and the caret lands in the new last row. When
      // columns go, the row stays and the column is clamped.
      const row = grid[Math.min(this.isColumn ? startRowIndex : indexes[0], grid.length - 1)];
      const next = row[Math.min(this.isColumn ? indexes[0] : startColIndex, row.length - 1)]?.info?.node;
      // If no cell is found at that place, the table itself takes the caret.
      this.editor!.selection.selectStart(next ?? table);
      setActive(table, next);
    }
    return true;
  }
}

export class DeleteTableCol extends DeleteLines {
  constructor() {
    super('DeleteTableCol', 'deletetablecol', true, deleteColumns);
  }
}

export class DeleteTableRow extends DeleteLines {
  constructor() {
    super('DeleteTableRow', 'deletetablerow', false, deleteRows);
  }
}

/** Makes one of several cells, or parts them again. */
export class MergeCells extends SingleCommand {
  constructor() {
    super('MergeCells', 'mergecells');
  }

  private cells(): Cell[] {
    // Without a cell selection the active cell makes a list of one; with no active cell, flat()
    // leaves an empty list.
    return exists() ? getCells() : [getActiveCell() ?? []].flat();
  }

  override execCommandInternal(_: string, merges?: boolean | null): boolean {
    const { multirange, lentSelection } = this.editor!;
    const cells = this.cells();
    const wasSelected = exists();
    const table = getActive();
    if (!table) return false;
    // Without a direction the command toggles: it merges if it can and splits otherwise. An
    // explicit true never splits, and an explicit false never merges.
    const isOpen = merges === undefined || merges === null;
    if ((merges === true || isOpen) && mergeable(cells)) {
      clear();
      // The arguments are evaluated first, so the cells are merged before the resulting cell is
      // selected.
      create(table, multirange, mergeCells(cells));
      lentSelection.lend();
    } else if ((merges === false || isOpen) && unmergeable(cells)) {
      clear();
      const parts = splitCells(cells);
      // The parts are selected from first to last only if cells were selected before; a split made
      // from the caret leaves no cell selection.
      if (wasSelected) create(table, multirange, parts[0], parts.at(-1));
      lentSelection.lend();
      layout(table);
    } else return false;
    this.editor!.dispatchStyleChange(undefined, true);
    return true;
  }

  override queryCommandEnabled(): boolean {
    const cells = this.cells();
    return mergeable(cells) || unmergeable(cells);
  }

  override queryCommandValue(): boolean {
    const cells = this.cells();
    // True means that the next toggle would split, since merging takes precedence there.
    return unmergeable(cells) && !mergeable(cells);
  }
}

function outermostTable(node: Node | null | undefined): HTMLTableElement | null {
  let found = tableFor(node);
  // The search goes on from the parent of the last table found, so that it looks outside that
  // table. Nested tables thus yield the outer one.
  for (let outer = tableFor(found?.parentNode); outer; outer = tableFor(outer.parentNode)) found = outer;
  return found;
}

/** Makes a table that was only shown one that can be edited. */
function migrateToVqTable(table: HTMLTableElement): boolean {
  markCompatible(table, undefined);
  // A table that is turned down here has not been restructured yet, as all the normalizing comes
  // below.
  if (!isCompatible(table, { loose: true })) return false;
  // The columns stay as wide as they are seen.
  normalizeStructure(table);
  normalizeColgroup(table, true, true);
  flatten(table);
  normalizeTables(table);
  // The adornments come after the clean-up of the table, and the element they return is the one
  // whose place in the document is put right.
  normalizeDOMPlacement(attachAdornments(table));
  return true;
}

export class MigrateTable extends SingleCommand {
  constructor() {
    super('MigrateTable', 'migratetable');
  }

  override execCommandInternal(): boolean {
    const range = this.editor!.getRange();
    const table = outermostTable(range?.startContainer);
    if (!range || !table) return false;
    const [start, end] = [range.startContainer, range.endContainer].map(cellOf);
    // A range across different cells is reduced to its start before the selection is kept through
    // the rebuilding.
    if (start !== end) range.collapse(true);
    return keepingSelection(range, () => migrateToVqTable(table));
  }

  override queryCommandEnabled(): boolean {
    const start = this.editor!.getRange()?.startContainer;
    return Boolean(cellOf(start) && !vqTablefor(start));
  }
}

const cellOf = (node: Node | null | undefined) =>
  node ? cellForStructureChange(fromInfo({ container: node, offset: 0 })) : null;
