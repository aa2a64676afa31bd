export { EventAction, EventCategory, EventLabel } from '../../../common/analytics/vocabulary';
