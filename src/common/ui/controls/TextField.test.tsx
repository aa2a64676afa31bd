/*
 * Tests `TextField` in two ways: which keys count as finishing or giving up, and how a field that
 * is tied to a `NoteLives` answers the note while it is drawn and after it has gone.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { NoteLives } from '../../note/NoteLives';
import { TextField } from './TextField';

// The rows with 229 belong to an input method. One of them has no `isComposing`, so that flag
// alone can't decide.
test.each([
  ['Enter', { keyCode: 13 }, true],
  ['Enter', { keyCode: 229, isComposing: true }, false],
  // As Safari tells of the key that has ended a word.
  ['Enter', { keyCode: 229 }, false],
  ['Escape', { keyCode: 27 }, true],
  ['Escape', { keyCode: 229 }, false],
])('%s %o ends the writing: %s', (key, init, ends) => {
  const ended: unknown[] = [];
  const place = document.body.appendChild(document.createElement('div'));
  const root = createRoot(place);
  flushSync(() =>
    root.render(
      <TextField
        defaultValue="字"
        onEnter={text => ended.push(`Enter ${text}`)}
        onEscape={() => ended.push('Escape')}
      />,
    ),
  );
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...init });
  place.querySelector('input')!.dispatchEvent(event);
  expect(ended).toEqual(ends ? [key === 'Enter' ? 'Enter 字' : 'Escape'] : []);
  root.unmount();
  place.remove();
});

test('the note writes and closes a field as long as it is on the page, and hears nothing of one that has gone', () => {
  const lives = new NoteLives();
  const { edits } = lives.begin();
  const [write, close] = [vi.fn(), vi.fn()];
  const root = createRoot(document.createElement('div'));
  const show = (isShown: boolean) =>
    flushSync(() => root.render(isShown && <TextField defaultValue="字" edit={{ lives, write, close }} />));
  // The second round shows that a field drawn anew is heard again. Each round adds one write, and
  // the call after hiding adds none.
  for (let times = 1; times <= 2; times++) {
    show(true);
    edits.write();
    expect([write.mock.calls, close.mock.calls.length]).toEqual([Array(times).fill(['字']), 0]);
    show(false);
    edits.write();
  }
  // No field is drawn by now, so the end of the note closes nothing.
  lives.end();
  expect([write.mock.calls.length, close.mock.calls.length]).toEqual([2, 0]);
});
