/*
 * Encrypts and decrypts records with the Web Crypto API. Both directions get their keys from
 * deriveCryptKey, once with the key salt for AES-CBC and once with the MAC salt for HMAC;
 * cryptRecord lays the bytes out and takes them apart again. The MAC is made after the cipher text
 * and verified before it is decrypted.
 */
import { type CryptRecord, iterations, join, randomSalt, signedPart, splitRecord } from '../cryptRecord';

type Bytes = Uint8Array<ArrayBuffer>;

/** The key that a pass phrase gives with a salt: for the text itself, or for the check over it. */
export async function deriveCryptKey(passphrase: string, salt: Bytes, forMac: boolean): Promise<CryptoKey> {
  const { subtle } = crypto;
  const secret = await subtle.importKey('raw', new TextEncoder().encode(passphrase), 'PBKDF2', false, [
    'deriveBits',
  ]);
  // 128 bits make a 16-byte key, as dkLen does in libraryCipher; if the two differed, neither
  // could read what the other wrote.
  const bits = await subtle.deriveBits({ name: 'PBKDF2', hash: 'SHA-256', salt, iterations }, secret, 128);
  return forMac
    ? subtle.importKey('raw', bits, { name: 'HMAC', hash: 'SHA-256' }, false, ['sign', 'verify'])
    : subtle.importKey('raw', bits, 'AES-CBC', false, ['encrypt', 'decrypt']);
}

export async function encrypt(passphrase: string, text: Bytes): Promise<Bytes> {
  const [keySalt, macSalt, vector] = [randomSalt(), randomSalt(), randomSalt()];
  // Both keys are needed whatever happens, so they are derived together. In decrypt they follow
  // one another: when the MAC doesn't fit, the slow second derivation is spared.
  const [key, macKey] = await Promise.all([
    deriveCryptKey(passphrase, keySalt, false),
    deriveCryptKey(passphrase, macSalt, true),
  ]);
  const cipher = new Uint8Array(await crypto.subtle.encrypt({ name: 'AES-CBC', iv: vector }, key, text));
  const record: CryptRecord = { keySalt, macSalt, vector, cipher };
  const signed = signedPart(record);
  return join(signed, new Uint8Array(await crypto.subtle.sign('HMAC', macKey, signed)));
}

/** Null when the pass phrase doesn't fit, or the text is damaged. */
export async function decrypt(passphrase: string, bytes: Bytes): Promise<Uint8Array | null> {
  const { keySalt, macSalt, vector, cipher, signed, mac } = splitRecord(bytes);
  const macKey = await deriveCryptKey(passphrase, macSalt, true);
  if (!(await crypto.subtle.verify('HMAC', macKey, mac, signed))) return null;
  const key = await deriveCryptKey(passphrase, keySalt, false);
  return new Uint8Array(await crypto.subtle.decrypt({ name: 'AES-CBC', iv: vector }, key, cipher));
}
