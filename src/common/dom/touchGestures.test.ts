/*
 * Sends pointer events to an element that stands in no page and collects the names of the
 * recognised gestures in order. Fake timers set how long touches and pauses last, so a limit can
 * be tried to the millisecond. Each test has an empty list and a recogniser of its own.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { recogniseGestures } from './touchGestures';

let seen: string[];
let stop: () => void;
const element = document.createElement('div');

beforeEach(() => {
  vi.useFakeTimers();
  seen = [];
  const note = (name: string) => () => seen.push(name);
  stop = recogniseGestures(element, { tap: note('tap'), doubleTap: note('doubleTap'), press: note('press') });
});
afterEach(() => {
  stop();
  vi.useRealTimers();
});

function touch(type: string, clientX = 0, init: PointerEventInit = {}): void {
  element.dispatchEvent(new PointerEvent(type, { clientX, isPrimary: true, ...init }));
}
function tap(clientX = 0): void {
  touch('pointerdown', clientX);
  vi.advanceTimersByTime(50);
  touch('pointerup', clientX);
}

test('a tap waits for a second one', () => {
  tap();
  vi.advanceTimersByTime(299);
  expect(seen).toEqual([]);
  // The wait counts from the release: 299 ms bring nothing, one more brings the tap.
  vi.advanceTimersByTime(1);
  expect(seen).toEqual(['tap']);
  tap();
  vi.advanceTimersByTime(100);
  tap();
  vi.advanceTimersByTime(1000);
  expect(seen).toEqual(['tap', 'doubleTap']);
});

test('a finger that rests presses, one that moves does nothing', () => {
  touch('pointerdown');
  vi.advanceTimersByTime(300);
  touch('pointerup');
  touch('pointerdown');
  touch('pointermove', 30);
  vi.advanceTimersByTime(1000);
  touch('pointerup', 30);
  touch('pointerdown');
  // A second finger spoils the touch: the release after it must give no tap.
  touch('pointerdown', 50, { isPrimary: false });
  touch('pointerup');
  vi.advanceTimersByTime(1000);
  expect(seen).toEqual(['press']);
});
