import { Access, unnoticedLock } from './Access';
import { OpenEdits } from './OpenEdits';
import { runAll } from './runAll';

export type NoteState = 'loading' | 'standing' | 'unreadable' | 'closed';

/** Takes back what was tied to a life. Calling it twice, or after the life, does no harm. */
export type Untie = () => void;

/**
 * One note's stay in a page, from its `setup` to `cleanup` or the next `setup`. What works for the note is
 * tied to it and ends with it. Take hold of the life when the work starts, not when its answer comes: by
 * then the page may show another note.
 */
export class NoteLife {
  private readonly controller = new AbortController();
  private readonly lastWords = new Set<() => void>();
  private readonly endings = new Set<() => void>();
  private currentState: NoteState = 'loading';
  private isEnding = false;

  /** What a person is writing beside the text: the host's save has it written, the note's end closes it. */
  readonly edits = new OpenEdits();
  readonly access = new Access(
    () => this.stands,
    () => this.beforeLock(),
  );
  private releaseFields?: Untie;

  /** For requests, streams and `addEventListener`. */
  readonly signal: AbortSignal = this.controller.signal;

  /** `isInField`: who writes beside the text goes on writing when the note is locked for no more than a moment. */
  constructor(private readonly isInField = () => false) {}

  get state(): NoteState {
    return this.currentState;
  }

  /** Only now does the page hold this note's text, all of it: a save succeeds at no other time. */
  get stands(): boolean {
    return this.currentState === 'standing';
  }

  get isOver(): boolean {
    return this.currentState === 'closed';
  }

  stand(): void {
    this.become('standing');
  }

  /** The note can't be read: what the page shows must never be saved over it. */
  fail(): void {
    this.become('unreadable');
  }

  private become(state: NoteState): void {
    if (this.isOver) return;
    this.currentState = state;
    this.access.changed();
  }

  private beforeLock(): void {
    if (!this.isInField()) {
      this.edits.close();
      return;
    }
    this.edits.write();
    this.releaseFields?.();
    this.access.holdFields(true);
    this.releaseFields = this.setTimeout(() => {
      if (!this.access.canWrite) this.edits.close();
      this.access.holdFields(false);
    }, unnoticedLock);
  }

  close(): void {
    // What is told on the way may make the host clean up.
    if (this.isOver || this.isEnding) return;
    this.isEnding = true;
    // While the note can still be written, and then read.
    this.edits.close();
    runAll(this.lastWords);
    this.become('closed');
    this.controller.abort();
    // The latest first, since it may rest on what came before.
    runAll([...this.endings].reverse().map(end => () => this.endings.delete(end) && end()));
  }

  /** For what must be told or written while the note still stands. */
  beforeEnd(run: () => void): Untie {
    const last = () => run();
    this.lastWords.add(last);
    return () => void this.lastWords.delete(last);
  }

  /** For menus, overlays, marks and subscriptions. Runs `end` at once if the life is over. */
  onEnd(end: () => void): Untie {
    const ending = () => end();
    if (this.isOver) ending();
    else this.endings.add(ending);
    return () => void this.endings.delete(ending);
  }

  setTimeout(run: () => void, delay = 0): Untie {
    const timer = setTimeout(() => {
      untie();
      run();
    }, delay);
    const untie = this.tie(() => clearTimeout(timer));
    return untie;
  }

  setInterval(run: () => void, delay: number): Untie {
    const timer = setInterval(run, delay);
    return this.tie(() => clearInterval(timer));
  }

  requestFrame(run: () => void): Untie {
    const frame = requestAnimationFrame(() => {
      untie();
      run();
    });
    const untie = this.tie(() => cancelAnimationFrame(frame));
    return untie;
  }

  listen<Type extends string>(
    target: EventTarget,
    type: Type,
    listener: (event: Type extends keyof DocumentEventMap ? DocumentEventMap[Type] : Event) => void,
    options?: AddEventListenerOptions | boolean,
  ): Untie {
    target.addEventListener(type, listener as EventListener, options);
    return this.tie(() => target.removeEventListener(type, listener as EventListener, options));
  }

  /** A callback that does nothing once the life is over. */
  guard<Args extends unknown[]>(callback: (...args: Args) => unknown): (...args: Args) => void {
    return (...args) => {
      if (!this.isOver) callback(...args);
    };
  }

  /** The answer, or its failure, if it comes in time. A later one is dropped: the promise never settles. */
  inTime<Value>(answer: PromiseLike<Value>): Promise<Value> {
    return new Promise((resolve, reject) => {
      answer.then(this.guard(resolve), this.guard(reject));
    });
  }

  private tie(stop: () => void): Untie {
    const forget = this.onEnd(stop);
    return () => {
      forget();
      stop();
    };
  }
}
