import { fromBase64, toBase64 } from 'lib0/buffer';
import { BufferTransport } from './BufferTransport';

/** Carries whole messages to and from the host as base64 text. */
export class BinaryNativeTransport {
  private input = new BufferTransport();
  private received = new BufferTransport();

  constructor(private readonly notify: (text: string) => void) {}

  open(): void {}
  close(): void {}
  send(): void {}

  write(bytes: Uint8Array): void {
    this.input.write(bytes);
  }

  /** Sends what was written. Nobody answers a message, so the callback is never called. */
  flush(_callback?: () => void): void {
    const text = toBase64(this.input.getBytes());
    // Before the host hears of it: whatever the host does then, the next message starts empty.
    this.reset();
    this.notify(text);
  }

  get available(): number {
    return this.received.available;
  }

  read(length: number): Uint8Array {
    return this.received.read(length);
  }

  readInteger(length: number): number {
    return this.received.readInteger(length);
  }

  skip(length: number): void {
    this.received.skip(length);
  }

  readAll(): Uint8Array {
    return this.received.getBytes();
  }

  /** Takes the text of one message from the host. Throws when it isn't base64. */
  receive(text: string): void {
    this.received = new BufferTransport(fromBase64(text));
  }

  reset(): void {
    this.received.reset();
    this.input.reset();
  }
}
