import { type Decoder, readVarUint } from 'lib0/decoding';
import { createEncoder, type Encoder, toUint8Array, writeVarUint } from 'lib0/encoding';
import { mergeUpdates } from 'yjs';
import { ProtocolPlugin } from './ProtocolPlugin';
import {
  MESSAGE_SYNC_STEP1,
  MESSAGE_SYNC_STEP2,
  MESSAGE_UPDATE,
  TRANSACTION_ORIGIN_SIGN,
} from './syncConstants';

export const remoteOrigin = TRANSACTION_ORIGIN_SIGN;

/** To merge the thousands of an hour without a connection takes seconds: they are merged as they come. */
const mostUnsent = 100;

/**
 * Keeps a shared document in step: step 1 says what one side has, step 2 answers with what it lacks, and an
 * update carries one change as it happens.
 */
export abstract class SyncProtocol extends ProtocolPlugin {
  resyncId: ReturnType<typeof setInterval> | 0;
  /** Own updates that couldn't go out, until the service has asked for what it lacks. */
  private unsent: Uint8Array[] = [];
  /** It hasn't on this connection: what went out on the last one may have been lost with that. */
  private isQuestionDue = false;

  constructor(autoStart = true, resyncInterval = -1) {
    super(autoStart);
    this.resyncId = resyncInterval > 0 ? setInterval(() => this.onOpen(), resyncInterval) : 0;
  }

  /** What this side has. */
  protected abstract state(): Uint8Array;
  /** What the other side lacks, by what it says it has; nothing where no answer is due. */
  protected abstract missingFor(state: Uint8Array): Uint8Array | undefined;
  /** What a service has that has nothing. */
  protected abstract readonly emptyState: Uint8Array;
  protected abstract takeUpdate(update: Uint8Array): void;
  protected abstract writePayload(frame: Encoder, payload: Uint8Array): void;
  protected abstract readPayload(reader: Decoder): Uint8Array;

  writeSyncStep1(frame: Encoder): void {
    writeVarUint(frame, MESSAGE_SYNC_STEP1);
    this.writePayload(frame, this.state());
  }

  writeSyncStep2(frame: Encoder, missing: Uint8Array): void {
    writeVarUint(frame, MESSAGE_SYNC_STEP2);
    this.writePayload(frame, missing);
  }

  writeUpdate(frame: Encoder, update: Uint8Array): void {
    writeVarUint(frame, MESSAGE_UPDATE);
    this.writePayload(frame, update);
  }

  readSyncStep1(reader: Decoder, reply: Encoder): void {
    const missing = this.missingFor(this.readPayload(reader));
    this.unsent = [];
    this.isQuestionDue = false;
    if (missing) this.writeSyncStep2(reply, missing);
  }

  readSyncStep2(reader: Decoder): void {
    this.takeUpdate(this.readPayload(reader));
  }

  readonly readUpdate = this.readSyncStep2;

  /** Answers which step it was. */
  readSyncMessage(reader: Decoder, reply: Encoder): number {
    const step = readVarUint(reader);
    if (step === MESSAGE_SYNC_STEP1) this.readSyncStep1(reader, reply);
    else if (step === MESSAGE_SYNC_STEP2) this.readSyncStep2(reader);
    else if (step === MESSAGE_UPDATE) this.readUpdate(reader);
    else throw new Error('Unknown message type');
    return step;
  }

  /** A frame that holds nothing but the protocol's number isn't sent. */
  private sendFrame(fill: (frame: Encoder) => void): void {
    const frame = createEncoder();
    writeVarUint(frame, this.TYPE_ID);
    fill(frame);
    const bytes = toUint8Array(frame);
    if (bytes.length > 1) this.write(bytes);
  }

  /** Tells the others of a change that was made here, now or later. */
  protected offer(update: Uint8Array): void {
    this.unsent.push(update);
    if (this.canWrite) this.sendUnsent();
    else if (this.unsent.length > mostUnsent) this.unsent = [mergeUpdates(this.unsent)];
  }

  private sendUnsent(): void {
    if (!this.unsent.length) return;
    const update = mergeUpdates(this.unsent.splice(0));
    this.sendFrame(frame => this.writeUpdate(frame, update));
  }

  override sendRest(): void {
    if (!this.canWrite) return;
    const all = this.isQuestionDue && this.missingFor(this.emptyState);
    if (all) this.unsent = [all];
    this.sendUnsent();
  }

  onOpen(): void {
    this.isQuestionDue = true;
    this.sendFrame(frame => this.writeSyncStep1(frame));
  }

  onClose(): void {}

  onProtocolReadMessage(reader: Decoder): void {
    this.sendFrame(reply => this.readSyncMessage(reader, reply));
  }

  destroy(): void {
    if (this.resyncId) clearInterval(this.resyncId);
    this.resyncId = 0;
  }
}
