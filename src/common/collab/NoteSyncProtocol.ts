import { type Decoder, readVarUint8Array } from 'lib0/decoding';
import { writeVarUint8Array } from 'lib0/encoding';
import { applyUpdate, Doc, encodeStateAsUpdate, encodeStateVector, getState, parseUpdateMeta } from 'yjs';
import { MESSAGE_SYNC_STEP2 } from './syncConstants';
import { remoteOrigin, SyncProtocol } from './syncMessages';

/**
 * Keeps the note's shared document in step with the others'. An update that overtakes earlier ones deletes at
 * once and inserts later, so that a line which was only reshaped vanishes for a moment from under its writer's
 * caret: while the two sides catch up, updates keep their order.
 */
export class NoteSyncProtocol extends SyncProtocol {
  readonly TYPE_ID = 0;
  /** The service has told all that it had when it was asked. */
  onSynced?: () => void;
  /** Others are about to change the document. */
  beforeUpdate?: () => void;
  applyUpdate = applyUpdate;
  /** The service has told what it has, and gets the rest. */
  beforeAnswer?: (state: Uint8Array) => void;
  /** Updates that came before the answer that they build on; there is none while no answer is due. */
  private early?: Uint8Array[];

  constructor(
    readonly doc: Doc,
    autoStart = true,
    resyncInterval = -1,
  ) {
    super(autoStart, resyncInterval);
    doc.on('update', this.updateHandler);
  }

  readonly updateHandler = (update: Uint8Array, origin: unknown): void => {
    if (origin !== remoteOrigin) this.offer(update);
  };

  override onOpen(): void {
    this.early ??= [];
    super.onOpen();
  }

  protected readonly emptyState = encodeStateVector(new Doc());
  protected readonly writePayload = writeVarUint8Array;
  protected readonly readPayload = readVarUint8Array;

  protected state(): Uint8Array {
    return encodeStateVector(this.doc);
  }

  protected missingFor(state: Uint8Array): Uint8Array {
    this.beforeAnswer?.(state);
    return encodeStateAsUpdate(this.doc, state);
  }

  protected takeUpdate(update: Uint8Array): void {
    const hasGap = () =>
      [...parseUpdateMeta(update).from].some(([client, clock]) => clock > getState(this.doc.store, client));
    if (this.early && hasGap()) this.early.push(update);
    else this.apply(update);
  }

  private apply(update: Uint8Array): void {
    this.beforeUpdate?.();
    this.applyUpdate(this.doc, update, remoteOrigin);
  }

  override onProtocolReadMessage(reader: Decoder): void {
    const isAnswer = reader.arr[reader.pos] === MESSAGE_SYNC_STEP2;
    const early = this.early ?? [];
    if (isAnswer) this.early = undefined;
    super.onProtocolReadMessage(reader);
    if (!isAnswer) return;
    for (const update of early) this.apply(update);
    this.doc.emit('sync', [true, this.doc]);
    this.onSynced?.();
  }

  override destroy(): void {
    super.destroy();
    this.stop();
    this.doc.off('update', this.updateHandler);
  }
}
