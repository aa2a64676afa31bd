/*
 * Checks which touches on one shared element count as a tap, a double tap, a press or nothing.
 * Hand-made pointer events and a fake clock drive the recogniser, so waits are exact to the
 * millisecond. The handlers only add their names to `seen`: the tests compare the order of calls,
 * not what a gesture carries.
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
  // The element outlives each test, so listeners left on it would report into the next. This comes
  // while the fake clock still holds the timers it clears.
  stop();
  vi.useRealTimers();
});

function touch(type: string, clientX = 0, init: PointerEventInit = {}): void {
  // A constructed event has `isPrimary` false by default, and the recogniser ignores such a press.
  // `init` comes last so that a test can override this.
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
  vi.advanceTimersByTime(1);
  expect(seen).toEqual(['tap']);
  tap();
  vi.advanceTimersByTime(100);
  tap();
  vi.advanceTimersByTime(1000);
  expect(seen).toEqual(['tap', 'doubleTap']);
});

test.each(['keydown', 'beforeinput'])(
  'who writes on after a tap, or with a hand on the page, means no gesture (%s)',
  type => {
    tap();
    element.dispatchEvent(new Event(type));
    vi.advanceTimersByTime(1000);
    touch('pointerdown');
    vi.advanceTimersByTime(200);
    element.dispatchEvent(new Event(type));
    vi.advanceTimersByTime(1000);
    touch('pointerup');
    vi.advanceTimersByTime(1000);
    expect(seen).toEqual([]);
  },
);

test('a finger that rests presses, one that moves does nothing', () => {
  touch('pointerdown');
  vi.advanceTimersByTime(300);
  touch('pointerup');
  touch('pointerdown');
  touch('pointermove', 30);
  vi.advanceTimersByTime(1000);
  touch('pointerup', 30);
  touch('pointerdown');
  // The second finger calls off the first one's touch, so the release finds nothing begun.
  touch('pointerdown', 50, { isPrimary: false });
  touch('pointerup');
  vi.advanceTimersByTime(1000);
  expect(seen).toEqual(['press']);
});

const other = { button: 2 };
type Touch = [type: string, x?: number, init?: PointerEventInit];

// A double tap uses up both taps, so a third starts anew. Of two taps 50 pixels apart, beyond the
// allowed 20, the second replaces the first, which is never told.
test.each<[string, Touch[], string[]]>([
  ['three quick taps', [['tap'], ['tap'], ['tap']], ['doubleTap', 'tap']],
  ['two quick taps far from each other', [['tap'], ['tap', 50]], ['tap']],
  ['a finger that trembles', [['down'], ['move', 4], ['up', 8]], ['tap']],
  ['a finger that lets go elsewhere', [['down'], ['up', 30]], []],
  [
    'the other button',
    [
      ['down', 0, other],
      ['up', 0, other],
    ],
    [],
  ],
  ['a second finger', [['down', 0, { isPrimary: false }]], []],
  ['a touch that the page takes over', [['down'], ['cancel'], ['up']], []],
])('%s', (_what, touches, expected) => {
  for (const [type, ...place] of touches)
    if (type === 'tap') tap(place[0]);
    else touch(`pointer${type}`, ...place);
  vi.advanceTimersByTime(1000);
  expect(seen).toEqual(expected);
});
