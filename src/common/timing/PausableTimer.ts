/** Calls back once its time has passed, not counting the time that it was paused. */
export class PausableTimer {
  private timer: ReturnType<typeof setTimeout> | undefined;
  private resumedAt = 0;

  constructor(
    private readonly callback: () => void,
    private remaining: number,
  ) {}

  start(): void {
    this.resume();
  }

  resume(): void {
    this.clear();
    this.resumedAt = performance.now();
    this.timer = setTimeout(this.callback, this.remaining);
  }

  pause(): void {
    if (this.timer === undefined) return;
    this.clear();
    this.remaining -= performance.now() - this.resumedAt;
  }

  clear(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }
}
