import type { Transform } from '../painter/PainterState';

interface Sample extends Transform {
  time: number;
}

/** Only the end of a pan counts for its speed: a finger that rests before it lifts throws nothing. */
const memory = 80;
/** How fast the view slows down. */
const decay = 325;
const slowest = 0.05;

/** Lets the view glide on after a swipe. */
export class SwipeInertia {
  private samples: Sample[] = [];
  private frame = 0;

  /** `translate` moves the view by screen pixels. */
  constructor(private readonly translate: (dx: number, dy: number) => void) {}

  begin(): void {
    this.samples = [];
  }

  record(transform: Transform): void {
    const time = performance.now();
    const { x, y, k } = transform;
    this.samples = this.samples.filter(sample => time - sample.time < memory && sample.k === k);
    this.samples.push({ x, y, k, time });
  }

  release(): void {
    const now = performance.now();
    const [first] = this.samples.filter(sample => now - sample.time < memory);
    const last = this.samples.at(-1);
    if (!first || !last || last.time - first.time < 8) return;
    const duration = now - first.time;
    const vx = (last.x - first.x) / duration;
    const vy = (last.y - first.y) / duration;
    if (Math.hypot(vx, vy) > slowest * 4) this.glide(vx, vy);
  }

  stop(): void {
    cancelAnimationFrame(this.frame);
    this.frame = 0;
    this.samples = [];
  }

  private glide(vx: number, vy: number): void {
    const start = performance.now();
    let travelled = 0;
    const step = () => {
      const slowing = Math.exp(-(performance.now() - start) / decay);
      const way = decay * (1 - slowing);
      this.translate(vx * (way - travelled), vy * (way - travelled));
      travelled = way;
      if (Math.hypot(vx, vy) * slowing > slowest) this.frame = requestAnimationFrame(step);
    };
    this.frame = requestAnimationFrame(step);
  }
}
