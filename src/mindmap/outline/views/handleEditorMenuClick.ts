import { menuLabel } from '../../base/richText/menus/menuLabel';
import { handleRequestAI } from '../ai/outlineAI';
import { appStore } from '../store/appStore';

/** The menu over the selected text formats by itself: the host hears of it. The AI is left to the item. */
export function handleEditorMenuClick(kind: string, value?: unknown): void {
  if (kind === 'ai') {
    handleRequestAI(String(value));
    return;
  }
  const label = menuLabel(kind, value);
  if (!label) return;
  const category = kind === 'underline' ? 'outline_mode' : 'mindmap_outline';
  appStore.getState().eventManager?.dispatch('mindMappingAnalytics', { category, action: 'bar', label });
}
