export const EngineState = {
  /** Not started, or stopped after an inconsistency: waits for the host to initialise. */
  OFF: 'OFF',
  /** Messages are kept current until the host requests a placement. */
  COLLECTING_MESSAGES: 'COLLECTING_MESSAGES',
  /** A placement was requested: the service is asked whether its message still holds. */
  LAST_SECOND_CHECK_BEFORE_SHOW: 'LAST_SECOND_CHECK_BEFORE_SHOW',
  /** The host was asked to show a message and has yet to confirm or decline. */
  CLIENT_SHOULD_SHOW: 'CLIENT_SHOULD_SHOW',
  SHOWING: 'SHOWING',
} as const;
export type EngineState = (typeof EngineState)[keyof typeof EngineState];

export const INITIAL_STATE: EngineState = EngineState.OFF;
