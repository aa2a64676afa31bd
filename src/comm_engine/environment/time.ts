/** The clock and the timers, in milliseconds. Without a window there are no timers. */

export const now = (): number => Date.now();

export function setTimeout(fn: () => void, delay: number): number | undefined {
  return typeof window === 'undefined' ? undefined : window.setTimeout(fn, delay);
}

/**
 * Takes the undefined that `setTimeout` may return: clearing an id without a timer does nothing.
 */
export function clearTimeout(id: number | undefined): void {
  if (typeof window !== 'undefined') window.clearTimeout(id);
}

export function setInterval(fn: () => void, period: number): number | undefined {
  return typeof window === 'undefined' ? undefined : window.setInterval(fn, period);
}

export function clearInterval(id: number | undefined): void {
  if (typeof window !== 'undefined') window.clearInterval(id);
}

/**
 * The end is exclusive: after a dismissal at 100,000 with a cooldown of 45,000, 144,999 is still
 * inside and 145,000 is not.
 */
export const isInCooldownPeriod = (lastDismissTime: number, cooldown: number, now: number): boolean =>
  now < lastDismissTime + cooldown;
