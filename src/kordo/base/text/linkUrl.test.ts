/*
 * Pins down how an address splits into scheme and path, which addresses count as notes, and,
 * through `addressRuns`, which ones would run code.
 */
import { expect, test } from 'vitest';
import { addressRuns } from '../../../common/trust/addresses';
import { isInternalLink, parseLinkUrl } from './linkUrl';

// A scheme that was given keeps its case. A path behind "b.co" makes it no mail address, as the
// mail pattern must match to the end.
test.each([
  ['intranet/page', 'http://', 'intranet/page', 'http://intranet/page'],
  ['mailto:someone', 'mailto:', 'someone', 'mailto:someone'],
  ['anna@example.com', 'mailto:', 'anna@example.com', 'mailto:anna@example.com'],
  ['a@b.co/page', 'http://', 'a@b.co/page', 'http://a@b.co/page'],
  ['HTTPS://a.b/c:d', 'HTTPS://', 'a.b/c:d', 'HTTPS://a.b/c:d'],
  ['two\nlines', 'http://', 'two\nlines', 'http://two\nlines'],
])('%s', (text, protocol, path, full) => {
  expect(parseLinkUrl(text)).toEqual({ full, protocol, path });
});

test('an empty address has no parts', () => {
  expect(parseLinkUrl('')).toBeUndefined();
});

test('only addresses of notes are internal', () => {
  expect(isInternalLink('corvanta://note/1')).toBe(true);
  expect(isInternalLink('sabrotel://note/1')).toBe(true);
  // The scheme counts only at the very start.
  expect(isInternalLink('https://corvanta://')).toBe(false);
});

test.each([
  ['javascript:alert(1)', true],
  [' JavaScript:alert(1)', true],
  ['java\nscript:alert(1)', true],
  ['data:text/html,x', true],
  ['https://a.b/javascript:x', false],
  ['database:1', false],
])('%j runs code: %s', (href, runs) => {
  expect(addressRuns(href)).toBe(runs);
});
