/**
 * Puts debugging helpers on the global object: nested console timers, a logger that writes to a
 * socket, and accessors for DEBUG and ed. start and stop share one stack whose depth is also the
 * indent, so timers must end innermost first; both do nothing while DEBUG is off. enableWSLogging
 * only adds wslog, and the socket is opened by the first line logged.
 */
interface Timer {
  name?: string;
  time?: number;
}

const timers: Timer[] = [];
const page = globalThis as Record<string, unknown>;
const tabs = () => '\t'.repeat(timers.length);

/**
 * Each limit belongs to the slower band: 0.5 is green, 50 darkorange and 500 red.
 */
function colourOf(milliseconds: number): string {
  if (milliseconds < 0.5) return '#aaa';
  if (milliseconds < 50) return 'green';
  return milliseconds < 500 ? 'darkorange' : 'red';
}

function start(name: string): void {
  if (!page.DEBUG) return;
  console.log(`${tabs()}%c [START TIMER] [%s]`, 'color: #aaa;', name);
  timers.push({ name, time: performance.now() });
}

function stop(name: string): void {
  if (!page.DEBUG) return;
  // On an empty stack the name is undefined, which brings the warning, and the time is NaN, which
  // prints as NaN in red.
  const timer: Timer = timers.pop() ?? {};
  if (timer.name !== name)
    console.warn(
      `Timer name "${name}" did not match "${timer.name}"! Are you missing a call to start or stop?`,
    );
  const milliseconds = performance.now() - (timer.time ?? Number.NaN);
  const colour = `color: ${colourOf(milliseconds)};`;
  const seconds = (milliseconds / 1000).toFixed(3).padStart(7);
  console.log(
    `${tabs()}%c [%c%s sec%c] [%s]`,
    colour,
    `${colour} font-weight: bold;`,
    seconds,
    colour,
    timer.name,
  );
}

const asText = (value: unknown) =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : JSON.stringify(value);

/** Gives the console a `wslog` that sends its lines to a socket of the developer's. */
function enableWSLogging(address: string): void {
  if (page.wslog) return;
  const waiting: string[] = [];
  let socket: WebSocket | undefined;
  page.wslog = (...values: unknown[]) => {
    const line = values.map(asText).join(', ');
    if (socket?.readyState === WebSocket.OPEN) {
      socket.send(line);
      return;
    }
    waiting.push(line);
    if (socket) return;
    socket = new WebSocket(address);
    socket.addEventListener('open', () => {
      // splice empties the queue as it hands it over, so no line is sent twice.
      for (const queued of waiting.splice(0)) socket?.send(queued);
    });
  };
}

/** What a developer has at the console. */
export function installDeveloperGlobals(): void {
  Object.assign(page, { start, stop, enableWSLogging });
  // Both are configurable so that a second install can define them again; otherwise the new
  // getters would make this throw.
  Object.defineProperties(page, {
    DEBUG: {
      configurable: true,
      get: () => Boolean(page.__debug__),
      set: value => {
        page.__debug__ = value;
      },
    },
    ed: {
      configurable: true,
      get: () => {
        console.warn('Set window.DEBUG to true and use $ed if you want to use the active editor instance');
        return false;
      },
      // An empty setter lets an assignment to ed pass without effect, where strict code would
      // throw if there were none.
      set: () => {},
    },
  });
}
