/** Each handler says what its event brings. */
export type EventHandler = (...args: never[]) => void;

/** Handlers by event name. A handler that leaves or joins during a trigger counts from the next one on. */
export class EventEmitter {
  private readonly handlers = new Map<string, Set<EventHandler>>();

  on(event: string, handler: EventHandler): void {
    const handlers = this.handlers.get(event);
    if (handlers) handlers.add(handler);
    else this.handlers.set(event, new Set([handler]));
  }

  off(event: string, handler: EventHandler): void {
    this.handlers.get(event)?.delete(handler);
  }

  /** Drops every handler of the event. */
  remove(event: string): void {
    this.handlers.delete(event);
  }

  trigger(event: string, ...args: unknown[]): void {
    for (const handler of [...(this.handlers.get(event) ?? [])]) handler(...(args as never[]));
  }
}
