/*
 * Carries awareness states between the controller and the socket. Each "update" of the controller
 * is encoded and written out, and incoming frames are decoded and handed to its receive method. A
 * timer renews the local state before others would drop it, and drops others that have been silent
 * too long. Creating a protocol also replaces the shared controller, so code that needs the
 * current one must fetch it afterwards.
 */
import { createDecoder, type Decoder, readVarString, readVarUint, readVarUint8Array } from 'lib0/decoding';
import { createEncoder, toUint8Array, writeVarString, writeVarUint, writeVarUint8Array } from 'lib0/encoding';
import type { Doc } from 'yjs';
import { ProtocolPlugin } from '../../../common/collab/ProtocolPlugin';
import type { AwarenessRecord } from '../../base/document/decorationAwareness';
import { type AwarenessChange, AwarenessController, type ReceivedState } from './AwarenessController';

/**
 * A malformed state throws before receive is called, so no entry of that message is taken over.
 */
function readState(text: string): AwarenessRecord | null {
  const state: unknown = JSON.parse(text);
  if (state === null) return null;
  if (typeof state !== 'object' || Array.isArray(state)) throw new Error('an awareness state is no record');
  return state as AwarenessRecord;
}

/** A page that ends is gone by then. */
const leavesWithin = 2000;

/** Exchanges who is where in the note, and forgets those who have fallen silent. */
export class AwarenessProtocol extends ProtocolPlugin {
  /**
   * With 30 seconds, refresh runs every 3 seconds, renews the local state once it is 15 seconds
   * old, and drops others at 30.
   */
  static OUT_DATED_TIMEOUT = 30_000;

  readonly TYPE_ID = 1;
  override readonly waitsInPause = true;
  readonly awarenessController = AwarenessController.forceCreateInstance();
  private readonly refreshTimer: ReturnType<typeof setInterval>;
  private returnTimer?: ReturnType<typeof setTimeout>;

  constructor(
    readonly doc: Doc,
    autoStart = true,
  ) {
    super(autoStart);
    // Runs before the listener is added, so the empty first state isn't sent from here; onOpen
    // sends the local state.
    this.awarenessController.setLocalClient(doc.clientID);
    this.awarenessController.on('update', this.updateHandler);
    window.addEventListener('beforeunload', this.leave);
    this.refreshTimer = setInterval(
      () => this.refresh(),
      Math.floor(AwarenessProtocol.OUT_DATED_TIMEOUT / 10),
    );
  }

  /**
   * Listens to "update" and not "change", since a renewal with an unchanged state must go out as
   * well.
   */
  readonly updateHandler = ({ added, updated, removed }: AwarenessChange): void =>
    this.sendStates([...added, ...updated, ...removed]);

  /**
   * Writes a count, then ID, clock and JSON state for each client, in the order in which
   * onProtocolReadMessage reads them. A removed client is written as null with its last clock.
   */
  encodeAwarenessUpdate(ids: readonly number[]): Uint8Array {
    const { states, metaMap } = this.awarenessController;
    const message = createEncoder();
    writeVarUint(message, ids.length);
    for (const id of ids) {
      writeVarUint(message, id);
      writeVarUint(message, metaMap.get(id)?.clock ?? 0);
      writeVarString(message, JSON.stringify(states.get(id) ?? null));
    }
    return toUint8Array(message);
  }

  onOpen(): void {
    const id = this.awarenessController.getLocalClient();
    if (id !== undefined) this.sendStates([id]);
  }

  onClose(): void {
    const { states, metaMap, localClientID } = this.awarenessController;
    const others = [...states.keys()].filter(id => id !== localClientID);
    this.awarenessController.removeAwarenessStates(others);
    // Who hasn't moved by the next connection is news again, and so is this page: others may take it for gone.
    for (const [id, meta] of metaMap) {
      // The local clock grows, say from 4 to 5, so the state sent on reopening beats a removal
      // others made at 4. The others fall back to 0, so even an unchanged clock of 1 or more is
      // taken again.
      if (id === localClientID) meta.clock++;
      else if (others.includes(id)) meta.clock = 0;
      else metaMap.delete(id);
    }
  }

  onProtocolReadMessage(reader: Decoder): void {
    const message = createDecoder(readVarUint8Array(reader));
    const entries: ReceivedState[] = [];
    for (let left = readVarUint(message); left > 0; left--) {
      const id = readVarUint(message);
      const clock = readVarUint(message);
      entries.push({ id, clock, state: readState(readVarString(message)) });
    }
    this.awarenessController.receive(entries);
  }

  destroy(): void {
    this.awarenessController.off('update', this.updateHandler);
    window.removeEventListener('beforeunload', this.leave);
    clearInterval(this.refreshTimer);
    clearTimeout(this.returnTimer);
  }

  /** A download, or an address that another app opens, is announced like the page's end, and the page stays. */
  private readonly leave = (): void => {
    const { awarenessController: controller } = this;
    const id = controller.getLocalClient();
    const state = controller.getLocalState();
    if (id === undefined || !state) return;
    // The removal reaches others through the "update" listener. If the page is still alive after
    // two seconds, the saved state returns with a higher clock: removal 5, return 6.
    controller.removeAwarenessStates([id]);
    this.returnTimer = setTimeout(() => controller.setLocalState(state), leavesWithin);
  };

  private sendStates(ids: readonly number[]): void {
    const frame = createEncoder();
    writeVarUint(frame, this.TYPE_ID);
    writeVarUint8Array(frame, this.encodeAwarenessUpdate(ids));
    this.write(toUint8Array(frame));
  }

  private refresh(): void {
    const { awarenessController: controller } = this;
    const { metaMap, states, localClientID } = controller;
    const now = Date.now();
    // The clock may have been set back.
    const isOlder = (id: number, age: number) => Math.abs(now - (metaMap.get(id)?.lastUpdated ?? 0)) >= age;
    const local = controller.getLocalState();
    const { OUT_DATED_TIMEOUT: limit } = AwarenessProtocol;
    // Renewing at half the limit leaves others about 12 seconds or more to hear of it. After leave
    // there is no local state, so this doesn't bring it back early.
    if (local && localClientID !== undefined && isOlder(localClientID, limit / 2))
      controller.setLocalState(local);
    // A state without metadata counts as last seen at time 0 and is dropped here.
    const silent = [...states.keys()].filter(id => id !== localClientID && isOlder(id, limit));
    controller.removeAwarenessStates(silent);
  }
}
