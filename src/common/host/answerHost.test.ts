/*
 * Checks that a failing call yields the given fallback, while a failing log leaves the call's
 * result alone. The mocks are shared by both tests, so each looks at the latest failure only.
 */
import { expect, test, vi } from 'vitest';
import type { HostLog } from '../log/HostLog';
import { hostAnswers } from './answerHost';

const logFailure = vi.fn();
const logCommandRecord = vi.fn();
const answerHost = hostAnswers({
  log: { logCommandRecord } as unknown as HostLog,
  logFailure,
  plainName: name => name,
  filter: (_, value) => value,
});
const call = { cmdTypeName: 'execCmd', cmdName: 'bold', cmdValue: 1 } as const;

test('a call that fails gets a plain answer, and its reason is written down', () => {
  const run = () => {
    throw new Error('no view');
  };
  expect(answerHost(call, run, false)).toBe(false);
  expect(logFailure).toHaveBeenLastCalledWith(`execCmd('bold',1) Error：no view`);
});

test('what is done stays done when its record can’t be written', () => {
  // The record is written after `run` has returned, so this error is reported but can't replace
  // 'done'.
  logCommandRecord.mockImplementation(() => {
    throw new Error('no host');
  });
  expect(answerHost(call, () => 'done', false)).toBe('done');
  expect(logFailure).toHaveBeenLastCalledWith(`execCmd('bold',1) Error：no host`);
});
