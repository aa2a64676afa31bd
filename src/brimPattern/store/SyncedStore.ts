import { debounce } from '../../common/timing/debounce';
import { EventObserver } from './EventObserver';
import type { SyncEngine } from './SyncEngine';

/** How long a caller waits for the service before it gets what the device has. */
export const longestWait = 10_000;

/** A timer that is set for later than this, in 25 days, runs at once. */
const longestTimer = 2 ** 31 - 1;

/** A store that its engine keeps fresh. "change" says that there is something new to show. */
export abstract class SyncedStore extends EventObserver {
  abstract readonly syncEngine: SyncEngine<unknown>;
  /** At least one run has ended, well or badly. */
  hasSynced = false;
  protected refreshTimer: ReturnType<typeof setTimeout> | undefined;
  protected readonly emitChange = debounce(() => this.trigger('change'), 100);
  private stopWaitingForRefresh = () => {};

  constructor() {
    super();
    this.once('sync.stop', () => {
      this.hasSynced = true;
    });
  }

  /** Has the next run fetch the store's main list, however fresh that is. */
  protected abstract forceRefresh(): void;

  sync(): void {
    this.syncEngine.sync();
  }

  /** Syncs now, and again whenever the lists have grown old. */
  activateSync(force: boolean): void {
    if (force) this.forceRefresh();
    this.stopWaitingForRefresh();
    this.stopWaitingForRefresh = this.once('sync.stop', (delay: number) => {
      clearTimeout(this.refreshTimer);
      this.refreshTimer = setTimeout(() => this.activateSync(true), Math.min(delay, longestTimer));
    });
    this.sync();
  }

  deactivateSync(): void {
    clearTimeout(this.refreshTimer);
    this.stopWaitingForRefresh();
  }

  /** Another store has taken its place: its user's token goes out no more. */
  close(): void {
    this.deactivateSync();
    this.syncEngine.stop();
  }

  /** Syncs, and waits for what the engine says under that name. */
  getPendingPromise<Outcome>(event: string, timeout?: number): Promise<Outcome> {
    const outcome = this.next<Outcome>(event, timeout);
    this.sync();
    return outcome;
  }

  protected next<Outcome>(event: string, timeout?: number): Promise<Outcome> {
    return new Promise((resolve, reject) => {
      const stop = this.once(event, outcome => {
        clearTimeout(timer);
        resolve(outcome);
      });
      const giveUp = () => {
        stop();
        reject(new Error('timeout'));
      };
      const timer = timeout ? setTimeout(giveUp, timeout) : undefined;
    });
  }

  /** The page's body has this class while the store syncs, and long enough after to be seen. */
  markSyncing(className: string): void {
    const { classList } = document.body;
    this.on('sync.start', () => classList.add(className));
    this.on('sync.stop', () => setTimeout(() => classList.remove(className), 3000));
  }
}
