import { createDecoder, type Decoder, readVarUint } from 'lib0/decoding';

export type Send = (frame: Uint8Array) => void;

/**
 * One concern of the collaboration socket. Its frames begin with its number; it reads and writes them
 * only while started.
 */
export abstract class ProtocolPlugin {
  abstract readonly TYPE_ID: number;
  /**
   * What comes changes nothing that a pause protects, and isn't said again by itself. What goes can't wait, either: a
   * pause can last longer than the answer is waited for.
   */
  readonly hearsInPause: boolean = false;
  /** What comes in a pause isn't said again by itself: it is heard when that ends. */
  readonly waitsInPause: boolean = false;
  status: 'START' | 'STOP' = 'STOP';
  private send: Send = () => {};
  private isOpen = () => true;

  constructor(readonly autoStart = true) {
    if (autoStart === true) this.start();
  }

  start(): void {
    this.status = 'START';
  }

  stop(): void {
    this.status = 'STOP';
  }

  registerWrite(send: Send, isOpen = () => true): void {
    this.send = send;
    this.isOpen = isOpen;
  }

  /** Whether a frame would go out now. */
  protected get canWrite(): boolean {
    return this.status === 'START' && this.isOpen();
  }

  write(frame: Uint8Array): void {
    if (this.status === 'START') this.send(frame);
  }

  onMessage(frame: Uint8Array): void {
    if (frame[0] !== this.TYPE_ID || this.status !== 'START') return;
    const reader = createDecoder(frame);
    readVarUint(reader);
    this.onProtocolReadMessage(reader);
  }

  /** The connection opened, or traffic goes on after a pause. */
  abstract onOpen(): void;
  abstract onClose(): void;
  /** The page may be gone in a moment: what waits for a pause to end or for a question must go out now. */
  sendRest(): void {}
  /** A frame of this protocol; the reader stands behind the protocol's number. */
  abstract onProtocolReadMessage(reader: Decoder): void;
  abstract destroy(): void;
}
