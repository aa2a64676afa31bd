import type { ExportNode } from './exportNode';

const currencies: { readonly [type: string]: string } = { RMB: '¥', dollar: '$', EURO: '€' };

const written = (value: number, minimumFractionDigits: number, maximumFractionDigits: number) =>
  value.toLocaleString('zh-CN', { minimumFractionDigits, maximumFractionDigits });

/** The text of a run in a table cell, in the form that its column's type gives it. */
export function formatSmartCellValue({ text = '', parent }: ExportNode): string {
  const { type, data = {} } = parent?.parent?.attrs?.typeInfo ?? {};
  const value = Number(text);
  if (!text.trim() || Number.isNaN(value)) return text;
  // Columns store their choice as text; with "none" a value keeps the places that it has.
  const chosen = Number.parseInt(data.decimal, 10);
  const [least, most] = chosen >= 0 ? [Math.min(chosen, 20), Math.min(chosen, 20)] : [0, 20];
  switch (type) {
    case 'percent':
      return `${written(value, 0, 3)}%`;
    case 'number':
      return written(value, least, most);
    case 'currency':
      return (currencies[data.currencyType] ?? '') + written(value, least, most);
    case 'degree':
      return `${(value / 5) * 100}%`;
    case 'progressBar':
      return `${text}%`;
    default:
      return text;
  }
}
