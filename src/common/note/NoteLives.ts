import { NoteLife, type Untie } from './NoteLife';

/** The notes that a page shows, one after the other. Only its shell begins and ends them. */
export class NoteLives {
  private life: NoteLife;
  private readonly watchers = new Set<(life: NoteLife) => void>();

  constructor(private readonly isInField?: () => boolean) {
    this.life = new NoteLife(isInField);
  }

  /** Before the first `setup` it is loading; after `cleanup` it is closed. */
  get current(): NoteLife {
    return this.life;
  }

  /** At `setup`: ends the note before, whether or not the host cleaned up. */
  begin(): NoteLife {
    const before = this.life;
    before.close();
    // What it told the host may have made that set up another note: that one has gone by now, too.
    if (this.life !== before) this.life.close();
    this.life = new NoteLife(this.isInField);
    for (const watcher of [...this.watchers]) watcher(this.life);
    return this.life;
  }

  /** At `cleanup`. */
  end(): void {
    this.life.close();
  }

  /** For what lives as long as the page: `meet` gets the open note, and each later one as it begins. */
  each(meet: (life: NoteLife) => Untie): Untie {
    let untie: Untie | undefined;
    const watcher = (life: NoteLife) => {
      untie = meet(life);
    };
    if (!this.life.isOver) watcher(this.life);
    this.watchers.add(watcher);
    return () => {
      this.watchers.delete(watcher);
      untie?.();
    };
  }

  /** For what lives as long as the page but holds something of each note: `reset` runs whenever one ends. */
  onEveryEnd(reset: () => void): Untie {
    return this.each(life => life.onEnd(reset));
  }

  /** Hears whenever the page's note may be written in, or no longer. */
  onAccess(hear: () => void): Untie {
    return this.each(life => life.access.onChange(hear));
  }
}
