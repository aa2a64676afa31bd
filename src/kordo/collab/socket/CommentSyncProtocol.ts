/*
 * Connects the owner of the comment document to the general sync protocol. Local updates are
 * offered to the others, received ones are applied through the delegator, and the delegator also
 * works out what another side lacks. The document itself isn't touched here.
 */
import { readTailAsUint8Array } from 'lib0/decoding';
import { writeUint8Array } from 'lib0/encoding';
import { emptySnapshot, encodeSnapshot } from 'yjs';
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
    // An update that came from the others carries remoteOrigin; offering it again would send it
    // back to them.
    if (type !== remoteOrigin) this.offer(update);
  };

  protected readonly emptyState = encodeSnapshot(emptySnapshot);
  protected readonly writePayload = writeUint8Array;
  /**
   * The payload has no length in front and is read to the end of the frame, so nothing may be
   * written after it.
   */
  protected readonly readPayload = readTailAsUint8Array;

  protected state(): Uint8Array {
    return this.commentingDelegator.createStep$1Message();
  }

  protected missingFor(state: Uint8Array): Uint8Array | undefined {
    const [missing] = this.commentingDelegator.getIncrementalUpdateFromStateVector('step 1', state);
    // An empty result becomes undefined, which stands for nothing to send.
    return missing.length ? missing : undefined;
  }

  protected takeUpdate(update: Uint8Array): void {
    this.commentingDelegator.applyUpdateMessage(update);
  }

  /** The service may still be taking the note in: what was said about it goes right behind. */
  override sendRest(): void {
    // A stopped protocol is started just for this sending and stopped again after it; one that
    // already runs is left running.
    const isEarly = this.status === 'STOP';
    if (isEarly) this.start();
    super.sendRest();
    if (isEarly) this.stop();
  }

  override destroy(): void {
    super.destroy();
    // Needs the same function that was registered, which is why the handler is a field.
    this.commentingDelegator.removeUpdateListeners(this.updateHandler);
  }
}
