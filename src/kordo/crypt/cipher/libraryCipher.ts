/*
 * Writes and reads the same records as nativeCipher, with the noble library doing the work. Each
 * pass phrase yields two 16-byte keys, one per salt: the first drives AES-CBC, the second an HMAC
 * over the whole record before it. Encrypting signs last, so the MAC covers the cipher text;
 * decrypting splits the record and checks that MAC first.
 */
import { cbc } from '@noble/ciphers/aes.js';
import { equalBytes } from '@noble/ciphers/utils.js';
import { hmac } from '@noble/hashes/hmac.js';
import { pbkdf2Async } from '@noble/hashes/pbkdf2.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { iterations, join, randomSalt, signedPart, splitRecord } from '../cryptRecord';

/** Does what `nativeCipher` does, byte for byte, where the web view has no ciphers of its own. */

const derive = (passphrase: string, salt: Uint8Array) =>
  pbkdf2Async(sha256, new TextEncoder().encode(passphrase), salt, { c: iterations, dkLen: 16 });

export async function encrypt(passphrase: string, text: Uint8Array): Promise<Uint8Array<ArrayBuffer>> {
  const [keySalt, macSalt, vector] = [randomSalt(), randomSalt(), randomSalt()];
  const cipher = Uint8Array.from(cbc(await derive(passphrase, keySalt), vector).encrypt(text));
  const signed = signedPart({ keySalt, macSalt, vector, cipher });
  return join(signed, hmac(sha256, await derive(passphrase, macSalt), signed));
}

export async function decrypt(
  passphrase: string,
  bytes: Uint8Array<ArrayBuffer>,
): Promise<Uint8Array | null> {
  const { keySalt, macSalt, vector, cipher, signed, mac } = splitRecord(bytes);
  // The MAC decides before anything is decrypted, so a wrong pass phrase ends here as null and
  // never reaches the padding check of cbc, which would throw.
  if (!equalBytes(hmac(sha256, await derive(passphrase, macSalt), signed), mac)) return null;
  return cbc(await derive(passphrase, keySalt), vector).decrypt(cipher);
}
