/*
 * Tries out the console helpers and the table of performance marks, with the console silenced and
 * its calls recorded. The helpers are installed anew and the spies cleared before each test;
 * afterwards real timers are back and DEBUG is off, so that one test does not change the next.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { perfEnd, perfStart } from '../../base/log/performanceMarks';
import { installDeveloperGlobals } from './developerGlobals';

const page = globalThis as Record<string, any>;
const log = vi.spyOn(console, 'log').mockImplementation(() => {});
const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
const table = vi.spyOn(console, 'table').mockImplementation(() => {});

beforeEach(() => {
  for (const spy of [log, warn, table]) spy.mockClear();
  installDeveloperGlobals();
});
afterEach(() => {
  vi.useRealTimers();
  page.DEBUG = false;
});

it('times nested work while debugging, and warns of a timer that ends out of turn', () => {
  // With DEBUG off nothing is printed or put on the stack, so 'quiet' adds no depth to what
  // follows.
  page.start('quiet');
  expect(log).not.toHaveBeenCalled();
  page.DEBUG = true;
  page.start('outer');
  page.start('inner');
  page.stop('outer');
  expect(warn.mock.calls[0][0]).toContain('Timer name "outer" did not match "inner"!');
  // Counts the tabs before the first %c: outer starts at depth 0, inner at 1, and stop prints at 1
  // again, having taken inner off first.
  expect(log.mock.calls.map(([format]) => format.split('%c')[0].length)).toEqual([0, 1, 1]);
});

it('sends what was logged before the socket opened, in order, over one socket', async () => {
  const sockets: EventTarget[] = [];
  const sent: string[] = [];
  class Socket extends EventTarget {
    static OPEN = 1;
    readyState = 0;
    constructor(readonly address: string) {
      super();
      sockets.push(this);
    }
    send = (line: string) => sent.push(line);
  }
  vi.stubGlobal('WebSocket', Socket);
  page.enableWSLogging('ws://localhost:1');
  // wslog exists by now, so this second address is ignored.
  page.enableWSLogging('ws://localhost:2');
  page.wslog('a', 1, { b: 2 });
  page.wslog('second');
  // Sends both waiting lines, though readyState is still 0: the flush goes by the event alone.
  sockets[0].dispatchEvent(new Event('open'));
  expect(sent).toEqual(['a, 1, {"b":2}', 'second']);
  expect(sockets).toMatchObject([{ address: 'ws://localhost:1' }]);
  vi.unstubAllGlobals();
});

it('reports all marks in one table, a while after the last', () => {
  vi.useFakeTimers();
  perfStart('one');
  perfStart('one');
  expect(warn).toHaveBeenCalledWith('perf key one already exists');
  vi.advanceTimersByTime(20);
  perfEnd('one');
  // A silent end of an unknown mark adds no warning, so the count stays at the one for the
  // repeated start.
  perfEnd('none', { silent: true });
  expect(warn).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(5001);
  const rows = table.mock.calls[0][0];
  expect(rows.map(({ name }: { name: string }) => name)).toEqual(['loadScript', 'one', 'total']);
  expect(rows[0].time).toBe('unknown');
  expect(rows[1].time).toBe(rows[2].time);
});
