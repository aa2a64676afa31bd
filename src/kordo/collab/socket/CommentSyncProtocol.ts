import { type Decoder, readTailAsUint8Array } from 'lib0/decoding';
import { type Encoder, writeUint8Array, writeVarUint } from 'lib0/encoding';
import { MESSAGE_SYNC_STEP2 } from '../../../common/collab/syncConstants';
import { remoteOrigin, SyncProtocol } from '../../../common/collab/syncMessages';

type UpdateListener = (update: Uint8Array, noteGuid: string, origin: { type: string }) => void;

/** What the protocol needs of the owner of the comment document. */
interface SyncedComments {
  registerUpdateListner(listener: UpdateListener): string;
  removeUpdateListeners(listener: UpdateListener): boolean;
  createStep$1Message(): Uint8Array;
  getIncrementalUpdateFromStateVector(label: string, snapshot: Uint8Array): [Uint8Array, unknown];
  applyUpdateMessage(update: Uint8Array): void;
}

/** Keeps the note's comment threads in step with the others'. */
export class CommentSyncProtocol extends SyncProtocol {
  readonly TYPE_ID = 7;

  constructor(
    readonly commentingDelegator: SyncedComments,
    autoStart = true,
    resyncInterval = -1,
  ) {
    super(autoStart, resyncInterval);
    commentingDelegator.registerUpdateListner(this.updateHandler);
  }

  readonly updateHandler: UpdateListener = (update, _noteGuid, { type }) => {
    if (type !== remoteOrigin) this.sendUpdate(frame => writeUint8Array(frame, update));
  };

  protected writeState(frame: Encoder): void {
    writeUint8Array(frame, this.commentingDelegator.createStep$1Message());
  }

  protected writeMissing(frame: Encoder, reader: Decoder): void {
    const had = readTailAsUint8Array(reader);
    const [missing] = this.commentingDelegator.getIncrementalUpdateFromStateVector('step 1', had);
    if (!missing.length) return;
    writeVarUint(frame, MESSAGE_SYNC_STEP2);
    writeUint8Array(frame, missing);
  }

  protected readUpdate(reader: Decoder): void {
    this.commentingDelegator.applyUpdateMessage(readTailAsUint8Array(reader));
  }

  override destroy(): void {
    super.destroy();
    this.commentingDelegator.removeUpdateListeners(this.updateHandler);
  }
}
