/*
 * Runs the life of a message as a state machine over a shared model. In a running state, an action
 * first brings its messages or HTML into the model and then goes to the handler of the state it
 * arrived in. A placement request passes the cooldown, a lookup and, unless the last sync is
 * recent, one more sync before CLIENT_SHOULD_SHOW; the host's confirmation leads to SHOWING, and a
 * dismissal back to COLLECTING_MESSAGES. INIT_ACTION has to come first, and again whenever a
 * disagreement with the host has switched the engine to OFF.
 */
import type { PotentialMessage } from '../content/conversions';
import { logError, logState } from '../environment/logger';
import {
  getCooldownPeriodMillis,
  MAX_CLIENT_SHOULD_SHOW_TIME,
  MAX_LAST_SECOND_CHECK_SKIP_AGE,
} from '../environment/settings';
import { isInCooldownPeriod, now } from '../environment/time';
import { CommEngineEventType } from '../records/CommunicationEngineTypes';
import { EngineState } from '../state/EngineState';
import type { MessageModel } from '../state/MessageModel';
import type { Action } from './actions';

/** Decides, one action at a time, whether a message may be shown, and which. */
export class StateController {
  /**
   * Not reset once a show is settled: `getUnansweredShow` looks at the state first, so an old time
   * is not used.
   */
  private showRequestedAt = 0;

  constructor(private readonly model: MessageModel) {}

  onAction(action: Action): void {
    logState('onAction:', action);
    const { model } = this;
    const state = model.getState();
    // At OFF a sync answer or HTML does not reach the model; `start` logs it as an error and drops
    // it.
    if (state === EngineState.OFF) {
      this.start(action);
      return;
    }

    // Has to run before the state's handler, because `whileChecking` searches the messages that
    // this answer brings.
    if (action.type === 'SYNC_SUCCESS_ACTION') {
      model.setLastSyncSuccessTime(now());
      model.updatePotentialMessages(action.messages);
      if (action.receivedEvents) model.removeEvents(action.receivedEvents);
    } else if (action.type === 'HTML_FETCH_SUCCESS_ACTION') model.setMessageHtml(action.uri, action.html);

    switch (state) {
      case EngineState.COLLECTING_MESSAGES:
        this.whileCollecting(action);
        break;
      case EngineState.LAST_SECOND_CHECK_BEFORE_SHOW:
        this.whileChecking(action);
        break;
      case EngineState.CLIENT_SHOULD_SHOW:
        this.whileClientShouldShow(action);
        break;
      case EngineState.SHOWING:
        this.whileShowing(action);
        break;
      default:
        logError('Unexpected state:', state);
    }
  }

  /** The message whose show the host has neither confirmed nor declined in time. */
  getUnansweredShow(): PotentialMessage | null {
    // With the limit of 300,000 ms, a show requested at 1,000 is overdue from 301,000 on. This
    // only reports it; the state stays as it is.
    const overdue =
      this.model.getState() === EngineState.CLIENT_SHOULD_SHOW &&
      now() - this.showRequestedAt >= MAX_CLIENT_SHOULD_SHOW_TIME;
    return overdue ? this.model.getMessageToShow() : null;
  }

  private start(action: Action): void {
    if (action.type !== 'INIT_ACTION') {
      logError('Unexpected action at OFF state', action);
      return;
    }
    const { placements, locale, clientType, nativeClientVersion, uiLanguage } = action;
    this.model.loadState(action.savedState);
    this.model.initialize(placements, locale, clientType, nativeClientVersion, uiLanguage);
    this.enter(EngineState.COLLECTING_MESSAGES);
  }

  private whileCollecting(action: Action): void {
    if (action.type !== 'REQUEST_PLACEMENT_ACTION') return;
    const { model } = this;
    if (isInCooldownPeriod(model.getLastDismissTime(), getCooldownPeriodMillis(), now())) {
      // The state stays the same, but the refusal gets logged. The request is not kept, so the
      // host has to ask again.
      this.enter(EngineState.COLLECTING_MESSAGES, 'in cooldown period');
      return;
    }
    const message = this.findMessage(action.placement);
    if (!message) this.enter(EngineState.COLLECTING_MESSAGES, 'no suitable message found');
    else if (message.offline) this.show(message, 'offline message, no need for last second check');
    else if (now() - model.getLastSyncSuccessTime() < MAX_LAST_SECOND_CHECK_SKIP_AGE)
      this.show(message, 'skipping last second check');
    else {
      // Stored before the state changes, since `whileChecking` stops the engine without it. The
      // placement is kept, not the message, because the answer may bring a different one. A sync
      // 29,999 ms old still skips this check, one of 30,000 ms does not.
      model.setPlacementForLastSecondCheck(message.placement);
      this.enter(EngineState.LAST_SECOND_CHECK_BEFORE_SHOW);
    }
  }

  private whileChecking(action: Action): void {
    const placement = this.model.getPlacementForLastSecondCheck();
    // Tested by type because placement 0 is valid but falsy.
    if (typeof placement !== 'number') {
      this.stop('No placement set for last second check');
      return;
    }
    if (action.type !== 'SYNC_SUCCESS_ACTION') return;
    this.model.setPlacementForLastSecondCheck(null);
    const message = this.findMessage(placement);
    if (message) this.show(message, 'message is still valid');
    else this.enter(EngineState.COLLECTING_MESSAGES, 'message was invalidated');
  }

  private whileClientShouldShow(action: Action): void {
    const message = this.model.getMessageToShow();
    if (!message) {
      this.stop('In CLIENT_SHOULD_SHOW, but messageToShow is null.');
      return;
    }
    // SHOW is recorded on the host's confirmation, not when the show is requested, so a declined
    // show leaves no event.
    if (action.type === 'PLACEMENT_IS_VISIBLE_ACTION') {
      if (this.fits(action, message, 'Acknowledging show')) {
        this.record(message, CommEngineEventType.SHOW);
        this.enter(EngineState.SHOWING, 'client confirmed to be showing');
      }
    } else if (action.type === 'ABORT_SHOW_ACTION' && this.fits(action, message, 'Aborting show'))
      this.enter(EngineState.COLLECTING_MESSAGES, 'client changed its mind and decided to not show');
  }

  private whileShowing(action: Action): void {
    const { model } = this;
    const message = model.getMessageToShow();
    if (!message) {
      this.stop('In SHOWING, but messageToShow is null.');
      return;
    }
    if (action.type === 'SAVE_EVENT_ACTION') {
      if (this.fits(action, message, 'Saving event'))
        this.record(message, CommEngineEventType.TRACK, action.eventName);
    } else if (action.type === 'PLACEMENT_DISMISSED_ACTION' && this.fits(action, message, 'Dismissing')) {
      this.record(message, CommEngineEventType.DISMISS);
      model.forgetMessage(message.key);
      model.setMessageToShow(null);
      // Starts the cooldown that `whileCollecting` tests. An aborted show does not come here, so
      // it delays nothing.
      model.setLastDismissTime(now());
      this.enter(EngineState.COLLECTING_MESSAGES, 'user closed the message');
    }
  }

  private findMessage(placement: number | undefined): PotentialMessage | undefined {
    // The first match wins, so the model's order decides between two messages for one placement.
    return this.model.getPotentialMessages().find(message => message.placement === placement);
  }

  private show(message: PotentialMessage, reason: string): void {
    // Message and time are set before the state, because the code for CLIENT_SHOULD_SHOW relies on
    // both.
    this.model.setMessageToShow(message);
    this.showRequestedAt = now();
    this.enter(EngineState.CLIENT_SHOULD_SHOW, reason);
  }

  private record({ key }: PotentialMessage, type: number, label?: string): void {
    this.model.addEvent({ type, timeOccurred: now(), messageKey: key, label });
  }

  private enter(state: EngineState, reason?: string): void {
    logState(`${this.model.getState()} -> ${state}${reason ? ` (${reason})` : ''}`);
    this.model.setState(state);
  }

  /** Whether the host means the message to show; if not, host and engine disagree, and it stops. */
  private fits({ placement }: { placement?: number }, message: PotentialMessage, doing: string): boolean {
    // The comparison is strict: a placement left out does not pass for 0, and stops the engine.
    if (placement === message.placement) return true;
    this.stop(`${doing}, but client passed ${placement} when it should have been ${message.placement}`);
    return false;
  }

  private stop(problem: string): void {
    logError(problem);
    this.model.setState(EngineState.OFF);
  }
}
