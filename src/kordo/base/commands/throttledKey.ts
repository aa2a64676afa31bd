import type { Node } from 'prosemirror-model';
import type { Command } from 'prosemirror-state';

/**
 * A press within 100 ms of the last one that ran doesn't run the rule again, and gets that run's answer.
 * Keys that had to wait count by when they were pressed, and what was typed in between ends the wait.
 */
export function throttledKey(command: Command): Command {
  let lastPress = Number.NEGATIVE_INFINITY;
  let answer = false;
  let left: Node | undefined;
  return (state, dispatch, view) => {
    // A key map hands its commands no event, and for a soft keyboard the one that has waited is no key's.
    const pressed = window.event?.timeStamp ?? performance.now();
    if (pressed - lastPress < 100 && state.doc === left) return answer;
    lastPress = pressed;
    answer = command(state, dispatch, view);
    left = view?.state.doc;
    return answer;
  };
}
