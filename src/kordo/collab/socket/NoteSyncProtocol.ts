/*
 * Syncs one Yjs document over the socket. Local changes go out as updates, a state vector tells
 * the other side what is already here, and the answer brings what is lacking. Received updates are
 * applied with remoteOrigin, which keeps them from being sent back.
 */
import { type Decoder, readVarUint8Array } from 'lib0/decoding';
import { type Encoder, writeVarUint, writeVarUint8Array } from 'lib0/encoding';
import { applyUpdate, type Doc, encodeStateAsUpdate, encodeStateVector } from 'yjs';
import { MESSAGE_SYNC_STEP2 } from '../../base/schema/syncConstants';
import { remoteOrigin, SyncProtocol } from './syncMessages';

/** Keeps the note's shared document in step with the others'. */
export class NoteSyncProtocol extends SyncProtocol {
  readonly TYPE_ID = 0;
  /** The service has told all that it had when it was asked. */
  onSynced?: () => void;
  /** Others are about to change the document. */
  beforeUpdate?: () => void;

  constructor(
    readonly doc: Doc,
    autoStart = true,
    resyncInterval = -1,
  ) {
    super(autoStart, resyncInterval);
    doc.on('update', this.updateHandler);
  }

  readonly updateHandler = (update: Uint8Array, origin: unknown): void => {
    if (origin !== remoteOrigin) this.sendUpdate(frame => writeVarUint8Array(frame, update));
  };

  protected writeState(frame: Encoder): void {
    writeVarUint8Array(frame, encodeStateVector(this.doc));
  }

  protected writeMissing(frame: Encoder, reader: Decoder): void {
    // The reader holds the other side's state vector, so only what that side lacks is encoded.
    const missing = encodeStateAsUpdate(this.doc, readVarUint8Array(reader));
    writeVarUint(frame, MESSAGE_SYNC_STEP2);
    writeVarUint8Array(frame, missing);
  }

  protected readUpdate(reader: Decoder): void {
    const update = readVarUint8Array(reader);
    // Must come before applyUpdate, so that pending local input is taken in against the document
    // it was typed into.
    this.beforeUpdate?.();
    applyUpdate(this.doc, update, remoteOrigin);
  }

  override onProtocolReadMessage(reader: Decoder): void {
    // Looks at the message type without consuming it, and has to do so before the base class moves
    // the reader on.
    const isAnswer = reader.arr[reader.pos] === MESSAGE_SYNC_STEP2;
    super.onProtocolReadMessage(reader);
    // Runs after the answer has been applied, so the callback already sees the received content.
    if (isAnswer) this.onSynced?.();
  }

  override destroy(): void {
    super.destroy();
    this.stop();
    this.doc.off('update', this.updateHandler);
  }
}
