import { appStore } from './appStore';

/** Reports a step of the user. Inside a note, the steps count for the note's editor. */
export function track(action: string, label: string, category = 'mindmap_outline'): void {
  appStore.getState().eventManager?.dispatch('mindMappingAnalytics', { category, action, label });
}

export function trackInNote(label: string): void {
  if (appStore.getState().module) track('note_editor_block', label, 'brimleaf_outline');
}
