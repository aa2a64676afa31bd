import { ContentString, findIndexSS, getState, Item, type Transaction, type XmlElement } from 'yjs';
import {
  isLive,
  itemOf,
  type Letter,
  type LetterId,
  type Lines,
  letterId,
  restoredAs,
  sharedId,
} from './letters';
import type { MoveLedger } from './MoveLedger';

const isText = (struct: unknown): struct is Item =>
  struct instanceof Item && !struct.deleted && struct.content instanceof ContentString;

/** The rest of a word, and the letter that it belongs behind. */
interface Parted {
  start: LetterId;
  rest: Letter[];
}

/**
 * Keeps together what this user types. Another page that types, or rescues its letters, behind a half-typed
 * word can't know that its writer has gone on meanwhile; that writer does.
 */
export class TypedWords {
  /** For a letter of this user's, the one that was last typed right behind it; both as they were typed. */
  private readonly next = new Map<LetterId, LetterId>();
  private readonly previous = new Map<LetterId, LetterId>();

  constructor(
    private readonly ledger: MoveLedger,
    private readonly lines: Lines,
  ) {}

  get isEmpty(): boolean {
    return !this.next.size;
  }

  /** Takes note of what a write of this page has added. */
  note({ doc: { store, clientID }, beforeState }: Transaction): void {
    const { ledger } = this;
    const start = beforeState.get(clientID) ?? 0;
    if (getState(store, clientID) === start) return;
    const own = store.clients.get(clientID)!;
    // The rest of the next line may have come along behind what was typed over the end of one.
    const texts = own.slice(findIndexSS(own, start)).filter(isText);
    const added = texts.filter(({ id }) => !ledger.sourceOf(letterId(id)));
    if (added.length !== 1) return;
    const [item] = added;
    const first = letterId(item.id);
    for (let id = first + 1; id < first + item.length && !ledger.sourceOf(id); id++) this.link(id - 1, id);
    let { left } = item;
    while (left && !isText(left as unknown)) left = left.left;
    const before = left && ledger.originalOf(letterId(left.lastId));
    if (before !== null && sharedId(before).client === clientID) this.link(before, first);
  }

  private link(letter: LetterId, follower: LetterId): void {
    this.next.set(letter, follower);
    this.previous.set(follower, letter);
  }

  /** The first word with a piece in this line that has come apart, though nobody meant it to. */
  partedIn(line: XmlElement): Parted | undefined {
    if (this.isEmpty) return;
    const { ledger, next, previous } = this;
    const typed = this.lines.letters(line, isLive).map(({ id }) => ledger.originalOf(id));
    for (const [i, id] of typed.entries()) {
      const [before, after] = [previous.get(id), next.get(id)];
      const isRest = before !== undefined && before !== typed[i - 1] && next.get(before) === id;
      const parted =
        (isRest && this.parted(before, id)) ||
        (after !== undefined && after !== typed[i + 1] && this.parted(id, after));
      if (parted) return parted;
    }
  }

  private parted(letter: LetterId, follower: LetterId): Parted | undefined {
    const { ledger, lines, next } = this;
    const [start, first] = [ledger.whereIs(letter), ledger.whereIs(follower)];
    if (start === undefined || first === undefined) return;
    const letters = lines.letters(lines.around(itemOf(ledger.doc, first)!)!, isLive);
    const from = letters.findIndex(({ id }) => id === first);
    const isBehind = letters.slice(0, from).some(({ id }) => id === start);
    if (from < 0 || letters[from - 1]?.id === start) return;
    if (this.wasCut(start, first) || (isBehind && !this.cameBetween(letters[from - 1].id, first))) return;
    const typedAt = (index: number) => ledger.originalOf(letters[index].id);
    let to = from + 1;
    while (to < letters.length && next.get(typedAt(to - 1)) === typedAt(to)) to++;
    return { start, rest: letters.slice(from, to) };
  }

  /** Somebody who saw both letters has moved one away from the other, as Enter does. */
  private wasCut(letter: LetterId, follower: LetterId): boolean {
    const { ledger } = this;
    const cuts = (moved: LetterId[], others: LetterId[], distance: number) =>
      moved.some(id => {
        const move = ledger.sourceOf(id)?.span.move;
        if (!move || move.isMending || !others.some(other => move.hasSeen(other))) return false;
        return !others.includes(id + distance);
      });
    const [letters, followers] = [ledger.lineageOf(letter), ledger.lineageOf(follower)];
    return cuts(letters, followers, 1) || cuts(followers, letters, -1);
  }

  /** Who types into a word, or moves something into it, with its rest before their eyes means it. */
  private cameBetween(stranger: LetterId, rest: LetterId): boolean {
    const { ledger } = this;
    const { doc } = ledger;
    const rests = ledger.lineageOf(rest);
    const spans = rests.map(id => ledger.sourceOf(id)?.span);
    // Back to where somebody put it: since then it was only rescued, or copied together with the rest.
    let isRescued = false;
    const put = ledger.lineageOf(stranger).find(id => {
      const span = ledger.sourceOf(id)?.span;
      isRescued ||= Boolean(span?.move.isMending);
      return !span || !(span.move.isMending || spans.includes(span));
    });
    const item = put === undefined ? undefined : itemOf(doc, put);
    const restItems = rests.map(id => itemOf(doc, id));
    if (!item || restItems.includes(item)) return false;
    // An item names what stood behind it when it was written. This user may have taken that out and back since.
    const next = item.rightOrigin && letterId(item.rightOrigin);
    const behind = next === null ? [] : [next, restoredAs(doc, next)].map(id => itemOf(doc, id));
    let wasThere = false;
    for (let { right } = item; right; right = right.right) {
      wasThere ||= behind.includes(right);
      if (restItems.includes(right)) return !wasThere;
    }
    return isRescued;
  }
}
