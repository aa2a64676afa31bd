import { expect, onTestFinished, test, vi } from 'vitest';
import type { SyncEngine } from './SyncEngine';
import { SyncedStore } from './SyncedStore';

test('a list that may be a month old isn’t fetched without end', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // 30 days are 2,592,000,000 ms, more than the 2,147,483,647 a timer can take.
  const sync = vi.fn(() => store.trigger('sync.stop', 30 * 86_400_000));
  class Store extends SyncedStore {
    readonly syncEngine = { sync } as unknown as SyncEngine<unknown>;
    protected forceRefresh() {}
  }
  const store = new Store();
  store.activateSync(false);
  vi.advanceTimersByTime(1000);
  expect(sync).toHaveBeenCalledOnce();
});
