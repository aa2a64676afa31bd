/*
 * Pins that one known prefix at the very start is taken off, once and in lower case only.
 */
import { expect, test } from 'vitest';
import { normalizeCommandName } from './normalizeCommandName';

test.each([
  ['rte.bold', 'bold'],
  ['content.active', 'active'],
  ['richlinks.createlink', 'createlink'],
  ['rte.content.active', 'content.active'],
  ['changes.v2', 'changes.v2'],
  ['RTE.bold', 'RTE.bold'],
  ['xrte.bold', 'xrte.bold'],
])('%s runs as %s', (name, normalized) => {
  expect(normalizeCommandName(name)).toBe(normalized);
});
