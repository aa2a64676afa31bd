import { localStore } from '../../common/storage/localStore';
import { base64ToBytes, bytesToBase64 } from '../base/text/base64';

const keyOf = (note: string) => `kordo_unconfirmed ${note}`;

/**
 * What the collaboration service was sent of a note that becomes a shared one, until it is known that it has that.
 * The page may be gone before the answer comes, or show the next note: when the note is shared again, this says
 * which of its blocks the service knows.
 */
export const unconfirmedNote = {
  keep(guid: string, state: Uint8Array): void {
    localStore.setItem(keyOf(guid), bytesToBase64(state));
  },
  find(guid: string): Uint8Array | undefined {
    const state = localStore.getItem(keyOf(guid));
    return state === null ? undefined : base64ToBytes(state);
  },
  forget(guid: string): void {
    localStore.removeItem(keyOf(guid));
  },
};
