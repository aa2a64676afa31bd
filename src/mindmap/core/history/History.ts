import { Deque } from './Deque';

export interface HistoryOptions<Entry> {
  limit?: number;
  onStateChange?: (history: History<Entry>) => void;
  /** False when the entry takes the newest one back: neither stays, and what could be redone still can. */
  diff?: (newest: Entry | undefined, entry: Entry, history: History<Entry>) => boolean;
  /** Makes one entry of the newest and the one to add. */
  merge?: (
    newest: Entry | undefined,
    entry: Entry,
    history: History<Entry>,
  ) => { canMerge: boolean; mergeState: Entry };
}

/** What can be undone and done again. The entries mean something to their owner only. */
export class History<Entry> {
  readonly previous = new Deque<Entry>();
  readonly next = new Deque<Entry>();

  constructor(private readonly options: HistoryOptions<Entry> = {}) {}

  pushState(entry: Entry): void {
    const { limit, diff, merge, onStateChange } = this.options;
    if (diff?.(this.previous.peekBack(), entry, this) === false) {
      this.previous.removeBack();
      return;
    }
    if (limit && this.previous.size() >= limit) this.previous.removeFront();
    const merged = merge?.(this.previous.peekBack(), entry, this);
    if (merged?.canMerge) this.previous.removeBack();
    this.previous.addBack(merged ? merged.mergeState : entry);
    this.next.clear();
    onStateChange?.(this);
  }

  back(): Entry | null {
    const entry = this.previous.removeBack();
    if (entry === undefined) return null;
    this.next.addFront(entry);
    this.options.onStateChange?.(this);
    return entry;
  }

  forward(): Entry | null {
    const entry = this.next.removeFront();
    if (entry === undefined) return null;
    this.previous.addBack(entry);
    this.options.onStateChange?.(this);
    return entry;
  }

  clear(): void {
    this.previous.clear();
    this.next.clear();
    this.options.onStateChange?.(this);
  }

  canBack(): boolean {
    return !this.previous.isEmpty();
  }

  canForward(): boolean {
    return !this.next.isEmpty();
  }
}
