import { appStore } from './appStore';
import { type ToolbarStatus, toolbarStatusOf } from './toolbarStatus';

/** Tells the page, which tells the host. */
export function report(event: string, ...info: unknown[]): void {
  appStore.getState().eventManager?.dispatch(event, ...info);
}

/** What the host's toolbar can do with the node where it stands now. */
export function reportStatus(id: string, more?: Partial<ToolbarStatus>): void {
  report('toolbarStatus', { ...toolbarStatusOf(appStore.getState(), id), ...more });
}

/** Reports a step of the user. */
export function track(action: string, label: string, category = 'mindmap_outline'): void {
  report('mindMappingAnalytics', { category, action, label });
}

/** Inside a note, the steps count for the note's editor. */
export function trackInNote(label: string): void {
  if (appStore.getState().module) track('note_editor_block', label, 'brimleaf_outline');
}
