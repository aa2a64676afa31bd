/*
 * Builds the plain objects that drive the state machine. Each creator adds its own `type`, which
 * `as const` keeps literal, so the handlers can narrow the union below by comparing it. Arguments
 * go in as given, without checks or copies.
 */
import type { PendingEvent } from '../content/conversions';
import type { InAppMessage } from '../records/CommunicationEngineTypes';

export const init = (
  placements: number[],
  locale: string,
  clientType: number,
  nativeClientVersion: number,
  savedState: Uint8Array | undefined,
  uiLanguage: string,
) =>
  ({
    type: 'INIT_ACTION',
    placements,
    locale,
    clientType,
    nativeClientVersion,
    savedState,
    uiLanguage,
  }) as const;

/** `receivedEvents` are those that the answered request carried. */
export const syncSuccess = (messages: InAppMessage[], receivedEvents?: PendingEvent[]) =>
  ({ type: 'SYNC_SUCCESS_ACTION', messages, receivedEvents }) as const;

export const htmlFetchSuccess = (uri: string, html: string) =>
  ({ type: 'HTML_FETCH_SUCCESS_ACTION', uri, html }) as const;

// The host may leave a placement out; it then fits no message.
type Placement = number | undefined;

export const requestPlacement = (placement: Placement) =>
  ({ type: 'REQUEST_PLACEMENT_ACTION', placement }) as const;

export const placementIsVisible = (placement: Placement) =>
  ({ type: 'PLACEMENT_IS_VISIBLE_ACTION', placement }) as const;

export const placementDismissed = (placement: Placement) =>
  ({ type: 'PLACEMENT_DISMISSED_ACTION', placement }) as const;

/**
 * Counts only between a confirmed show and its dismissal; the other running states ignore it.
 */
export const saveEvent = (placement: Placement, eventName: string) =>
  ({ type: 'SAVE_EVENT_ACTION', placement, eventName }) as const;

/**
 * Counts only before the show is confirmed; once the message is showing, it is ignored.
 */
export const abortShow = (placement: Placement) => ({ type: 'ABORT_SHOW_ACTION', placement }) as const;

/**
 * Derived from the creators: a changed parameter reaches the handlers' types by itself, but a new
 * creator has to be listed here.
 */
export type Action = ReturnType<
  | typeof init
  | typeof syncSuccess
  | typeof htmlFetchSuccess
  | typeof requestPlacement
  | typeof placementIsVisible
  | typeof placementDismissed
  | typeof saveEvent
  | typeof abortShow
>;
