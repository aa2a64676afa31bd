import { messageHandler } from './QZClipperBridge';

function describe(value: unknown): string {
  if (typeof value === 'string') return `"${value}"`;
  if (!(value instanceof Node)) return String(value);
  const text = (value.textContent ?? '').trim();
  return `${value.nodeName}[${text.length > 10 ? `${text.slice(0, 7)}...` : text}]`;
}

/** A frame of the call stack: the name of the function that runs there. */
const callerName = (stack: string | undefined, depth: number): string =>
  /(?:at (?:new )?(?:\w+\.)*(?=[\w$]+ \()|^(?:.*\/)?(?=[\w$]+@))([\w$]+)/.exec(
    (stack ?? '').split('\n').filter(line => /^\s*at |@/.test(line))[depth] ?? '',
  )?.[1] ?? '__anonymous__';

/** The arguments of a function that is running. Engines tell them only for functions that aren't strict. */
function argumentsOf(context: unknown, name: string): unknown[] | undefined {
  try {
    const running = Reflect.get(Object(context), name) ?? Reflect.get(globalThis, name);
    return Array.from(running.arguments);
  } catch {
    return undefined;
  }
}

/** Writes to the console, and hands its lines on to the host. */
export const KOVLog = {
  _Durations: {} as Record<string, number>,

  _logWithPrefix(prefix: string, args: unknown[]): void {
    const line = `[${prefix}] ${args.join(',')}`;
    console.log(line);
    messageHandler('qzloghandler')?.postMessage({ log: line });
  },

  debug(...args: unknown[]): void {
    KOVLog._logWithPrefix('DEBUG', args);
  },
  info(...args: unknown[]): void {
    KOVLog._logWithPrefix('INFO', args);
  },
  warn(...args: unknown[]): void {
    KOVLog._logWithPrefix('WARN', args);
  },
  error(...args: unknown[]): void {
    KOVLog._logWithPrefix('ERROR', args);
  },

  debugDuration(operation: () => unknown, _message?: string): void {
    const start = Date.now();
    operation();
    console.log(`Duration of ${operation.name || '(anonymous function)'}: ${Date.now() - start}ms`);
  },
  debugStartDuration(key: string): void {
    KOVLog._Durations[key] = Date.now();
  },
  debugEndDuration(key: string): void {
    console.log(`Duration of ${key}: ${Date.now() - KOVLog._Durations[key]}ms`);
    delete KOVLog._Durations[key];
  },

  /** Names the function that called it, with its arguments as far as they can be known. */
  prettyFunction(context: unknown, logArgs?: boolean, includeCaller?: boolean): void {
    const owner = typeof context === 'string' ? context : (context?.constructor?.name ?? '');
    const { stack } = new Error();
    const name = callerName(stack, 1);
    let line = `${owner && `${owner}.`}${name}`;
    const args = logArgs && typeof context !== 'string' && argumentsOf(context, name);
    if (args) line += `(${args.map(describe).join(', ')})`;
    if (includeCaller) line += ` <- ${callerName(stack, 2)}`;
    console.log(line);
  },
};
