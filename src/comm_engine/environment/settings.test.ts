/*
 * Checks that debug settings accumulate and that logging follows them; the settings are module
 * state, so each step builds on the ones before.
 */
import { expect, test } from 'vitest';
import { logData, logError, logSync, setLogger } from './logger';
import {
  getCooldownPeriodMillis,
  getRefreshIntervalMillis,
  isLoggingTopicEnabled,
  setConfig,
  setDebugParams,
} from './settings';

test('debug switches add up, and their cooldown wins over the service', () => {
  setConfig({ cooldownPeriodMillis: 60_000 });
  setDebugParams({ frequentSyncs: true });
  setDebugParams({ syncLogging: true });
  expect([getRefreshIntervalMillis(), getCooldownPeriodMillis()]).toEqual([60_000, 60_000]);
  expect((['api', 'data', 'state', 'sync'] as const).filter(isLoggingTopicEnabled)).toEqual(['sync']);
  // Zero counts as a given value: `??` falls back only on null or undefined, so 0 also beats the
  // service's 5 below.
  setDebugParams({ cooldownPeriodMillis: 0 });
  expect(getCooldownPeriodMillis()).toBe(0);
  setConfig({ cooldownPeriodMillis: 5 });
  expect(getCooldownPeriodMillis()).toBe(0);

  const log: string[] = [];
  setLogger(record => log.push(record));
  logData('off');
  // The undefined argument accounts for the space at the end of the expected record.
  logSync('Request', { bytes: new Uint8Array(3), long: 'x'.repeat(2000), big: 2n ** 60n }, undefined);
  logError('Problem', 5);
  expect(log).toEqual([
    `[sync] Request {"bytes":"3 bytes","long":"${'x'.repeat(1000)}… (2000 characters)","big":"1152921504606846976"} `,
    '[error] Problem 5',
  ]);
});
