import { ContentString, createID, getState, Item, type XmlText } from 'yjs';
import { itemsOf } from '../moves/letters';

/** The deleted item that begins at an index. */
function deletedAt(text: XmlText, index: number): Item | undefined {
  let end = 0;
  for (const item of itemsOf(text)) {
    if (end === index) return item.deleted ? item : undefined;
    if (!item.deleted && item.countable) end += item.length;
  }
}

/**
 * Writes letters right behind the one before them. The library would go past deleted letters first, and so tie
 * the rest of a word to letters that have moved to another line, or to a place where others write.
 */
export function insertText(text: XmlText, index: number, letters: string): void {
  const right = letters ? deletedAt(text, index) : undefined;
  if (!right) {
    text.insert(index, letters);
    return;
  }
  text.doc!.transact(transaction => {
    const { clientID, store } = transaction.doc;
    const id = createID(clientID, getState(store, clientID));
    const { left } = right;
    const content = new ContentString(letters);
    new Item(id, left, left?.lastId ?? null, right, right.id, text, null, content).integrate(transaction, 0);
    // The library's shortcuts into the text count its letters.
    text._searchMarker?.splice(0);
  });
}
