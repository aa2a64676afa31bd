/*
 * Turns a timestamp into a short text, trying the special cases before the plain date.
 */
import { daysLater } from '../../base/dates/daysLater';
import { loc } from '../../base/l10n/loc';

/** When a comment was written, in the browser's language. */
export function commentTime(time: number, now = Date.now()): string {
  const date = new Date(time);
  // Must come first: NaN passes every comparison below as false, and format throws on an invalid
  // date.
  if (Number.isNaN(date.getTime())) return loc.t('Invalid Date');
  if (time > now) return loc.t('From the Future');
  const written = (options?: Intl.DateTimeFormatOptions) =>
    new Intl.DateTimeFormat(navigator.language || 'en', {
      hour: 'numeric',
      minute: 'numeric',
      ...options,
    }).format(date);
  // Compares local calendar days, not spans of 24 hours: 23:50 read at 00:10 is yesterday.
  const isOn = (day: number) => date.toDateString() === new Date(day).toDateString();
  if (isOn(now)) return loc.t('{time} Today', { time: written() });
  if (isOn(daysLater(now, -1))) return loc.t('{time} Yesterday', { time: written() });
  // Undefined leaves the year out.
  const year = date.getFullYear() === new Date(now).getFullYear() ? undefined : 'numeric';
  return written({ day: 'numeric', month: 'short', year });
}
