import type { Item } from 'yjs';
import type { KordoNodeSpec } from '../../../base/schema/specTypes';
import {
  type Counts,
  isGone,
  itemOf,
  type Lines,
  letterId,
  parentOf,
  type SharedType,
  typeIn,
} from '../letters';
import type { MoveLedger } from '../MoveLedger';
import type { Span } from '../spans';

type Attribute = [name: string, value: unknown];

/** Every page gives a block an id of its own. */
const isMeant = (name: string) => name !== 'blockId';

/**
 * A box that somebody ticks while another, not knowing of it, makes a list item of its line is a new box there, and so
 * is a block that is dragged. Answers what has been done to the old ones, by the new ones, as far as it is this page's to
 * answer for: `isAnswered` also hears whether the new one has been changed since.
 */
export function attributesLeftBehind(
  { doc }: MoveLedger,
  lines: Lines,
  spans: readonly Span[],
  counts: Counts,
  isAnswered: (change: Item, isChanged: boolean) => boolean,
): Map<SharedType, Attribute[]> {
  const found = new Map<SharedType, Attribute[]>();
  const seen = new Set<SharedType>();
  for (const { from, to, length, move } of spans) {
    for (let id = from; id < from + length; ) {
      const [item, copied] = [itemOf(doc, id), itemOf(doc, to + id - from)];
      if (!item || !copied) break;
      id = letterId(item.id) + item.length;
      let old = typeIn(item) ?? (item.parent as SharedType | undefined);
      let copy = typeIn(copied) ?? (copied.parent as SharedType | undefined);
      for (; old && copy && isGone(old) && move.hasMade(copy) && !seen.has(copy); copy = parentOf(copy)) {
        seen.add(copy);
        const attrs = (lines.nodeTypeOf(copy)?.spec as KordoNodeSpec | undefined)?.attrs ?? {};
        const { _map: now } = copy;
        const changes = [...old._map].flatMap(([name, attribute]): Attribute[] => {
          const isLost = isMeant(name) && name in attrs && counts(attribute);
          if (!isLost || move.hasSeen(letterId(attribute.lastId))) return [];
          const isChanged = now.has(name) && !move.hasWritten(now.get(name)!);
          return isAnswered(attribute, isChanged) ? [[name, attribute.content.getContent().at(-1)]] : [];
        });
        // It was moved more than once.
        changes.unshift(...(found.get(old) ?? []));
        if (changes.length) found.set(copy, changes);
        old = parentOf(old);
      }
    }
  }
  return found;
}
