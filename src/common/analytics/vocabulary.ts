/**
 * The words that the analytics service knows: an event names its area, what was done, and the detail. Each is an export
 * of its own, so that a page brings only those that it uses.
 */
export * as EventAction from './eventActions';
export * as EventCategory from './eventCategories';
export * as EventLabel from './eventLabels';
