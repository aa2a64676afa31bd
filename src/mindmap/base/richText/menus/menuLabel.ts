const labels: { readonly [kind: string]: string } = {
  color: 'text_color',
  bold: 'bold',
  italic: 'italics',
  strikethrough: 'strike_through',
  underline: 'underline',
};

/** How statistics name what was chosen in the menu over the text; nothing for what they don't count. */
export function menuLabel(kind: string, value: unknown): string | undefined {
  if (kind === 'text-align') return `align_${value}`;
  if (kind === 'list-type') return value === 'numbered-list' ? 'sorted_list' : 'bullist';
  return labels[kind];
}
