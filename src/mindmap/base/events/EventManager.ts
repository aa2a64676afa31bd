export type EventHandler = (...args: any[]) => void;

/** A core's events, by name. An error of a handler ends the dispatch and reaches whoever dispatched. */
export class EventManager {
  events = new Map<string, EventHandler[]>();

  /** Answers with how to remove the handler, and every one that joined the same event after it. */
  subscribe(name: string, handler: EventHandler): () => void {
    const handlers = this.events.get(name) ?? [];
    const position = handlers.length;
    this.events.set(name, [...handlers, handler]);
    return () => {
      const current = this.events.get(name);
      if (current) this.events.set(name, current.slice(0, position));
    };
  }

  dispatch(name: string, ...args: unknown[]): void {
    try {
      for (const handler of this.events.get(name) ?? []) handler(...args);
    } catch (error) {
      throw new Error(`[EVENT MANAGER DISPATCH EVENT FAILED]: ${error}`, { cause: error });
    }
  }

  size(name: string): number {
    return this.events.get(name)?.length ?? 0;
  }

  isEmpty(): boolean {
    return this.events.size === 0;
  }

  remove(name: string): void {
    this.events.set(name, []);
  }

  clean(): void {
    this.events.clear();
  }
}
