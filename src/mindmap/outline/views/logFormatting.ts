import { appStore } from '../store/appStore';

const labels: { readonly [kind: string]: string } = {
  color: 'text_color',
  bold: 'bold',
  italic: 'italics',
  strikethrough: 'strike_through',
  underline: 'underline',
};

/** Tells the host which format was chosen from the menu over the selected text. */
export function logFormatting(kind: string, value?: unknown): void {
  let label = labels[kind];
  if (kind === 'text-align') label = `align_${value}`;
  if (kind === 'list-type') label = value === 'numbered-list' ? 'sorted_list' : 'bullist';
  if (!label) return;
  const category = kind === 'underline' ? 'outline_mode' : 'mindmap_outline';
  appStore.getState().eventManager?.dispatch('mindMappingAnalytics', { category, action: 'bar', label });
}
