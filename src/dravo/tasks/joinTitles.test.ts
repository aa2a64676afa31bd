/*
 * Checks that titles written by two people at once are joined with each one's words there once,
 * and that both sides end with the same text.
 */
import { expect, test } from 'vitest';
import { joinTitles } from './joinTitles';

test.each([
  ['before', ['milk'], 'milk now', 'Buy milk', 'Buy milk now'],
  ['behind', ['milk'], 'milk now', 'milk, too', 'milk now, too'],
  ['behind, while one hears of it', ['milk', 'milk, t'], 'milk now, t', 'milk, too', 'milk now, too'],
])('what another person has written %s is there once', (_where, known, shown, other, joined) => {
  expect(joinTitles(new Set(known), shown, other, new Map())).toBe(joined);
});

test('what another person hears of one’s word isn’t there twice when they have written elsewhere', () => {
  const heard = new Map<string, Set<number>>();
  const known = new Set(['buy milk', 'breadbuy milk']);
  expect(joinTitles(known, 'breadbuy milk', 'buy milk now', heard)).toBe('breadbuy milk now');
  known.add('buy milk now');
  // The lone “b” is how “bread” begins, which is in the title already, so nothing is added.
  expect(joinTitles(known, 'breadbuy milk now', 'bbuy milk now', heard)).toBe('breadbuy milk now');
});

test.each([
  ['milk', 'meat', 'meatilk'],
  ['bread', 'apples', 'applesbread'],
  ['for Ana', 'for Ben', 'for AnaBen'],
])(
  '“%s” and “%s”, of which each hears letter by letter, come to the same on both sides',
  (one, other, joined) => {
    // Each side takes its turn as the one that joins.
    for (const [mine, theirs] of [
      [one, other],
      [other, one],
    ]) {
      // All beginnings of one's own word, from the empty title on, as if it had been typed letter
      // by letter.
      const known = new Set(Array.from({ length: mine.length + 1 }, (_, end) => mine.slice(0, end)));
      const heard = new Map<string, Set<number>>();
      let shown = mine;
      for (let end = 1; end <= theirs.length; end++) {
        const told = theirs.slice(0, end);
        // A title that is known already brings nothing new and is not joined.
        if (!known.has(told)) shown = joinTitles(known, shown, told, heard);
        // Both count as known from now on, so the next letter is compared with the latest titles.
        for (const title of [told, shown]) known.add(title);
      }
      expect(shown).toBe(joined);
    }
  },
);
