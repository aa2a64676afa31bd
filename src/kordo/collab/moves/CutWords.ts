import type { Transaction, XmlText } from 'yjs';
import { addedIn, type Counts, deletedIn, isLive, type LetterId, lettersOfText } from './letters';
import type { MoveLedger } from './MoveLedger';

/** Letters of one text. */
interface Run {
  ids: LetterId[];
  text: string;
}

/** Who copies a word, and deletes it, has cut it too; a single letter is only deleted. */
const leastDeleted = 2;

/** Other things may be deleted before the word is pasted. */
const mostCuts = 10;

/** What was only moved, as the rest of a line is behind a word that is cut or pasted, is no part of that. */
const runIn = (text: XmlText, counts: Counts, isMoved: (id: LetterId) => boolean): Run => {
  const letters = lettersOfText(text, counts).filter(({ id }) => !isMoved(id));
  return {
    ids: letters.map(({ id }) => id),
    text: letters.map(letter => letter.text.replace('\u00a0', ' ')).join(''),
  };
};

/** Nothing else came with what was cut: another text may hold the same word by chance. */
function isWhole({ text }: Run, cut: readonly Run[]): boolean {
  let pasted = text;
  for (const run of cut) pasted = pasted.replace(run.text, '');
  return !pasted.trim();
}

/**
 * Knows where words went that this user has cut and pasted: others may comment on them, where they stood, without
 * knowing of it.
 */
export class CutWords {
  /** What was deleted, the last first. */
  private cuts: Run[][] = [];
  /** Letters that were cut, each with all that were pasted for it: the first one first. */
  private readonly same = new Map<LetterId, Set<LetterId>>();

  constructor(private readonly ledger: MoveLedger) {}

  /** Takes note of what a write of this page has cut or pasted. Answers the letters that are pasted, each with its source. */
  note(
    transaction: Transaction,
    textsBefore: () => Iterable<XmlText>,
    textsAfter: () => Iterable<XmlText>,
    isByClipboard = false,
  ): [cut: LetterId, pasted: LetterId][] {
    const { ledger } = this;
    const isNew = addedIn(transaction);
    const pairs: [LetterId, LetterId][] = [];
    // Who writes a deleted word again means another one.
    if (isByClipboard && this.cuts.length) {
      for (const text of textsAfter()) {
        const added = runIn(
          text,
          item => isLive(item) && isNew(item),
          id => ledger.sourceOf(id)?.span.isReturn === false,
        );
        for (const { ids, text } of this.cuts.filter(cut => isWhole(added, cut)).flat()) {
          const start = added.text.indexOf(text);
          if (start < 0 || this.same.has(added.ids[start]) || !this.isWanted(ids)) continue;
          for (const [i, id] of ids.entries()) {
            const pair: [LetterId, LetterId] = [ledger.originalOf(id), added.ids[start + i]];
            this.join(...pair);
            pairs.push(pair);
          }
        }
      }
    }
    if (transaction.deleteSet.clients.size) {
      const isCut = deletedIn(transaction);
      const leastLength = isByClipboard ? 1 : leastDeleted;
      const cut = [...textsBefore()]
        .map(text =>
          runIn(
            text,
            item => !isNew(item) && isCut(item),
            id => ledger.whereIs(id) !== undefined,
          ),
        )
        .filter(({ ids }) => ids.length >= leastLength)
        // A line may hold what a shorter one reads: the longer is looked for first.
        .sort((one, other) => other.ids.length - one.ids.length);
      if (cut.length) this.cuts = [cut, ...this.cuts.slice(0, mostCuts - 1)];
    }
    return pairs;
  }

  /** What stands in the note, or was locked since it was pasted, is only copied. */
  private isWanted(cut: readonly LetterId[]): boolean {
    const { ledger } = this;
    return cut.every(id => {
      const letters = this.sameAs(id);
      const isPasted = letters.length > 1;
      return letters.every(
        member => ledger.whereIs(member) === undefined && !(isPasted && ledger.lockOn(member)),
      );
    });
  }

  private join(cut: LetterId, pasted: LetterId): void {
    const letters = this.same.get(cut) ?? new Set([cut]);
    letters.add(pasted);
    for (const id of [cut, pasted]) this.same.set(id, letters);
  }

  /** A letter as it was first written, and what that was cut from or pasted as. */
  sameAs(id: LetterId): LetterId[] {
    const original = this.ledger.originalOf(id);
    return [...(this.same.get(original) ?? [original])];
  }

  pairs(): [cut: LetterId, pasted: LetterId][] {
    return [...this.same.keys()].flatMap(id => {
      const letters = this.sameAs(id);
      return letters.slice(letters.indexOf(id) + 1).map((pasted): [LetterId, LetterId] => [id, pasted]);
    });
  }

  /** The letter that was pasted for one that is gone, or that has come back since the paste was undone. */
  successorOf(id: LetterId): LetterId | undefined {
    const { ledger } = this;
    const original = ledger.originalOf(id);
    for (const other of this.sameAs(id)) {
      const now = other === original ? undefined : ledger.whereIs(other);
      if (now !== undefined) return now;
    }
  }
}
