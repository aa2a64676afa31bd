import { logError } from '../environment/logger';
import {
  type AnalyticsEvent,
  CommEngineClientType,
  CommEngineEventType,
  type Event,
  type InAppMessage,
} from '../records/CommunicationEngineTypes';

/** The engine's own record of a message. */
export interface PotentialMessage {
  key: string;
  placement: number;
  /** Milliseconds since the epoch. */
  expires: number;
  offline: boolean;
  content: PotentialMessageContent;
}

export interface PotentialMessageContent {
  templateUri: string;
  contentVariablesJson: string;
  /** The finished HTML, once it was made; empty when it may not be shown. */
  html?: string;
}

/** A user-visible event that waits for the service to take it. */
export interface PendingEvent {
  type: number;
  timeOccurred: number;
  messageKey: string;
  label?: string;
}

const isNumeric = (value: unknown): boolean => typeof value === 'number' || typeof value === 'bigint';

/**
 * The engine's record of a message of the service, or null when it can't be held. The service may
 * leave out the content of a message that the page has (`existing`).
 */
export function fromThriftInAppMessage(
  message: InAppMessage | undefined,
  existing?: PotentialMessage,
): PotentialMessage | null {
  const { key, placement, expires, offline, content } = message ?? {};
  if (!key || !isNumeric(placement) || !isNumeric(expires) || typeof offline !== 'boolean') {
    logError('Malformed message from the service:', message);
    return null;
  }
  const held = { key, placement: Number(placement), expires: Number(expires), offline };
  if (existing) return { ...held, content: existing.content };
  if (!content?.templateUri) return null;
  const { templateUri, contentVariablesJson = '{}' } = content;
  return { ...held, content: { templateUri, contentVariablesJson } };
}

export const toThriftEvent = ({ type, timeOccurred, messageKey, label }: PendingEvent): Event => ({
  type,
  timeOccurred,
  messageKey,
  label,
});

function analyticsLabel({ type, label }: Event): string {
  switch (type) {
    case CommEngineEventType.SHOW:
      return 'show';
    case CommEngineEventType.DISMISS:
      return 'dismiss';
    case CommEngineEventType.TRACK:
      return `track-${label || 'NO_LABEL'}`;
    default:
      return 'error';
  }
}

export const toAnalyticsEvent = (event: Event): AnalyticsEvent => ({
  category: 'communication_engine',
  action: event.messageKey,
  label: analyticsLabel(event),
});

const clientWords = new Map<number, string>([
  [CommEngineClientType.MAC, 'mac'],
  [CommEngineClientType.WINDOWS, 'windows'],
  [CommEngineClientType.IOS, 'ios'],
  [CommEngineClientType.ANDROID, 'android'],
  [CommEngineClientType.WEB, 'web'],
  [CommEngineClientType.CLIPPER, 'clipper'],
]);

/** The client's name as message templates see it. */
export const clientTypeToContentVariable = (clientType: number): string => clientWords.get(clientType) ?? '';
