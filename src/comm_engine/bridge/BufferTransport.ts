/** Collects written bytes and reads them back from the start. */
export class BufferTransport {
  private chunks: Uint8Array[] = [];
  private offset = 0;

  constructor(bytes?: Uint8Array) {
    if (bytes) this.chunks.push(bytes);
  }

  open(): void {}
  close(): void {}
  flush(): void {}
  send(): void {}

  write(bytes: Uint8Array): void {
    this.chunks.push(bytes);
  }

  /** All bytes written so far, as one array. */
  getBytes(): Uint8Array {
    if (this.chunks.length !== 1) {
      const joined = new Uint8Array(this.chunks.reduce((length, chunk) => length + chunk.length, 0));
      let at = 0;
      for (const chunk of this.chunks) {
        joined.set(chunk, at);
        at += chunk.length;
      }
      this.chunks = [joined];
    }
    return this.chunks[0];
  }

  /** How many bytes `read` can still give. */
  get available(): number {
    return this.getBytes().length - this.offset;
  }

  /** A view of the next `length` bytes. */
  read(length: number): Uint8Array {
    const start = this.skip(length);
    return this.getBytes().subarray(start, this.offset);
  }

  /** The next bytes, four at most, as one number: a view of each would cost far more than its bytes. */
  readInteger(length: number): number {
    const start = this.skip(length);
    const bytes = this.getBytes();
    let value = 0;
    for (let at = start; at < this.offset; at++) value = (value << 8) | bytes[at];
    return value;
  }

  /** Passes over the next bytes; gives the place where they began. */
  skip(length: number): number {
    if (length < 0 || length > this.available)
      throw new Error(`Can't read ${length} bytes, ${this.available} are left`);
    const start = this.offset;
    this.offset += length;
    return start;
  }

  reset(): void {
    this.chunks = [];
    this.offset = 0;
  }
}
