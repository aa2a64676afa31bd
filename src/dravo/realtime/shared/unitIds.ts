import { createID, type Doc, getItem, getState, type ID, Item } from 'yjs';

/** A unit's id in the shared document as one number: units that were written in a row have numbers in a row. */
export type UnitId = number;

const clocks = 2 ** 32;
const clients: number[] = [];
const clientNumbers = new Map<number, number>();

export function unitId({ client, clock }: ID): UnitId {
  if (!clientNumbers.has(client)) clientNumbers.set(client, clients.push(client) - 1);
  return clientNumbers.get(client)! * clocks + clock;
}

const sharedId = (id: UnitId): ID => createID(clients[Math.floor(id / clocks)], id % clocks);

export function itemOf(doc: Doc, id: UnitId): Item | undefined {
  const shared = sharedId(id);
  const found = shared.clock < getState(doc.store, shared.client) ? getItem(doc.store, shared) : undefined;
  return found instanceof Item ? found : undefined;
}

export const isAlive = (doc: Doc, id: UnitId): boolean => itemOf(doc, id)?.deleted === false;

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
