import { type Decoder, readVarString } from 'lib0/decoding';
import { createEncoder, toUint8Array, writeVarString, writeVarUint, writeVarUint8Array } from 'lib0/encoding';
import { ProtocolPlugin } from '../../../common/collab/ProtocolPlugin';
import type { SyncMetadata } from '../../base/editor/RealtimeLayer';

export type Request =
  | { type: 'hello'; userID: string; name: string }
  /** With the note's first version. The service takes only one, and answers with a welcome. */
  | { type: 'create' }
  /** Asks for a word once all that came before is stored. */
  | { type: 'confirm'; count: number }
  | { type: 'delete' };

export type Answer =
  /** `copy` names the version that the service began with. */
  | {
      type: 'welcome';
      holds: 'nothing' | 'note' | 'other form';
      copy: string;
      version: string;
      syncMetadata: SyncMetadata;
    }
  | { type: 'saved'; count: number; syncMetadata: SyncMetadata }
  | { type: 'deleted' };

function readAnswer(text: string): Answer | undefined {
  const { type, holds, copy, version, count, revision, savedAt } = Object(JSON.parse(text)) as Record<
    string,
    unknown
  >;
  const syncMetadata = { revision: Number(revision) || 0, savedAt: Number(savedAt) || 0 };
  if (type === 'deleted') return { type };
  if (type === 'saved' && typeof count === 'number') return { type, count, syncMetadata };
  if (type === 'welcome' && (holds === 'nothing' || holds === 'note' || holds === 'other form'))
    return { type, holds, copy: String(copy ?? ''), version: String(version ?? ''), syncMetadata };
}

/** What the page and the service say to each other beside the document: who writes, and what is stored. */
export class SessionProtocol extends ProtocolPlugin {
  readonly TYPE_ID = 8;

  constructor(private readonly listener: { opened(): void; closed(): void; answered(answer: Answer): void }) {
    super();
  }

  ask(request: Request, document: Uint8Array = new Uint8Array()): void {
    const frame = createEncoder();
    writeVarUint(frame, this.TYPE_ID);
    writeVarString(frame, JSON.stringify(request));
    writeVarUint8Array(frame, document);
    this.write(toUint8Array(frame));
  }

  onOpen(): void {
    this.listener.opened();
  }

  onClose(): void {
    this.listener.closed();
  }

  onProtocolReadMessage(reader: Decoder): void {
    const answer = readAnswer(readVarString(reader));
    if (answer) this.listener.answered(answer);
  }

  destroy(): void {
    this.stop();
  }
}
