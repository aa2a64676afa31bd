import { type Database, type DatabaseConfig, openIndexedDb } from './openIndexedDb';
import { openInMemory } from './openInMemory';
import { withTimeout } from './withTimeout';

/** A page that sleeps can keep a database closed to all others for as long as it does. */
const longestOpening = 10_000;

/** Where pages may store nothing, or the device has no room left, it goes on in memory. */
export async function openDatabase(
  name: string,
  config: DatabaseConfig,
  onVersionChange: () => void,
): Promise<Database> {
  let moved: Promise<Database> | undefined;
  // What is in memory alone must not go with a database that closes.
  const onClose = () => moved ?? onVersionChange();
  const opening = openIndexedDb(name, config, onClose);
  const stored = await withTimeout(longestOpening, opening).catch(() => {
    moved = openInMemory(config);
    return moved;
  });
  const current = async () => moved ?? stored;
  const write = async (work: (database: Database) => Promise<void>) => {
    try {
      await work(await current());
    } catch (error) {
      if ((error as Error | null)?.name !== 'QuotaExceededError') throw error;
      // A device in such a state may refuse to be read as well.
      moved ??= openInMemory(config, stored).catch(() => openInMemory(config));
      await work(await moved);
    }
  };
  /** What has been sent or deleted must not be found on the device again, and go out once more. */
  const keep = async (store: string, key: IDBValidKey) => {
    if (!moved) return;
    const record = await (await moved).getItem<object>(store, key);
    await (record ? stored.setItem(store, key, record) : stored.removeItem(store, key)).catch(() => {});
  };
  return {
    getAll: async store => (await current()).getAll(store),
    getItem: async (store, key) => (await current()).getItem(store, key),
    async setItem(store, key, value) {
      await write(database => database.setItem(store, key, value));
      await keep(store, key);
    },
    async removeItem(store, key) {
      await write(database => database.removeItem(store, key));
      await keep(store, key);
    },
    async updateItem(store, key, change) {
      await write(database => database.updateItem(store, key, change));
      await keep(store, key);
    },
    updateAll: (store, change) => write(database => database.updateAll(store, change)),
  };
}
