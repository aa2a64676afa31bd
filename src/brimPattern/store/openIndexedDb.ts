import { type IDBPObjectStore, openDB } from 'idb';

export interface DatabaseConfig {
  version: number;
  /** The key path of each store. */
  stores: { readonly [store: string]: string };
}

type WritableStore = IDBPObjectStore<unknown, string[], string, 'readwrite'>;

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
  const run = async (store: string, work: (store: WritableStore) => void): Promise<void> => {
    const transaction = database.transaction(store, 'readwrite');
    work(transaction.objectStore(store) as unknown as WritableStore);
    await transaction.done;
  };
  return {
    run,
    getAll: (store: string): Promise<any[]> => database.getAll(store),
    getItem: (store: string, key: IDBValidKey): Promise<any> => database.get(store, key),
    async setItem(store: string, key: IDBValidKey, value: object): Promise<void> {
      await database.put(store, { ...value, [stores[store]]: key });
    },
    removeItem: (store: string, key: IDBValidKey): Promise<void> => database.delete(store, key),
    /** Changes one record, which nobody else changes meanwhile. Without a new one it stays as it is. */
    async updateItem(
      store: string,
      key: IDBValidKey,
      change: (record: any) => object | undefined,
    ): Promise<void> {
      const transaction = database.transaction(store, 'readwrite');
      const changed = change(await transaction.store.get(key));
      if (changed) transaction.store.put({ ...changed, [stores[store]]: key });
      await transaction.done;
    },
    /** As `updateItem`, for all records of the store. */
    async updateAll(store: string, change: (records: any[]) => readonly object[]): Promise<void> {
      const transaction = database.transaction(store, 'readwrite');
      const changed = change(await transaction.store.getAll());
      transaction.store.clear();
      for (const record of changed) transaction.store.put(record);
      await transaction.done;
    },
    /** Replaces all that the store holds, or nothing when it fails. */
    replaceAll: (store: string, records: readonly object[]): Promise<void> =>
      run(store, writable => {
        writable.clear();
        for (const record of records) writable.put(record);
      }),
  };
}

export type Database = Awaited<ReturnType<typeof openIndexedDb>>;

/** A database that is opened when it is first needed, and again after it had to be closed. */
export function lazyDatabase(name: string, config: DatabaseConfig): () => Promise<Database> {
  let opened: Promise<Database> | undefined;
  const forget = () => {
    opened = undefined;
  };
  return () => {
    opened ??= openIndexedDb(name, config, forget);
    opened.catch(forget);
    return opened;
  };
}
