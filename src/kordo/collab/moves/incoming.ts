import { applyUpdate, type Doc } from 'yjs';
import { KeptState } from './KeptState';

/** The origin of the changes that put right what a merge has left. They are nobody's to undo. */
export const mendingOrigin = 'mending';

interface Incoming {
  update: Uint8Array;
  /** It is what this device had when it closed the note. */
  kept?: KeptState;
  /** Whoever is still there answers for their own words; for those who have left the note, this page does. */
  isPresent(client: number): boolean;
}

/** What comes from elsewhere, while it is being applied. */
export const incoming = new WeakMap<Doc, Incoming>();

function applyIncoming(doc: Doc, origin: unknown, what: Incoming): void {
  incoming.set(doc, what);
  try {
    applyUpdate(doc, what.update, origin);
  } finally {
    incoming.delete(doc);
  }
}

export type IsPresent = Incoming['isPresent'];

/** Applies what the host kept of this user's writing: the page answers for it as for its own. */
export function applyKeptUpdate(doc: Doc, update: Uint8Array, origin: unknown, isPresent: IsPresent): void {
  applyIncoming(doc, origin, { update, kept: new KeptState(update), isPresent });
}

/** Applies what others have written. */
export function applyOthersUpdate(doc: Doc, update: Uint8Array, origin: unknown, isPresent: IsPresent): void {
  applyIncoming(doc, origin, { update, isPresent });
}
