import { type Debounced, type DebounceOptions, debounce } from '../timing/debounce';
import type { NoteLives } from './NoteLives';

export interface ChangeTiming extends DebounceOptions {
  /** How long a burst rests before it is told, in milliseconds. */
  wait: number;
}

/**
 * What the host hasn't been told of the note's changes. A burst is told once, with all its different details;
 * what waits when a note ends is told before, while the host can still read that note.
 */
export class ChangeNotice<Detail = undefined> {
  private waiting = new Set<Detail>();
  private readonly tellLater: Debounced<[]>;

  constructor(
    lives: NoteLives,
    private readonly tell: (details: ReadonlySet<Detail>) => void,
    { wait, ...options }: ChangeTiming,
  ) {
    this.tellLater = debounce(() => this.tellNow(), wait, options);
    lives.each(life => life.beforeEnd(() => this.flush()));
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

  private tellNow(): void {
    if (!this.waiting.size) return;
    const details = this.waiting;
    this.waiting = new Set();
    this.tell(details);
  }
}
