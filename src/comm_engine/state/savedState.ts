import { fromThriftInAppMessage, type PendingEvent, type PotentialMessage } from '../content/conversions';

/** What outlives the page. The host keeps it as the bytes of a JSON text. */
export interface SavedState {
  messages: PotentialMessage[];
  /** HTML by template URI. */
  templates: Map<string, string>;
  events: PendingEvent[];
  dismissedKeys: Set<string>;
  lastDismissTime: number;
  /** Without it a restart would end the cooldown, until the service's next answer. */
  cooldownPeriodMillis: number;
}

export function writeSavedState(state: SavedState): string {
  const { messages, templates, events, dismissedKeys, lastDismissTime, cooldownPeriodMillis } = state;
  return JSON.stringify({
    version: 1,
    messages: messages.map(message => ({
      ...message,
      // The finished HTML is made anew from the template.
      content: { ...message.content, html: undefined },
    })),
    // Sorted, so that the order in which they came makes no difference.
    templates: [...templates].sort(([a], [b]) => (a < b ? -1 : 1)),
    events,
    dismissedKeys: [...dismissedKeys].sort(),
    lastDismissTime,
    cooldownPeriodMillis,
  });
}

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
const timeOf = (value: unknown): number => (typeof value === 'number' ? value : 0);
const membersOf = (value: unknown): Record<string, unknown> => Object(value);
const isText = (value: unknown): value is string => typeof value === 'string';

const isTemplate = (entry: unknown): entry is [uri: string, html: string] =>
  Array.isArray(entry) && entry.length === 2 && entry.every(isText);

function isEvent(event: unknown): event is PendingEvent {
  const { type, timeOccurred, messageKey, label = '' } = membersOf(event);
  return typeof type === 'number' && typeof timeOccurred === 'number' && isText(messageKey) && isText(label);
}

/** Takes what is sound in the saved bytes. Throws when they aren't a saved state at all. */
export function readSavedState(bytes: Uint8Array): SavedState {
  const saved = membersOf(JSON.parse(new TextDecoder().decode(bytes)));
  if (typeof saved.version !== 'number') throw new Error('no version');
  return {
    messages: listOf(saved.messages).flatMap(message => fromThriftInAppMessage(membersOf(message)) ?? []),
    templates: new Map(listOf(saved.templates).filter(isTemplate)),
    events: listOf(saved.events).filter(isEvent),
    dismissedKeys: new Set(listOf(saved.dismissedKeys).filter(isText)),
    lastDismissTime: timeOf(saved.lastDismissTime),
    cooldownPeriodMillis: timeOf(saved.cooldownPeriodMillis),
  };
}
