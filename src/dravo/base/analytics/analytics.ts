import { AnalyticsTracker } from '../../../common/analytics/AnalyticsTracker';
import { pageCommands } from '../host/pageCommands';

export const analytics = new AnalyticsTracker();

/** A record that the host gets at once, outside the batches. */
export function analyticsHelper(label: string, action: string, category = 'brimleaf'): void {
  pageCommands().notify('analytics', { category, action, label });
}

export const zoomCategory = (): string =>
  pageCommands().activeApp === 'dravo' ? 'note_zoom' : 'brimleaf_zoom';
