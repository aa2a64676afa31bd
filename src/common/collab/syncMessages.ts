import { type Decoder, readVarUint } from 'lib0/decoding';
import { createEncoder, type Encoder, toUint8Array, writeVarUint } from 'lib0/encoding';
import { ProtocolPlugin } from './ProtocolPlugin';
import {
  MESSAGE_SYNC_STEP1,
  MESSAGE_SYNC_STEP2,
  MESSAGE_UPDATE,
  TRANSACTION_ORIGIN_SIGN,
} from './syncConstants';

export const remoteOrigin = TRANSACTION_ORIGIN_SIGN;

/**
 * Keeps a shared document in step: step 1 says what one side has, step 2 answers with what it lacks, and an
 * update carries one change as it happens.
 */
export abstract class SyncProtocol extends ProtocolPlugin {
  resyncId: ReturnType<typeof setInterval> | 0;

  constructor(autoStart = true, resyncInterval = -1) {
    super(autoStart);
    this.resyncId = resyncInterval > 0 ? setInterval(() => this.onOpen(), resyncInterval) : 0;
  }

  /** What this side has. */
  protected abstract writeState(frame: Encoder): void;
  /** What the other side lacks, by what it says it has. Nothing is written when it lacks nothing. */
  protected abstract writeMissing(frame: Encoder, reader: Decoder): void;
  protected abstract readUpdate(reader: Decoder): void;

  protected message(write: (frame: Encoder) => void): Uint8Array {
    const frame = createEncoder();
    writeVarUint(frame, this.TYPE_ID);
    write(frame);
    return toUint8Array(frame);
  }

  protected sendUpdate(writePayload: (frame: Encoder) => void): void {
    const frame = this.message(frame => {
      writeVarUint(frame, MESSAGE_UPDATE);
      writePayload(frame);
    });
    this.write(frame);
  }

  onOpen(): void {
    const frame = this.message(frame => {
      writeVarUint(frame, MESSAGE_SYNC_STEP1);
      this.writeState(frame);
    });
    this.write(frame);
  }

  onClose(): void {}

  onProtocolReadMessage(reader: Decoder): void {
    const step = readVarUint(reader);
    if (step === MESSAGE_SYNC_STEP1) {
      const answer = this.message(frame => this.writeMissing(frame, reader));
      if (answer.length > 1) this.write(answer);
    } else if (step === MESSAGE_SYNC_STEP2 || step === MESSAGE_UPDATE) this.readUpdate(reader);
    else throw new Error('Unknown message type');
  }

  destroy(): void {
    if (this.resyncId) clearInterval(this.resyncId);
    this.resyncId = 0;
  }
}
