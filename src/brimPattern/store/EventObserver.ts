import { EventEmitter, type EventHandler } from '../../common/events/EventEmitter';

/** A store that others follow, for good or until the next event. */
export class EventObserver extends EventEmitter {
  /** Returns how to stop waiting. */
  once(event: string, handler: EventHandler): () => void {
    const stop = () => this.off(event, run);
    const run: EventHandler = (...args) => {
      stop();
      handler(...args);
    };
    this.on(event, run);
    return stop;
  }
}
