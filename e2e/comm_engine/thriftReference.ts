/**
 * The host's end of the message engine's bridge as another implementation of the protocol speaks it.
 * Values carry their own types here, so nothing of the engine's record definitions is taken on trust.
 */
import { createRequire } from 'node:module';

/**
 * `require` gives these as `any`, which is why the protocol and transport parameters below have no
 * types.
 */
const { TBinaryProtocol, TBufferedTransport, Thrift } = createRequire(import.meta.url)('thrift');
const { Type } = Thrift;

/**
 * A list, set or map names its element types in `of`, because its header states them even when
 * there are no elements to take them from.
 */
export type Value =
  | { type: 'bool'; value: boolean }
  | { type: 'byte' | 'i16' | 'i32' | 'double'; value: number }
  | { type: 'i64'; value: bigint }
  | { type: 'string'; value: string }
  | { type: 'binary'; value: Uint8Array }
  | { type: 'list' | 'set'; of: Value['type']; value: Value[] }
  | { type: 'map'; of: [Value['type'], Value['type']]; value: [Value, Value][] }
  | { type: 'record'; value: Record<number, Value> };

export const bool = (value: boolean): Value => ({ type: 'bool', value });
export const i32 = (value: number): Value => ({ type: 'i32', value });
/**
 * `BigInt` throws for a number with a fraction, so such a value fails here and is not rounded.
 */
export const i64 = (value: bigint | number): Value => ({ type: 'i64', value: BigInt(value) });
export const string = (value: string): Value => ({ type: 'string', value });
export const binary = (value: Uint8Array): Value => ({ type: 'binary', value });
export const list = (of: Value['type'], ...value: Value[]): Value => ({ type: 'list', of, value });
export const record = (value: Record<number, Value>): Value => ({ type: 'record', value });

/**
 * Strings and binaries share one code, so a reader can't tell them apart; here the kind merely
 * chooses the write method. The `Record` type makes a kind without a code a compile error.
 */
const codes: Record<Value['type'], number> = {
  bool: Type.BOOL,
  byte: Type.BYTE,
  i16: Type.I16,
  i32: Type.I32,
  i64: Type.I64,
  double: Type.DOUBLE,
  string: Type.STRING,
  binary: Type.STRING,
  record: Type.STRUCT,
  map: Type.MAP,
  set: Type.SET,
  list: Type.LIST,
};

/**
 * Big-endian two's complement: -5n becomes seven bytes of 0xff and then 0xfb. A value outside 64
 * bits throws.
 */
function i64Bytes(value: bigint): Buffer {
  const bytes = Buffer.alloc(8);
  bytes.writeBigInt64BE(value);
  return bytes;
}

function write(protocol: any, data: Value): void {
  switch (data.type) {
    case 'bool':
      protocol.writeBool(data.value);
      break;
    case 'byte':
      protocol.writeByte(data.value);
      break;
    case 'i16':
      protocol.writeI16(data.value);
      break;
    case 'i32':
      protocol.writeI32(data.value);
      break;
    case 'i64':
      // Given an object with a `buffer`, the library writes those bytes as they are. Passing a
      // JavaScript number would lose digits beyond 2^53.
      protocol.writeI64({ buffer: i64Bytes(data.value) });
      break;
    case 'double':
      protocol.writeDouble(data.value);
      break;
    case 'string':
      protocol.writeString(data.value);
      break;
    case 'binary':
      protocol.writeBinary(Buffer.from(data.value));
      break;
    case 'set':
    case 'list':
      // In the binary protocol a set has the layout of a list: element code, count, elements.
      protocol.writeListBegin(codes[data.of], data.value.length);
      for (const element of data.value) write(protocol, element);
      break;
    case 'map':
      protocol.writeMapBegin(codes[data.of[0]], codes[data.of[1]], data.value.length);
      // `flat` turns the pairs into key, value, key, value, which is the order on the wire.
      for (const element of data.value.flat()) write(protocol, element);
      break;
    case 'record':
      // Integer keys of an object come out in ascending order, so the fields are written by rising
      // id however the record was put down.
      for (const [id, member] of Object.entries(data.value)) {
        protocol.writeFieldBegin('', codes[member.type], Number(id));
        write(protocol, member);
      }
      // The stop byte ends the record; an empty record is this byte alone.
      protocol.writeFieldStop();
  }
}

/** The bytes that `fill` writes. */
function bytesOf(fill: (protocol: any) => void): Uint8Array {
  let bytes = new Uint8Array();
  // The transport calls back with the collected bytes on `flush`, and does so before `flush`
  // returns. Without the flush the result would stay empty.
  const transport = new TBufferedTransport(undefined, (written: Buffer) => {
    bytes = new Uint8Array(written);
  });
  // The two flags ask for strict reading and writing, in which a message header begins with the
  // protocol version.
  const protocol = new TBinaryProtocol(transport, true, true);
  fill(protocol);
  protocol.flush();
  return bytes;
}

export const encode = (data: Value): Uint8Array => bytesOf(protocol => write(protocol, data));

export const encodeCall = (name: string, ...args: Value[]): Uint8Array =>
  bytesOf(protocol => {
    protocol.writeMessageBegin(name, Thrift.MessageType.CALL, 1);
    // Arguments travel as a record with ids from 1: two arguments become fields 1 and 2.
    write(protocol, record(Object.fromEntries(args.map((argument, index) => [index + 1, argument]))));
    protocol.writeMessageEnd();
  });

/** Records read as objects by field id, 64-bit numbers as bigints, strings as texts. */
function read(protocol: any, code: number): any {
  switch (code) {
    case Type.BOOL:
      return protocol.readBool();
    case Type.I32:
      return protocol.readI32();
    case Type.I64:
      // Taken straight from the eight bytes, since a conversion to a number could round.
      return protocol.readI64().buffer.readBigInt64BE();
    case Type.STRING:
      return protocol.readString();
    case Type.LIST: {
      const { etype, size } = protocol.readListBegin();
      // The elements are read in the order of the calls, each from where the one before it ended.
      return Array.from({ length: size }, () => read(protocol, etype));
    }
    case Type.STRUCT: {
      const members: Record<number, unknown> = {};
      for (
        let field = protocol.readFieldBegin();
        field.ftype !== Type.STOP;
        field = protocol.readFieldBegin()
      )
        members[field.fid] = read(protocol, field.ftype);
      return members;
    }
    default:
      throw new Error(`Not on this bridge: ${code}`);
  }
}

function decoding<T>(bytes: Uint8Array, take: (protocol: any) => T): T {
  let result: T | undefined;
  TBufferedTransport.receiver((transport: any) => {
    result = take(new TBinaryProtocol(transport, true, true));
    // This has to come before `commitPosition`, which sets the cursor back to the start.
    if (transport.readCursor !== bytes.length) throw new Error('Bytes are left over');
    transport.commitPosition();
  })(Buffer.from(bytes));
  return result as T;
}

export const decode = (bytes: Uint8Array): any => decoding(bytes, protocol => read(protocol, Type.STRUCT));

export interface Message {
  name: string;
  type: number;
  /** The arguments, or an exception's fields, by field id. */
  fields: Record<number, any>;
}

/**
 * The arguments or the exception follow the header as one record, so reading that record must use
 * up the rest of the bytes.
 */
export const decodeMessage = (bytes: Uint8Array): Message =>
  decoding(bytes, protocol => {
    const { fname, mtype } = protocol.readMessageBegin();
    return { name: fname, type: mtype, fields: read(protocol, Type.STRUCT) };
  });
