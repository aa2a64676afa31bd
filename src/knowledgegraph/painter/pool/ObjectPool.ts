import { PoolStack } from './PoolStack';

export interface Poolable<Args extends unknown[]> {
  /** Makes the object what a new one made with these arguments would be. */
  reuse(...args: Args): void;
  /** Detaches what must not carry over while the object waits. */
  recycle?(): void;
}

/** Keeps the sprites that leave the screen for the next ones that enter it. */
export class ObjectPool<Item extends Poolable<Args>, Args extends unknown[]> {
  readonly pool = new PoolStack<Item>();

  constructor(
    private readonly Factory: new (...args: Args) => Item,
    readonly name: string,
  ) {}

  get(...args: Args): Item {
    const idle = this.pool.pop();
    if (!idle) return this.create(...args);
    idle.reuse(...args);
    return idle;
  }

  create(...args: Args): Item {
    return new this.Factory(...args);
  }

  recycle(item: Item): void {
    if (this.pool.has(item)) return;
    item.recycle?.();
    this.pool.push(item);
  }
}
