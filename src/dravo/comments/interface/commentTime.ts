import { loc } from '../../base/l10n/loc';

const day = 86_400_000;

const isSameDay = (a: Date, b: Date) => a.getMonth() === b.getMonth() && a.getDate() === b.getDate();

/** When a comment was written, in the browser's language. */
export function commentTime(time: number, now = Date.now()): string {
  const date = new Date(time);
  if (Number.isNaN(date.getTime())) return loc.t('Invalid Date');
  if (time > now) return loc.t('From the Future');
  const written = (options?: Intl.DateTimeFormatOptions) =>
    new Intl.DateTimeFormat(navigator.language || 'en', {
      hour: 'numeric',
      minute: 'numeric',
      ...options,
    }).format(date);
  if (now - time < 2 * day) {
    if (isSameDay(date, new Date(now))) return loc.t('{time} Today', { time: written() });
    if (isSameDay(date, new Date(now - day))) return loc.t('{time} Yesterday', { time: written() });
  }
  const year = date.getFullYear() === new Date(now).getFullYear() ? undefined : 'numeric';
  return written({ day: 'numeric', month: 'short', year });
}
