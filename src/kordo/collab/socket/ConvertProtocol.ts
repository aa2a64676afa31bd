import { type Decoder, readVarUint } from 'lib0/decoding';
import { createEncoder, toUint8Array, writeVarUint, writeVarUint8Array } from 'lib0/encoding';
import { type Doc, encodeStateAsUpdate } from 'yjs';
import { ProtocolPlugin } from '../../../common/collab/ProtocolPlugin';
import { MESSAGE_SYNC_STEP2 } from '../../../common/collab/syncConstants';

const longestWait = 30_000;
/** Nobody answered in time. */
export const convertTimedOut = 102;

const isVerdict = (code: number) => String(code).startsWith('1');

/** Uploads an ordinary note that becomes a real-time note, and waits for the service's verdict. */
export class ConvertProtocol extends ProtocolPlugin {
  readonly TYPE_ID = 4;
  /** On a phone one may well be composing a word each time that the answer comes. */
  override readonly hearsInPause = true;
  /** The service may have this from now on, whether or not it answers. */
  onSent?: (state: Uint8Array) => void;
  private timeoutID?: ReturnType<typeof setTimeout>;

  constructor(
    readonly doc: Doc,
    private readonly convertFinishedCallback: (code: number) => void,
    autoStart = true,
  ) {
    super(autoStart);
    this.timeoutID = setTimeout(() => this.finish(convertTimedOut), longestWait);
  }

  onOpen(): void {
    const state = encodeStateAsUpdate(this.doc);
    const frame = createEncoder();
    writeVarUint(frame, this.TYPE_ID);
    writeVarUint(frame, MESSAGE_SYNC_STEP2);
    writeVarUint8Array(frame, state);
    if (this.canWrite) this.onSent?.(state);
    this.write(toUint8Array(frame));
  }

  onClose(): void {}

  /** What was written since the upload has no other way while the verdict is due. */
  override sendRest(): void {
    this.onOpen();
  }

  onProtocolReadMessage(reader: Decoder): void {
    readVarUint(reader);
    const code = readVarUint(reader);
    if (isVerdict(code)) this.finish(code);
  }

  destroy(): void {
    this.stop();
    clearTimeout(this.timeoutID);
    this.timeoutID = undefined;
  }

  private finish(code: number): void {
    if (this.timeoutID === undefined) return;
    clearTimeout(this.timeoutID);
    this.timeoutID = undefined;
    this.convertFinishedCallback(code);
  }
}
