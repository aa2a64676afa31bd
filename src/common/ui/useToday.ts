import { useSyncExternalStore } from 'react';
import { runAll } from '../note/runAll';

const looks = new Set<() => void>();
let clock: ReturnType<typeof setInterval>;

/** One clock for all dates. A timer until midnight would be late by as long as the device has slept. */
function hearMinutes(look: () => void): () => void {
  if (!looks.size) clock = setInterval(() => runAll([...looks]), 60_000);
  looks.add(look);
  return () => {
    looks.delete(look);
    if (!looks.size) clearInterval(clock);
  };
}

/** The day, and the time zone that it is told in. */
function today(): string {
  const now = new Date();
  return `${now.toDateString()} ${now.getTimezoneOffset()}`;
}

/** Draws anew what says "Today" once that is over. */
export const useToday = (): string => useSyncExternalStore(hearMinutes, today);
