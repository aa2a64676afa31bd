import { createID, type Doc, getItem, getState, type ID, Item } from 'yjs';

/**
 * The id of one letter in a shared document, or of what stands there like one, as a number: letters that were
 * written in a row have numbers in a row.
 */
export type LetterId = number;

const clocks = 2 ** 32;
const clients: number[] = [];
const clientNumbers = new Map<number, number>();

export function letterId({ client, clock }: ID): LetterId {
  if (!clientNumbers.has(client)) clientNumbers.set(client, clients.push(client) - 1);
  return clientNumbers.get(client)! * clocks + clock;
}

export const sharedId = (id: LetterId): ID => createID(clients[Math.floor(id / clocks)], id % clocks);

export function itemOf(doc: Doc, id: LetterId): Item | undefined {
  const shared = sharedId(id);
  const found = shared.clock < getState(doc.store, shared.client) ? getItem(doc.store, shared) : undefined;
  return found instanceof Item ? found : undefined;
}

export const isAlive = (doc: Doc, id: LetterId): boolean => itemOf(doc, id)?.deleted === false;
