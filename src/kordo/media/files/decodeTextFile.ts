/** Text files don't say how they are written: on Chinese Windows many aren't in UTF-8. */
export function decodeTextFile(bytes: ArrayBuffer): string {
  const [first, second] = new Uint8Array(bytes);
  if (first === 0xff && second === 0xfe) return new TextDecoder('utf-16le').decode(bytes);
  if (first === 0xfe && second === 0xff) return new TextDecoder('utf-16be').decode(bytes);
  const text = new TextDecoder().decode(bytes);
  const count = (letters: RegExp) => text.match(letters)?.length ?? 0;
  const unread = count(/\ufffd/g);
  // A log in UTF-8 may end amid a letter or have a wrong byte in it: then few letters can't be read.
  return unread && unread * 3 > count(/[\x80-\ufffc]/g) ? new TextDecoder('gb18030').decode(bytes) : text;
}
