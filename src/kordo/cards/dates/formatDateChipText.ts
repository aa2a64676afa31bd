/*
 * Turns a timestamp into the label of a chip. Today gets a word of its own, another day of this
 * year the short form, and a day of any other year the long one; `datetime` adds the clock time
 * behind it.
 */
import { clockTime, twoDigits } from '../../base/dates/clockTime';
import type { DateChipType } from '../../base/dates/dateChips';
import { kordoL10n } from '../../base/l10n/localizer';

/** What a date chip shows, in the page's language and the device's time zone. */
export function formatDateChipText(timestamp: number | string, type: DateChipType): string {
  const date = new Date(Number(timestamp));
  // Text such as "abc" becomes NaN and gives an empty label.
  if (Number.isNaN(date.getTime())) return '';
  const now = new Date();
  const year = date.getFullYear();
  const isToday = date.toDateString() === now.toDateString();
  const parts = {
    year,
    month: kordoL10n.t(`date month ${date.getMonth() + 1}`),
    date: twoDigits(date.getDate()),
  };
  let day = kordoL10n.t('date today');
  if (!isToday) day = kordoL10n.t(year === now.getFullYear() ? 'date short value' : 'date value', parts);
  return type === 'datetime' ? `${day} ${clockTime(date)}` : day;
}
