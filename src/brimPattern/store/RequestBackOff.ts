const longestWait = 60_000;

/** When the device was last connected again: what failed before needn't wait any longer. */
let connectedAt = -1;
window.addEventListener('online', () => {
  connectedAt = performance.now();
});

/** Spaces out the repeats of a failing request: 2 s after the first failure, then twice as long each time. */
export class RequestBackOff {
  private readonly retryCounts = new Map<string, { count: number; lastReq: number }>();

  /** Ends early when the device is connected again. */
  pause(milliseconds: number): Promise<void> {
    return new Promise(resolve => {
      const end = () => {
        clearTimeout(timer);
        window.removeEventListener('online', end);
        resolve();
      };
      const timer = setTimeout(end, milliseconds);
      window.addEventListener('online', end);
    });
  }

  /** How many milliseconds the request that is due now has to wait. */
  delay(key: string): number {
    const now = performance.now();
    const known = this.retryCounts.get(key);
    const { count, lastReq } = known && known.lastReq > connectedAt ? known : { count: 0, lastReq: now };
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
