type Level = 'log' | 'warn' | 'error' | 'debug';

/**
 * The clipper's console in the clipped page: its lines go on to the console that the page had, whose
 * other operations stay for the page's own scripts.
 */
export class Console {
  // Pages hand these on as functions: `promise.catch(console.error)`.
  log = (...values: unknown[]): void => this.write('log', values);
  warn = (...values: unknown[]): void => this.write('warn', values);
  error = (...values: unknown[]): void => this.write('error', values);
  debug = (...values: unknown[]): void => this.write('debug', values);

  constructor(private readonly page: object) {
    for (const name of Object.keys(page)) {
      if (!(name in this)) (this as Record<string, unknown>)[name] = (page as Record<string, unknown>)[name];
    }
  }

  private write(level: Level, values: unknown[]): void {
    try {
      const write = (this.page as Record<string, unknown>)[level];
      if (typeof write === 'function') write.apply(this.page, values);
    } catch {
      // A line that can't be written stops no clip.
    }
  }
}
