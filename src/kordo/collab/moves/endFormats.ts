import { ContentFormat, createID, getState, Item, type Transaction, XmlText } from 'yjs';
import { deepEqual } from '../../../common/data/deepEqual';
import { addedIn, deletedIn, type Formats, itemsOf } from './letters';

/**
 * Who formats letters ends that, as the library does it, behind the deleted ones that follow: they would come back
 * with a comment or format that nobody gave them. Puts the end right behind the letters that are there.
 */
export function endFormats(transaction: Transaction): void {
  const { doc, changed } = transaction;
  const [isNew, isDeleted] = [addedIn(transaction), deletedIn(transaction)];
  for (const text of changed.keys()) {
    if (!(text instanceof XmlText)) continue;
    const ends: [end: Item, last: Item][] = [];
    const before: Formats = {};
    let last: Item | undefined;
    let isApart = false;
    for (const item of itemsOf(text)) {
      const { content, deleted } = item;
      const isFormat = content instanceof ContentFormat;
      if (isFormat && !isNew(item) && (!deleted || isDeleted(item))) before[content.key] = content.value;
      if (deleted) {
        isApart ||= !isFormat;
        continue;
      }
      const isEnd = isFormat && isNew(item) && deepEqual(before[content.key] ?? null, content.value);
      if (isEnd && isApart && last) ends.push([item, last]);
      else {
        last = item;
        isApart = false;
      }
    }
    for (const [end, last] of ends) {
      const { key, value } = end.content as ContentFormat;
      const { right } = last;
      const id = createID(doc.clientID, getState(doc.store, doc.clientID));
      const content = new ContentFormat(key, value);
      new Item(id, last, last.lastId, right, right?.id ?? null, text, null, content).integrate(
        transaction,
        0,
      );
      end.delete(transaction);
    }
    if (ends.length) text._searchMarker?.splice(0);
  }
}
