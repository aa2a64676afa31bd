/*
 * Spoils the browser's storage in three ways and checks that reading, writing, listing and
 * removing still agree within the page. A second test writes past localStore, as another page
 * would.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { localStore } from './localStore';

afterEach(() => {
  // The real storage must be back before the key is removed, or the removal itself would be
  // remembered into the next test.
  vi.restoreAllMocks();
  localStore.removeItem('colour');
});

const refuse = () => {
  throw new DOMException('refused');
};

test.each([
  ['switched off', () => vi.spyOn(window, 'localStorage', 'get').mockImplementation(refuse)],
  ['absent', () => vi.spyOn(window, 'localStorage', 'get').mockReturnValue(null as never)],
  ['full', () => vi.spyOn(Storage.prototype, 'setItem').mockImplementation(refuse)],
])('with storage %s the page remembers by itself', (_, spoil) => {
  // The old value stays in the real storage, so reading red shows that the remembered value goes
  // first.
  localStorage.setItem('colour', 'old');
  spoil();
  expect(localStore.getItem('other')).toBeNull();
  expect(localStore.setItem('colour', 'red')).toBe(false);
  expect(localStore.getItem('colour')).toBe('red');
  expect(localStore.keys()).toContain('colour');
  localStore.removeItem('colour');
  expect(localStore.getItem('colour')).toBeNull();
  expect(localStore.keys()).not.toContain('colour');
});

test('what another page stores is seen, and damaged JSON is none', () => {
  localStore.setItem('colour', '[1]');
  expect(localStore.getJson('colour')).toEqual([1]);
  localStorage.setItem('colour', '[1');
  expect(localStore.getJson('colour')).toBeUndefined();
});
