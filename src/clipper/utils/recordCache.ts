/*
 * Keeps cached records in the host's store, bounded by age and by number. The installer must run
 * first, since it is what puts get and add on the cache. Both clear out old records before their
 * own work, and each step starts in the callback of the one before. The suffix is read at every
 * call and completes the store's name.
 */
import { clipperWindow } from '../page/clipperWindow';

interface CacheRecord {
  timestamp?: number;
}
type UserId = string | number;
type Failed = (error: unknown) => void;

/** The host's per-user record store. */
export interface RecordStore {
  get(user: UserId, store: string, key: string, done: (record?: CacheRecord) => void, failed: Failed): void;
  put(user: UserId, store: string, key: string, record: CacheRecord, done: () => void): void;
  getAll(user: UserId, store: string, index: null, range: null, done: (records: CacheRecord[]) => void): void;
  deleteWhere(
    user: UserId,
    store: string,
    index: string,
    valueOrRange: number | IDBKeyRange,
    done: () => void,
    failed: Failed,
  ): void;
}

export interface RecordCache {
  idbStoreSuffix: string;
  get?(user: UserId, type: string, key: string, callback: (record?: CacheRecord) => void): void;
  add?(user: UserId, type: string, key: string, content: CacheRecord): void;
}

const report = (error: unknown) => console.error(error);

/** An installer that gives the cache its two operations, within a number of records and their age. */
export function setupCache(cache: RecordCache, mostRecords: number, oldest: number): () => void {
  return () => {
    const records = clipperWindow.IDB as RecordStore;
    const cullCache = (user: UserId, store: string, next: () => void) => {
      // The bound itself is excluded: at 1650 with an age of 500, a record from 1150 stays and one
      // from 1149 goes.
      const tooOld = IDBKeyRange.upperBound(Date.now() - oldest, true);
      records.deleteWhere(user, store, 'timestamp', tooOld, next, report);
    };
    cache.get = (user, type, key, callback) => {
      const store = type + cache.idbStoreSuffix;
      // Reading waits for the culling, so a record past its age isn't handed out.
      cullCache(user, store, () => records.get(user, store, key, callback, report));
    };
    cache.add = (user, type, key, content) => {
      const store = type + cache.idbStoreSuffix;
      cullCache(user, store, () => {
        // The stamp is written into the caller's own object, replacing any it had.
        content.timestamp = Date.now();
        records.put(user, store, key, content, () =>
          records.getAll(user, store, null, null, all => {
            if (all.length <= mostRecords) return;
            // One such deletion follows an add, aimed at the smallest timestamp rather than at a
            // key.
            const first = Math.min(...all.map(({ timestamp = 0 }) => timestamp));
            records.deleteWhere(user, store, 'timestamp', first, () => {}, report);
          }),
        );
      });
    };
  };
}
