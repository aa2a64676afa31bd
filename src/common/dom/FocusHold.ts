import { unnoticedLock } from '../note/Access';
import type { NoteLife, Untie } from '../note/NoteLife';

/**
 * A field that can't be written in loses the focus, and the browser ends the word that is being composed there. The
 * keyboard may not hear of that in time, and sends the whole word once more. So a lock takes the focus only if it lasts.
 */
export class FocusHold {
  private end?: Untie;

  constructor(private readonly field: HTMLElement) {}

  /** Before the field is locked. `onLeave` hears when the lock takes the focus from somebody. */
  start(life: NoteLife, onLeave?: () => void): void {
    if (this.end || document.activeElement !== this.field) return;
    this.field.tabIndex = -1;
    const leave = () => {
      this.stop();
      this.field.blur();
    };
    const leaveForNow = () => {
      if (document.activeElement === this.field) onLeave?.();
      leave();
    };
    const ties = [life.setTimeout(leaveForNow, unnoticedLock), life.onEnd(leave)];
    this.end = () => {
      for (const untie of ties) untie();
    };
  }

  /** The field can be written in again. */
  stop(): void {
    this.end?.();
    this.end = undefined;
    this.field.removeAttribute('tabindex');
  }
}
