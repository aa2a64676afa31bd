/*
 * Checks that work tied to a note's life ends with it, and in which order, under fake timers.
 * Single lives are reached through `NoteLives`, whose `begin` and `end` move the page from one
 * note to the next.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { NoteLife } from './NoteLife';
import { NoteLives } from './NoteLives';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const target = new EventTarget();
const later = () => new Promise(resolve => setTimeout(resolve, 50));
const work: Record<string, (life: NoteLife, run: () => void) => unknown> = {
  timer: (life, run) => life.setTimeout(run, 50),
  interval: (life, run) => life.setInterval(run, 60),
  frame: (life, run) => life.requestFrame(run),
  listener: (life, run) => life.listen(target, 'ping', run, { once: true }),
  callback: (life, run) => later().then(life.guard(run)),
  answer: (life, run) => life.inTime(later()).then(run),
  failure: (life, run) => life.inTime(later().then(() => Promise.reject(new Error('no')))).catch(run),
};

test.each(Object.keys(work))('a %s works for its own note only', async kind => {
  const lives = new NoteLives();
  const ran: string[] = [];
  const first = lives.begin();
  work[kind](first, () => ran.push('first'));
  work[kind](lives.begin(), () => ran.push('second'));
  // Tied to a life that is over, a timer, frame or listener is taken back at once, because `onEnd`
  // then runs its ending immediately.
  work[kind](first, () => ran.push('first, started late'));
  target.dispatchEvent(new Event('ping'));
  // The interval of 60 ms fires once within these 100 ms; a second run would come at 120. The
  // async form also lets promise callbacks run.
  await vi.advanceTimersByTimeAsync(100);
  expect(ran).toEqual(['second']);
});

test('a load that finishes after its note has gone does not bring it back', () => {
  const lives = new NoteLives();
  const life = lives.begin();
  lives.end();
  life.stand();
  expect([life.state, life.stands, life.signal.aborted]).toEqual(['closed', false, true]);
});

test('everything ends, the latest first, even if something fails to', () => {
  const lives = new NoteLives();
  const ended: string[] = [];
  lives.current.onEnd(() => ended.push('socket'));
  lives.current.onEnd(() => {
    throw new Error('stuck');
  });
  // Untied at once, so this ending must not run.
  lives.current.onEnd(() => ended.push('untied'))();
  lives.current.onEnd(() => ended.push('menu'));
  lives.end();
  expect(ended).toEqual(['menu', 'socket']);
  // The failure doesn't stop the remaining endings; it surfaces later, from a timer.
  expect(() => vi.runAllTimers()).toThrow('stuck');
});

test('what outlives notes is reset once for each, with or without a cleanup', () => {
  const lives = new NoteLives();
  lives.begin();
  const reset = vi.fn();
  const untie = lives.onEveryEnd(reset);
  lives.begin();
  lives.end();
  // The second life has already ended, so this beginning must not count as another end: the two
  // resets come from the `begin` and `end` before it.
  lives.begin();
  untie();
  lives.end();
  expect(reset).toHaveBeenCalledTimes(2);
});
