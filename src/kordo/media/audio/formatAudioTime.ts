/*
 * Turns seconds into the clock text shown for recordings.
 */
import { twoDigits } from '../../base/dates/clockTime';

/** Seconds as hours, minutes and seconds: 187 is "0:03:07". */
export function formatAudioTime(seconds: unknown): string {
  // Rounded before it is split, so 59.6 becomes 0:01:00, not 0:00:60.
  const whole = typeof seconds === 'number' && Number.isFinite(seconds) ? Math.round(seconds) : 0;
  return `${Math.floor(whole / 3600)}:${twoDigits(Math.floor(whole / 60) % 60)}:${twoDigits(whole % 60)}`;
}
