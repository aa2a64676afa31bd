import type { Command } from 'prosemirror-state';

/** A press within 100 ms of the last run doesn't run the rule, and gets that run's answer. */
export function throttledKey(command: Command): Command {
  let lastRun = Number.NEGATIVE_INFINITY;
  let answer = false;
  return (state, dispatch, view) => {
    const now = performance.now();
    if (now - lastRun >= 100) {
      lastRun = now;
      answer = command(state, dispatch, view);
    }
    return answer;
  };
}
