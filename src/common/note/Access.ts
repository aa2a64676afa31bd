import type { Untie } from './NoteLife';
import { runAll } from './runAll';

/** How long, in milliseconds, a lock may last that takes the focus from nobody. */
export const unnoticedLock = 100;

/** Whether a person may write in the note. Every tool, menu and gesture asks here, also halfway. */
export class Access {
  private byHost = false;
  private readonly locks = new Set<object>();
  private readonly hearers = new Set<() => void>();
  private told = false;
  private isHeld = false;

  /** `beforeLocking` runs while the note can still be written. */
  constructor(
    private readonly stands: () => boolean,
    private readonly beforeLocking: () => void,
  ) {}

  /** The note stands, the host allows it, and nothing locks it. */
  get canWrite(): boolean {
    return this.opensForWriting && this.stands();
  }

  /** Whether a person may write once the note stands. */
  get opensForWriting(): boolean {
    return this.byHost && this.locks.size === 0;
  }

  /** Whether what one writes with is there. A lock that is over in a moment takes no field from under the hands. */
  get showsFields(): boolean {
    return this.canWrite || (this.isHeld && this.stands());
  }

  /** Fields outlast a lock, until `hold` is taken back. */
  holdFields(isHeld: boolean): void {
    this.isHeld = isHeld;
    if (!isHeld && !this.canWrite) runAll([...this.hearers]);
  }

  /** What the host said last, whatever locks the note for a while. */
  get isEditable(): boolean {
    return this.byHost;
  }

  setByHost(editable: boolean): void {
    if (!editable && this.canWrite) this.beforeLocking();
    this.byHost = editable;
    this.changed();
  }

  /** For a while: during a search, or while a snapshot or an older version shows. */
  lock(): Untie {
    if (this.canWrite) this.beforeLocking();
    const lock = {};
    this.locks.add(lock);
    this.changed();
    return () => {
      if (this.locks.delete(lock)) this.changed();
    };
  }

  onChange(hear: () => void): Untie {
    const hearer = () => hear();
    this.hearers.add(hearer);
    return () => void this.hearers.delete(hearer);
  }

  /** Tells the hearers, if the answer is another one now. */
  changed(): void {
    if (this.told === this.canWrite) return;
    this.told = this.canWrite;
    runAll([...this.hearers]);
  }
}
