/** A list with two ends. */
export class Deque<Item> {
  private items: Item[] = [];

  addBack(item: Item): void {
    this.items.push(item);
  }
  addFront(item: Item): void {
    this.items.unshift(item);
  }
  /**
   * Gives undefined when empty, which `History` reads as nothing to redo; an undefined item would
   * look the same.
   */
  removeFront(): Item | undefined {
    return this.items.shift();
  }
  removeBack(): Item | undefined {
    return this.items.pop();
  }
  peekFront(): Item | undefined {
    return this.items[0];
  }
  peekBack(): Item | undefined {
    return this.items.at(-1);
  }
  size(): number {
    return this.items.length;
  }
  isEmpty(): boolean {
    return this.items.length === 0;
  }
  clear(): void {
    // A new array instead of an emptied one: an iteration already begun goes on over the old
    // items.
    this.items = [];
  }
  [Symbol.iterator](): Iterator<Item> {
    return this.items[Symbol.iterator]();
  }
}
