import { createID, type Doc, getState } from 'yjs';
import { type LetterId, letterId, sharedId } from '../../../common/collab/letterIds';

/** Units in a row, as they travel. */
export type Stretch = [client: number, clock: number, length: number];

export function stretchesOf(ids: readonly LetterId[]): Stretch[] {
  const stretches: Stretch[] = [];
  ids.forEach((id, i) => {
    if (id === ids[i - 1] + 1) stretches[stretches.length - 1][2]++;
    else stretches.push([sharedId(id).client, sharedId(id).clock, 1]);
  });
  return stretches;
}

/** The units of a stretch that a peer has named, as far as the document has them. */
export function idsIn(doc: Doc, stretch: unknown): LetterId[] {
  const isStretch =
    Array.isArray(stretch) && stretch.length === 3 && stretch.every(n => Number.isSafeInteger(n) && n >= 0);
  if (!isStretch) return [];
  const [client, clock, length] = stretch as Stretch;
  const first = letterId(createID(client, clock));
  return Array.from({ length: Math.min(length, getState(doc.store, client) - clock) }, (_, i) => first + i);
}
