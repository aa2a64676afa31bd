import type { EditorState } from 'prosemirror-state';
import type { Doc, Snapshot } from 'yjs';

interface SharedDocumentCodec {
  /** A shared document's whole state as one update. */
  encode(doc: Doc): Uint8Array;
  apply(doc: Doc, update: Uint8Array, origin?: unknown): void;
  /** The same for what this device wrote earlier, and the others may not have seen. */
  applyOwn(doc: Doc, update: Uint8Array, origin?: unknown): void;
}

/** What a shared document was at some time. */
interface SharedVersions {
  encodeCurrent(doc: Doc): Uint8Array;
  decode(bytes: Uint8Array): Snapshot;
  /** Before anything was written. */
  empty: Snapshot;
}

interface SharedDocuments {
  codec?: SharedDocumentCodec;
  versions?: SharedVersions;
  /** Where in the note the caret of one of its writers is. */
  cursorOf?: (state: EditorState, clientID: number) => { anchor: number; head: number } | null;
}

/** Reads and writes shared documents; brought by the collaboration feature, which alone loads their library. */
export const sharedDocuments: SharedDocuments = {};

export function sharedDocumentCodec(): SharedDocumentCodec {
  if (!sharedDocuments.codec) throw new Error('this page has no real-time editing');
  return sharedDocuments.codec;
}
