/** On a busy machine a new frame's first key can go to the window around it: no test shall begin with that one. */
import { userEvent } from 'vitest/browser';

let isHeard = false;
addEventListener('keydown', () => (isHeard = true), { once: true, capture: true });
window.focus();
while (!isHeard) await userEvent.keyboard('{Shift}');
