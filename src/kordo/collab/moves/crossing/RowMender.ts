import { getState, type Transaction } from 'yjs';
import { noteFragment } from '../../binding/sharedTypes';
import { mendingOrigin } from '../incoming';
import {
  type Counts,
  idOf,
  isAlive,
  isLive,
  itemOf,
  itemsOf,
  type LetterId,
  type Lines,
  letterId,
  parentOf,
  type SharedType,
  typeIn,
} from '../letters';
import type { MoveLedger } from '../MoveLedger';
import { Mover } from '../Mover';
import { recordWrite } from '../recordWrite';
import type { Move } from '../spans';
import { type awaitedCells, crossedRows } from './crossedRows';

/** Puts right what crossing changes have made of tables' rows and columns. */
export class RowMender {
  constructor(
    private readonly ledger: MoveLedger,
    private readonly lines: Lines,
    private readonly isOwn: (id: LetterId) => boolean,
  ) {}

  write(
    transaction: Transaction,
    rows: readonly (() => void)[],
    awaited: ReturnType<typeof awaitedCells> = [],
  ): void {
    const mover = new Mover(transaction, this.ledger, this.lines);
    mover.move.isMending = true;
    mover.move.isAnswer = rows.length > 0;
    for (const { from, to } of awaited) this.bringWords(mover, from, to);
    for (const write of rows) write();
    recordWrite(mover);
    mover.finish();
  }

  /** Rows whose writers knew so much of each other follow the columns that have changed since. */
  align(known: ReadonlyMap<number, number>, isTheirs: (row: LetterId) => boolean): boolean {
    const { ledger, lines } = this;
    const { doc } = ledger;
    const isUnknown = (client: number, clock: number) => clock >= (known.get(client) ?? 0);
    if (![...doc.store.clients.keys()].some(client => isUnknown(client, getState(doc.store, client) - 1)))
      return false;
    const isNew: Counts = ({ id }) => isUnknown(id.client, id.clock);
    const wasDeleted: Counts = ({ id, deleted }) =>
      deleted && ledger.deletersOf(letterId(id)).some(({ client, start }) => isUnknown(client, start));
    const tables = [...itemsOf(noteFragment(doc))].flatMap(item => {
      const type = isLive(item) && !isNew(item) ? typeIn(item) : undefined;
      return type && lines.nodeTypeOf(type)?.spec.tableRole === 'table' ? [type] : [];
    });
    const all = tables.flatMap(table => [...itemsOf(table)].flatMap(row => typeIn(row) ?? []));
    const changed: Transaction['changed'] = new Map(all.map(row => [row, new Set([null])]));
    const change = { changed, isNew, wasDeleted, isAnswer: ledger.isAnswer };
    const deletersOf = (id: LetterId) => ledger.deletersOf(id);
    const rows = crossedRows(change, lines, isTheirs, this.isDeletedElsewhere, ledger.columns, deletersOf);
    if (rows.length) doc.transact(transaction => this.write(transaction, rows), mendingOrigin);
    return rows.length > 0;
  }

  /** What this page has put beside its neighbours, while the words' own cell was missing, goes into that. */
  private bringWords(mover: Mover, from: SharedType, to: SharedType): void {
    const { ledger, lines } = this;
    const [place] = lines.within(to, isLive);
    const letters = lines
      .within(from, () => true)
      .flatMap(line => lines.letters(line, () => true))
      .flatMap(letter => {
        const id = ledger.whereIs(letter.id);
        if (id === undefined) return this.hasGoneWithColumn(letter.id) ? [letter] : [];
        const lineage = ledger.lineageOf(id);
        const moves = lineage
          .slice(0, lineage.indexOf(letter.id))
          .map(member => ledger.sourceOf(member)!.span.move);
        // Its neighbour may have been put elsewhere since, and taken it along.
        const isWaiting = moves.length > 0 && moves.every(({ isMending }) => isMending);
        return isWaiting ? [{ ...letter, id: lineage[0] }] : [];
      });
    if (!place || !letters.length) return;
    const standing = letters.filter(({ id }) => isAlive(ledger.doc, id));
    const left = new Map(
      standing.map(({ id }) => [lines.around(itemOf(ledger.doc, id)!)!, ledger.sourceOf(id)!.span.move]),
    );
    const { counts } = mover;
    if (standing.length < letters.length) mover.counts = () => true;
    mover.put(letters, { id: idOf(place), side: 'after' });
    mover.counts = counts;
    for (const [line, move] of left) {
      const isMade = (type: SharedType | undefined) =>
        move.hasMade(type) && !lines.nodeTypeOf(type)?.spec.tableRole;
      if (parentOf(line)!._length > 1) mover.prune(line, isMade);
    }
  }

  private cellAround(id: LetterId): SharedType | undefined {
    return this.lines.cellAround(itemOf(this.ledger.doc, id)?.parent as SharedType | undefined);
  }

  /**
   * This user has deleted a column and taken that back, while another moved a row: the letter's place is in that, which
   * had followed the column before it heard of the rest.
   */
  private hasGoneWithColumn(id: LetterId): boolean {
    const { ledger } = this;
    const family = ledger.isErased(id) ? [] : ledger.familyOf(id);
    const isBack = family.some(member => this.isOwn(member) && ledger.sourceOf(member)?.span.isReturn);
    return (
      isBack &&
      family.some(member => ledger.deletersAround(this.cellAround(member)).some(move => move.isAnswer))
    );
  }

  /** All that a cell holds was deleted by somebody where this user had taken it from. */
  readonly isDeletedElsewhere = (cell: SharedType): boolean => {
    const { ledger, lines } = this;
    const isDeleted = (id: LetterId) => {
      const source = this.cellAround(id);
      const deleters = source ? ledger.deletersOf(idOf(source)) : [];
      // What this user has taken from there is no loss, nor what others have, such as into a merged cell.
      const hasTaken = (move: Move) => ledger.copiesOf(id).some(({ span }) => span.move === move);
      return deleters.some(
        move => move.client !== ledger.doc.clientID && !move.isMending && move.hasSeen(id) && !hasTaken(move),
      );
    };
    return lines
      .within(cell, isLive)
      .flatMap(line => lines.letters(line, isLive))
      .every(({ id }) => ledger.lineageOf(id).some(member => member !== id && isDeleted(member)));
  };
}
