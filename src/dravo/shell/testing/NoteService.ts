/*
 * Plays the collaboration service in memory, so that a test decides when messages arrive, when the
 * note is stored and when the connection breaks. Pages get its Socket in place of WebSocket; what
 * they send and what is meant for them waits in two queues on each socket until deliver moves it.
 * hear answers what pages send, and changes to the note are queued for the other synced sockets.
 * `stored` changes only in store, and it is all that restart starts from.
 */
import { createDecoder, readVarString, readVarUint, readVarUint8Array } from 'lib0/decoding';
import { createEncoder, toUint8Array, writeVarString, writeVarUint, writeVarUint8Array } from 'lib0/encoding';
import { applyUpdate, Doc, encodeStateAsUpdate, encodeStateVector } from 'yjs';

/**
 * The first number of every frame, by which hear tells the note's own traffic from the messages
 * about the session.
 */
const [noteProtocol, sessionProtocol] = [0, 8];
/**
 * The second number of a note frame: a state vector, the answer with what that state lacks, or a
 * single change.
 */
const [state, missing, update] = [0, 1, 2];

/** Stands where the collaboration service stands, for one note; nothing arrives before the test lets it. */
export class NoteService {
  note = new Doc();
  /** What the service has on its disk. */
  stored = encodeStateAsUpdate(this.note);
  private sockets: ServiceSocket[] = [];
  /**
   * Confirmations asked for but not yet answered; each waits for the next store, or is dropped by
   * a cut.
   */
  private waiting: { socket: ServiceSocket; count: number }[] = [];
  readonly Socket: typeof WebSocket;

  constructor() {
    // Inside the class below `this` is the socket, so the list is taken out here. It has to stay
    // the same array, which is why cut empties it in place.
    const { sockets } = this;
    this.Socket = class extends ServiceSocket {
      constructor() {
        super();
        sockets.push(this);
      }
    } as unknown as typeof WebSocket;
    this.begin(this.note);
  }

  private begin(note: Doc): void {
    this.note = note;
    // The sender is the origin given to applyUpdate, so a page doesn't get its own change back. A
    // socket not yet synced is passed over, as it gets the whole difference when it asks.
    note.on('update', (change: Uint8Array, sender: unknown) => {
      for (const socket of this.sockets)
        if (socket !== sender && socket.isSynced) socket.coming.push(noteFrame(update, change));
    });
  }

  /** So many messages of each side arrive. Answers whether there were any. */
  deliver(most = Number.POSITIVE_INFINITY): boolean {
    let isBusy = false;
    // Goes over a copy, because handlers called in the loop may open new sockets; those wait for
    // the next call.
    for (const socket of [...this.sockets]) {
      if (socket.readyState === WebSocket.CONNECTING) {
        socket.readyState = WebSocket.OPEN;
        socket.onopen?.();
        isBusy = true;
      }
      // Both queues are cut before anything is handled, so an answer that arises now has to wait
      // for the next call, even when there is no limit.
      const [sent, coming] = [socket.sent.splice(0, most), socket.coming.splice(0, most)];
      for (const frame of sent) this.hear(socket, frame);
      for (const frame of coming) socket.onmessage?.({ data: frame.slice().buffer });
      isBusy ||= sent.length + coming.length > 0;
    }
    return isBusy;
  }

  /** What was on its way is lost. */
  cut(): void {
    // Sockets already closed are only dropped from the list; closing them again would call
    // `onclose` twice.
    for (const socket of this.sockets.splice(0)) if (socket.readyState < WebSocket.CLOSING) socket.close();
    this.waiting = [];
  }

  store(): void {
    // The disk is written before anyone is told, so “saved” is never ahead of `stored`.
    this.stored = encodeStateAsUpdate(this.note);
    for (const { socket, count } of this.waiting.splice(0)) socket.tell({ type: 'saved', count });
  }

  /** Only what is on the disk outlives it. */
  restart(): void {
    // The old sockets go first, so pages have to connect and sync anew with the note read from the
    // disk.
    this.cut();
    const note = new Doc();
    applyUpdate(note, this.stored);
    this.begin(note);
  }

  private hear(socket: ServiceSocket, frame: Uint8Array): void {
    const reader = createDecoder(frame);
    if (readVarUint(reader) === sessionProtocol) {
      const { type, count } = JSON.parse(readVarString(reader));
      const copy = () => this.note.getMap('metadata').get('copy');
      // Only the first page to create the note brings its content in. A later one finds a copy
      // there, its bytes are ignored, and it is told that the service holds a note.
      if (type === 'create' && !copy()) applyUpdate(this.note, readVarUint8Array(reader));
      if (type === 'confirm') this.waiting.push({ socket, count });
      else socket.tell({ type: 'welcome', holds: copy() ? 'note' : 'nothing', copy: copy() });
      return;
    }
    const step = readVarUint(reader);
    const payload = readVarUint8Array(reader);
    // An answer and a single change are merged alike; the socket goes along as origin so that the
    // change isn't sent back to it.
    if (step !== state) {
      applyUpdate(this.note, payload, socket);
      return;
    }
    // From here on the socket gets every change. It is sent what it lacks and also the service's
    // own state, so that the page can answer with what the service lacks.
    socket.isSynced = true;
    socket.coming.push(
      noteFrame(missing, encodeStateAsUpdate(this.note, payload)),
      noteFrame(state, encodeStateVector(this.note)),
    );
  }
}

/**
 * Writes in the order in which hear reads: protocol, step, bytes.
 */
function noteFrame(step: number, payload: Uint8Array): Uint8Array {
  const frame = createEncoder();
  writeVarUint(frame, noteProtocol);
  writeVarUint(frame, step);
  writeVarUint8Array(frame, payload);
  return toUint8Array(frame);
}

class ServiceSocket {
  /**
   * deliver and cut compare with the global WebSocket, which the tests replace by a subclass of
   * this, so these constants have to be here for it to inherit.
   */
  static readonly CONNECTING = 0;
  static readonly OPEN = 1;
  static readonly CLOSING = 2;
  readyState = 0;
  isSynced = false;
  readonly sent: Uint8Array[] = [];
  readonly coming: Uint8Array[] = [];
  onopen?: () => void;
  onclose?: () => void;
  onmessage?: (event: { data: ArrayBufferLike }) => void;

  send(frame: Uint8Array): void {
    this.sent.push(frame);
  }

  close(): void {
    this.readyState = 3;
    // What was sent before goes out; nothing comes any more.
    this.coming.length = 0;
    // Comes in a later turn, as with a real socket, so the caller of close is done before the
    // handler runs.
    setTimeout(() => this.onclose?.());
  }

  /**
   * Only queues the answer; the page hears it at a later deliver, or never if the socket is closed
   * first.
   */
  tell(answer: object): void {
    const frame = createEncoder();
    writeVarUint(frame, sessionProtocol);
    writeVarString(frame, JSON.stringify(answer));
    this.coming.push(toUint8Array(frame));
  }
}
