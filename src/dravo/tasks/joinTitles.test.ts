import { expect, test } from 'vitest';
import { joinTitles } from './joinTitles';

test.each([
  ['before', ['milk'], 'milk now', 'Buy milk', 'Buy milk now'],
  ['behind', ['milk'], 'milk now', 'milk, too', 'milk now, too'],
  ['behind, while one hears of it', ['milk', 'milk, t'], 'milk now, t', 'milk, too', 'milk now, too'],
])('what another person has written %s is there once', (_where, known, shown, other, joined) => {
  expect(joinTitles(new Set(known), shown, other)).toBe(joined);
});
