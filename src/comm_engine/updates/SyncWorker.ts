/*
 * Sends the model's events to the service and asks for its messages, with one request current at a
 * time. Every trigger, be it an update, the polling interval or the retry timer, goes through the
 * same check, which decides whether a request is due. Sending one records its guid, events and
 * deadline; an answer is matched against that record. Acceptance frees the place for the next
 * request and restarts the polling.
 */
import { uuidv4 } from 'lib0/random';
import { type PendingEvent, toThriftEvent } from '../content/conversions';
import { logError, logSync } from '../environment/logger';
import {
  getRefreshIntervalMillis,
  isAlwaysProcessServerResponse,
  RETRY_TIMER_INITIAL_DELAY,
  RETRY_TIMER_MAX_DELAY,
  SYNC_TIMEOUT,
} from '../environment/settings';
import { clearInterval, now, setInterval } from '../environment/time';
import type { MessageRequest, MessageResponse } from '../records/CommunicationEngineTypes';
import { EngineState } from '../state/EngineState';
import type { MessageModel } from '../state/MessageModel';
import { RetryTimer } from './RetryTimer';
import type { UpdateHandler } from './UpdateHandler';

const COMM_ENGINE_JS_VERSION = 2;

/**
 * Stays in place after its deadline, until a newer request replaces it, so that a late answer can
 * be told from an unexpected one.
 */
interface InFlightRequest {
  guid: string;
  events: PendingEvent[];
  validUntil: number;
}

/** Decides when to ask the service for messages, and which of its answers count. */
export class SyncWorker implements UpdateHandler {
  private _lastSyncMessagesCall = 0;
  private _inFlightMessageRequestData: InFlightRequest | undefined;
  private _pollingTimerId: number | undefined;
  private readonly _retryTimer = new RetryTimer(RETRY_TIMER_INITIAL_DELAY, RETRY_TIMER_MAX_DELAY);

  constructor(
    private readonly model: MessageModel,
    private readonly sync: (request: MessageRequest) => void,
  ) {}

  onUpdate(): void {
    this._syncMaybe();
  }

  /** Whether the answer counts, and the events that the service has thereby taken. */
  validateMessageResponse(response: MessageResponse): [accepted: boolean, events?: PendingEvent[]] {
    const inFlight = this._inFlightMessageRequestData;
    // With a request on record, an answer bearing another guid is treated as a late one too: it
    // may belong to a request since replaced.
    const expected = response.messageRequestGuid !== undefined && inFlight !== undefined;
    if (expected && response.messageRequestGuid === inFlight.guid && now() < inFlight.validUntil) {
      this._inFlightMessageRequestData = undefined;
      this._retryTimer.reset();
      clearInterval(this._pollingTimerId);
      // Counted from the answer, while the check counts from the request. With an interval of 60
      // seconds, a request at 0 and its answer at 2, the tick at 62 finds the refresh due.
      this._pollingTimerId = setInterval(() => this._syncMaybe(), getRefreshIntervalMillis());
      return [true, inFlight.events];
    }
    if (isAlwaysProcessServerResponse()) {
      const kind = expected ? 'expired' : 'unexpected';
      logSync(
        `Forcing acceptance of an ${kind} MessageResponse due to DebugParams.alwaysProcessServerResponse being true`,
        response,
      );
      // No events are returned, as none are known to have been taken, and the request on record
      // stays.
      return [true];
    }
    if (expected) logSync('Got sync response, but it timed out. Current data:', inFlight);
    else logError('Unexpected response from server', response);
    return [false];
  }

  private _syncMaybe(): void {
    const state = this.model.getState();
    // The timers aren't cleared when the engine goes off; this makes their ticks do nothing.
    if (state === EngineState.OFF) return;
    const inFlight = this._inFlightMessageRequestData;
    const events = this.model.getEvents();
    if (inFlight && now() < inFlight.validUntil) {
      logSync('Not syncing, request still in flight', inFlight);
      return;
    }
    // Events go out without delay. The last call starts at 0, so the first check after the start
    // counts as overdue.
    if (events.length > 0) logSync('Syncing because of events', events);
    else if (now() - this._lastSyncMessagesCall >= getRefreshIntervalMillis())
      logSync('Syncing because it has been a long time, last call:', this._lastSyncMessagesCall);
    else if (state === EngineState.LAST_SECOND_CHECK_BEFORE_SHOW) logSync('Syncing for last second check');
    else return;
    this._sync();
  }

  private _sync(): void {
    const { model } = this;
    const guid = uuidv4();
    // A copy, because the model appends to its own array: an event added during the request would
    // otherwise be returned as taken without having been sent. The records themselves stay the
    // same objects, by which the model removes them.
    const events = [...model.getEvents()];
    this._inFlightMessageRequestData = { guid, events, validUntil: now() + SYNC_TIMEOUT };
    // Before the host hears of it: it may fail, or answer at once.
    this._lastSyncMessagesCall = now();
    this._retryTimer.schedule(() => {
      logSync('Sync failed or timed out - retrying...');
      this._syncMaybe();
    });
    this.sync({
      guid,
      knownMessages: model.getPotentialMessageIdentifiers(),
      supportedPlacements: model.getSupportedPlacements(),
      events: events.map(toThriftEvent),
      locale: model.getLocale(),
      commEngineJsVersion: COMM_ENGINE_JS_VERSION,
      nativeClientVersion: model.getNativeClientVersion(),
      clientType: model.getClientType(),
      uiLanguage: model.getUiLanguage(),
    });
  }
}
