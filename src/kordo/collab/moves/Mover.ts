import type { NodeType } from 'prosemirror-model';
import {
  getState,
  Item,
  iterateDeletedStructs,
  mergeDeleteSets,
  type Transaction,
  XmlElement,
  type XmlFragment,
  XmlText,
} from 'yjs';
import { fitsIntoCode } from '../../base/blocks/blockLines';
import { hasRole } from '../../base/schema/nodeRoles';
import {
  addedIn,
  asLetter,
  attributesOf,
  type Counts,
  deepCopy,
  emptyCopy,
  eraseLetters,
  idOf,
  indexOf,
  isAlive,
  isGone,
  isLive,
  itemOf,
  itemsOf,
  type Letter,
  type LetterId,
  type Lines,
  letterId,
  lettersOfText,
  parentOf,
  runsOf,
  type SharedType,
  sharedId,
  typeIn,
} from './letters';
import type { MoveLedger } from './MoveLedger';
import { type Lock, Move, type Span } from './spans';

/** Beside a letter that stands in the note, or inside a line that is named by its own id. */
export interface Place {
  id: LetterId;
  side: 'before' | 'after';
}

/** Moves letters within one transaction, and leaves the record of it. */
export class Mover {
  readonly move: Move;
  readonly spans: Span[] = [];
  readonly locks: Lock[] = [];
  /** Blocks whose locks this move has taken back. */
  private readonly released: LetterId[] = [];
  /** Texts that an undo has formatted: others must be able to tell that it knew what it took away. */
  readonly formatted: XmlText[] = [];

  /** `counts` says which items belong to the letters that are put somewhere, deleted as they may be. */
  constructor(
    readonly transaction: Transaction,
    readonly ledger: MoveLedger,
    readonly lines: Lines,
    public counts: Counts = isLive,
  ) {
    const { clientID } = transaction.doc;
    this.move = new Move(clientID, transaction.beforeState.get(clientID) ?? 0);
  }

  copied(from: LetterId, to: LetterId, isReturn = false): void {
    const last = this.spans.at(-1);
    if (last?.isReturn === isReturn && last.from + last.length === from && last.to + last.length === to) {
      last.length++;
      this.ledger.add(last, last.length - 1);
      return;
    }
    const span = { from, to, length: 1, move: this.move, isReturn };
    this.spans.push(span);
    this.ledger.add(span);
  }

  /** A letter went into a locked block. */
  lock(letter: LetterId, block: LetterId): void {
    const last = this.locks.at(-1);
    if (last?.to === block && last.from + last.length === letter) {
      last.length++;
      this.ledger.addLock(last, last.length - 1);
      return;
    }
    const lock = { from: letter, to: block, length: 1, move: this.move, isReturn: false };
    this.locks.push(lock);
    this.ledger.addLock(lock);
  }

  release(block: LetterId): void {
    this.released.push(block);
    this.ledger.release(block);
  }

  /**
   * A locked block that went down with its line, or was taken out of it, stands where its text did, which has gone
   * from there.
   */
  bringLock({ to }: Lock, letter: LetterId, isBack = false): void {
    const { ledger, lines, counts } = this;
    const { doc } = ledger;
    const now = ledger.whereIs(to);
    const item = itemOf(doc, now ?? to);
    const element = item && typeIn(item);
    const line = lines.around(itemOf(doc, letter)!);
    // Records are outside input: they may name what never came.
    if (!item || !(element instanceof XmlElement) || !line || isGone(line)) return;
    const left = lines.around(item);
    const rescue = now === undefined ? undefined : ledger.sourceOf(now)?.span.move;
    const isRescued = rescue?.isMending && rescue.hasMade(left);
    if (now === undefined ? !ledger.isBuried(to) : !isBack || !(isRescued || left === line)) return;
    const letters = lines.letters(line, () => true);
    const at = letters.findIndex(({ id }) => id === letter);
    const before = letters.slice(0, at).findLast(({ id }) => isAlive(doc, id));
    const behind = letters.slice(at).find(({ id }) => isAlive(doc, id));
    const near = before ?? behind;
    if (now !== undefined && [before?.id, behind?.id].includes(now)) return;
    const side = near && near === behind ? 'before' : 'after';
    this.counts = () => true;
    this.put([asLetter(element)], { id: near?.id ?? idOf(line), side });
    this.counts = counts;
    if (isRescued && left) this.prune(left, type => rescue.hasMade(type));
  }

  /** A locked text, or a picture, in a line that is code now stands below that: code would lose it. */
  clearCode(): void {
    const { ledger, lines, spans } = this;
    const { doc } = ledger;
    const isCode = (type: SharedType | undefined) => hasRole(lines.nodeTypeOf(type), 'code');
    const lineOf = (id: LetterId) => {
      const item = itemOf(doc, id);
      return item && lines.around(item);
    };
    for (const line of new Set(spans.map(({ to }) => lineOf(to)))) {
      if (!line || isGone(line) || !isCode(line)) continue;
      for (const letter of lines.letters(line, isLive).reverse()) {
        const type = lines.nodeTypeOf(letter.element);
        if (!letter.element || !type || fitsIntoCode(type.create(attributesOf(letter.element, isLive))))
          continue;
        const home = ledger
          .lineageOf(letter.id)
          .map(lineOf)
          .find(home => home && !isCode(home));
        if (!home) continue;
        this.putInOwnLine([letter], home, line._item!, 'after');
        this.erase([letter.id]);
      }
    }
  }

  erase(ids: Iterable<LetterId>): void {
    eraseLetters(this.transaction, ids);
  }

  /** Puts letters at a place; those that still stand elsewhere leave there. */
  put(some: readonly Letter[], { id, side }: Place, isReturn = false): void {
    const letters = some.map(letter => ({ ...letter, id: this.latest(letter.id) }));
    this.erase(letters.filter(({ element }) => !element).map(letter => letter.id));
    const item = itemOf(this.transaction.doc, id)!;
    const line = this.lines.around(item)!;
    const after = Number(side === 'after');
    if (item.parent instanceof XmlText) {
      const offset = indexOf(item) + id - letterId(item.id) + after;
      this.putIntoText(letters, item.parent, offset, isReturn);
    } else {
      const index = typeIn(item) === line ? after * line.length : indexOf(item) + after;
      this.putAsChildren(letters, line, index, isReturn);
    }
    this.erase(letters.map(letter => letter.id));
  }

  /** An element that this move has put into a text has moved the letters behind it. */
  private latest(id: LetterId): LetterId {
    const copy = this.ledger.copiesOf(id).find(({ span }) => span.move === this.move);
    return copy ? this.latest(copy.id) : id;
  }

  private putIntoText(letters: readonly Letter[], text: XmlText, offset: number, isReturn: boolean): void {
    const end = letters.findIndex(({ element }) => element);
    const head = end < 0 ? letters : letters.slice(0, end);
    // An element parts the text.
    const tail = end < 0 ? [] : lettersOfText(text, isLive).slice(offset);
    if (tail.length) text.delete(offset, tail.length);
    this.write(head, text, offset, isReturn);
    if (end < 0) return;
    const line = text.parent as XmlElement;
    const behind = this.putAsChildren(letters.slice(end), line, indexOf(text._item!) + 1, isReturn);
    this.putAsChildren(tail, line, behind, false);
  }

  private write(letters: readonly Letter[], text: XmlText, offset: number, isReturn: boolean): void {
    const { store, clientID } = this.transaction.doc;
    const clock = getState(store, clientID);
    let at = offset;
    for (const { insert, attributes } of runsOf(letters)) {
      text.insert(at, insert, attributes);
      at += insert.length;
    }
    const isNew: Counts = ({ id }) => id.client === clientID && id.clock >= clock;
    lettersOfText(text, isNew).forEach(({ id }, i) => {
      this.copied(letters[i].id, id, isReturn);
    });
  }

  /** Answers the index behind them. */
  private putAsChildren(letters: readonly Letter[], line: XmlElement, start: number, isReturn: boolean) {
    let index = start;
    for (let i = 0; i < letters.length; ) {
      const { id, element } = letters[i];
      if (element) {
        const copy = deepCopy(element, this.counts);
        line.insert(index++, [copy]);
        this.copied(id, idOf(copy), isReturn);
        i++;
        continue;
      }
      const first = i;
      while (i < letters.length && !letters[i].element) i++;
      const left = index ? line.get(index - 1) : undefined;
      const text = left instanceof XmlText ? left : new XmlText();
      if (text !== left) line.insert(index++, [text]);
      this.write(letters.slice(first, i), text, text.length, isReturn);
    }
    return index;
  }

  /** Gives letters a line like the one they had, as near to an item as the schema lets it stand. */
  putInOwnLine(
    letters: readonly Letter[],
    old: XmlElement,
    near: Item,
    side: Place['side'],
    isReturn = false,
  ) {
    const { lines, counts } = this;
    const { topNodeType } = lines.schema;
    const takes = (parent: NodeType | undefined, child: SharedType | undefined) =>
      Boolean(parent?.contentMatch.matchType(lines.nodeTypeOf(child) ?? lines.schema.nodes.fallback));
    const holder = parentOf(old);
    // A line of a list item comes as an item.
    const isWrapped = holder instanceof XmlElement && !takes(topNodeType, holder);
    const wrapper = isWrapped && !lines.nodeTypeOf(holder)?.spec.tableRole ? holder : undefined;
    for (let item: Item | null = near; item; item = (item.parent as SharedType)._item) {
      const parent = item.parent as XmlFragment;
      if (isGone(parent)) continue;
      const type = parent._item ? lines.nodeTypeOf(parent) : topNodeType;
      if (wrapper && type === lines.nodeTypeOf(wrapper) && parent !== wrapper) continue;
      const wraps = wrapper && takes(type, wrapper);
      if (!wraps && !takes(type, old)) continue;
      const isLeaf = lines.isLeaf(old);
      const line = isLeaf ? deepCopy(old, counts) : emptyCopy(old, counts);
      const block = wraps ? emptyCopy(wrapper, counts) : line;
      if (wraps) block.insert(0, [line]);
      parent.insert(indexOf(item) + Number(side === 'after' && !item.deleted), [block]);
      if (isLeaf || !letters.length) this.copied(idOf(old), idOf(line), isReturn);
      else this.putAsChildren(letters, line, 0, isReturn);
      return;
    }
  }

  /** Deletes what a move has made around a line, as far as nothing stands in it. A row keeps its cells. */
  prune(line: XmlElement, isMade: (type: SharedType | undefined) => boolean): void {
    const made: SharedType[] = [];
    for (let type: SharedType | undefined = line; type && isMade(type); type = parentOf(type))
      made.unshift(type);
    for (const type of made) {
      if (this.lines.isBlank(type)) type._item!.delete(this.transaction);
      const role = this.lines.nodeTypeOf(type)?.spec.tableRole;
      if (isGone(type) || (role && role !== 'table')) return;
    }
  }

  /** The move is made by somebody who knows all that a client has written. */
  see(client: number): void {
    this.move.seen.set(client, getState(this.transaction.doc.store, client));
  }

  /** Leaves the record, if anything was moved or an element deleted. */
  finish(): void {
    const { transaction, move, spans, locks, released, formatted, lines } = this;
    const { doc } = transaction;
    if (!move.isMending) this.ledger.columns.follow(transaction, lines);
    const isNew = addedIn(transaction);
    const gone: SharedType[] = [];
    iterateDeletedStructs(transaction, mergeDeleteSets([transaction.deleteSet]), struct => {
      const type = struct instanceof Item && !isNew(struct) && typeIn(struct);
      if (type && !isGone(parentOf(type)!)) gone.push(type);
    });
    if (![gone, spans, locks, released, formatted].some(({ length }) => length) && !move.isAnswer) return;
    const lookThrough = (type: SharedType | undefined): void => {
      if (!type) return;
      this.see(sharedId(idOf(type)).client);
      for (const { id } of type._map.values()) this.see(id.client);
      for (const item of itemsOf(type)) {
        this.see(item.id.client);
        lookThrough(typeIn(item));
      }
    };
    // Who takes cells out of a row knows the others, and leaves them as they should be.
    for (const table of new Set(gone.map(type => parentOf(parentOf(type)!))))
      if (lines.nodeTypeOf(table)?.spec.tableRole === 'table')
        for (const { id } of itemsOf(table!)) this.see(id.client);
    const lineOf = (id: LetterId) => {
      const item = itemOf(doc, id);
      return item && lines.around(item);
    };
    const isHeading = (id: LetterId) => lines.nodeTypeOf(lineOf(id))?.name === 'h';
    move.isHeading = !move.isMending && spans.some(({ from, to }) => isHeading(to) && !isHeading(from));
    const sources = spans.map(({ from }) => lineOf(from));
    for (const type of new Set([...gone, ...sources, ...formatted])) lookThrough(type);
    move.seen.delete(move.client);
    this.ledger.writeRecord(transaction, move, spans, gone.map(idOf), locks, released);
  }
}
