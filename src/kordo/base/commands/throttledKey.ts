import type { Command, EditorState } from 'prosemirror-state';

let softKey: { time?: number; isHeld: boolean } | undefined;

/** Runs the rules of a phone's key, which come only with what the web view makes of it: later, on a busy page. */
export function pressedAt(time: number | undefined, press: () => void, isHeld = false): void {
  softKey = { time, isHeld };
  try {
    press();
  } finally {
    softKey = undefined;
  }
}

/** A key that is held down. */
export const isHeld = (): boolean =>
  softKey?.isHeld ?? (window.event instanceof KeyboardEvent && window.event.repeat);

/**
 * A press within 100 ms of the last one that ran doesn't run the rule again, and gets that run's answer.
 * Keys that had to wait count by when they were pressed. What was typed in between ends the wait, and so does a caret
 * that stands elsewhere.
 */
export function throttledKey(command: Command): Command {
  let lastPress = Number.NEGATIVE_INFINITY;
  let answer = false;
  let left: EditorState | undefined;
  return (state, dispatch, view) => {
    // A key map hands its commands no event.
    const pressed = softKey?.time ?? window.event?.timeStamp ?? performance.now();
    const isSame = state.doc === left?.doc && state.selection.eq(left.selection);
    if (pressed - lastPress < 100 && isSame) return answer;
    lastPress = pressed;
    answer = command(state, dispatch, view);
    left = view?.state;
    return answer;
  };
}
