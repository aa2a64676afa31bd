/*
 * Builds analytics records and hands them to the host through `notify`. Events share
 * `eventRecord`, while errors build their own record because their segments vary. A record goes
 * out either bare or wrapped in `info`: for events the caller picks the form by the function it
 * calls, for errors `trackError` picks it from the platform and the page's path.
 */
import { GraphSubType } from './graphTypes';
import { notify } from './notify';
import { isMacPlatform } from './platform';

export const analyticsNames = {
  category: { bidi: 'bidi', bidiNote: 'bidi_note', knowledgeAtlas: 'knowledge_atlas' },
  action: {
    graphView: 'graph_view',
    noteLinkView: 'notelink_view',
    noteLinkGraph: 'notelink_graph',
    smartRecView: 'smart_rec_view',
    error: 'error',
  },
  label: {
    smartRecView: 'smart_rec_view',
    noteLinkView: 'notelink_view',
    showEmptyState: 'show_empty_state',
    clickExplore: 'click_explore',
    renderFailed: 'render_failed',
    renderFailedRetry: 'render_failed_retry',
    showNoteInfo: 'show_note_info',
    clickCreateLink: 'click_create_link',
  },
} as const;

export interface TrackedEvent {
  category?: string;
  action: string;
  label: string;
  /** The note concerned. */
  noteId?: string;
}

/**
 * A call without a category counts as "bidi". A missing note id drops out when the record is
 * written as JSON, which leaves `segments` empty.
 */
const eventRecord = ({ category = analyticsNames.category.bidi, action, label, noteId }: TrackedEvent) => ({
  category,
  action,
  label,
  segments: { note_id: noteId },
});

export function trackEvent(event: TrackedEvent): void {
  notify('analytics', eventRecord(event));
}

/** As `trackEvent`, in the wrapped form that some hosts expect. */
export function trackEventInInfo(event: TrackedEvent): void {
  notify('analytics', { info: eventRecord(event) });
}

export interface TrackedError {
  label: 'error_data_parse' | 'error_data_filter' | 'error_destroy_painter' | 'error_destroy';
  segments: Record<string, unknown>;
}

export function trackError({ label, segments }: TrackedError): void {
  const { category, action } = analyticsNames;
  const event = { category: category.bidi, action: action.error, label, segments };
  // The wrapped form is used only off the Mac and on a path that holds "simple.html"; every other
  // combination sends the bare record.
  const flat = isMacPlatform() || !location.pathname.includes('simple.html');
  notify('analytics', flat ? event : { info: event });
}

/** A "graph_view" event counted under the graph's sub-type; a graph without one sends none. */
export function trackSubTypeEvent(subType: GraphSubType | null | undefined, label: string): void {
  // `KnowledgeAtlas` is 0, so the sub-type is compared by value: a test for truth would take it
  // for a missing one.
  const { category, action } = analyticsNames;
  if (subType === GraphSubType.KnowledgeAtlas)
    trackEvent({ category: category.knowledgeAtlas, action: action.graphView, label });
  else if (subType === GraphSubType.Bidi)
    trackEvent({ category: category.bidi, action: action.graphView, label });
}
