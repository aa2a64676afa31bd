/*
 * Turns each record that passes the filters into one line of text, prints it and, while caching is
 * on, keeps it for dump to print again. The cache is trimmed after each added line and each
 * configure, so a limit takes hold at once.
 */
import { DebugConsole } from './DebugConsole';
import type { LevelName, LogRecord } from './editorLog';
import { logPrefix } from './logPrefix';

interface CachedLine {
  level: LevelName | Record<string, never>;
  formattedText: string;
}

interface ConsoleLoggerOptions {
  cachingEnabled?: boolean;
  /** The newest lines that the cache keeps; without a number, all. */
  maxEntries?: number;
}

const methods: Partial<Record<string, 'info' | 'error' | 'warn'>> = {
  SHOUT: 'info',
  SEVERE: 'error',
  WARNING: 'warn',
};

/** Prints the editor's log lines, and keeps them for a host that asks. */
export class ConsoleLogger extends DebugConsole {
  cache: CachedLine[] = [];
  cachingEnabled = true;
  maxEntries?: number;

  configure({ cachingEnabled, maxEntries }: ConsoleLoggerOptions): void {
    if (cachingEnabled !== undefined) this.cachingEnabled = Boolean(cachingEnabled);
    // Overwritten even when left out: configure({ cachingEnabled: true }) lifts an earlier limit.
    this.maxEntries = maxEntries;
    if (!this.cachingEnabled) this.clear();
    this.trim();
  }

  protected write({ level, loggerName, message, time }: LogRecord): void {
    const method = methods[level];
    const loud = method === 'info' ? undefined : method;
    const formattedText = `${logPrefix(Math.round(time) / 1000, loggerName, loud)} ${message}`;
    this.print(level, formattedText);
    this.add({ level, formattedText });
  }

  add(line: CachedLine): void {
    if (!this.cachingEnabled) return;
    this.cache.push(line);
    this.trim();
  }

  print(level: CachedLine['level'], text: string): void {
    // Levels without an entry go to console.debug, and so does an empty object, which String turns
    // into '[object Object]'.
    console[methods[String(level)] ?? 'debug'](text);
  }

  dump(): void {
    for (const { level, formattedText } of this.cache) this.print(level, formattedText);
  }

  clear(): void {
    this.cache = [];
  }

  private trim(): void {
    // With 12 lines and a limit of 10, the 2 oldest go.
    if (this.maxEntries !== undefined && this.cache.length > this.maxEntries)
      this.cache.splice(0, this.cache.length - this.maxEntries);
  }
}
