/*
 * Checks which words of an edited text are neither in the old text nor accounted for by the
 * answer.
 */
import { expect, test } from 'vitest';
import { addedText } from './addedText';

// Corrections that agree with the answer count as nothing added: 'receive' gives '', but '13'
// against its '12' remains.
test.each([
  ['the tea and milk', 'the green tea and milk', 'Tea, milk', 'green'],
  ['we recieve it on may 12', 'we receive it on may 12', 'We receive it on May 12.', ''],
  ['we recieve it on may 12', 'we recieve it on may 13', 'We receive it on May 12.', '13'],
  ['it is to small', 'It is too small', 'It is too small.', ''],
  ['buy milk and tea', 'buy milk, milk and tea', 'Milk', 'milk'],
  ['buy the tea', 'buy tea', 'Tea', ''],
  ['call them, send all of the offers', 'call them now, send all of the offers too', 'Call, send', 'now too'],
  ['ask Ann to call', 'ask Bob not to call', 'Ask Ann', 'Bob not'],
])('of “%s” made “%s”, what an answer “%s” lacks is “%s”', (old, text, answer, expected) => {
  expect(addedText(old, text, answer).replace(/^\W+/, '')).toBe(expected);
});
