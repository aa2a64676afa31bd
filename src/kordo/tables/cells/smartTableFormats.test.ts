/*
 * Pins how numbers, time stamps and currency keys are read from text, including what is cut off,
 * what throws and what merely gives undefined.
 */
import { expect, it } from 'vitest';
import { countDecimals, formatTimestamp, getCurrencyType, roundToPrecision } from './smartTableFormats';

// Places are counted on the number as it prints again: '12.340' prints as 12.34 and gives 2, while
// '1.5e-7' keeps its exponent, so '5e-7' counts as 4.
it.each([
  ['3.14abc', 2],
  [' 7', 0],
  ['-0.50', 1],
  ['12.340', 2],
  ['0.000001', 6],
  ['1.5e-7', 4],
  ['1e21', 0],
])('%s has %i decimal places', (text, places) => expect(countDecimals(text)).toBe(places));

it.each([
  ['YYYY年M月D日', '1999年9月9日 08:05'],
  ['MM/DD/YYYY', '09/09/1999 08:05'],
  ['YY', '1999 08:05'],
  ['no pattern', 'no pattern 08:05'],
])('writes a time as %s', (pattern, expected) => {
  const { formattedDate, timeString } = formatTimestamp(`${new Date(1999, 8, 9, 8, 5).getTime()}.9`, pattern);
  expect(`${formattedDate} ${timeString}`).toBe(expected);
});

it('refuses what is no number', () => {
  expect(() => countDecimals('')).toThrow('can not be transform to number');
  // The long run of digits does parse, but lies beyond the range of a Date.
  for (const none of ['x', '1700000016148000000'])
    expect(() => formatTimestamp(none, 'YYYY')).toThrow('can not be transform to number');
  expect(getCurrencyType('rmb')).toBeUndefined();
});

it.each([
  [0.1 + 0.2, 0.3],
  [0.07 * 100, 7],
  [1.23456789012345, 1.23456789012],
])('takes the noise out of %d', (value, expected) => expect(roundToPrecision(value)).toBe(expected));
