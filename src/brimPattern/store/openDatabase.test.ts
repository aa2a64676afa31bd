/*
 * Tries openDatabase when the device is full, can't be read, or is held by another connection, and
 * checks that it goes on in memory. The failures are made by spies on IDBObjectStore or by a
 * connection left open. One test checks that a list is replaced whole or not at all.
 */
import { expect, test, vi } from 'vitest';
import { openDatabase } from './openDatabase';

test('the next page finds nothing to send that has gone out while the device was full', async () => {
  const name = `full ${Date.now()}`;
  const open = () => openDatabase(name, { version: 1, stores: { items: 'id' } }, () => {});
  const page = await open();
  for (const id of ['deleted', 'renamed']) await page.setItem('items', id, { toSend: true });
  // Only put fails, so the move to memory can still read the old records, and a removal still
  // reaches the device.
  const full = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError');
  });
  await page.setItem('items', 'new', {});
  await page.removeItem('items', 'deleted');
  full.mockRestore();
  await page.updateItem('items', 'renamed', () => ({}));
  expect(await page.getAll('items')).toHaveLength(2);
  // 'new' was never written to the device, 'deleted' was removed there at once, and 'renamed' lost
  // its toSend with the update made after the device had room again.
  expect(await (await open()).getAll('items')).toEqual([{ id: 'renamed' }]);
});

const config = { version: 1, stores: { items: 'id' } };

test.each([
  ['has no id', { name: 'b' }],
  ['can’t be stored', { id: 'b', act: () => {} }],
])('a list with a record that %s takes nothing away', async (_, bad) => {
  const database = await openDatabase(`list ${Date.now()}`, config, () => {});
  await database.setItem('items', 'a', { toSend: true });
  // The record 'c' could be stored, but must not be when the one beside it fails, and 'a' must
  // stay.
  await expect(database.updateAll('items', () => [{ id: 'c' }, bad])).rejects.toThrow();
  expect(await database.getAll('items')).toEqual([{ id: 'a', toSend: true }]);
});

test('a page that sleeps and holds the database keeps no other waiting for ever', async () => {
  const name = `asleep ${Date.now()}`;
  const request = indexedDB.open(name, 1);
  await new Promise(resolve => request.addEventListener('success', resolve));
  // The open connection blocks the deletion, and openDatabase has to queue behind it until its ten
  // seconds are over.
  const deletion = indexedDB.deleteDatabase(name);
  await new Promise(resolve => deletion.addEventListener('blocked', resolve));
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const opening = openDatabase(name, config, () => {});
  await vi.advanceTimersByTimeAsync(10_000);
  vi.useRealTimers();
  const database = await opening;
  await database.setItem('items', 'a', {});
  // The opening that was given up can go through from here on, yet what was set in memory must
  // still be found.
  request.result.close();
  await new Promise(resolve => deletion.addEventListener('success', resolve));
  expect(await database.getAll('items')).toEqual([{ id: 'a' }]);
});

test('a device that is full and can’t be read either keeps what comes from now on', async () => {
  const page = await openDatabase(`unreadable ${Date.now()}`, config, () => {});
  // With getAll failing too, the old records can't be copied, so the page starts with an empty
  // memory.
  const broken = ['put', 'getAll'] as const;
  const spies = broken.map(name =>
    vi.spyOn(IDBObjectStore.prototype, name).mockImplementation(() => {
      throw new DOMException('', name === 'put' ? 'QuotaExceededError' : 'UnknownError');
    }),
  );
  await page.setItem('items', 'a', {});
  expect(await page.getAll('items')).toEqual([{ id: 'a' }]);
  for (const spy of spies) spy.mockRestore();
});
