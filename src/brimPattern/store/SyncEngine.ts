import { errorText } from '../../common/log/errorText';
import type { Logger } from '../../common/log/loggers';
import type { EventObserver } from './EventObserver';

/** How long a list may be used again until the service says otherwise, in seconds. */
export const DEFAULT_CACHE_TIMEOUT = 300;

export const defaultMaxAges = () => ({
  listTemplates: DEFAULT_CACHE_TIMEOUT,
  listPublicTemplates: DEFAULT_CACHE_TIMEOUT,
  getTemplate: DEFAULT_CACHE_TIMEOUT,
});
export type MaxAges = ReturnType<typeof defaultMaxAges>;

/** A time that is still to come is from before the clock was set back. */
const ageOf = (time: number) => Math.abs(Date.now() - time);

export const isOlderThan = (time: number | undefined, seconds: number): boolean =>
  time === undefined || ageOf(time) >= seconds * 1000;

const retryDelay = 1000;

/**
 * Keeps the device and a service in step, one run at a time. The observer hears "sync.start", "change" if
 * there is any, "sync.stop" with the time until the next run is due, and "synced" unless the run failed.
 */
export abstract class SyncEngine<Result> {
  private syncing = false;
  private isStopped = false;
  protected wantsToSync = false;
  protected nextSyncDelay = 0;
  protected changed = false;
  protected forcePublicRefresh = false;

  constructor(
    protected readonly log: Logger,
    protected readonly observer: Pick<EventObserver, 'trigger'>,
    protected readonly maxAges: MaxAges,
  ) {}

  protected abstract run(): Promise<Result>;
  protected abstract msToNextRefresh(result: Result): number;

  forcePublicRefreshOnNextSync(): void {
    this.forcePublicRefresh = true;
  }

  /** What is asked for during a run becomes one more run after it. */
  async sync(): Promise<void> {
    if (this.isStopped) return;
    this.wantsToSync = this.syncing;
    if (this.syncing) return;
    this.syncing = true;
    this.changed = false;
    this.nextSyncDelay = 0;
    this.log.debug('SYNC START');
    try {
      this.observer.trigger('sync.start');
      const result = await this.run();
      if (this.changed) this.observer.trigger('change');
      this.observer.trigger('sync.stop', this.msToNextRefresh(result));
      this.observer.trigger('synced', result);
    } catch (error) {
      this.log.warn('SYNC FAILURE', errorText(error));
      this.observer.trigger('sync.stop', this.period);
    }
    this.syncing = false;
    if (this.wantsToSync) setTimeout(() => this.sync(), this.nextSyncDelay);
  }

  /** For good. A run that is under way ends as it would. */
  stop(): void {
    this.isStopped = true;
  }

  protected syncAgainSoon(): void {
    this.nextSyncDelay = retryDelay;
    this.wantsToSync = true;
  }

  protected get period(): number {
    return 1000 * Math.min(...Object.values(this.maxAges));
  }

  protected msUntilOld(fetched = 0): number {
    return Math.max(0, this.period - ageOf(fetched));
  }
}
