import { NoteLife, type Untie } from './NoteLife';

/** The notes that a page shows, one after the other. Only its shell begins and ends them. */
export class NoteLives {
  private life = new NoteLife();
  private readonly watchers = new Set<(life: NoteLife) => void>();

  /** Before the first `setup` it is loading; after `cleanup` it is closed. */
  get current(): NoteLife {
    return this.life;
  }

  /** At `setup`: ends the note before, whether or not the host cleaned up. */
  begin(): NoteLife {
    this.life.close();
    this.life = new NoteLife();
    for (const watcher of [...this.watchers]) watcher(this.life);
    return this.life;
  }

  /** At `cleanup`. */
  end(): void {
    this.life.close();
  }

  /** For what lives as long as the page but holds something of each note: `reset` runs whenever one ends. */
  onEveryEnd(reset: () => void): Untie {
    let untie: Untie | undefined;
    const watcher = (life: NoteLife) => {
      untie = life.onEnd(reset);
    };
    if (!this.life.isOver) watcher(this.life);
    this.watchers.add(watcher);
    return () => {
      this.watchers.delete(watcher);
      untie?.();
    };
  }
}
