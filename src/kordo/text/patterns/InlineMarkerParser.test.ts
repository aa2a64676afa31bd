/*
 * Checks the inline marker parser with fixed examples and with random texts. The examples pin
 * offsets and the order of the pairs, the random texts what must hold for any pair found.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { InlineMarkerParser } from './InlineMarkerParser';

/**
 * Offsets include the markers: "*a*" reads "italic 0-3".
 */
const shown = (text: string) =>
  InlineMarkerParser.parse(text)
    .map(({ name, start, end }) => `${name} ${start}-${end}`)
    .join(', ');

test.each([
  ['*a*', 'italic 0-3'],
  ['**a**', 'bold 0-5'],
  ['~~a~~', 'strikethrough 0-5'],
  ['==a==', 'highlight 0-5'],
  ['~a~', 'subscript 0-3'],
  ['^a^', 'superscript 0-3'],
  ['***a***', 'bold 1-6, italic 0-7'],
  ['**a*', 'italic 1-4'],
  ['a **b** c **d**', 'bold 2-7, bold 10-15'],
  ['a\n*b\nc*', 'italic 2-7'],
  ['*a **b***', 'bold 3-8, italic 0-9'],
  ['=a=', ''],
  ['**', ''],
  ['****', ''],
  ['a*', ''],
  ['*a', ''],
  ['**a** b', ''],
])('%j', (text, found) => expect(shown(text)).toBe(found));

test('pairs lie in the text, with their markers at both ends', () => {
  const markers = {
    italic: '*',
    bold: '**',
    strikethrough: '~~',
    highlight: '==',
    subscript: '~',
    superscript: '^',
  };
  // Few characters, mostly markers, make nested and broken pairs frequent.
  const text = fc.string({
    unit: fc.constantFrom('*', '=', '~', '^', 'a', ' ', '\n'),
    maxLength: 24,
    size: 'max',
  });
  fc.assert(
    fc.property(text, given => {
      for (const { start, end, name, size } of InlineMarkerParser.parse(given)) {
        expect(given.slice(start, start + size)).toBe(markers[name]);
        expect(given.slice(end - size, end)).toBe(markers[name]);
        // Two markers with nothing between them are no pair, so at least one character must be
        // left.
        expect(end - start).toBeGreaterThan(2 * size);
      }
    }),
    { numRuns: 2000 },
  );
});
