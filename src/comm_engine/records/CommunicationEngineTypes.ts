/** The records that cross the bridge. Their field ids and types are the host's wire format. */
import { binary, bool, i32, i64, list, record, string, type ValueOf } from '../bridge/wireTypes';

/** Where the host can show a message. */
export const CommEnginePlacement = { FULLSCREEN: 0, BANNER: 1, CARD: 2 } as const;
export const CommEnginePriority = { IMMEDIATE: 0, SUITABLE: 1 } as const;
export const CommEngineEventType = { SHOW: 0, DISMISS: 1, TRACK: 2, ERROREVENT: 3 } as const;
export const CommEngineClientType = {
  MAC: 0,
  WINDOWS: 1,
  IOS: 2,
  ANDROID: 3,
  WEB: 4,
  CLIPPER: 5,
} as const;

export const Event = record({
  type: [1, i32],
  /** Milliseconds since the epoch. */
  timeOccurred: [2, i64],
  messageKey: [3, string],
  /** The event's name, for `TRACK` only. */
  label: [4, string],
});
export type Event = ValueOf<typeof Event>;

const MessageContent = record({
  templateUri: [1, string],
  /** A JSON object with the values of the template's variables. */
  contentVariablesJson: [2, string],
});
export type MessageContent = ValueOf<typeof MessageContent>;

export const InAppMessage = record({
  key: [1, string],
  priority: [2, i32],
  /** Absent when the service knows that the page holds this message. */
  content: [3, MessageContent],
  placement: [4, i32],
  /** May be shown without asking the service a last time. */
  offline: [5, bool],
  expires: [6, i64],
});
export type InAppMessage = ValueOf<typeof InAppMessage>;

export const InAppMessageIdentifier = record({ key: [1, string] });
export type InAppMessageIdentifier = ValueOf<typeof InAppMessageIdentifier>;

export const Config = record({
  /** For how long no other message is shown after the user dismissed one. */
  cooldownPeriodMillis: [1, i64],
});
export type Config = ValueOf<typeof Config>;

export const AnalyticsEvent = record({ category: [1, string], action: [2, string], label: [3, string] });
export type AnalyticsEvent = ValueOf<typeof AnalyticsEvent>;

export const MessageResponse = record({
  /** All messages the page should hold now, the known ones included. */
  messages: [1, list(InAppMessage)],
  messageRequestGuid: [2, string],
  config: [3, Config],
});
export type MessageResponse = ValueOf<typeof MessageResponse>;

export const MessageRequest = record({
  guid: [1, string],
  knownMessages: [2, list(InAppMessageIdentifier)],
  supportedPlacements: [3, list(i32)],
  events: [4, list(Event)],
  locale: [5, string],
  commEngineJsVersion: [6, i32],
  nativeClientVersion: [7, i32],
  clientType: [8, i32],
  uiLanguage: [9, string],
});
export type MessageRequest = ValueOf<typeof MessageRequest>;

/** Developer switches. */
export const DebugParams = record({
  apiLogging: [1, bool],
  dataLogging: [2, bool],
  stateLogging: [3, bool],
  syncLogging: [4, bool],
  frequentSyncs: [5, bool],
  cooldownPeriodMillis: [6, i64],
  alwaysProcessServerResponse: [7, bool],
});
export type DebugParams = ValueOf<typeof DebugParams>;

export const InitializeRequest = record({
  clientType: [1, i32],
  supportedPlacements: [2, list(i32)],
  /** The bytes of the last `saveState`. */
  savedState: [3, binary],
  locale: [4, string],
  nativeClientVersion: [5, i32],
  debugParams: [6, DebugParams],
  uiLanguage: [7, string],
});
export type InitializeRequest = ValueOf<typeof InitializeRequest>;

export const ShowRequest = record({ placement: [1, i32], html: [2, string], priority: [3, i32] });
export type ShowRequest = ValueOf<typeof ShowRequest>;
