/*
 * Checks the waits that RequestBackOff gives out by calling it as a requester would, asking for
 * the delay first and reporting the failure after it.
 */
import { expect, test } from 'vitest';
import { RequestBackOff } from './RequestBackOff';

test('the pause doubles with every failure up to a minute, for that request alone', () => {
  const backOff = new RequestBackOff();
  const delays: number[] = [];
  for (let i = 0; i < 8; i++) {
    // Rounding hides the few milliseconds between calls. The sixth failure would give 64 s, which
    // is cut to 60.
    delays.push(Math.round(backOff.delay('GET a') / 1000));
    backOff.failed('GET a');
  }
  expect(delays).toEqual([0, 2, 4, 8, 16, 32, 60, 60]);
  expect(backOff.delay('POST a')).toBe(0);
  backOff.succeeded('GET a');
  expect(backOff.delay('GET a')).toBe(0);
});

test('nothing waits on a device that is connected again', async () => {
  const backOff = new RequestBackOff();
  backOff.delay('GET a');
  backOff.failed('GET a');
  const pause = backOff.pause(60_000);
  dispatchEvent(new Event('online'));
  await pause;
  expect(backOff.delay('GET a')).toBe(0);
});
