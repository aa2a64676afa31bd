/**
 * Packs files into an uncompressed zip archive in memory. For each file, `zip` writes a local
 * record with the name and bytes and gathers a matching directory entry; the directory and an end
 * record follow after the last file. `record` lays out the numbers little-endian, and `checksum`
 * folds the bytes through this CRC-32 table, one entry for each byte value.
 */
const table = Uint32Array.from({ length: 256 }, (_, n) => {
  let c = n;
  for (let bit = 0; bit < 8; bit++) c = c & 1 ? 0xedb88320 ^ (c >>> 1) : c >>> 1;
  return c;
});

function checksum(bytes: Uint8Array): number {
  let sum = 0xffffffff;
  for (const byte of bytes) sum = table[(sum ^ byte) & 0xff] ^ (sum >>> 8);
  // The final shift makes the result unsigned; the XOR alone gives a negative number when the top
  // bit is set.
  return (sum ^ 0xffffffff) >>> 0;
}

function record(
  signature: number,
  fields: [bytes: 2 | 4, value: number][],
  ...rest: Uint8Array[]
): Uint8Array[] {
  // The sum starts at 4 for the signature, so fields of 2, 2 and 4 bytes make a record of 12.
  const size = fields.reduce((sum, [bytes]) => sum + bytes, 4);
  const view = new DataView(new ArrayBuffer(size));
  view.setUint32(0, signature, true);
  let at = 4;
  for (const [bytes, value] of fields) {
    if (bytes === 2) view.setUint16(at, value, true);
    else view.setUint32(at, value, true);
    at += bytes;
  }
  return [new Uint8Array(view.buffer), ...rest];
}

const length = (parts: Uint8Array[]) => parts.reduce((sum, part) => sum + part.length, 0);

/** Files in one archive, as they are: the package form of documents. */
export function zip(files: Record<string, Uint8Array>): Blob {
  const parts: Uint8Array[] = [];
  const directory: Uint8Array[] = [];
  for (const [path, bytes] of Object.entries(files)) {
    const name = new TextEncoder().encode(path);
    const utf8Names = 0x800;
    const about: [2 | 4, number][] = [
      [2, 20],
      [2, utf8Names],
      [2, 0],
      [2, 0],
      [2, 0x21],
      [4, checksum(bytes)],
      [4, bytes.length],
      [4, bytes.length],
      [2, name.length],
      [2, 0],
    ];
    // Measured before this file's parts are added, so it is where its local record starts: 0 for
    // the first file.
    const offset = length(parts);
    parts.push(...record(0x04034b50, about, name, bytes));
    directory.push(
      ...record(0x02014b50, [[2, 20], ...about, [2, 0], [2, 0], [2, 0], [4, 0], [4, offset]], name),
    );
  }
  const count = Object.keys(files).length;
  const end = record(0x06054b50, [
    [2, 0],
    [2, 0],
    [2, count],
    [2, count],
    [4, length(directory)],
    [4, length(parts)],
    [2, 0],
  ]);
  return new Blob([...parts, ...directory, ...end] as BlobPart[]);
}
