import { writeNodes } from '../ai/outlineAI';
import { appStore } from '../store/appStore';

const labels: { readonly [kind: string]: string } = {
  color: 'text_color',
  bold: 'bold',
  italic: 'italics',
  strikethrough: 'strike_through',
  underline: 'underline',
};

/** The menu over the selected text formats by itself: the host hears of it. The AI is left to the item. */
export function onFormatMenu(kind: string, value?: unknown): void {
  if (kind === 'ai') {
    writeNodes(String(value));
    return;
  }
  let label = labels[kind];
  if (kind === 'text-align') label = `align_${value}`;
  if (kind === 'list-type') label = value === 'numbered-list' ? 'sorted_list' : 'bullist';
  if (!label) return;
  const category = kind === 'underline' ? 'outline_mode' : 'mindmap_outline';
  appStore.getState().eventManager?.dispatch('mindMappingAnalytics', { category, action: 'bar', label });
}
