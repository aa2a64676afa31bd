const longestWait = 60_000;

/** Spaces out the repeats of a failing request: 2 s after the first failure, then twice as long each time. */
export class RequestBackOff {
  private readonly retryCounts = new Map<string, { count: number; lastReq: number }>();

  /** How many milliseconds the request that is due now has to wait. */
  delay(key: string): number {
    const now = performance.now();
    const { count, lastReq } = this.retryCounts.get(key) ?? { count: 0, lastReq: now };
    this.retryCounts.set(key, { count, lastReq: now });
    if (count === 0) return 0;
    return Math.max(0, Math.min(longestWait, 1000 * 2 ** count) - (now - lastReq));
  }

  failed(key: string): void {
    const { count, lastReq } = this.retryCounts.get(key) ?? { count: 0, lastReq: performance.now() };
    this.retryCounts.set(key, { count: count + 1, lastReq });
  }

  succeeded(key: string): void {
    this.retryCounts.delete(key);
  }
}
