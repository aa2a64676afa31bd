/**
 * Notes from now on who listens to the whole page, and which intervals and long timers run. Answers how to ask for
 * them. It needs nothing around it: a test of a built page hands this function over.
 */
export function watchPage(isLong = 10_000): () => string[] {
  interface Held {
    target: EventTarget;
    type: string;
    listener: unknown;
    capture: boolean;
  }
  const listeners = new Set<Held>();
  const timers = new Map<unknown, string>();
  const nameOf = (target: EventTarget) =>
    target === window
      ? 'window'
      : target === document
        ? 'document'
        : target === document.body || target === document.documentElement
          ? 'page'
          : undefined;
  const find = (target: EventTarget, type: string, listener: unknown, capture: boolean) =>
    [...listeners].find(
      held =>
        held.target === target &&
        held.type === type &&
        held.listener === listener &&
        held.capture === capture,
    );
  const source = (run: unknown) => String(run).replace(/\s+/g, ' ').slice(0, 120);

  // The test runner has its own in front of them.
  for (const name of ['addEventListener', 'removeEventListener']) Reflect.deleteProperty(window, name);
  const { addEventListener, removeEventListener } = EventTarget.prototype;
  EventTarget.prototype.addEventListener = function (type, listener, options) {
    const target = this ?? window;
    const given = typeof options === 'object' && options ? options : { capture: Boolean(options) };
    const { capture = false, once, signal } = given;
    if (nameOf(target) && listener && !signal?.aborted && !find(target, type, listener, capture)) {
      const held = { target, type, listener, capture };
      const forget = () => void listeners.delete(held);
      listeners.add(held);
      if (signal) addEventListener.call(signal, 'abort', forget, { once: true });
      if (once) addEventListener.call(target, type, forget, { capture, once });
    }
    addEventListener.call(target, type, listener, options);
  };
  EventTarget.prototype.removeEventListener = function (type, listener, options) {
    const target = this ?? window;
    const capture = typeof options === 'object' && options ? Boolean(options.capture) : Boolean(options);
    const held = find(target, type, listener, capture);
    if (held) listeners.delete(held);
    removeEventListener.call(target, type, listener, options);
  };

  const { setTimeout, setInterval, clearTimeout } = window;
  const forget = (timer: unknown) => {
    timers.delete(timer);
    clearTimeout(timer as number);
  };
  Object.assign(window, {
    setTimeout(run: (...args: unknown[]) => void, delay = 0, ...args: unknown[]) {
      if (delay < isLong) return setTimeout(run, delay, ...args);
      const timer = setTimeout(() => {
        timers.delete(timer);
        run(...args);
      }, delay);
      timers.set(timer, `after ${delay}: ${source(run)}`);
      return timer;
    },
    setInterval(run: () => void, delay: number, ...args: unknown[]) {
      const timer = setInterval(run, delay, ...args);
      timers.set(timer, `every ${delay}: ${source(run)}`);
      return timer;
    },
    clearTimeout: forget,
    clearInterval: forget,
  });
  return () => [
    ...timers.values(),
    ...[...listeners].map(
      ({ target, type, listener }) => `${type} on the ${nameOf(target)}: ${source(listener)}`,
    ),
  ];
}

function countOf(texts: readonly string[]): Map<string, number> {
  const counts = new Map<string, number>();
  for (const text of texts) counts.set(text, (counts.get(text) ?? 0) + 1);
  return counts;
}

/**
 * What each round leaves behind. What comes once and stays belongs to the page; what comes again with each round has
 * been forgotten.
 */
export async function leftBehind(
  held: () => string[] | Promise<string[]>,
  round: () => unknown,
): Promise<string[]> {
  const counts: Map<string, number>[] = [];
  for (let i = 0; i < 3; i++) {
    await round();
    await new Promise(resolve => setTimeout(resolve));
    counts.push(countOf(await held()));
  }
  const [first, second, third] = counts.map(count => (text: string) => count.get(text) ?? 0);
  let left = [...counts[2].keys()].filter(text => third(text) > second(text) && second(text) > first(text));
  // What still fades out goes by itself.
  for (let tries = 0; left.length && tries < 60; tries++) {
    await new Promise(resolve => setTimeout(resolve, 50));
    const now = countOf(await held());
    left = left.filter(text => (now.get(text) ?? 0) > first(text) + 1);
  }
  return left;
}

const usual = { bubbles: true, cancelable: true };

/** Ends whatever is open, as a person would: by Escape, and by a press elsewhere. */
export function leaveByKeyAndPress(elsewhere: Element): void {
  const press = new KeyboardEvent('keydown', { key: 'Escape', keyCode: 27, ...usual });
  (document.activeElement ?? document.body).dispatchEvent(press);
  for (const type of ['pointerdown', 'pointerup']) elsewhere.dispatchEvent(new PointerEvent(type, usual));
  for (const type of ['mousedown', 'mouseup', 'click']) elsewhere.dispatchEvent(new MouseEvent(type, usual));
}
