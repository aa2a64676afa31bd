/*
 * Checks the decisions about addresses: which would run, which may be fetched or framed, where the
 * user's service answers, and who may have its token. The address functions build on each other,
 * so a row here often covers a shared step, such as the demand for slashes after the scheme.
 */
import { expect, test } from 'vitest';
import { addressRuns, isOwnService, mayFetch, mayFrame, serviceOrigin, sourceRuns } from './addresses';

test.each([
  // address, runs, runs as a source, fetched, framed
  ['javascript:alert(1)', true, true, false, false],
  [' \u0001JaVa\nScRiPt\t:alert(1)', true, true, false, false],
  ['vbscript:x', true, true, false, false],
  ['data:text/html,<p>', true, true, false, false],
  ['data:,x', true, true, false, false],
  ['data:image/svg+xml,<svg/>', true, false, false, false],
  ['data:image/png;base64,AAAA', false, false, false, false],
  ['sms:123', false, false, false, false],
  ['/res/page.html', false, false, false, false],
  ['//elsewhere.test/', false, false, false, false],
  ['http:page.html', false, false, false, false],
  ['https://elsewhere.test/?javascript:', false, false, true, true],
  [`${location.origin}/attachment.html`, false, false, true, false],
  [undefined, false, false, false, false],
])('%j', (address, ...expected) => {
  // The order of the functions is that of the columns. An SVG picture differs in the first two: it
  // runs as a link, but not as a source.
  expect([addressRuns, sourceRuns, mayFetch, mayFrame].map(ask => ask(address))).toEqual(expected);
});

// Without a scheme, https is assumed, except on the device itself.
test.each([
  ['notes.test', 'https://notes.test'],
  ['httpd.notes.test/', 'https://httpd.notes.test'],
  ['https://notes.test/', 'https://notes.test'],
  ['http://notes.test:8080', 'http://notes.test:8080'],
  ['localhost:4600', 'http://localhost:4600'],
  ['', undefined],
  ['https://', undefined],
  ['/third', undefined],
  ['file:///notes', undefined],
  [undefined, undefined],
])('the service %j answers at %j', (host, origin) => expect(serviceOrigin(host)).toBe(origin));

// The host is compared with its port, and a subdomain needs the dot: "evilnotes.test" only ends
// alike. In the row with "@", "notes.test" is a user name and the host is "evil.test".
test.each([
  ['https://notes.test/a', 'notes.test', true],
  ['https://static.notes.test/a', 'https://notes.test', true],
  ['http://notes.test/a', 'notes.test', false],
  ['https://notes.test:8443/a', 'notes.test', false],
  ['https://evilnotes.test/a', 'notes.test', false],
  ['https://notes.test.evil.test/a', 'notes.test', false],
  ['https://notes.test@evil.test/a', 'notes.test', false],
  ['https://notes.test/a', '', false],
])('may %s have the token of %j? %s', (address, host, may) => expect(isOwnService(address, host)).toBe(may));
