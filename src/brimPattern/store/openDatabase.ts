import { type Database, type DatabaseConfig, openIndexedDb } from './openIndexedDb';
import { openInMemory } from './openInMemory';

/** Where pages may store nothing, or the device has no room left, it goes on in memory. */
export async function openDatabase(
  name: string,
  config: DatabaseConfig,
  onVersionChange: () => void,
): Promise<Database> {
  const stored = await openIndexedDb(name, config, onVersionChange).catch(() => openInMemory(config));
  let moved: Promise<Database> | undefined;
  const current = async () => moved ?? stored;
  const write = async (work: (database: Database) => Promise<void>) => {
    try {
      await work(await current());
    } catch (error) {
      if ((error as Error | null)?.name !== 'QuotaExceededError') throw error;
      moved ??= openInMemory(config, stored);
      await work(await moved);
    }
  };
  return {
    getAll: async store => (await current()).getAll(store),
    getItem: async (store, key) => (await current()).getItem(store, key),
    setItem: (store, key, value) => write(database => database.setItem(store, key, value)),
    removeItem: (store, key) => write(database => database.removeItem(store, key)),
    updateItem: (store, key, change) => write(database => database.updateItem(store, key, change)),
    updateAll: (store, change) => write(database => database.updateAll(store, change)),
  };
}
