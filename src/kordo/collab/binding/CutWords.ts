import { getState, type Transaction, type XmlText } from 'yjs';
import { addedIn, type Counts, deletedIn, isLive, type LetterId, lettersOfText } from '../moves/letters';
import type { MoveLedger } from '../moves/MoveLedger';

/** Letters of one text. */
interface Run {
  ids: LetterId[];
  text: string;
}

/** A single letter is typed again by chance. */
const leastLength = 2;

const runIn = (text: XmlText, counts: Counts): Run => {
  const letters = lettersOfText(text, counts);
  return {
    ids: letters.map(({ id }) => id),
    text: letters.map(letter => letter.text.replace('\u00a0', ' ')).join(''),
  };
};

/**
 * Knows where words went that this user has cut and pasted: others may comment on them, where they stood, without
 * knowing of it.
 */
export class CutWords {
  private cut: Run[] = [];
  private readonly pasted = new Map<LetterId, LetterId>();

  constructor(private readonly ledger: MoveLedger) {}

  /** Takes note of what a write of this page has cut or pasted. Answers the letters that are pasted, each with its source. */
  note(
    transaction: Transaction,
    textsBefore: () => Iterable<XmlText>,
    textsAfter: () => Iterable<XmlText>,
  ): [cut: LetterId, pasted: LetterId][] {
    const { ledger, pasted } = this;
    const { store, clientID } = transaction.doc;
    const isNew = addedIn(transaction);
    const pairs: [LetterId, LetterId][] = [];
    if (
      this.cut.length &&
      getState(store, clientID) >= (transaction.beforeState.get(clientID) ?? 0) + leastLength
    ) {
      for (const text of textsAfter()) {
        const added = runIn(text, item => isLive(item) && isNew(item));
        if (added.ids.length < leastLength) continue;
        this.cut = this.cut.filter(cut => {
          const start = added.text.indexOf(cut.text);
          if (start >= 0)
            for (const [i, id] of cut.ids.entries())
              pairs.push([ledger.originalOf(id), added.ids[start + i]]);
          return start < 0;
        });
      }
      for (const [cut, copy] of pairs) pasted.set(cut, copy);
    }
    if (transaction.deleteSet.clients.size) {
      const isCut = deletedIn(transaction);
      const cut = [...textsBefore()]
        .map(text => runIn(text, item => !isNew(item) && isCut(item)))
        .filter(({ ids }) => ids.length >= leastLength && ids.every(id => ledger.whereIs(id) === undefined));
      if (cut.length) this.cut = cut;
    }
    return pairs;
  }

  pairs(): [cut: LetterId, pasted: LetterId][] {
    return [...this.pasted];
  }

  /** The letter that was pasted for one that is gone. */
  successorOf(id: LetterId): LetterId | undefined {
    const { ledger, pasted } = this;
    const seen = new Set<LetterId>();
    for (let next = pasted.get(ledger.originalOf(id)); next !== undefined && !seen.has(next); ) {
      const now = ledger.whereIs(next);
      if (now !== undefined) return now;
      seen.add(next);
      next = pasted.get(ledger.originalOf(next));
    }
  }
}
