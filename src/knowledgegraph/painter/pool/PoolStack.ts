/** Idle objects, the last one in first out. */
export class PoolStack<Item> {
  private readonly storage: Item[] = [];

  /**
   * Doesn't look for duplicates: a caller that needs each item once asks `has` first.
   */
  push(item: Item): number {
    return this.storage.push(item);
  }

  pop(): Item | undefined {
    return this.storage.pop();
  }

  peek(): Item | undefined {
    // Undefined when empty, as with `pop`.
    return this.storage.at(-1);
  }

  /**
   * Compares by identity, in a linear scan.
   */
  has(item: Item): boolean {
    return this.storage.includes(item);
  }

  isEmpty(): boolean {
    return this.storage.length === 0;
  }

  clear(): void {
    this.storage.length = 0;
  }

  size(): number {
    return this.storage.length;
  }
}
