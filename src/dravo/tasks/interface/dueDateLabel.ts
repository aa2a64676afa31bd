/*
 * Turns a due date into a label and tells whether it is overdue, counting in local calendar days
 * and not in hours.
 */
import { loc } from '../../base/l10n/loc';

const day = 86_400_000;
/**
 * From the longest to the shortest, as the first that fits is taken.
 */
const units: [Intl.RelativeTimeFormatUnit, number][] = [
  ['year', 365],
  ['month', 30],
  ['day', 1],
];

const startOfDay = (date: Date) => new Date(date.getFullYear(), date.getMonth(), date.getDate());

/** A due date as one speaks of it. */
export function dueDateLabel(dueDate: Date | null | undefined, now = new Date()) {
  if (!dueDate || Number.isNaN(dueDate.getTime())) return { label: '', overdue: false };
  // Rounded: a day in which the clocks change has another length.
  const days = Math.round((Number(startOfDay(dueDate)) - Number(startOfDay(now))) / day);
  // Intl throws on a locale with underscores.
  const locale = loc.activeLocale.replaceAll('_', '-');
  if (days === 0) return { label: loc.t('Today'), overdue: false };
  if (days === 1) return { label: loc.t('Tomorrow'), overdue: false };
  if (days > 1)
    return {
      label: new Intl.DateTimeFormat(locale, { dateStyle: 'medium' }).format(dueDate),
      overdue: false,
    };
  if (days === -1) return { label: loc.t('Yesterday'), overdue: true };
  const [unit, length] = units.find(([, size]) => -days >= size)!;
  // 45 days ago fits a month: -45 / 30 is -1.5, which Math.round takes up to -1.
  const distance = Math.round(days / length);
  return { label: new Intl.RelativeTimeFormat(locale).format(distance, unit), overdue: true };
}
