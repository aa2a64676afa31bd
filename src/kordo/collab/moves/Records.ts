import { createID, type Doc, type ID, type Item } from 'yjs';

/** Rows of so many whole numbers: records are outside input. */
export const rowsIn = (value: unknown, width: number): number[][] =>
  (Array.isArray(value) ? value : []).filter(
    row => Array.isArray(row) && row.length === width && row.every(n => Number.isSafeInteger(n) && n >= 0),
  );

/**
 * What pages tell each other about their changes. Each record is deleted in the change that writes it: it is no part
 * of the note, nor of any version, and no other client sees it; but it travels and is kept as all deleted items are.
 */
export class Records<Stored extends object> {
  private readonly readUpTo = new Map<string, number>();

  constructor(
    private readonly doc: Doc,
    private readonly name: string,
  ) {}

  /** Those that have come since the last call. */
  unread(): [id: ID, stored: Partial<Stored>][] {
    const found: [ID, Partial<Stored>][] = [];
    for (const [key, last] of this.doc.getMap(this.name)._map) {
      const known = this.readUpTo.get(key) ?? 0;
      const items: Item[] = [];
      for (let item: Item | null = last; item && item.id.clock + item.length > known; item = item.left)
        items.push(item);
      for (const { id, content } of items.reverse())
        content.getContent().forEach((stored: Partial<Stored> | null, i) => {
          if (id.clock + i >= known && typeof stored === 'object' && stored)
            found.push([createID(id.client, id.clock + i), stored]);
        });
      this.readUpTo.set(key, last.id.clock + last.length);
    }
    return found;
  }

  /** Leaves a record that this page needn't read. */
  write(stored: Stored): void {
    const records = this.doc.getMap(this.name);
    const key = String(this.doc.clientID);
    records.set(key, stored);
    records.delete(key);
    const { id, length } = records._map.get(key)!;
    this.readUpTo.set(key, id.clock + length);
  }
}
