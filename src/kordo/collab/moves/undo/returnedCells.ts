/*
 * Keeps table rows and cells together while a history step is taken back. linkRows points deleted
 * rows and cells at live ones with the same cell names, through the redone field that Yjs follows
 * when it restores content. Later in the same undo, TakeBack calls bringCellsHome, then alignRows,
 * which picks one row as the model and has Grid bring others under its columns. A cell is moved by
 * copying and deleting it, so moveCell reports each letter's old and new id to the mover, whose
 * ledger the column and origin lookups here rely on.
 */
import { Item, isDeleted, iterateDeletedStructs, type Transaction, XmlElement } from 'yjs';
import { newBlockId } from '../../../base/views/blockId';
import { isListTouched } from '../../binding/columnHeads';
import { changedGrids, type GridRow, gridOf } from '../ColumnBook';
import { renewHeadList } from '../crossing/crossedHeads';
import {
  addedIn,
  attributesOf,
  cellName,
  deepCopy,
  idOf,
  indexOf,
  isGone,
  isLive,
  itemOf,
  itemsOf,
  type Letter,
  type LetterId,
  type Lines,
  letterId,
  parentOf,
  type SharedType,
  stoodBefore,
  typeIn,
} from '../letters';
import type { Mover } from '../Mover';
import { cellNameOf } from '../rehome';
import type { Move } from '../spans';
import type { Step } from './Step';

/**
 * The library brings a cell back into its own row, and knows no row that others have moved or brought back themselves.
 * Cells keep their names: they tell which row it is now.
 */
export function linkRows(transaction: Transaction, { deletions, insertions }: Step, lines: Lines): void {
  const roleOf = (type: SharedType | undefined) => lines.nodeTypeOf(type)?.spec.tableRole;
  const rows = new Set<SharedType>();
  iterateDeletedStructs(transaction, deletions, struct => {
    const type = typeIn(struct as Item);
    const row = roleOf(type) === 'cell' ? parentOf(type!) : type;
    // A deleted cell stands for its row, so a row counts even where the step deleted just a cell
    // of it. A row with redone set has a successor already and must not be linked again.
    if (row && roleOf(row) === 'row' && isGone(row) && !row._item!.redone) rows.add(row);
  });
  if (!rows.size) return;
  // What this step itself has put there goes, also where a later one has been taken back on it.
  const own = new Set<Item | undefined>();
  iterateDeletedStructs(transaction, insertions, struct => {
    let item = struct instanceof Item && typeIn(struct) ? struct : undefined;
    // An item may have been restored several times; the end of the redone chain is the one that
    // can stand in the table now.
    while (item?.redone) item = itemOf(transaction.doc, letterId(item.redone));
    own.add(item);
  });
  // A merged cell may have taken its name from another.
  const isRenamed = (cell: Item) => {
    // A name that this step wrote says nothing about where the cell came from, so such a cell
    // can't serve as a match.
    const name = typeIn(cell)!._map.get('blockId');
    return !!name && isDeleted(insertions, name.id);
  };
  const standing = new Map<SharedType, Map<string, Item>>();
  for (const row of rows) {
    const table = parentOf(row);
    if (!table || isGone(table)) continue;
    let cells = standing.get(table);
    // The index of live cells by name is built once per table and shared by its rows. If two cells
    // bear one name, the later one wins.
    if (!cells) {
      const all = [...itemsOf(table)].filter(isLive).flatMap(item => [...itemsOf(typeIn(item)!)]);
      const known = all.filter(cell => isLive(cell) && !isRenamed(cell));
      cells = new Map(known.map(cell => [cellName(cell), cell]));
      standing.set(table, cells);
    }
    for (const cell of itemsOf(row)) {
      const now = typeIn(cell) && cells.get(cellName(cell));
      const place = now && (now.parent as SharedType)._item!;
      // Linking to a cell or row of this step would tie the restored content to something that is
      // about to be taken out.
      if (!place || own.has(now) || own.has(place) || isDeleted(insertions, cell.id)) continue;
      // The first match decides for the whole row. If two old cells now stand in different rows,
      // the old row is linked to the first one's row, and the second cell gets no link, as its
      // match lies elsewhere.
      row._item!.redone ??= place.id;
      if (cell.deleted && !cell.redone && row._item!.redone === place.id) cell.redone = now.id;
    }
  }
}

function emptyCell(like: Item): XmlElement {
  const { typeInfo } = attributesOf(typeIn(like)!, isLive);
  const cell = new XmlElement('td');
  if (typeInfo) cell.setAttribute('typeInfo', typeInfo as string);
  cell.setAttribute('blockId', newBlockId());
  cell.insert(0, [new XmlElement('p')]);
  return cell;
}

/** One table after an undo, whose rows may stand under other columns than the rest by now. */
class Grid {
  constructor(
    private readonly mover: Mover,
    private readonly order: readonly number[],
    private readonly leading: GridRow,
  ) {}

  arrange({ row, cells }: GridRow): void {
    const { order, mover } = this;
    const { columns } = mover.ledger;
    const byColumn = new Map(cells.map(cell => [columns.columnOf(cell), cell]));
    // Two cells in one column collapse to one map entry: columns 1, 1, 2 give size 2 for 3 cells.
    // Then, or with an unknown column, no order can be told and the row stays as it is.
    if (byColumn.size < cells.length || byColumn.has(undefined)) return;
    for (const [column, cell] of byColumn)
      if (!order.includes(column!) && this.isNeedless(cell)) cell.delete(mover.transaction);
    // Live cells are read again in each round, because earlier rounds shift them. With order 3, 1,
    // 2 and a row holding 1, 2, the first round inserts an empty cell for 3, and the next two find
    // 1 and 2 in place. Cells of columns outside the order end up behind.
    for (const [i, column] of order.entries()) {
      const [at, cell] = [[...itemsOf(row)].filter(isLive)[i], byColumn.get(column)];
      if (at && at === cell) continue;
      if (cell) moveCell(mover, cell, row as XmlElement, i);
      else {
        // The order was read from the leading row, so its cell at the same index belongs to this
        // column and can lend its typeInfo.
        const copy = emptyCell(this.leading.cells[i]);
        (row as XmlElement).insert(i, [copy]);
        this.bringWords(copy, column, cells);
      }
    }
  }

  /** Where a row has lost a cell that its column has back, the words of that cell stand beside the table. */
  private bringWords(to: XmlElement, column: number, cells: readonly Item[]): void {
    const { mover } = this;
    const { ledger, lines } = mover;
    const names = new Set(cells.map(cellName));
    // Deleted rows are searched too: a row that shares a cell name with this one may be its
    // earlier self, and its deleted cell in this column tells which words belong here.
    const lost = [...itemsOf(parentOf(parentOf(to)!)!)]
      .map(row => (typeIn(row) ? [...itemsOf(typeIn(row)!)] : []))
      .filter(others => others.some(cell => typeIn(cell) && names.has(cellName(cell))))
      .flatMap(others => others.filter(cell => cell.deleted && ledger.columns.columnOf(cell) === column));
    const left = new Map<XmlElement, Move>();
    // Keyed by where the letter stands now, so that a letter reached through several deleted cells
    // is put once.
    const found = new Map<LetterId, Letter>();
    for (const cell of lost)
      for (const line of lines.within(typeIn(cell), () => true))
        for (const letter of lines.letters(line, () => true)) {
          const id = ledger.whereIs(letter.id);
          const span = id === undefined ? undefined : ledger.sourceOf(id)?.span;
          // Letters count here if a return or a mending move put them where they are; those that
          // somebody moved otherwise stay there.
          if (id === undefined || !(span?.isReturn || span?.move.isMending)) continue;
          const place = lines.around(itemOf(ledger.doc, id)!)!;
          if (cellNameOf(mover, place) === cellName(cell)) continue;
          found.set(id, { ...letter, id });
          left.set(place, span.move);
        }
    if (!found.size) return;
    mover.put([...found.values()], { id: idOf(lines.within(to, isLive)[0]), side: 'after' });
    for (const [line, move] of left) mover.prune(line, type => move.hasMade(type));
  }

  /** What others have deleted with its column is gone; what they never saw stays, behind all columns. */
  private isNeedless(cell: Item): boolean {
    const { ledger, lines } = this.mover;
    const { doc } = ledger;
    const isDeleted = (letter: LetterId, returned: ReadonlySet<number>) => {
      const source = lines.cellAround(itemOf(doc, letter)?.parent as SharedType | undefined);
      const deleters = source ? ledger.deletersOf(idOf(source)) : [];
      // A deletion counts if it came from another client, wasn't mending, had seen this letter and
      // wasn't taken back further along the lineage.
      return deleters.some(
        move =>
          move.client !== doc.clientID &&
          !move.isMending &&
          !returned.has(move.client) &&
          move.hasSeen(letter),
      );
    };
    const isUnwanted = ({ id }: Letter) => {
      /** Who has taken a deletion back since. */
      const returned = new Set<number>();
      // The lineage runs from the present letter back to its origin, so a return is met before the
      // older deletion that it cancels. If client 7 returned the letter, 7's earlier deletion no
      // longer counts, but one by client 9 still does. Checking before adding keeps a return from
      // affecting its own member.
      return ledger.lineageOf(id).some(member => {
        if (isDeleted(member, returned)) return true;
        const span = ledger.sourceOf(member)?.span;
        if (span?.isReturn) returned.add(span.move.client);
        return false;
      });
    };
    // A cell without letters passes as well, so an empty cell outside the order is deleted.
    return lines
      .within(typeIn(cell), isLive)
      .flatMap(line => lines.letters(line, isLive))
      .every(isUnwanted);
  }
}

function moveCell(mover: Mover, cell: Item, row: XmlElement, index: number): void {
  const { lines } = mover;
  const old = typeIn(cell) as XmlElement;
  const lettersOf = (type: SharedType) =>
    lines.within(type, isLive).flatMap(line => lines.letters(line, isLive));
  // Letters are listed before the deletion, as the live filter would find none afterwards. The
  // copy's letters are listed once it is inserted, when they have ids; both lists run in the same
  // order and pair up by index.
  const letters = lettersOf(old);
  const copy = deepCopy(old, isLive);
  // The index counts without the old cell. In arrange that cell stands to the right of its new
  // place, so removing it shifts nothing before that place.
  (cell.parent as XmlElement).delete(indexOf(cell), 1);
  row.insert(index, [copy]);
  for (const [i, { id }] of lettersOf(copy).entries()) mover.copied(letters[i].id, id);
}

/** Others have brought cells back into a row that this step had moved: they go home with it. */
export function bringCellsHome(mover: Mover, made: ReadonlySet<SharedType>): void {
  for (const row of made) {
    if (isGone(row) || mover.lines.nodeTypeOf(row)?.spec.tableRole !== 'row') continue;
    const cells = [...itemsOf(row)].filter(isLive);
    const others = cells.filter(cell => !made.has(typeIn(cell)!));
    // Without foreign cells there is nothing to move, and without cells of the step there is no
    // name to find the home row by.
    if (!others.length || others.length === cells.length) continue;
    const names = new Set(cells.filter(cell => !others.includes(cell)).map(cellName));
    const home = [...itemsOf(parentOf(row)!)]
      .flatMap(item => (isLive(item) && item !== row._item ? (typeIn(item) ?? []) : []))
      .find(other => [...itemsOf(other)].some(cell => isLive(cell) && names.has(cellName(cell))));
    // With no such row, the cells stay where they are. Otherwise they go to its end, and alignRows
    // deals with column order later.
    if (home)
      for (const cell of others) moveCell(mover, cell, home as XmlElement, (home as XmlElement).length);
  }
}

/** An empty cell may have stood for one that has come back. */
function dropDoubles({ transaction, lines, ledger }: Mover, cells: readonly Item[]): void {
  const kept = new Map<number, Item>();
  for (const cell of cells) {
    const column = ledger.columns.columnOf(cell);
    const other = column === undefined ? undefined : kept.get(column);
    // If both are blank, the later one goes. If neither is, both stay, and arrange then leaves the
    // row alone because of the doubled column.
    const blank = other && [cell, other].find(item => lines.isBlank(typeIn(item)!));
    blank?.delete(transaction);
    if (column !== undefined && blank !== cell) kept.set(column, cell);
  }
}

/**
 * Who takes a change of rows back knows nothing of what others have done to the columns since, and the other way round.
 * The rows follow the columns as they are then.
 */
export function alignRows(mover: Mover): void {
  const { transaction, lines, ledger } = mover;
  const isNew = addedIn(transaction);
  for (const table of changedGrids(transaction, lines)) {
    const before = gridOf(table, stoodBefore(transaction));
    if (!before?.length || !gridOf(table, isLive)) continue;
    const known = ledger.columns.learn(before);
    for (const { cells } of gridOf(table, isLive)!) dropDoubles(mover, cells);
    // Read again, since dropDoubles may just have deleted cells.
    const now = gridOf(table, isLive)!;
    const columnsIn = ({ cells }: GridRow) => cells.map(cell => ledger.columns.columnOf(cell));
    const isInOrder = (row: GridRow, order: readonly unknown[]) =>
      row.cells.length === order.length && columnsIn(row).every((column, i) => column === order[i]);
    // The last cells of a row may be missing.
    const inStep = new Set(
      before.filter(row => columnsIn(row).every((column, i) => column === known[i])).map(({ row }) => row),
    );
    // Rows that matched the known columns before the transaction, as far as they reached, and
    // still stand. With columns 1, 2, 3 known, a row of 1, 2 qualifies, but one of 1, 3 doesn't.
    const standing = now.filter(({ row }) => inStep.has(row));
    const changesIn = ({ row, cells }: GridRow) => {
      const were = before.find(other => other.row === row)!.cells;
      return cells.filter(isNew).length + were.filter(cell => cell.deleted).length;
    };
    // The row with the most cells added or deleted shows best what the undo did to the columns. On
    // a tie the upper row leads, as the sort is stable.
    const [leading] = [...standing].sort((a, b) => changesIn(b) - changesIn(a));
    if (!leading) continue;
    const order = columnsIn(leading);
    // An unknown or doubled column in the leading row can't serve as an order, so the whole table
    // is left unarranged.
    if (order.includes(undefined) || new Set(order).size < order.length) continue;
    const grid = new Grid(mover, order as number[], leading);
    for (const row of now)
      if (row !== leading && (isNew(row.row._item!) || inStep.has(row.row)) && !isInOrder(row, order))
        grid.arrange(row);
  }
  // This covers changed tables that the loop above skipped, too. The keys are names of changed
  // attributes, with null for a change among the children.
  for (const [table, keys] of transaction.changed as Map<SharedType, Set<string | null>>)
    if (table instanceof XmlElement && !isGone(table) && lines.nodeTypeOf(table)?.spec.tableRole === 'table')
      renewHeadList(table, isListTouched(table, keys));
}
