/*
 * Carries analytics events in the metadata of a transaction and tracks them when a state with the
 * plugin applies it. A transaction that is never applied counts nothing.
 */
import { Plugin, PluginKey, type Transaction } from 'prosemirror-state';
import type { QueuedEvent } from '../../../common/analytics/AnalyticsTracker';
import { analytics } from './analyticsTracker';

export { EventAction, EventCategory, EventLabel } from '../../../common/analytics/vocabulary';

const analyticsKey = new PluginKey<null>('analytics');

/** Attaches an event to the transaction that does what it counts; it is tracked when that is applied. */
export function addAnalyticsMeta(
  tr: Transaction,
  eventCategory: string,
  eventAction: string,
  eventLabel?: string,
): Transaction {
  const events: QueuedEvent[] = tr.getMeta(analyticsKey) ?? [];
  // setMeta replaces the earlier value, so the events already there are copied in front of the new
  // one.
  return tr.setMeta(analyticsKey, [...events, { eventCategory, eventAction, eventLabel }]);
}

export function analyticsPlugin(): Plugin<null> {
  return new Plugin<null>({
    key: analyticsKey,
    state: {
      init: () => null,
      apply(tr) {
        const events: QueuedEvent[] | undefined = tr.getMeta(analyticsKey);
        if (events) analytics.trackMany(events);
        return null;
      },
    },
  });
}
