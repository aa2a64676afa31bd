import { localStore } from '../../common/storage/localStore';
import { base64ToBytes, bytesToBase64 } from '../base/text/base64';

const key = 'kordo_unconfirmed';

const stored = () => Object(localStore.getJson(key)) as Record<string, unknown>;

/**
 * The note that the collaboration service was sent last, and has not said that it has. The page may be gone
 * before the answer comes: when the note is shared again, this says which of its blocks the service knows.
 */
export const unconfirmedNote = {
  keep(guid: string, state: Uint8Array): void {
    localStore.setItem(key, JSON.stringify({ guid, state: bytesToBase64(state) }));
  },
  find(note: string): Uint8Array | undefined {
    const { guid, state } = stored();
    return guid === note && typeof state === 'string' ? base64ToBytes(state) : undefined;
  },
  forget(guid: string): void {
    if (stored().guid === guid) localStore.removeItem(key);
  },
};
