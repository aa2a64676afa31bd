import { clockTime, twoDigits } from './clockTime';

/** A date chip's text for readers that don't know chips, in the device's time zone. */
export function formatDateMarkupText(timestamp: number | string, type: string): string {
  const date = new Date(typeof timestamp === 'string' ? Number.parseInt(timestamp, 10) : timestamp);
  if (Number.isNaN(date.getTime())) return '';
  const day = `${String(date.getFullYear()).padStart(4, '0')}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`;
  return type === 'datetime' ? `${day} ${clockTime(date)}` : day;
}
