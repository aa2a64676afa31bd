import { EventAction, EventCategory } from '../../../common/analytics/vocabulary';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';

/** Reports what the user does in the assistant; most of it happens at an answer. */
export const report = (label: string | undefined, action: string = EventAction.AIResultPanel): void =>
  analyticsHelper(label, action, EventCategory.AI);
