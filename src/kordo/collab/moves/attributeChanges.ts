import type { KordoNodeSpec } from '../../base/schema/specTypes';
import {
  type Counts,
  isGone,
  itemOf,
  type LetterId,
  type Lines,
  letterId,
  parentOf,
  type SharedType,
  typeIn,
} from './letters';
import type { MoveLedger, Span } from './MoveLedger';

type Attribute = [name: string, value: unknown];

/** Every page gives a block an id of its own. */
const isMeant = (name: string) => name !== 'blockId';

/**
 * A box that somebody ticks while another, not knowing of it, makes a list item of its line is a new box there, and so
 * is a block that is dragged. Answers what this user has done to the old ones, by the new ones.
 */
export function attributesLeftBehind(
  { doc }: MoveLedger,
  lines: Lines,
  spans: readonly Span[],
  counts: Counts,
  isOwn: (id: LetterId) => boolean,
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
        const changes = [...old._map].flatMap(([name, attribute]): Attribute[] => {
          const change = letterId(attribute.lastId);
          const isLost = isMeant(name) && name in attrs && counts(attribute);
          if (!isLost || !isOwn(change) || move.hasSeen(change)) return [];
          return [[name, attribute.content.getContent().at(-1)]];
        });
        if (changes.length) found.set(copy, changes);
        old = parentOf(old);
      }
    }
  }
  return found;
}
