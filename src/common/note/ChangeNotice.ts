import { type Debounced, type DebounceOptions, debounce } from '../timing/debounce';
import type { NoteLives } from './NoteLives';

export interface ChangeTiming extends DebounceOptions {
  /** How long a burst rests before it is told, in milliseconds. */
  wait: number;
}

/**
 * What the host hasn't been told of the note's changes. A burst is told once, with all its different details;
 * what waits when a note ends, or the page is put away, is told before, while the host can still read that note.
 */
export class ChangeNotice<Detail = undefined> {
  private waiting = new Set<Detail>();
  private tellLater: Debounced<[]>;

  constructor(
    lives: NoteLives,
    private readonly tell: (details: ReadonlySet<Detail>) => void,
    private readonly timing: ChangeTiming,
  ) {
    this.tellLater = this.startBurst();
    lives.each(life => {
      // In the background timers rest, and an app may be ended there without a word.
      life.listen(document, 'visibilitychange', () => {
        if (!document.hidden) return;
        // Some fields write only when the host saves, or once they are left.
        life.edits.write();
        this.flush();
      });
      return life.beforeEnd(() => this.flush());
    });
  }

  note(detail: Detail): void {
    this.waiting.add(detail);
    this.tellLater();
  }

  /** Tells now what waits. */
  flush(): void {
    this.tellLater.cancel();
    this.tellNow();
  }

  /** The host has just read the note: there is nothing left to tell. */
  saved(): void {
    this.tellLater.cancel();
    this.waiting.clear();
  }

  private startBurst(): Debounced<[]> {
    const { wait, ...options } = this.timing;
    return debounce(() => this.tellNow(), wait, options);
  }

  private tellNow(): void {
    // What is told at once keeps the next notice waiting; else the next change begins a burst of its own.
    if (!this.timing.leading) this.tellLater = this.startBurst();
    if (!this.waiting.size) return;
    const details = this.waiting;
    this.waiting = new Set();
    this.tell(details);
  }
}
