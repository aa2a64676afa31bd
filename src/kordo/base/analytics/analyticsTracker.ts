import { AnalyticsTracker } from '../../../common/analytics/AnalyticsTracker';
import { EventCategory } from '../../../common/analytics/vocabulary';
import { platform } from '../config/platform';
import { HostNotifier } from '../host/hostNotifier';

export const analytics = new AnalyticsTracker();
export const { track, trackExecCommand, trackNotification } = analytics;

/** The AI features are counted apart on phones and tablets. */
function categoryHere(category: string): string {
  if (category !== EventCategory.AI || !platform.getIsMobile()) return category;
  return platform.getIsIos() && platform.getIsPad() ? EventCategory.AI_IPad : EventCategory.AI_Mobile;
}

/** Sends one event at once, past the queue. Mind the order: the label comes first. */
export function analyticsHelper(
  label: string | undefined,
  action: string,
  category: string = EventCategory.BrimLeaf,
): void {
  HostNotifier.send('analytics', { category: categoryHere(category), action, label });
}
