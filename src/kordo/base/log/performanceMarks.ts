/*
 * Gathers timings by name and prints them together as one console table. A mark opened by
 * perfStart gets its row at once with time 0, and perfEnd fills the time in; renderTimer adds rows
 * that are already finished. Each finished measurement starts the wait for the report anew, and
 * printing empties the rows while marks that are still open stay open.
 */
import { isDevBuild, isDevEnvironment } from '../config/buildFlags';

interface Row {
  name: string;
  time: number | string;
}

const openMarks = new Map<string, number>();
let rows: Row[] = [];
let reportTimer: ReturnType<typeof setTimeout> | undefined;
let printing = false;

function printReport(): void {
  const timeLoadScript = (globalThis as { timeLoadScript?: number }).timeLoadScript;
  const shown: Row[] = [{ name: 'loadScript', time: timeLoadScript || 'unknown' }, ...rows];
  // A load time of 'unknown' is left out of the sum: 'unknown', 120 and 30 give 150.
  const total = shown.reduce((sum, { time }) => (typeof time === 'number' ? sum + time : sum), 0);
  console.table([...shown, { name: 'total', time: total }]);
  rows = [];
  printing = false;
}

/** The report waits until nothing has been measured for a while. */
function scheduleReport(): void {
  // Starts the five seconds again: measurements that end at 0 s and at 3 s are printed together at
  // 8 s.
  clearTimeout(reportTimer);
  reportTimer = setTimeout(() => {
    if (printing) return;
    printing = true;
    setTimeout(printReport);
  }, 5000);
}

export function perfStart(name: string): void {
  // A name that is still open keeps its first start time.
  if (openMarks.has(name)) {
    console.warn(`perf key ${name} already exists`);
    return;
  }
  openMarks.set(name, performance.now());
  rows.push({ name, time: 0 });
}

export function perfEnd(name: string, { silent = false } = {}): void {
  const start = openMarks.get(name);
  if (start === undefined) {
    if (!silent) console.warn(`perf key ${name} does not exists`);
    return;
  }
  const row = rows.find(candidate => candidate.name === name);
  if (row) row.time = performance.now() - start;
  scheduleReport();
  openMarks.delete(name);
}

/**
 * A class decorator that puts the time of each construction into the report. In a shipped build the
 * class stays as it is.
 */
export function renderTimer<Args extends unknown[]>(name: string | ((...args: Args) => string)) {
  return <Class extends new (...args: Args) => object>(base: Class): Class => {
    if (!isDevBuild && !isDevEnvironment) return base;
    return new Proxy(base, {
      construct(target, args: Args, newTarget) {
        const start = performance.now();
        // Passing newTarget on gives an instance of a subclass the prototype of that subclass.
        const made = Reflect.construct(target, args, newTarget);
        const time = performance.now() - start;
        rows.push({ name: `render ${typeof name === 'function' ? name(...args) : name}`, time });
        scheduleReport();
        return made;
      },
    });
  };
}
