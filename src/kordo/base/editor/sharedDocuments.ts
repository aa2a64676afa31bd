interface SharedDocumentCodec {
  /** A shared document's whole state as one update. */
  encode(doc: any): Uint8Array;
  apply(doc: any, update: Uint8Array, origin?: unknown): void;
}

/** Reads and writes shared documents; brought by the collaboration feature, which alone knows their library. */
export const sharedDocuments: { codec?: SharedDocumentCodec } = {};

export function sharedDocumentCodec(): SharedDocumentCodec {
  if (!sharedDocuments.codec) throw new Error('this page has no real-time editing');
  return sharedDocuments.codec;
}
