/*
 * Runs the tracker on fake timers to pin down when batches leave, which commands and notifications
 * count, and what becomes of events that can't be delivered.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { AnalyticsTracker } from './AnalyticsTracker';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function reportingTracker() {
  const tracker = new AnalyticsTracker();
  // Times are relative to the tracker's creation; an event without a label is listed by its
  // action.
  const batches: [at: number, labels: (string | undefined)[]][] = [];
  const start = performance.now();
  tracker.setProps({
    version: 'test 1',
    reporter: events =>
      batches.push([performance.now() - start, events.map(event => event.eventLabel ?? event.eventAction)]),
  });
  return { tracker, batches };
}

test('a burst goes out in one batch, a second after its last event', () => {
  const { tracker, batches } = reportingTracker();
  for (const name of ['bold', 'justifyfull', 'insertorderedlist', 'Bold']) {
    tracker.trackExecCommand(name);
    vi.advanceTimersByTime(200);
  }
  tracker.trackDravo('justifycenter');
  vi.advanceTimersByTime(5000);
  // Only the commands at 0 and 200 count, so the batch leaves at 200 + 1000. The list command, the
  // capitalised name and Dravo's alignment are ignored and don't prolong the wait.
  expect(batches).toEqual([[1200, ['bold', 'justify']]]);
});

test('a stream that never pauses goes out every five seconds', () => {
  const { tracker, batches } = reportingTracker();
  for (let i = 0; i < 21; i++) {
    tracker.track('c', String(i));
    vi.advanceTimersByTime(500);
  }
  // The last event comes at 10000 and would leave at 11000, but the clock stops at 10500.
  expect(batches.map(([at]) => at)).toEqual([5000, 10000]);
});

test('events wait for a reporter, and stay when it fails', () => {
  const tracker = new AnalyticsTracker();
  tracker.trackNotification('fullsize', { action: 'open', sender: 'preview' });
  tracker.trackNotification('fullsize', { action: 'open', sender: 'menu' });
  tracker.trackNotification('openLink');
  vi.advanceTimersByTime(1000);
  const reporter = vi.fn();
  tracker.setProps({ version: 'later', reporter });
  // Setting a reporter doesn't send the held event by itself; it leaves with the next report.
  expect(reporter).not.toHaveBeenCalled();
  reporter.mockImplementationOnce(() => {
    throw new Error('host is busy');
  });
  tracker.track('c', 'a');
  expect(() => vi.advanceTimersByTime(1000)).toThrow('host is busy');
  tracker.track('c', 'b');
  vi.advanceTimersByTime(1000);
  // The queue is emptied only after the reporter returns, so the second call repeats what the
  // first failed to take. The version is added on delivery, hence 'later' on an event tracked
  // before it was set.
  expect(reporter.mock.calls[1][0]).toMatchObject([
    { eventCategory: 'note-image', eventAction: 'preview', dimension9: 'later' },
    { eventAction: 'a' },
    { eventAction: 'b' },
  ]);
});
