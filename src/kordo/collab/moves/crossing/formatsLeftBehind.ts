/*
 * Gathers format changes by the user that the moves in the given spans had not seen. It first
 * groups those moves by the text that holds the letters or the user's own copies of them. Each
 * text is then read with and without the unseen formats, once for each own move out of it, and the
 * difference is kept per letter.
 */
import { XmlText } from 'yjs';
import { type FormatChanges, formatChangesIn, meantChanges } from '../formatChanges';
import { type Counts, itemOf, type LetterId, letterId } from '../letters';
import type { MoveLedger } from '../MoveLedger';
import type { Move, Span } from '../spans';

/** What this user did to the formats of letters while others, who hadn't seen it, moved those. */
export function formatsLeftBehind(
  ledger: MoveLedger,
  isOwn: (id: LetterId) => boolean,
  spans: readonly Span[],
  counts: Counts,
  isNews: Counts,
): FormatChanges {
  const changes: FormatChanges = new Map();
  const movesOf = new Map<XmlText, Set<Move>>();
  /** This user's own moves of letters out of a text, and into it. */
  const [takenBy, broughtBy] = [new Map<XmlText, Set<Move>>(), new Map<XmlText, Set<Move>>()];
  const note = (map: Map<XmlText, Set<Move>>, id: LetterId, move: Move) => {
    const text = itemOf(ledger.doc, id)?.parent;
    // Elements standing as letters have no text as parent and drop out here.
    if (text instanceof XmlText) map.set(text, (map.get(text) ?? new Set()).add(move));
  };
  for (const { from, length, move } of spans) {
    for (let id = from; id < from + length; ) {
      const item = itemOf(ledger.doc, id);
      if (!item) break;
      note(movesOf, id, move);
      for (const copy of ledger.copiesOf(id).filter(copy => isOwn(copy.id))) {
        note(movesOf, copy.id, move);
        note(takenBy, id, copy.span.move);
        note(broughtBy, copy.id, copy.span.move);
      }
      // Goes on by items: from letter 7 in an item of 4 that starts at 5, the next is 9.
      id = letterId(item.id) + item.length;
    }
  }
  const ownCopyOf = (id: LetterId) => ledger.copiesOf(id).find(copy => isOwn(copy.id));
  for (const [text, moves] of movesOf) {
    const [taken, brought] = [takenBy, broughtBy].map(map => [...(map.get(text) ?? [])]);
    // What an own move wrote along with its copies is no formatting by the user, so it doesn't
    // count.
    const isUnseen: Counts = item =>
      isOwn(letterId(item.id)) &&
      ![...moves].some(move => move.hasSeen(letterId(item.id))) &&
      !brought.some(move => move.hasWritten(item));
    const isMoved = (id: LetterId) =>
      [id, ledger.sourceOf(id)?.id ?? id].some(source =>
        ledger.copiesOf(source).some(({ span }) => moves.has(span.move)),
      );
    // What this user formatted after taking letters away was never on those.
    for (const own of [undefined, ...taken]) {
      const isThen: Counts = item =>
        counts(item) && (!own || !isOwn(letterId(item.id)) || own.hasSeen(letterId(item.id)));
      // Each letter is taken from one pass only: that of the own move that copied it, or the
      // undefined one if none did.
      for (const [id, change] of meantChanges(text, formatChangesIn(text, isThen, isUnseen), isNews))
        if (isMoved(id) && ownCopyOf(id)?.span.move === own) changes.set(id, change);
    }
  }
  return changes;
}
