/*
 * Commands that change how a table is built: they add and delete lines, delete tables, merge and
 * split cells, and turn a plain table into an editable one. They find their cells through the
 * active table or the caret, leave the work to the model functions, and then set the cell
 * selection or the caret again. Where cells are deleted, merged or split, the cell selection is
 * cleared before the model changes.
 */
import { SingleCommand } from '../../../base/plugins/SingleCommand';
import { normalize } from '../../../base/range/normalize';
import { fromInfo, selectRange } from '../../../base/range/rangePoints';
import { keepingSelection } from '../../../base/range/saveCursor';
import { getActive, getActiveCell } from '../adornments/activeTable';
import { attachAdornments } from '../adornments/adornments';
import { deleteColumns, deleteRows, deleteTable, insertColumns, insertRows } from '../model/editStructure';
import { type Cell, cellForStructureChange, tableFor, vqTablefor } from '../model/findTables';
import { colIndex, infoForCell, rowIndex } from '../model/matrix';
import { mergeable, mergeCells, splitCells, unmergeable } from '../model/mergeCells';
import { flatten } from '../normalizing/flattenTables';
import { markCompatible } from '../normalizing/isCompatible';
import { normalizeDOMPlacement, normalize as normalizeTables } from '../normalizing/normalizeTable';
import {
  clear,
  create,
  getCells,
  getColumnIndexes,
  getRowIndexes,
  isActive,
  isPending,
} from '../selection/cellSelection';

class StructureCommand extends SingleCommand {
  /** While cells are selected as wholes, the caret is in none of them. */
  protected get cell(): Cell | null {
    const range = this.editor!.getRange();
    // The remembered active cell counts only while the range lies in the active table. Once the
    // caret has left it, the commands must not stay enabled because of that cell.
    const isInActive = range && getActive()?.contains(range.startContainer);
    return cellForStructureChange(range) ?? (isInActive ? getActiveCell() : null);
  }

  /** The cell that a change starts from, with the table as it is edited, or the plain one. */
  protected target(): { table: HTMLElement; cell: Cell } | null {
    const [active, activeCell] = [getActive(), getActiveCell()];
    // The active cell comes before the caret, which need not be in a cell while cells are
    // selected.
    if (active && activeCell) return { table: active, cell: activeCell };
    const { cell } = this;
    // A table without its editable frame is still found as a plain one.
    const table = vqTablefor(cell) ?? tableFor(cell);
    return table && cell ? { table, cell } : null;
  }

  override queryCommandEnabled(): boolean {
    return this.cell !== null;
  }
}

type Insert = (table: Element, index: number) => boolean;
type IndexOf = (cell: Cell, after: boolean) => number;

class InsertCommand extends StructureCommand {
  override readonly activeOnRangeOutsideOfEditor = false;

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
    // Only 'after' means behind the cell; a missing or other side inserts before it.
    const isInserted = this.insert(table, this.indexOf(cell, side === 'after'));
    // The selection has to be created again to fit the new grid, but none is started where there
    // was none.
    if (isInserted && isActive(table)) create(table, this.editor!.multirange);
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
    const parent = whole?.parentNode;
    if (!whole || !parent) return false;
    // Must be read while the table is still among its siblings. If it is child 1, the caret goes
    // to offset 1, where the next sibling stands after the deletion.
    const offset = [...parent.childNodes].indexOf(whole);
    clear();
    if (!deleteTable(whole)) return false;
    this.editor!.multirange.clear();
    const range = fromInfo({ container: parent, offset });
    // normalize may find no better place, and then the plain position in the parent serves.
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
   * A merged cell stands for each line that it covers: from column 1 to column 3 the length is 3,
   * and the indexes are 1, 2 and 3.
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
    // Read before clear() drops the selection. False means that none is active, and then the lines
    // of the cell itself are deleted.
    const selected = isActive(table) && (this.isColumn ? getColumnIndexes() : getRowIndexes());
    const parent = table.parentNode!;
    // Noted beforehand, since the table itself may be gone after the deletion.
    const offset = [...parent.childNodes].indexOf(table);
    clear();
    if (!this.remove(table, selected || this.indexes(cell))) return false;
    // The caret went with the cell that it was in.
    if (!cell.isConnected) {
      const range = fromInfo({ container: parent, offset });
      // If the table is still there, the caret goes to its first cell, otherwise to the place
      // where the table stood.
      const left = table.isConnected ? tableFor(table)?.rows[0]?.cells[0] : null;
      if (left) this.editor!.selectStart(left);
      else selectRange(normalize(range) ?? range);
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

  /**
   * Pending selections count for the two queries but not for the execution.
   */
  private cells(countsPending = false): Cell[] {
    if (isActive() || (countsPending && isPending())) return getCells();
    // Without an active cell, flat() leaves an empty list.
    return [getActiveCell() ?? []].flat();
  }

  override execCommandInternal(_: string, merges?: boolean | null): boolean {
    const { multirange } = this.editor!;
    const cells = this.cells();
    // clear() below would make this false, so it is kept for the choice at the end of a split.
    const wasSelected = isActive();
    const table = getActive();
    if (!table) return false;
    // Without a clear true or false the command toggles: it tries to merge first and splits only
    // if that is not possible. True never splits, and false never merges.
    const isOpen = merges === undefined || merges === null;
    if ((merges === true || isOpen) && mergeable(cells)) {
      clear();
      create(table, multirange, mergeCells(cells));
    } else if ((merges === false || isOpen) && unmergeable(cells)) {
      clear();
      const parts = splitCells(cells);
      // All parts are selected if the cell was selected before. If it only held the caret, no cell
      // selection is started.
      if (wasSelected) create(table, multirange, parts[0], parts.at(-1));
    } else return false;
    this.editor!.dispatchStyleChange(undefined, true);
    return true;
  }

  override queryCommandEnabled(): boolean {
    const cells = this.cells(true);
    return mergeable(cells) || unmergeable(cells);
  }

  override queryCommandValue(): boolean {
    const cells = this.cells(true);
    // True says that the command would split. Cells that can also be merged give false, just as
    // execution prefers merging.
    return unmergeable(cells) && !mergeable(cells);
  }
}

function outermostTable(node: Node | null | undefined): HTMLTableElement | null {
  let found = tableFor(node);
  // Each step begins at the parent, so that a table is not found again as its own outer table.
  for (let outer = tableFor(found?.parentNode); outer; outer = tableFor(outer.parentNode)) found = outer;
  return found;
}

/** Makes a table that was only shown one that can be edited. */
function migrateToVqTable(table: HTMLTableElement): boolean {
  // The caller passes the outermost table, so tables nested in it are flattened along with it.
  flatten(table);
  markCompatible(table, true);
  normalizeTables(table);
  const frame = attachAdornments(table);
  normalizeDOMPlacement(frame);
  // If the table itself comes back, no frame was put around it, and the command reports that
  // nothing was done.
  return frame !== table;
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
    // A range across two cells, or with one end outside of a cell, is reduced to its start before
    // it is saved and restored around the change.
    if (start !== end) range.collapse(true);
    return keepingSelection(range, () => migrateToVqTable(table));
  }

  override queryCommandEnabled(): boolean {
    const start = this.editor!.getRange()?.startContainer;
    // A table in a vq-table can be edited already, so the command is offered for plain ones only.
    return Boolean(cellOf(start) && !vqTablefor(start));
  }
}

/**
 * Only the cell around the node matters here, so offset 0 will do for either end of a range.
 */
const cellOf = (node: Node | null | undefined) =>
  node ? cellForStructureChange(fromInfo({ container: node, offset: 0 })) : null;
