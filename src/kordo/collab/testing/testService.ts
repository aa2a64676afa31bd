/*
 * Stands in for the collaboration service with two Yjs documents, one for the note and one for its
 * comments. A frame that a socket sends goes straight to `receive`, which passes it on, applies it
 * or answers it. Applying it fires the document's update event, and `tell` queues the change for
 * the other sockets. Nothing queued reaches a page until a test calls `arrive`.
 */
import { createDecoder, readTailAsUint8Array, readVarUint, readVarUint8Array } from 'lib0/decoding';
import {
  createEncoder,
  toUint8Array,
  writeUint8Array,
  writeVarUint,
  writeVarUint8Array,
} from 'lib0/encoding';
import {
  applyUpdate,
  Doc,
  decodeSnapshot,
  encodeSnapshot,
  encodeStateAsUpdate,
  encodeStateVector,
  snapshot,
} from 'yjs';

type Write = (frame: ReturnType<typeof createEncoder>, bytes: Uint8Array) => void;

/** For tests: the collaboration service in this page, with connections that break when told to. */
export class TestService {
  readonly note = new Doc({ gc: false });
  readonly comments = new Doc({ gc: false });
  readonly sockets = new Set<TestSocket>();
  /** All frames that came, by protocol. */
  readonly received: Uint8Array[] = [];
  isUp = true;
  /** The line is dead: nobody answers who ends a connection. */
  isDead = false;

  constructor() {
    // The origin of an update is the socket that brought it, which `tell` leaves out. A change
    // that a test makes directly has no such origin and goes to all open sockets.
    this.note.on('update', (update, from) => this.tell(from, 0, 2, update, writeVarUint8Array));
    this.comments.on('update', (update, from) => this.tell(from, 7, 2, update, writeUint8Array));
  }

  /** The class that a page opens its sockets with. */
  get Socket(): typeof WebSocket {
    // Within the class below `this` is the socket.
    const service = this;
    return class extends TestSocket {
      constructor(url: string) {
        super(service, url);
      }
    } as unknown as typeof WebSocket;
  }

  /**
   * Content of three bytes gives [0, 2, 3, ...] for the note, with its length, but [7, 2, ...] for
   * comments, where it runs to the end of the frame.
   */
  private message(protocol: number, step: number, bytes: Uint8Array, write: Write): Uint8Array {
    const frame = createEncoder();
    writeVarUint(frame, protocol);
    writeVarUint(frame, step);
    write(frame, bytes);
    return toUint8Array(frame);
  }

  private tell(from: unknown, protocol: number, step: number, bytes: Uint8Array, write: Write): void {
    const frame = this.message(protocol, step, bytes, write);
    for (const socket of this.sockets) if (socket !== from) socket.deliver(frame);
  }

  receive(frame: Uint8Array, from: TestSocket): void {
    this.received.push(frame);
    const reader = createDecoder(frame);
    const protocol = readVarUint(reader);
    if (protocol === 1 || protocol === 5) {
      for (const socket of this.sockets) if (socket !== from) socket.deliver(frame);
      return;
    }
    // A conversion waits for its verdict here.
    if (![0, 4, 7].includes(protocol)) return;
    const isNote = protocol !== 7;
    const doc = isNote ? this.note : this.comments;
    const write = isNote ? writeVarUint8Array : writeUint8Array;
    const step = readVarUint(reader);
    const payload = isNote ? readVarUint8Array(reader) : readTailAsUint8Array(reader);
    // Step 0 asks for what is missing. Higher steps bring content and get no answer.
    if (step > 0) {
      applyUpdate(doc, payload, from);
      return;
    }
    // A comment request holds a snapshot. Its `sv` is a Map of clients to clocks, which
    // `encodeStateVector` accepts at run time although its type asks for a Doc.
    const had = isNote ? payload : encodeStateVector(decodeSnapshot(payload).sv as unknown as Doc);
    const state = isNote ? encodeStateVector(doc) : encodeSnapshot(snapshot(doc));
    // The page first gets what it lacks, then the service's own state, from which it can tell what
    // to send back.
    from.deliver(this.message(protocol, 1, encodeStateAsUpdate(doc, had), write));
    from.deliver(this.message(protocol, 0, state, write));
  }
}

class TestSocket {
  binaryType = '';
  onopen?: () => void;
  onclose?: () => void;
  onmessage?: (event: { data: ArrayBuffer }) => void;
  onerror?: () => void;
  private isOpen = false;
  /** Frames on their way to the page. */
  private readonly arriving: Uint8Array[] = [];

  constructor(
    private readonly service: TestService,
    readonly url: string,
  ) {
    // The timer gives the creator time to set its handlers.
    setTimeout(() => {
      if (service.isUp) {
        this.isOpen = true;
        service.sockets.add(this);
        this.onopen?.();
      } else {
        this.onerror?.();
        this.onclose?.();
      }
    });
  }

  send(frame: Uint8Array): void {
    // The copy keeps the frame as it was, even if the sender uses its buffer again.
    if (this.isOpen) this.service.receive(frame.slice(), this);
  }

  deliver(frame: Uint8Array): void {
    this.arriving.push(frame);
  }

  /** Lets some of what is on its way arrive. */
  arrive(count = Number.POSITIVE_INFINITY): void {
    // Asked anew for each frame, since a handler may close the socket. `slice` gives a buffer that
    // holds this frame and nothing else.
    while (this.isOpen && this.arriving.length && count-- > 0)
      this.onmessage?.({ data: this.arriving.shift()!.slice().buffer as ArrayBuffer });
  }

  /** What is on its way is lost. */
  close(): void {
    // A second call must not report the end twice.
    if (!this.isOpen) return;
    this.isOpen = false;
    this.service.sockets.delete(this);
    if (!this.service.isDead) setTimeout(() => this.onclose?.());
  }
}
