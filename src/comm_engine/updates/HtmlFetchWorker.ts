/*
 * Each update outside the OFF state asks the host for every template URI that the model reports as
 * unfetched and that has no entry in the timer map. An entry means that the URI was requested and
 * not yet answered, so further updates and messages sharing a template cause no second request.
 * The host's answer removes the entry.
 */
import { logError } from '../environment/logger';
import { RETRY_TIMER_INITIAL_DELAY, RETRY_TIMER_MAX_DELAY } from '../environment/settings';
import { EngineState } from '../state/EngineState';
import type { MessageModel } from '../state/MessageModel';
import { RetryTimer } from './RetryTimer';
import type { UpdateHandler } from './UpdateHandler';

/** Has the host fetch each template that a held message lacks: once, and once more if nobody answers. */
export class HtmlFetchWorker implements UpdateHandler {
  private readonly _retryTimers = new Map<string, RetryTimer>();

  constructor(
    private readonly model: MessageModel,
    private readonly fetch: (uri: string) => void,
  ) {}

  onUpdate(_previousState: EngineState, newState: EngineState): void {
    if (newState !== EngineState.OFF) this._fetchMaybe();
  }

  onFetchHtml(uri: string): void {
    const timer = this._retryTimers.get(uri);
    if (!timer) {
      logError('Got unexpected template URI fetch result:', uri);
      return;
    }
    timer.reset();
    this._retryTimers.delete(uri);
  }

  private _fetchMaybe(): void {
    for (const uri of this.model.getUnfetchedTemplateUris()) {
      if (this._retryTimers.has(uri)) continue;
      const timer = new RetryTimer(RETRY_TIMER_INITIAL_DELAY, RETRY_TIMER_MAX_DELAY);
      this._retryTimers.set(uri, timer);
      // Set before the first fetch, because a host that answers at once has to find the timer in
      // order to cancel it. The entry stays after the timer has fired, which keeps it at two
      // requests.
      timer.schedule(() => this.fetch(uri));
      this.fetch(uri);
    }
  }
}
