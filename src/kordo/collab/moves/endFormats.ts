import { ContentFormat, createID, getState, Item, type Transaction, XmlText } from 'yjs';
import { deepEqual } from '../../../common/data/deepEqual';
import { addedIn, deletedIn, type Formats, itemsOf } from './letters';

/**
 * Who formats letters ends that, as the library does it, behind the deleted ones that follow: they would come back
 * with a comment or format that nobody gave them. Puts the end right behind the letters that are there. Where the
 * format ends with an older one, it gets an end of its own: others may be deleting that with its letters.
 */
export function endFormats(transaction: Transaction): void {
  const { doc, changed } = transaction;
  const [isNew, isDeleted] = [addedIn(transaction), deletedIn(transaction)];
  for (const text of changed.keys()) {
    if (!(text instanceof XmlText)) continue;
    const ends: [end: Item, last: Item][] = [];
    const borrowed: Item[] = [];
    const open = new Set<string>();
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
      if (isFormat && !isNew(item) && open.delete(content.key)) borrowed.push(item);
      const isEnd = isFormat && isNew(item) && deepEqual(before[content.key] ?? null, content.value);
      if (isFormat && isNew(item)) open[content.value === null ? 'delete' : 'add'](content.key);
      if (isEnd && isApart && last) ends.push([item, last]);
      else {
        last = item;
        isApart = false;
      }
    }
    const copyBehind = (left: Item, { content }: Item) => {
      const { key, value } = content as ContentFormat;
      const { right } = left;
      const id = createID(doc.clientID, getState(doc.store, doc.clientID));
      const copy = new ContentFormat(key, value);
      new Item(id, left, left.lastId, right, right?.id ?? null, text, null, copy).integrate(transaction, 0);
    };
    for (const [end, last] of ends) {
      copyBehind(last, end);
      end.delete(transaction);
    }
    for (const end of borrowed) copyBehind(end, end);
    if (ends.length || borrowed.length) text._searchMarker?.splice(0);
  }
}
