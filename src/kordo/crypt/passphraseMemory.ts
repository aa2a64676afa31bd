import { localStore } from '../../common/storage/localStore';
import { editorStore } from '../base/store/editorStore';
import { decryptText, encryptText } from './cipher/textCipher';

const storageKey = 'pwHash';

/** What is locked with the pass phrase, so that it can be recognised without being kept. */
const marker = '*';

interface PassphraseRecord {
  hash: string;
  hint: string;
  userId: string;
  serviceHost: string;
}

const currentUser = () => {
  const { userID, serviceHost } = editorStore.getState().user;
  return { userId: userID, serviceHost };
};

/** The record of the current user; one of anybody else counts as none. */
function readRecord(): PassphraseRecord | undefined {
  try {
    const record: PassphraseRecord | null = JSON.parse(localStore.getItem(storageKey) ?? 'null');
    const { userId, serviceHost } = currentUser();
    const isOwn = String(record?.userId) === String(userId) && record?.serviceHost === serviceHost;
    return record && isOwn ? record : undefined;
  } catch {
    return;
  }
}

interface Options {
  key?: string;
  hint?: string;
}

/** Recognises the pass phrase that the user chose last, and knows its hint. */
export function passphraseMemory(request: {
  type: 'set' | 'verify';
  options: Options;
}): () => Promise<unknown>;
export function passphraseMemory(request: { type: 'hint' }): string | false;
export function passphraseMemory(request: { type: 'has' }): boolean;
export function passphraseMemory(request: { type: string; options?: Options }): unknown;
export function passphraseMemory({ type, options = {} }: { type: string; options?: Options }): unknown {
  const { key = '', hint = '' } = options;
  switch (type) {
    case 'set':
      return async () => {
        const hash = await encryptText(key, marker);
        localStore.setItem(storageKey, JSON.stringify({ hash, hint, ...currentUser() }));
      };
    case 'hint':
      return readRecord()?.hint ?? false;
    case 'has':
      return !!readRecord();
    case 'verify':
      return async () => {
        const record = readRecord();
        return !!record && (await decryptText(key, record.hash)) === marker;
      };
    default:
      return false;
  }
}
