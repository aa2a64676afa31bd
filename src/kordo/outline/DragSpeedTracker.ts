/** How fast a finger was moving when it was lifted. */
export class DragSpeedTracker {
  /**
   * Holds two samples at most. A pair is at least 10 ms and more than 2 pixels apart, so getSpeed
   * never divides by zero.
   */
  private samples: { position: number; time: number }[] = [];

  update(position: number, time: number): void {
    const last = this.samples.at(-1);
    // After 100 and 110, a position of 105 gives -5 * 10, below zero, and measuring starts again
    // from 105.
    const hasTurned = last && (position - last.position) * this.getDirect() < 0;
    if (!last || hasTurned) this.samples = [{ position, time }];
    else if (time - last.time >= 10 && Math.abs(position - last.position) > 2)
      this.samples = [last, { position, time }];
  }

  /** Pixels per millisecond, positive downward. */
  getSpeed(): number {
    const [previous, last] = this.samples;
    return last ? this.getDirect() / (last.time - previous.time) : 0;
  }

  getDirect(): number {
    const [previous, last] = this.samples;
    return last ? last.position - previous.position : 0;
  }

  reset(): void {
    this.samples = [];
  }
}
