/*
 * Keeps each store as a map from key to record and offers the operations of the IndexedDB
 * database, so either can stand behind `Database`. The maps are filled once from `source`, or
 * start empty without one, and later writes go to the maps alone. Reads hand out clones and writes
 * store clones.
 */
import type { Database, DatabaseConfig } from './openIndexedDb';

/** A database that lives as long as the page, with what another one holds. */
export async function openInMemory({ stores }: DatabaseConfig, source?: Database): Promise<Database> {
  const tables: Record<string, Map<unknown, object>> = {};
  for (const [store, keyPath] of Object.entries(stores)) {
    const records = (await source?.getAll<Record<string, unknown>>(store)) ?? [];
    tables[store] = new Map(records.map(record => [record[keyPath], record]));
  }
  // Callers change what they are given, and go on changing what they have handed over.
  const read = <Value>(record?: object) => structuredClone(record) as Value;
  // The given key wins over one in the value: with key path `id`, putting `{ id: 1 }` under 2
  // stores `{ id: 2 }`.
  const put = (store: string, key: unknown, value: object) =>
    tables[store].set(key, structuredClone({ ...value, [stores[store]]: key }));
  return {
    getAll: async <Value>(store: string) => Array.from(tables[store].values(), read<Value>),
    getItem: async <Value>(store: string, key: IDBValidKey) =>
      read<Value | undefined>(tables[store].get(key)),
    async setItem(store, key, value) {
      put(store, key, value);
    },
    async removeItem(store, key) {
      tables[store].delete(key);
    },
    async updateItem<Value>(store: string, key: IDBValidKey, change: (record?: Value) => object | undefined) {
      const changed = change(read<Value>(tables[store].get(key)));
      if (changed) put(store, key, changed);
    },
    async updateAll<Value>(store: string, change: (records: Value[]) => readonly object[]) {
      const changed = change(Array.from(tables[store].values(), read<Value>));
      // `change` has returned by now, so one that throws leaves the store as it was.
      tables[store].clear();
      for (const record of changed) put(store, (record as Record<string, unknown>)[stores[store]], record);
    },
  };
}
