/*
 * Checks which of two channels takes a notification, depending on the host objects that stand on
 * the global object at that moment.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { deliver, hostChannel, jsonChannel } from './hostSender';

const channels = [
  hostChannel('hostA', 'take', (name, info) => [{ name, info }]),
  jsonChannel('hostB', 'post'),
];
const page = globalThis as Record<string, any>;

// A host object left behind would take the next test's first notification, which must find nobody.
afterEach(() => {
  delete page.hostA;
  delete page.hostB;
});

test('a host that throws has taken the notification', () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  page.hostB = {
    post() {
      throw new Error('not now');
    },
  };
  // The error is logged, and the notification still counts as delivered.
  expect(deliver(channels, 'ready', {})).toBe(true);
  expect(logged).toHaveBeenCalledOnce();
  logged.mockRestore();
});

test('the first channel whose object is there takes the notification, with its own this', () => {
  const taken: unknown[] = [];
  expect(deliver(channels, 'ready', {})).toBe(false);

  page.hostB = {
    seen: taken,
    // `this.seen` is found only if the method is called on its own object.
    post(...args: unknown[]) {
      this.seen.push(args);
    },
  };
  expect(deliver(channels, 'ready', { version: '1.0' })).toBe(true);
  expect(taken).toEqual([['ready', '{"version":"1.0"}']]);

  // Both hosts are present now; `hostA` comes first in `channels`, so `hostB` adds no third entry.
  page.hostA = { take: (message: unknown) => taken.push(message) };
  expect(deliver(channels, 'late', null)).toBe(true);
  expect(taken).toHaveLength(2);
  expect(taken[1]).toEqual({ name: 'late', info: null });
});
