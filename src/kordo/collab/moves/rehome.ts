import type { XmlElement } from 'yjs';
import {
  asLetter,
  attributesOf,
  type Counts,
  idOf,
  isAlive,
  isGone,
  itemOf,
  type Letter,
  type LetterId,
  type Lines,
  parentOf,
  type SharedType,
} from './letters';
import type { MoveLedger } from './MoveLedger';
import type { Mover, Place } from './Mover';
import type { Move } from './spans';

/** Where a letter stands now, if anywhere. */
export type WhereIs = (id: LetterId) => LetterId | undefined;

/** Where the nearest of the letters before an index stands now, or else of those from there on. */
export function placeAmong(
  letters: readonly { id: LetterId }[],
  index: number,
  whereIs: WhereIs,
): Place | undefined {
  for (let i = index - 1; i >= 0; i--) {
    const id = whereIs(letters[i].id);
    if (id !== undefined) return { id, side: 'after' };
  }
  for (let i = index; i < letters.length; i++) {
    const id = whereIs(letters[i].id);
    if (id !== undefined) return { id, side: 'before' };
  }
}

/** The same for a place in a line; an empty line may have a successor of its own. */
export function placeInLine(line: XmlElement, letters: readonly Letter[], index: number, whereIs: WhereIs) {
  return placeAmong(letters, index, whereIs) ?? placeAmong([{ id: idOf(line) }], 1, whereIs);
}

export function cellNameOf({ lines }: Mover, line: SharedType | undefined): unknown {
  const cell = lines.cellAround(line);
  return cell && attributesOf(cell, () => true).blockId;
}

/** Who moves a column and who moves a row have both moved the cell where they cross: its words stay in it. */
function placeInMovedCell(mover: Mover, line: XmlElement, { id }: Letter): Place | undefined {
  const { ledger, lines } = mover;
  const name = cellNameOf(mover, line);
  const copy = ledger.familyOf(id).find(other => other !== id && isAlive(ledger.doc, other));
  if (name && copy !== undefined && cellNameOf(mover, lines.around(itemOf(ledger.doc, copy)!)) === name)
    return { id: copy, side: 'before' };
}

/** Where a line went whose text this user had deleted, or written over, while another moved it. */
export function placeInMovedLine(
  ledger: MoveLedger,
  lines: Lines,
  line: XmlElement,
  isUnseenBy: (move: Move) => boolean = () => true,
): Place | undefined {
  for (const { id } of lines.letters(line, () => true))
    for (const copy of ledger.copiesOf(id).filter(({ span }) => isUnseenBy(span.move)))
      for (const latest of ledger.descendantsOf(copy.id)) {
        // Of what was deleted before the note was shared nothing is left.
        const item = itemOf(ledger.doc, latest);
        const home = item && lines.around(item);
        if (home && !isGone(home)) return { id: idOf(home), side: 'after' };
      }
}

/**
 * Gives deleted letters of a line a place beside their neighbours, wherever those have gone. A line without letters may
 * be lost itself: somebody is about to write in it.
 */
export function rehome(
  mover: Mover,
  line: XmlElement,
  letters: readonly Letter[],
  isLost: (letter: Letter) => boolean,
  whereIs: WhereIs,
  isReturn = false,
): void {
  const putInOwnLine = (run: readonly Letter[]) => {
    const { item, side } = neighbourLine(mover, line, whereIs);
    mover.putInOwnLine(run, line, item, side, isReturn);
  };
  if (!letters.length && isLost(asLetter(line))) putInOwnLine([]);
  const lost = letters.map(isLost);
  for (let end = 0, start = lost.indexOf(true); start >= 0; start = lost.indexOf(true, end)) {
    for (end = start; lost[end]; ) end++;
    const run = letters.slice(start, end);
    const others = [...letters.slice(0, start), ...letters.slice(end)];
    const place = mover.lines.isLeaf(line)
      ? undefined
      : (placeInLine(line, others, start, whereIs) ??
        placeInMovedCell(mover, line, run[0]) ??
        placeInMovedLine(mover.ledger, mover.lines, line, move => isReturn || !move.hasSeen(run[0].id)));
    if (place) mover.put(run, place, isReturn);
    else putInOwnLine(run);
  }
}

/** Where the lines that were deleted together with one have gone; else the place that they have left. */
function neighbourLine({ lines, counts, transaction }: Mover, line: XmlElement, whereIs: WhereIs) {
  let block: SharedType = line;
  while (isGone(parentOf(block)!)) block = parentOf(block)!;
  const isThere: Counts = item => counts(item) || item === line._item || item === block._item;
  const all = lines.within(block, isThere);
  const at = all.indexOf(line);
  const lettersOf = (other: XmlElement) => [{ id: idOf(other) }, ...lines.letters(other, counts)];
  // The nearest is mostly beside it: a table's thousand cells may be asked about one by one.
  let place: Place | undefined;
  for (let i = at - 1; i >= 0 && !place; i--) {
    const letters = lettersOf(all[i]);
    place = placeAmong(letters, letters.length, whereIs);
  }
  for (let i = at + 1; i < all.length && !place; i++) place = placeAmong(lettersOf(all[i]), 0, whereIs);
  const near = place && lines.around(itemOf(transaction.doc, place.id)!);
  return { item: (near ?? line)._item!, side: place?.side ?? 'after' };
}

/**
 * Sends letters that still stand in a line after a neighbour that has moved away from it. `isLeftBehind` says
 * whether a letter belongs with that neighbour; of those, `mayMove` picks. Answers whether any has moved.
 */
export function follow(
  mover: Mover,
  letters: readonly Letter[],
  isLeftBehind: (letter: LetterId, by: LetterId) => boolean,
  mayMove: (letter: LetterId) => boolean,
): boolean {
  const { doc } = mover.transaction;
  const runs: { run: Letter[]; leader: LetterId; side: Place['side'] }[] = [];
  let leader: LetterId | undefined;
  /** What stands before the first letter that has moved. */
  let leading: Letter[] | undefined = [];
  for (const letter of letters) {
    const { id } = letter;
    if (!isAlive(doc, id)) {
      if (mover.ledger.whereIs(id) === undefined) continue;
      leader = id;
      if (leading?.length && leading.every(other => isLeftBehind(other.id, id)))
        runs.push({ run: leading.filter(other => mayMove(other.id)), leader, side: 'before' });
      leading = undefined;
    } else if (leading) leading.push(letter);
    else if (leader === undefined || !isLeftBehind(id, leader)) leader = undefined;
    else if (mayMove(id)) {
      const last = runs.at(-1);
      if (last?.leader === leader && last.side === 'after') last.run.push(letter);
      else runs.push({ run: [letter], leader, side: 'after' });
    }
  }
  // Two pages that each put their words where they stand already would answer each other for ever.
  const standing = letters.map(({ id }) => id).filter(id => isAlive(doc, id));
  const isInPlace = ({ run, leader, side }: (typeof runs)[number]) => {
    const now = standing.indexOf(mover.ledger.whereIs(leader)!);
    const between =
      side === 'before'
        ? standing.slice(standing.indexOf(run[0].id), Math.max(now, 0))
        : standing.slice(now + 1, standing.indexOf(run.at(-1)!.id) + 1);
    return now >= 0 && between.length > 0 && between.every(id => isLeftBehind(id, leader));
  };
  const moving = runs.filter(found => found.run.length && !isInPlace(found));
  for (const { run, leader, side } of moving) {
    const id = mover.ledger.whereIs(leader);
    if (id !== undefined) mover.put(run, { id, side });
  }
  return moving.length > 0;
}
