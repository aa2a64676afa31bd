import { decodeUpdate, isDeleted, parseUpdateMeta } from 'yjs';
import { type LetterId, sharedId } from './letters';

/** The note as this device had it when it was closed. */
export class KeptState {
  readonly deletions: ReturnType<typeof decodeUpdate>['ds'];
  /** How far it knew each writer. */
  readonly ends: Map<number, number>;

  constructor(update: Uint8Array) {
    this.deletions = decodeUpdate(update).ds;
    this.ends = parseUpdateMeta(update).to;
  }

  readonly knows = (id: LetterId): boolean => {
    const { client, clock } = sharedId(id);
    return clock < (this.ends.get(client) ?? 0);
  };

  readonly lacks = (id: LetterId): boolean => isDeleted(this.deletions, sharedId(id));

  readonly stood = (id: LetterId): boolean => this.knows(id) && !this.lacks(id);
}
