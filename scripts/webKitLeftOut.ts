/** What the unit tests of WebKit leave out, and why. */
import { beforeEach } from 'vitest';

/**
 * Each pattern is tried on the test's own name, and the reason beside it is what the report gives
 * for the skip.
 */
const leftOut: [name: RegExp, reason: string][] = [
  [/{Shift>}{Tab}|Shift and Tab/, 'its driver calls Tab "Unidentified" while Shift is held'],
  [/while the key that has selected it is held/, 'its driver repeats no key that is held'],
  [/^{Delete}.*image/, 'a picture that is selected before it is first drawn loses the selection'],
  [
    /^the host hears of a change, and/,
    'code that has run often goes on reading the real clock there, whatever stands in its place',
  ],
  [/^a comment tells its time by how long/, 'its driver calls the language "C"'],
  [/^is laid out (after it has opened|at the caret)/, 'it lays out a long note at once'],
];

const runner = (globalThis as unknown as { __vitest_browser_runner__: { cdp: unknown } })
  .__vitest_browser_runner__;

// `skip` with a false condition lets the test go on, so the loop stops it at the first pattern
// that fits.
beforeEach(({ skip, task }) => {
  for (const [name, reason] of leftOut) skip(name.test(task.name), reason);
  // Such a test is skipped only when it first sends something, so it needs no entry in the list.
  runner.cdp = { send: () => skip("writes by Chromium's own protocol") };
});
