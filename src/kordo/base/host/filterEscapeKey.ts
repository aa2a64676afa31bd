import { noteLives } from '../editor/noteLives';
import { HostNotifier } from './hostNotifier';

let untie: (() => void) | undefined;

/** Tells the host whether the page wants the Escape key. What wants it ends with its note at the latest. */
export function filterEscapeKey(esc: boolean): void {
  untie?.();
  HostNotifier.send('filterKeyDown', { esc });
  untie = esc ? noteLives.current.onEnd(() => filterEscapeKey(false)) : undefined;
}
