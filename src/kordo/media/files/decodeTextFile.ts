function encodingOf(bytes: ArrayBuffer): string {
  const [first, second] = new Uint8Array(bytes);
  if (first === 0xff && second === 0xfe) return 'utf-16le';
  if (first === 0xfe && second === 0xff) return 'utf-16be';
  try {
    new TextDecoder('utf-8', { fatal: true }).decode(bytes);
    return 'utf-8';
  } catch {
    return 'gb18030';
  }
}

/** Text files don't say how they are written: on Chinese Windows many aren't in UTF-8. */
export const decodeTextFile = (bytes: ArrayBuffer): string =>
  new TextDecoder(encodingOf(bytes)).decode(bytes);
