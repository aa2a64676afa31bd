import { ContentFormat, type Item, type XmlText, type YTextEvent } from 'yjs';
import { deepEqual } from '../../../../common/data/deepEqual';
import type { FormatChanges } from '../../moves/formatChanges';
import { type Counts, isLive, itemsOf, type LetterId, letterId, lettersOfText } from '../../moves/letters';
import { commentsAttribute } from '../sharedMarks';

/** The letters that a change formats in one way: those between what its writer put before and behind them. */
function meantLetters(event: YTextEvent, key: string): Set<LetterId> {
  const meant = new Set<LetterId>();
  const open = new Set<number>();
  /** Who makes a format longer only moves its end. */
  let extended: LetterId[] | undefined;
  for (const item of itemsOf(event.target)) {
    // The library may have tidied up what stood before them already.
    if (item.deleted && !event.deletes(item)) continue;
    if (!(item.content instanceof ContentFormat)) {
      for (let i = 0; i < item.length; i++) {
        if (open.size) meant.add(letterId(item.id) + i);
        else extended?.push(letterId(item.id) + i);
      }
    } else if (item.content.key === key && !event.adds(item)) {
      if (item.deleted && !open.size) extended ??= [];
    } else if (item.content.key === key) {
      if (extended?.length && !item.deleted) for (const id of extended) meant.add(id);
      else if (item.deleted || !open.delete(item.id.client)) open.add(item.id.client);
      extended = undefined;
    }
  }
  return meant;
}

/** What gives letters the value that a format has there. */
function sourcesOf(text: XmlText, key: string, hasFormat: Counts): Map<LetterId, Item> {
  const sources = new Map<LetterId, Item>();
  let source: Item | undefined;
  for (const item of itemsOf(text)) {
    if (item.content instanceof ContentFormat) {
      if (item.content.key === key && hasFormat(item)) source = item;
    } else if (source) for (let i = 0; i < item.length; i++) sources.set(letterId(item.id) + i, source);
  }
  return sources;
}

/**
 * Where a format ends, the library says so for all that follows: of two who format words that touch or overlap, one
 * takes the other's format away without having seen it. Answers what those letters had.
 */
export function lostFormats(
  events: readonly YTextEvent[],
  wasThere: Counts,
  hadSeen: (written: Item, other: Item) => boolean,
): FormatChanges {
  const lost: FormatChanges = new Map();
  for (const event of events) {
    const text = event.target as XmlText;
    const keys = new Set<string>();
    for (const item of itemsOf(text))
      if (item.content instanceof ContentFormat && !item.deleted && event.adds(item))
        keys.add(item.content.key);
    keys.delete(commentsAttribute);
    if (!keys.size) continue;
    const formatsOf = (hasFormat: Counts) =>
      new Map(lettersOfText(text, isLive, hasFormat).map(({ id, formats }) => [id, formats]));
    const now = formatsOf(isLive);
    // Who takes a format away on purpose deletes it, or says so before the letters.
    const withDeleted = formatsOf(item => isLive(item) || event.deletes(item));
    const before = lettersOfText(text, wasThere);
    for (const key of keys) {
      const meant = meantLetters(event, key);
      const [sources, sourcesBefore] = [isLive, wasThere].map(hasFormat => sourcesOf(text, key, hasFormat));
      for (const { id, formats } of before) {
        const had = formats[key];
        if (had === undefined || meant.has(id) || !now.has(id)) continue;
        const [source, sourceBefore] = [sources.get(id), sourcesBefore.get(id)];
        if (source && sourceBefore && hadSeen(source, sourceBefore)) continue;
        if ([now, withDeleted].some(letters => deepEqual(letters.get(id)![key], had))) continue;
        lost.set(id, { ...lost.get(id), [key]: had });
      }
    }
  }
  return lost;
}
