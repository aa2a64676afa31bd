import { getLogger } from '../../../common/log/loggers';
import { base64ToBytes, bytesToBase64 } from '../../base/text/base64';
import { isCryptRecord } from '../cryptRecord';
import * as nativeCipher from './nativeCipher';

export { deriveCryptKey } from './nativeCipher';

type Cipher = Pick<typeof nativeCipher, 'encrypt' | 'decrypt'>;

const hasNativeCipher =
  typeof globalThis.crypto?.subtle === 'object' && 'TextEncoder' in globalThis && 'TextDecoder' in globalThis;

/** The web view's own ciphers go first; the library serves where they are missing, or fail. */
async function withCipher<Result>(run: (cipher: Cipher) => Promise<Result>): Promise<Result> {
  if (hasNativeCipher) {
    try {
      return await run(nativeCipher);
    } catch {
      // The library then says what is wrong with the text itself.
    }
  }
  return run(await import('./libraryCipher'));
}

/** Locks a text with a pass phrase. */
export async function encryptText(passphrase: string, text: string): Promise<string> {
  const bytes = new TextEncoder().encode(text);
  return bytesToBase64(await withCipher(cipher => cipher.encrypt(passphrase, bytes)));
}

/** Unlocks a text; null when the pass phrase doesn't fit. Rejects a text that nobody can read. */
export async function decryptText(passphrase: string, data: string): Promise<string | null> {
  const bytes = base64ToBytes(data);
  if (!isCryptRecord(bytes)) return (await import('./legacyText')).decryptLegacyText(passphrase, data);
  const text = await withCipher(cipher => cipher.decrypt(passphrase, bytes));
  if (text) return new TextDecoder().decode(text);
  getLogger('crypt').error('Invalid checksum.');
  return null;
}
