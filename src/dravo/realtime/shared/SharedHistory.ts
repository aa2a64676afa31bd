import { Item, isDeleted, iterateDeletedStructs, Map as SharedMap, type Transaction, UndoManager } from 'yjs';
import { itemOf, type LetterId, letterId, sharedId } from '../../../common/collab/letterIds';
import { isEnd, type Run, type SharedText, type SharedUnit } from './SharedText';
import { stretchesOf } from './stretches';
import { hasTasksOfOthers, isTask } from './taskLists';

/** The origin of the changes that this user can take back. */
export const ownChange = Symbol('own change');

/** A pause in writing ends a step. */
const pause = 1000;

const mapIn = ({ content }: Item) => {
  const [stored] = content.getContent();
  return stored instanceof SharedMap ? stored : undefined;
};

/** The library leaves out what somebody else has changed of an object, or of a line's end, since it was deleted. */
function restoreEntries(old: Item, back: Item | undefined): void {
  const [before, now] = [mapIn(old), back && mapIn(back)];
  if (!before || !now) return;
  for (const [name, last] of before._map) {
    let entry: Item | null = last;
    while (entry && !entry.content.getContent().length) entry = entry.left;
    if (entry && !now.has(name)) now.set(name, entry.content.getContent().at(-1));
  }
}

/** It has no words: those before it are of a line whose own end somebody has deleted. */
const isRule = (end: Item) => /(^|,)hr /.test(String(mapIn(end)?.get('path')));

/** What stands in a line before its end. The line before may have lost its own to the running step. */
function wordsBefore(end: Item, lost?: ReadonlySet<Item>): Item[] {
  const words: Item[] = [];
  for (let { left } = end; left && !lost?.has(left) && (left.deleted || !isEnd(left)); left = left.left)
    if (!left.deleted) words.push(left);
  return words;
}

type Deletions = Transaction['deleteSet'];

/** Nor does it bring back a value that two people have changed at once: the object would have none, and be gone. */
function restoreValue({ parent, parentSub, left }: Item, insertions: Deletions, deletions: Deletions): void {
  if (parentSub === null || !(parent instanceof SharedMap)) return;
  if (parent.has(parentSub) || parent._item?.deleted) return;
  let last = left;
  while (last && (!isDeleted(deletions, last.id) || isDeleted(insertions, last.id))) last = last.left;
  if (last) parent.set(parentSub, last.content.getContent().at(-1));
}

/** This user's steps in a shared note, each with the selection that it began with. */
export class SharedHistory<Selection> {
  /** The selection that the next step will bring back. */
  selection?: Selection;
  private readonly manager: UndoManager;
  /** Ends that an undo has brought back between words that stood in one line without them. */
  private readonly splitting = new WeakSet<Item>();
  /** What the running step brings back where it was, as the line that a drag had moved. */
  private readonly returning = new Set<LetterId>();
  /** The ends that the running step takes away. */
  private readonly leaving = new Set<Item>();
  /** Others write in the table, row or column that the running step would take away. */
  private isTableUsed = false;

  constructor(private readonly text: SharedText) {
    this.manager = new UndoManager([text.units, text.looks, text.formats.changes], {
      trackedOrigins: new Set([ownChange]),
      captureTimeout: pause,
      deleteFilter: item => {
        const mayGo = this.mayGo(item);
        if (mayGo && item.parent === text.units && isEnd(item)) this.leaving.add(item);
        return mayGo;
      },
    });
    this.manager.on('stack-item-added', ({ stackItem }) => stackItem.meta.set('selection', this.selection));
  }

  endStep(): void {
    this.manager.stopCapturing();
  }

  can(direction: 'undo' | 'redo'): boolean {
    return direction === 'undo' ? this.manager.canUndo() : this.manager.canRedo();
  }

  /** Null when there is no such step. */
  step(direction: 'undo' | 'redo'): { selection?: Selection } | null {
    const { manager, text } = this;
    const running = direction === 'undo' ? 'undoing' : 'redoing';
    try {
      // In one change, or others would draw what has come back before they know what it is.
      const step = text.doc.transact(transaction => {
        const next = manager[`${direction}Stack`].at(-1);
        this.isTableUsed = false;
        this.leaving.clear();
        this.noteReturning(transaction, next?.deletions);
        this.isTableUsed = next !== undefined && this.isWrittenInTable(next.insertions);
        const isMoved = direction === 'undo' && next && this.takeBackMoved(next);
        const taken = isMoved ? next : manager[direction]();
        if (taken && this.recordReturns(transaction, taken.deletions))
          this.closeWords(transaction, taken.insertions);
        if (taken) this.recordRemovals(transaction, taken.insertions, taken.deletions);
        // The manager files a change when it ends, by what it is doing then.
        manager[running] = true;
        return taken;
      }, manager);
      return step && { selection: step.meta.get('selection') };
    } finally {
      manager[running] = false;
    }
  }

  private noteReturning(transaction: Transaction, deletions: Deletions | undefined): void {
    this.returning.clear();
    if (!deletions) return;
    iterateDeletedStructs(transaction, deletions, item => {
      if (item instanceof Item && mapIn(item)) this.returning.add(this.text.originOf(letterId(item.id)));
    });
  }

  private isWrittenInTable(insertions: Deletions): boolean {
    const { text } = this;
    const isTaken = (id: LetterId) => isDeleted(insertions, sharedId(id));
    return text
      .read()
      .units.some(
        ({ id, origin, path }) =>
          path.some(({ tag }) => tag === 'td') &&
          (isTaken(id) || isTaken(origin)) &&
          !this.mayGo(itemOf(text.doc, id)!),
      );
  }

  /**
   * Since this user wrote it, it may have been moved, or deleted and brought back by somebody else. The library knows
   * nothing of that, and would go on to the step before. True: there was such a thing, and the step is taken back.
   */
  private takeBackMoved({ insertions }: { insertions: Deletions }): boolean {
    const { text, manager } = this;
    const isMoved = ({ id, origin }: SharedUnit) =>
      id !== origin && isDeleted(insertions, sharedId(origin)) && this.mayGo(itemOf(text.doc, id)!);
    const moved = text.read().units.filter(isMoved);
    if (!moved.length) return false;
    const earlier = manager.undoStack.splice(0, manager.undoStack.length - 1);
    manager.undo();
    manager.undoStack.unshift(...earlier);
    text.erase(moved.map(({ id }) => id));
    return true;
  }

  /** True: the step has brought back letters or lines. */
  private recordReturns(transaction: Transaction, deletions: Deletions): boolean {
    const { text } = this;
    const { beforeState: before } = transaction;
    const returns: unknown[] = [];
    iterateDeletedStructs(transaction, deletions, item => {
      if (!(item instanceof Item) || !item.redone || item.parent !== text.units) return;
      const back = itemOf(text.doc, letterId(item.redone));
      restoreEntries(item, back);
      if (back && isEnd(back) && wordsBefore(back).some(({ id }) => id.clock < (before.get(id.client) ?? 0)))
        this.splitting.add(back);
      let { clock } = item.redone;
      const origins = Array.from({ length: item.length }, (_, i) => text.originOf(letterId(item.id) + i));
      for (const stretch of stretchesOf(origins)) {
        returns.push([stretch, [item.redone.client, clock, stretch[2]]]);
        clock += stretch[2];
      }
    });
    if (returns.length) text.returns.push(returns);
    text.readReturns();
    return returns.length > 0;
  }

  /** A new word stands amid the old one: what others have written behind it would part that once it is back. */
  private closeWords(transaction: Transaction, insertions: Deletions): void {
    const { text } = this;
    const { units } = text.read();
    const isOfStep = (id: LetterId) => {
      const { client, clock } = sharedId(id);
      return clock >= (transaction.beforeState.get(client) ?? 0);
    };
    const isBack = (unit: SharedUnit | undefined) =>
      unit?.kind === 'letter' && unit.id !== unit.origin && isOfStep(unit.id);
    const behindNew = new Set<Item | undefined>();
    /** What somebody has brought back belongs where it was first written. */
    const isBehindNew = (id: LetterId) => {
      const written = itemOf(text.doc, text.originOf(id));
      let item = written;
      while (item?.origin && !behindNew.has(item) && !isDeleted(insertions, item.origin))
        item = itemOf(text.doc, letterId(item.origin));
      if (item?.origin) behindNew.add(written);
      return behindNew.has(written);
    };
    /** Letters that were deleted there before may come back, too, and would stand behind those that have moved. */
    const lacksLetters = (first: SharedUnit, last: SharedUnit) => {
      const end = itemOf(text.doc, last.id);
      for (let item = itemOf(text.doc, first.id); item && item !== end; item = item.right ?? undefined) {
        const id = letterId(item.id);
        const isGone = item.deleted && !item.redone && !isOfStep(id) && !isDeleted(insertions, item.id);
        if (isGone && !isBehindNew(id)) return true;
      }
      return false;
    };
    const runs: Run[] = [];
    for (let i = 0; i < units.length; i++) {
      if (!isBack(units[i]) || isBack(units[i + 1])) continue;
      const behind = units[i];
      let from = i + 1;
      while (from < units.length && !isOfStep(units[from].id) && isBehindNew(units[from].id)) from++;
      let to = from;
      while (isBack(units[to])) to++;
      if (to > from && !lacksLetters(behind, units[to - 1]))
        runs.push({ beside: behind.id, step: 1, units: units.slice(from, to) });
      i = to - 1;
    }
    // What has come together may be parted further on.
    if (text.moveRuns(runs)) this.closeWords(transaction, insertions);
  }

  private recordRemovals(transaction: Transaction, insertions: Deletions, deletions: Deletions): void {
    const ends: LetterId[] = [];
    iterateDeletedStructs(transaction, insertions, item => {
      if (!(item instanceof Item) || !item.deleted) return;
      restoreValue(item, insertions, deletions);
      if (item.parent === this.text.units && isEnd(item)) ends.push(letterId(item.id));
    });
    this.text.noteRemovals(ends);
  }

  destroy(): void {
    this.manager.destroy();
  }

  private holdsOthersTasks(item: Item): boolean {
    const stored = mapIn(item);
    return stored !== undefined && hasTasksOfOthers(stored, this.text.doc.clientID);
  }

  /** A line that this user began stays while others' words are in it; they would run into the next one. */
  private mayGo(item: Item): boolean {
    const { units, doc } = this.text;
    // What an end or an object is made with goes when that goes; but of a list that others write in, one's own tasks go.
    if (item.parent instanceof SharedMap && item.parent._item) return item.left !== null || isTask(item);
    if (item.parent !== units) return true;
    if (this.holdsOthersTasks(item)) return false;
    // With some of its cells gone, the others would stand in wrong columns, and the words before it in a cell.
    if (this.isTableUsed && isEnd(item)) return false;
    if (!mapIn(item)?.get('opens')) return true;
    if (isRule(item) || this.returning.has(this.text.originOf(letterId(item.id)))) return true;
    if (this.manager.redoing && this.splitting.has(item)) return true;
    return wordsBefore(item, this.leaving).every(
      word => word.id.client === doc.clientID && !this.holdsOthersTasks(word),
    );
  }
}
