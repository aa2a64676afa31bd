/*
 * With fake timers, which move Date.now too, it presses on the body, releases on the window and
 * reads `lasts` around both.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { NoteLife } from '../note/NoteLife';
import { TextPress } from './TextPress';

afterEach(() => {
  vi.useRealTimers();
});

test.each(['pointerup', 'pointercancel', 'contextmenu'])(
  'a press on the text ends a moment after %s',
  type => {
    vi.useFakeTimers();
    const press = new TextPress(new NoteLife(), document.body);
    document.body.dispatchEvent(new Event('pointerdown'));
    vi.advanceTimersByTime(9000);
    expect(press.lasts).toBe(true);
    window.dispatchEvent(new Event(type));
    expect(press.lasts).toBe(true);
    // The release sets the end 400 ms ahead; 900 pass it.
    vi.advanceTimersByTime(900);
    expect(press.lasts).toBe(false);
  },
);
