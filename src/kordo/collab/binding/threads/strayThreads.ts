import { ContentFormat, ContentString, type ID, type Item, type XmlText } from 'yjs';
import { itemOf, itemsOf, type LetterId, letterId } from '../../moves/letters';
import { commentIdsIn, commentsAttribute } from '../sharedMarks';

/** Letters with the threads that they have by chance. */
export type StrayThreads = Map<LetterId, string[]>;

/**
 * Where somebody writes at the edge of words on which another comments at once, the order of the two in the text is
 * chance: the letters may stand within the comment, though its writer has never seen them.
 */
export function strayThreads(
  text: XmlText,
  isMeant: (id: LetterId, thread: string) => boolean,
): StrayThreads {
  const strays: StrayThreads = new Map();
  const items = [...itemsOf(text)];
  const marks = items.filter(
    ({ content, deleted }) =>
      !deleted && content instanceof ContentFormat && content.key === commentsAttribute,
  );
  if (!marks.length) return strays;
  const places = new Map(items.map((item, place) => [item, place]));
  const placeOf = (id: ID | null, none: number) =>
    (id && places.get(itemOf(text.doc!, letterId(id))!)) ?? none;
  /** Neither the one who wrote the first nor the one who wrote the second had seen the other. */
  const areStrangers = (first: Item, second: Item) =>
    placeOf(first.rightOrigin, items.length) > places.get(second)! &&
    placeOf(second.origin, -1) < places.get(first)!;
  const threadsAt = ({ content }: Item) =>
    commentIdsIn({ [commentsAttribute]: (content as ContentFormat).value });

  const begins = new Map<string, Item>();
  let next = 0;
  for (const item of items) {
    if (item === marks[next]) {
      next++;
      const threads = threadsAt(item);
      for (const thread of begins.keys()) if (!threads.includes(thread)) begins.delete(thread);
      for (const thread of threads) if (!begins.has(thread)) begins.set(thread, item);
    }
    if (item.deleted || !(item.content instanceof ContentString)) continue;
    for (const [thread, begin] of begins) {
      const end = marks.slice(next).find(mark => !threadsAt(mark).includes(thread));
      if (!areStrangers(begin, item) && !(end && areStrangers(item, end))) continue;
      const first = letterId(item.id);
      for (let id = first; id < first + item.length; id++)
        if (!isMeant(id, thread)) strays.set(id, [...(strays.get(id) ?? []), thread]);
    }
  }
  return strays;
}
