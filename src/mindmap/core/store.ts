import type { RichTextEditor } from '../base/richText/RichTextEditor';

interface CoreState {
  /** The editor that is open: a node's text or its remark. */
  richTextEditor: RichTextEditor | null;
}

/** What the modules of a core know of each other. */
class CoreStore {
  private state: CoreState = { richTextEditor: null };
  private readonly listeners = new Set<() => void>();

  getState(): CoreState {
    return this.state;
  }

  setState(change: Partial<CoreState>): void {
    this.state = { ...this.state, ...change };
    for (const listener of [...this.listeners]) listener();
  }

  subscribe(listener: () => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }
}

export const store = new CoreStore();
