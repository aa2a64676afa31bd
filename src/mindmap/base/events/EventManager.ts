/** Each handler says itself what its event brings. */
export type EventHandler = (...args: never[]) => void;

/** A core's events, by name. An error of a handler ends the dispatch and reaches whoever dispatched. */
export class EventManager {
  events = new Map<string, EventHandler[]>();

  /** Answers with how to remove that handler. */
  subscribe(name: string, handler: EventHandler): () => void {
    // One function may be subscribed twice: each subscription is an entry of its own.
    const entry: EventHandler = (...args) => handler(...args);
    this.events.set(name, [...(this.events.get(name) ?? []), entry]);
    return () => {
      const others = this.events.get(name)?.filter(other => other !== entry);
      if (others) this.events.set(name, others);
    };
  }

  dispatch(name: string, ...args: unknown[]): void {
    try {
      for (const handler of this.events.get(name) ?? []) handler(...(args as never[]));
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
