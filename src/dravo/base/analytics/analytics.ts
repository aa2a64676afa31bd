import { AnalyticsTracker } from '../../../common/analytics/AnalyticsTracker';

export const analytics = new AnalyticsTracker();
