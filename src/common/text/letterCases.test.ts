/*
 * Checks capitalizing as a Turkish, Lithuanian or Greek reader would get it, by making every
 * lowercasing follow the row's language.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { letterCases } from './letterCases';

afterEach(() => {
  vi.restoreAllMocks();
});

test.each([
  ['tr', 'I\u0307ZMIR', 'I\u0307zmır'],
  ['lt', 'I\u0300A', 'I\u0300a'],
  ['el', 'ΩΣ', 'Ως'],
])('a word with a capital at its start keeps its accents: %s', (language, word, expected) => {
  // Taken before the spy replaces it: the mock would otherwise call itself without end.
  const { toLocaleLowerCase } = String.prototype;
  vi.spyOn(String.prototype, 'toLocaleLowerCase').mockImplementation(function (this: string) {
    return toLocaleLowerCase.call(this, language);
  });
  expect(letterCases.capitalize(word)).toBe(expected);
});
