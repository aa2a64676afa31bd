/*
 * Composes a word in an editable line, an input and a textarea, and counts how often its loss is
 * reported. Setting text by script fires no input event, so only the one-second look can notice,
 * driven here by fake timers.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { hearOfGoneWord } from './composedWord';

afterEach(() => vi.useRealTimers());

test.each([
  ['a line of text', '<p contenteditable="true"></p>'],
  ['a field', '<p>Name <input></p>'],
  ['a larger field', '<p>Formula <textarea></textarea></p>'],
])(
  'a word in %s is there until it is taken back, or goes with it, however long it is composed',
  (_, html) => {
    vi.useFakeTimers();
    const note = document.body.appendChild(document.createElement('div'));
    note.innerHTML = html;
    const place = note.querySelector<HTMLElement>('[contenteditable], input, textarea')!;
    const write = (text: string) => {
      if ('value' in place) place.value = text;
      else place.textContent = text;
    };
    const onGone = vi.fn();
    const stop = hearOfGoneWord(note, onGone);
    const compose = () => {
      place.focus();
      write('my word');
      place.dispatchEvent(new CompositionEvent('compositionupdate', { data: 'word', bubbles: true }));
      vi.advanceTimersByTime(5000);
    };
    compose();
    expect(onGone).not.toHaveBeenCalled();
    write('my ');
    // The first look that misses the word ends the watch: five seconds bring one call, not five.
    vi.advanceTimersByTime(5000);
    expect(onGone).toHaveBeenCalledTimes(1);
    compose();
    // The place still holds the word, but is no longer connected.
    place.remove();
    vi.advanceTimersByTime(5000);
    expect(onGone).toHaveBeenCalledTimes(2);
    stop();
    note.remove();
  },
);
