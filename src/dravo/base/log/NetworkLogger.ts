/*
 * Posts the bare message, without level, logger name or time, and drops it while no url is set or
 * a whitelist leaves its logger out.
 */
import { DebugConsole } from './DebugConsole';
import type { LogRecord } from './editorLog';

/** Posts what chosen loggers say. Until it is given an address, nothing leaves the page. */
export class NetworkLogger extends DebugConsole {
  url?: string;
  useWhitelist = false;
  whitelistedLoggers = new Set<string>();

  configure({ url, whitelist }: { url?: string; whitelist?: readonly string[] }): void {
    this.url = url ?? this.url;
    // Leaving the whitelist out lets all loggers through, while an empty one silences them.
    this.useWhitelist = whitelist !== undefined;
    this.whitelistedLoggers = new Set(whitelist);
  }

  protected write({ loggerName, message }: LogRecord): void {
    if (!this.url || (this.useWhitelist && !this.whitelistedLoggers.has(loggerName))) return;
    const headers = { 'Content-type': 'application/json' };
    fetch(this.url, { method: 'POST', headers, body: message }).catch(() => {});
  }
}
