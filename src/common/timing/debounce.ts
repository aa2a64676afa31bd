export interface DebounceOptions {
  /** Run at the first call of a burst. */
  leading?: boolean;
  /** Run once the burst has ended, with the last call's arguments. */
  trailing?: boolean;
  /** Run at the latest after this many milliseconds, even when calls never pause. */
  maxWait?: number;
}

export interface Debounced<Args extends unknown[]> {
  (...args: Args): void;
  /** Runs at once what is waiting. */
  flush(): void;
  /** Forgets what is waiting. */
  cancel(): void;
}

/** Joins calls that follow each other within `wait` milliseconds into one run. */
export function debounce<Args extends unknown[]>(
  run: (...args: Args) => void,
  wait: number,
  { leading = false, trailing = true, maxWait = Number.POSITIVE_INFINITY }: DebounceOptions = {},
): Debounced<Args> {
  let waiting: Args | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let lastCall = Number.NEGATIVE_INFINITY;
  // Where the longest wait counts from: the burst's first call, then its last run.
  let waitingSince = 0;

  const runWaiting = () => {
    const args = waiting;
    waiting = undefined;
    waitingSince = performance.now();
    if (args) run(...args);
  };
  const end = () => {
    clearTimeout(timer);
    timer = undefined;
    if (trailing) runWaiting();
    else waiting = undefined;
  };
  const check = () => {
    const rest = Math.min(lastCall + wait, waitingSince + maxWait) - performance.now();
    if (rest > 0) timer = setTimeout(check, rest);
    else end();
  };

  const debounced = (...args: Args) => {
    const now = performance.now();
    const startsBurst = now - lastCall >= wait;
    waiting = args;
    lastCall = now;
    if (timer !== undefined) return;
    if (startsBurst) waitingSince = now;
    timer = setTimeout(check, Math.max(Math.min(wait, waitingSince + maxWait - now), 0));
    if (!startsBurst || !leading) return;
    runWaiting();
    if (waiting) return;
    // Most often nothing more comes: the page isn't woken for it.
    clearTimeout(timer);
    timer = undefined;
  };
  debounced.flush = () => {
    if (timer !== undefined) end();
  };
  debounced.cancel = () => {
    clearTimeout(timer);
    timer = undefined;
    waiting = undefined;
  };
  return debounced;
}
