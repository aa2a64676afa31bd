/**
 * Encodes and decodes message headers and typed values in Thrift's binary form, highest byte
 * first, over a transport that holds the bytes. A message is a header followed by a body that the
 * caller's function writes; the write methods only add to the transport, and sendMessage alone
 * flushes it. Reading must ask for values in the order they were written, since nothing but the
 * transport's position tells where the next one starts. Values that a reader doesn't want are
 * passed over by their type code.
 */
export const TypeCode = {
  STOP: 0,
  BOOL: 2,
  BYTE: 3,
  DOUBLE: 4,
  I16: 6,
  I32: 8,
  I64: 10,
  STRING: 11,
  RECORD: 12,
  MAP: 13,
  SET: 14,
  LIST: 15,
  UUID: 16,
} as const;

export const MessageType = { CALL: 1, REPLY: 2, EXCEPTION: 3 } as const;

/**
 * The `| 0` gives the signed form, -2147418112, which is what the masked version in
 * readMessageBegin yields; the unsigned literal would never equal it.
 */
const strictVersion = 0x80010000 | 0;

/**
 * Types whose length doesn't depend on their content: skip passes a whole run of them in one step,
 * so three I32 are 12 bytes.
 */
const fixedSizes: Record<number, number | undefined> = {
  [TypeCode.BOOL]: 1,
  [TypeCode.BYTE]: 1,
  [TypeCode.DOUBLE]: 8,
  [TypeCode.I16]: 2,
  [TypeCode.I32]: 4,
  [TypeCode.I64]: 8,
  [TypeCode.UUID]: 16,
};

/** Deeper values than this are refused: no record of ours comes near. */
const maxDepth = 64;

const encoder = new TextEncoder();
// A byte order mark at the start of a text is part of it.
const decoder = new TextDecoder('utf-8', { ignoreBOM: true });

export interface ByteTransport {
  write(bytes: Uint8Array): void;
  flush(): void;
  read(length: number): Uint8Array;
  /** Up to four bytes as one number, the highest first. */
  readInteger(length: number): number;
  skip(length: number): void;
  readonly available: number;
  reset(): void;
}

/** What a number within ±2^53 reads as; a larger one is a bigint, so that none loses digits. */
export type Int64 = number | bigint;

export interface MessageHeader {
  type: number;
  name: string;
  sequenceId: number;
}

/** The Thrift binary protocol with strict message headers. */
export class BinaryProtocol {
  constructor(readonly transport: ByteTransport) {}

  /** Writes one message and sends it. One that can't be written leaves nothing behind. */
  sendMessage({ type, name, sequenceId }: MessageHeader, writeBody: (protocol: this) => void): void {
    try {
      this.writeI32(strictVersion | type);
      this.writeString(name);
      this.writeI32(sequenceId);
      writeBody(this);
    } catch (error) {
      this.transport.reset();
      throw error;
    }
    // BinaryNativeTransport empties its receiving side here too, so a received message must be
    // read to its end before another is sent.
    this.transport.flush();
  }

  writeByte(value: number): void {
    this.transport.write(Uint8Array.of(value));
  }

  writeI16(value: number): void {
    // Uint8Array.of keeps the low eight bits of each number, so 258 becomes 1, 2 without masking.
    this.transport.write(Uint8Array.of(value >> 8, value));
  }

  writeI32(value: number): void {
    this.transport.write(Uint8Array.of(value >> 24, value >> 16, value >> 8, value));
  }

  writeI64(value: Int64): void {
    // BigInt throws on a fraction, hence the truncation; NaN and the infinities still throw.
    // Anything wider than 64 bits wraps.
    const whole = BigInt.asIntN(64, typeof value === 'bigint' ? value : BigInt(Math.trunc(value)));
    this.writeI32(Number(whole >> 32n));
    this.writeI32(Number(BigInt.asIntN(32, whole)));
  }

  writeBinary(bytes: Uint8Array): void {
    this.writeI32(bytes.length);
    this.transport.write(bytes);
  }

  writeString(text: string): void {
    this.writeBinary(encoder.encode(text));
  }

  readMessageBegin(): MessageHeader {
    const version = this.readI32();
    if ((version & 0xffff0000) !== strictVersion)
      throw new Error(`Bad version in readMessageBegin: ${version}`);
    // The name stands before the sequence id in the bytes, so the order of these properties
    // matters.
    return { type: version & 0xff, name: this.readString(), sequenceId: this.readI32() };
  }

  readByte(): number {
    return this.transport.readInteger(1);
  }

  readI16(): number {
    // Carries the sign up: the bytes 255, 255 arrive as 65535 and leave as -1.
    return (this.transport.readInteger(2) << 16) >> 16;
  }

  readI32(): number {
    return this.transport.readInteger(4);
  }

  readI64(): Int64 {
    const high = this.readI32();
    // The low half has no sign of its own: -1 arrives as high -1 and low 4294967295, which add up
    // to -1.
    const low = this.readI32() >>> 0;
    const nearest = high * 2 ** 32 + low;
    return Number.isSafeInteger(nearest) ? nearest : (BigInt(high) << 32n) | BigInt(low);
  }

  readBinary(): Uint8Array {
    return this.transport.read(this.readI32());
  }

  readString(): string {
    return decoder.decode(this.readBinary());
  }

  /** The number of elements that follow, each of at least one byte. */
  readCount(): number {
    const count = this.readI32();
    // Even an empty record takes its STOP byte, so no honest count exceeds the bytes left, and a
    // huge one fails before any loop starts.
    if (count < 0 || count > this.transport.available) throw new Error(`Impossible element count: ${count}`);
    return count;
  }

  skip(type: number, count = 1, depth = 0): void {
    const size = fixedSizes[type];
    if (size !== undefined) {
      this.transport.skip(size * count);
      return;
    }
    // Only types of variable length get here; depth grows by one with each container, which bounds
    // the recursion.
    if (depth > maxDepth) throw new Error('Value nested too deeply');
    for (let i = 0; i < count; i++) this.skipOne(type, depth + 1);
  }

  private skipOne(type: number, depth: number): void {
    switch (type) {
      case TypeCode.STRING:
        this.transport.skip(this.readI32());
        return;
      case TypeCode.RECORD:
        for (let field = this.readByte(); field !== TypeCode.STOP; field = this.readByte()) {
          this.readI16();
          this.skip(field, 1, depth);
        }
        return;
      case TypeCode.LIST:
      case TypeCode.SET:
        // Arguments are evaluated from left to right, which matches the bytes: element type first,
        // then count.
        this.skip(this.readByte(), this.readCount(), depth);
        return;
      case TypeCode.MAP: {
        const key = this.readByte();
        const value = this.readByte();
        for (let left = this.readCount(); left > 0; left--) {
          this.skip(key, 1, depth);
          this.skip(value, 1, depth);
        }
        return;
      }
      default:
        // Without a known type the length is unknown too, so nothing after this value could be
        // found.
        throw new Error(`Unknown value type: ${type}`);
    }
  }
}
