import { openDB, unwrap } from 'idb';

export interface DatabaseConfig {
  version: number;
  /** The key path of each store. */
  stores: { readonly [store: string]: string };
}

/** Opens a database and adds the stores that it lacks. Each operation is a transaction of its own. */
export async function openIndexedDb(
  name: string,
  { version, stores }: DatabaseConfig,
  onVersionChange: () => void,
) {
  const database = await openDB(name, version, {
    upgrade(opened) {
      for (const [store, keyPath] of Object.entries(stores))
        if (!opened.objectStoreNames.contains(store)) opened.createObjectStore(store, { keyPath });
    },
    blocking(_current, _blocked, event) {
      // Another page wants a newer version: it would wait for ever.
      (event.target as IDBDatabase).close();
      onVersionChange();
    },
    terminated: onVersionChange,
  });
  return {
    getAll: <Value>(store: string): Promise<Value[]> => database.getAll(store),
    getItem: <Value>(store: string, key: IDBValidKey): Promise<Value | undefined> => database.get(store, key),
    async setItem(store: string, key: IDBValidKey, value: object): Promise<void> {
      await database.put(store, { ...value, [stores[store]]: key });
    },
    removeItem: (store: string, key: IDBValidKey): Promise<void> => database.delete(store, key),
    /** Changes one record, which nobody else changes meanwhile. Without a new one it stays as it is. */
    async updateItem<Value>(
      store: string,
      key: IDBValidKey,
      change: (record?: Value) => object | undefined,
    ): Promise<void> {
      const transaction = database.transaction(store, 'readwrite');
      const changed = change(await transaction.store.get(key));
      if (changed) transaction.store.put({ ...changed, [stores[store]]: key });
      await transaction.done;
    },
    /** As `updateItem`, for all records of the store. */
    async updateAll<Value>(store: string, change: (records: Value[]) => readonly object[]): Promise<void> {
      const transaction = database.transaction(store, 'readwrite');
      const changed = change(await transaction.store.getAll());
      const records = unwrap(transaction.store) as IDBObjectStore;
      try {
        records.clear();
        for (const record of changed) records.put(record);
      } catch (error) {
        // A record that can't be stored would leave the others deleted.
        transaction.abort();
        await transaction.done.catch(() => {});
        throw error;
      }
      await transaction.done;
    },
  };
}

export type Database = Awaited<ReturnType<typeof openIndexedDb>>;
