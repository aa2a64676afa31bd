/** The byte permutation of RFC 2268. */
const piTable = Uint8Array.from(
  (
    'd978f9c419ddb5ed28e9fd794aa0d89dc67e37832b76538e624c6488448bfba2179a59f587b34f1361456d8d09817d32' +
    'bd8f40eb86b77b0bf09521225c6b4e8254d66593ce60b21c7356c014a78cf1dc1275ca1f3bbee4d1423dd430a33cb626' +
    '6fbf0eda4669075727f21d9bbc944303f811c7f690ef3ee706c3d52fc8661ed708e8eade8052eef784aa72ac354d6a2a' +
    '961ad2715a1549744b9fd05e0418a4ecc2e0416e0f51cbcc2491af50a1f47039997c3a8523b8b47afc02365b25559731' +
    '2d5dfa98e38a92ae05df2910676cbac9d300e6cfe19ea82c6316013f58e289a90d38341bab33ffb0bb480c5fb9b1cd2e' +
    'c5f3db47e5a59c770aa62068fe7fc1ad'
  ).match(/../g) as string[],
  byte => Number.parseInt(byte, 16),
);

/** The 64 words that a key stands for when only `effectiveBits` of it count. */
function expandKey(key: Uint8Array, effectiveBits: number): Uint16Array {
  const bytes = new Uint8Array(128);
  bytes.set(key);
  // Fills the rest of the 128 bytes from the key, each from the byte before it and the one a key's
  // length back. With a 16-byte key, byte 16 comes from bytes 15 and 0.
  for (let i = key.length; i < 128; i++) {
    bytes[i] = piTable[(bytes[i - 1] + bytes[i - key.length]) & 255];
  }
  const effectiveBytes = Math.ceil(effectiveBits / 8);
  // Clears the bits beyond the effective ones in the first byte that counts: 64 bits give 8 bytes
  // and the mask 255, 63 bits would give 8 bytes and 127.
  const mask = 255 >> (8 * effectiveBytes - effectiveBits);
  bytes[128 - effectiveBytes] = piTable[bytes[128 - effectiveBytes] & mask];
  // Has to run downwards, as each byte is made from two above it. For 64 bits it starts at 119
  // with bytes 120 and 127, so the whole result depends on the last 8 bytes alone.
  for (let i = 127 - effectiveBytes; i >= 0; i--) {
    bytes[i] = piTable[bytes[i + 1] ^ bytes[i + effectiveBytes]];
  }
  return Uint16Array.from({ length: 64 }, (_, i) => bytes[2 * i] | (bytes[2 * i + 1] << 8));
}

const rotations = [1, 2, 3, 5];
const rotateRight = (word: number, bits: number) => ((word >> bits) | (word << (16 - bits))) & 0xffff;

function decryptBlock(words: Uint16Array, key: Uint16Array): void {
  // Encryption takes the key words upwards, so they are used from the end here: 16 rounds of 4
  // words use up all 64.
  let next = 63;
  for (let round = 15; round >= 0; round--) {
    for (let i = 3; i >= 0; i--) {
      const last = words[(i + 3) & 3];
      const mixed = key[next--] + (last & words[(i + 2) & 3]) + (~last & words[(i + 1) & 3]);
      // The difference can be negative or too large; storing it in a Uint16Array wraps it modulo
      // 65536, which the cipher relies on.
      words[i] = rotateRight(words[i], rotations[i]) - mixed;
    }
    // Takes back the extra mashing step after 5 and after 11 of the 16 rounds. The low six bits of
    // the neighbouring word choose the key word.
    if (round === 11 || round === 5) {
      for (let i = 3; i >= 0; i--) words[i] -= key[words[(i + 3) & 3] & 63];
    }
  }
}

/** Decrypts RC2 text whose blocks were encrypted one by one. The last block counts as filled up with zeros. */
export function decryptRc2(key: Uint8Array, effectiveBits: number, data: Uint8Array): Uint8Array {
  const expanded = expandKey(key, effectiveBits);
  // 13 bytes of data give a result of 16, the last 3 starting as zeros; empty data gives an empty
  // result.
  const result = new Uint8Array(Math.ceil(data.length / 8) * 8);
  result.set(data);
  const view = new DataView(result.buffer);
  const words = new Uint16Array(4);
  for (let at = 0; at < result.length; at += 8) {
    for (let i = 0; i < 4; i++) words[i] = view.getUint16(at + 2 * i, true);
    decryptBlock(words, expanded);
    for (let i = 0; i < 4; i++) view.setUint16(at + 2 * i, words[i], true);
  }
  return result;
}
