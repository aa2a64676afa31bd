/*
 * Describes each value type as an object with a type code, a writer and a reader, and builds lists
 * and records out of other such descriptions. A container writes the code of what it holds and
 * checks it when reading, so the simple types do neither. What doesn't match is skipped by the
 * code found in the bytes, which leaves the protocol at the start of the next value, and the
 * result simply lacks it.
 */
import { type BinaryProtocol, type Int64, TypeCode } from './BinaryProtocol';

/** How values of one type are written and read. */
export interface WireType<T> {
  readonly code: number;
  write(protocol: BinaryProtocol, value: T): void;
  /** No value when what stands there isn't of this type after all. */
  read(protocol: BinaryProtocol): T | undefined;
}

export type ValueOf<Type> = Type extends WireType<infer T> ? T : never;

export const bool: WireType<boolean> = {
  code: TypeCode.BOOL,
  write: (protocol, value) => protocol.writeByte(value ? 1 : 0),
  read: protocol => protocol.readByte() !== 0,
};

export const i32: WireType<number> = {
  code: TypeCode.I32,
  write: (protocol, value) => protocol.writeI32(value),
  read: protocol => protocol.readI32(),
};

export const i64: WireType<Int64> = {
  code: TypeCode.I64,
  write: (protocol, value) => protocol.writeI64(value),
  read: protocol => protocol.readI64(),
};

export const string: WireType<string> = {
  code: TypeCode.STRING,
  write: (protocol, value) => protocol.writeString(value),
  read: protocol => protocol.readString(),
};

/**
 * Shares its code with `string`, so the bytes don't tell the two apart; the description chosen by
 * the reader decides.
 */
export const binary: WireType<Uint8Array> = {
  code: TypeCode.STRING,
  write: (protocol, value) => protocol.writeBinary(value),
  // A copy: the transport's buffer lives no longer than its message.
  read: protocol => protocol.readBinary().slice(),
};

export function list<T>(element: WireType<T>): WireType<T[]> {
  return {
    code: TypeCode.LIST,
    write(protocol, values) {
      protocol.writeByte(element.code);
      protocol.writeI32(values.length);
      for (const value of values) element.write(protocol, value);
    },
    read(protocol) {
      const code = protocol.readByte();
      const count = protocol.readCount();
      // An empty list is accepted whatever its element code, and reads as [].
      if (code !== element.code && count > 0) {
        protocol.skip(code, count);
        return undefined;
      }
      const values: T[] = [];
      for (let i = 0; i < count; i++) {
        const value = element.read(protocol);
        // An element without a value is dropped, so the result can be shorter than `count`.
        if (value !== undefined) values.push(value);
      }
      return values;
    },
  };
}

type Fields = Record<string, readonly [id: number, type: WireType<unknown>]>;
type RecordOf<F extends Fields> = { -readonly [Name in keyof F]?: ValueOf<F[Name][1]> };

/** A record type from its fields, which stand in the order of their ids. */
export function record<F extends Fields>(fields: F): WireType<RecordOf<F>> {
  // Object.entries gives keys like 0, 1, 2 in ascending order, which keeps the arguments of
  // `operation` in the order of their ids.
  const entries = Object.entries(fields);
  const byId = new Map(entries.map(([name, [id, type]]) => [id, { name, type }]));
  return {
    code: TypeCode.RECORD,
    write(protocol, value) {
      for (const [name, [id, type]] of entries) {
        const member = value[name];
        // Only undefined and null stay out; 0, false and an empty text are written.
        if (member === undefined || member === null) continue;
        protocol.writeByte(type.code);
        protocol.writeI16(id);
        type.write(protocol, member);
      }
      protocol.writeByte(TypeCode.STOP);
    },
    read(protocol) {
      const value: Record<string, unknown> = {};
      for (let code = protocol.readByte(); code !== TypeCode.STOP; code = protocol.readByte()) {
        const field = byId.get(protocol.readI16());
        // An unknown id gives undefined here, which equals no code, so it is skipped just like a
        // known field of another type.
        if (field?.type.code !== code) protocol.skip(code);
        else {
          const member = field.type.read(protocol);
          // When an id occurs twice, the later value replaces the earlier one.
          if (member !== undefined) value[field.name] = member;
        }
      }
      return value as RecordOf<F>;
    },
  };
}
