import { createID, type Doc, getState } from 'yjs';
import {
  isAlive,
  itemOf,
  sharedId,
  type LetterId as UnitId,
  letterId as unitId,
} from '../../../common/collab/letterIds';

export { isAlive, itemOf, type UnitId, unitId };

/** This page has written it. */
export const isOwn = (doc: Doc, id: UnitId): boolean => sharedId(id).client === doc.clientID;

/** Units in a row, as they travel. */
export type Stretch = [client: number, clock: number, length: number];

export function stretchesOf(ids: readonly UnitId[]): Stretch[] {
  const stretches: Stretch[] = [];
  ids.forEach((id, i) => {
    if (id === ids[i - 1] + 1) stretches[stretches.length - 1][2]++;
    else stretches.push([sharedId(id).client, sharedId(id).clock, 1]);
  });
  return stretches;
}

/** The units of a stretch that a peer has named, as far as the document has them. */
export function idsIn(doc: Doc, stretch: unknown): UnitId[] {
  const isStretch =
    Array.isArray(stretch) && stretch.length === 3 && stretch.every(n => Number.isSafeInteger(n) && n >= 0);
  if (!isStretch) return [];
  const [client, clock, length] = stretch as Stretch;
  const first = unitId(createID(client, clock));
  return Array.from({ length: Math.min(length, getState(doc.store, client) - clock) }, (_, i) => first + i);
}
