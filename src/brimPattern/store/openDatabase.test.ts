import { expect, test, vi } from 'vitest';
import { openDatabase } from './openDatabase';

test('the next page finds nothing to send that has gone out while the device was full', async () => {
  const name = `full ${Date.now()}`;
  const open = () => openDatabase(name, { version: 1, stores: { items: 'id' } }, () => {});
  const page = await open();
  for (const id of ['deleted', 'renamed']) await page.setItem('items', id, { toSend: true });
  const full = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError');
  });
  await page.setItem('items', 'new', {});
  await page.removeItem('items', 'deleted');
  full.mockRestore();
  await page.updateItem('items', 'renamed', () => ({}));
  expect(await page.getAll('items')).toHaveLength(2);
  expect(await (await open()).getAll('items')).toEqual([{ id: 'renamed' }]);
});
