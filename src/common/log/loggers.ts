import log, { type Logger, type LoggingMethod } from 'loglevel';
import { errorTrace } from './errorText';

export type { Logger };

/** The page's logger of that name; without a name, the root logger. */
export function getLogger(name?: string): Logger {
  return name ? log.getLogger(name) : log;
}

export interface LoggingOptions {
  /** What the root logger is called in a line. */
  rootName: string;
  /** Sees every warning and error, with its line prefix, before the console does. */
  mirror?: (level: 'warn' | 'error', args: unknown[]) => void;
  /** What stands before a line; by default seconds, the level of warnings and errors, and the name. */
  prefix?: (seconds: number, loggerName: string, loud?: 'warn' | 'error') => string;
  /** Sees every line that the console gets, with its prefix. */
  keep?: (line: unknown[]) => void;
}

/**
 * Gives every console line its prefix, and takes out what errors quote. The threshold is the one stored in
 * local storage under "loglevel".
 */
export function setupLoggers({ rootName, mirror, prefix, keep }: LoggingOptions): void {
  const start = performance.now();
  const toConsole = log.methodFactory;
  log.methodFactory = (method, level, loggerName): LoggingMethod => {
    const print = toConsole(method, level, loggerName);
    const loud = method === 'warn' || method === 'error' ? method : undefined;
    const name = typeof loggerName === 'string' ? loggerName : rootName;
    return (...args) => {
      const seconds = Math.round(performance.now() - start) / 1000;
      const before = prefix?.(seconds, name, loud) ?? `[${seconds}s]${loud ? `[${loud}]` : ''}[${name}]`;
      const line = [before, ...args.map(part => (part instanceof Error ? errorTrace(part) : part))];
      if (loud) mirror?.(loud, line);
      print(...line);
      keep?.(line);
    };
  };
  log.rebuild();
}
