/**
 * Keeps waiting items in an array that serves as a binary heap: the children of place i stand at
 * 2i + 1 and 2i + 2, and none ranks before its parent. Adding shifts an item up from the end;
 * taking the first moves the last to the top and shifts it down. Equal items may change their
 * order: a, b, c leave as a, c, b.
 */
export const COMPARE = { LESS_THAN: -1, EQUAL: 0, BIGGER_THAN: 1 } as const;
type Comparison = (typeof COMPARE)[keyof typeof COMPARE];

const compareItems = <Item>(a: Item, b: Item): Comparison =>
  a < b ? COMPARE.LESS_THAN : a > b ? COMPARE.BIGGER_THAN : COMPARE.EQUAL;

/** A heap: the smallest item leaves first. */
export class PriorityQueue<Item> {
  private heap: Item[] = [];

  constructor(
    private readonly compare: (a: Item, b: Item) => Comparison = compareItems,
    /** The one-based place of a waiting item that the new one replaces; 0 for none. */
    private readonly findEqual?: (heap: readonly Item[], item: Item) => number,
  ) {}

  enqueue(item: Item): void {
    // The replacing item isn't shifted, so it must rank like the one it replaces.
    const place = this.findEqual?.(this.heap, item) ?? 0;
    if (place > 0) {
      this.heap[place - 1] = item;
      return;
    }
    this.heap.push(item);
    this.shiftUp(this.heap.length - 1);
  }

  dequeue(): Item | undefined {
    // A lone item must leave here: below, it would be popped and put straight back.
    if (this.heap.length < 2) return this.heap.pop();
    const first = this.heap[0];
    this.heap[0] = this.heap.pop()!;
    this.shiftDown(0);
    return first;
  }

  peek(): Item | undefined {
    return this.heap[0];
  }
  clear(): void {
    this.heap = [];
  }
  isEmpty(): boolean {
    return this.heap.length === 0;
  }
  size(): number {
    return this.heap.length;
  }
  /**
   * The live array in heap order, which is not sorted beyond its first item.
   */
  getItems(): readonly Item[] {
    return this.heap;
  }

  private swap(a: number, b: number): void {
    [this.heap[a], this.heap[b]] = [this.heap[b], this.heap[a]];
  }

  private shiftUp(start: number): void {
    let i = start;
    while (i > 0) {
      const parent = (i - 1) >> 1;
      if (this.compare(this.heap[i], this.heap[parent]) !== COMPARE.LESS_THAN) return;
      this.swap(i, parent);
      i = parent;
    }
  }

  private shiftDown(start: number): void {
    let i = start;
    while (2 * i + 1 < this.heap.length) {
      const left = 2 * i + 1;
      const right = left + 1;
      // The smaller child has to rise, or it would end up below its larger sibling.
      const takesRight =
        right < this.heap.length && this.compare(this.heap[left], this.heap[right]) !== COMPARE.LESS_THAN;
      const child = takesRight ? right : left;
      if (this.compare(this.heap[i], this.heap[child]) !== COMPARE.BIGGER_THAN) return;
      this.swap(i, child);
      i = child;
    }
  }
}
