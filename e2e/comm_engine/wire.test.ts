/*
 * Checks the engine's own bridge code against another implementation of the protocol. In one
 * direction the reference encodes values that carry their own types and the engine's record
 * definitions read them; in the other the engine writes, and its bytes must equal the reference's.
 * `ours` and `written` put the engine's protocol on an in-memory transport for these two
 * directions. No browser is involved, and the tests share no changing state.
 */
import { expect, test } from 'vitest';
import { BinaryProtocol } from '../../src/comm_engine/bridge/BinaryProtocol.ts';
import { BufferTransport } from '../../src/comm_engine/bridge/BufferTransport.ts';
import { makeClient } from '../../src/comm_engine/bridge/service.ts';
import type { WireType } from '../../src/comm_engine/bridge/wireTypes.ts';
import { MainAppV2 } from '../../src/comm_engine/records/CommunicationEngineClient.ts';
import * as Types from '../../src/comm_engine/records/CommunicationEngineTypes.ts';
import * as reference from './thriftReference.ts';
import { binary, bool, i32, i64, list, record, string } from './thriftReference.ts';

function written(write: (protocol: BinaryProtocol) => void): Uint8Array {
  const transport = new BufferTransport();
  write(new BinaryProtocol(transport));
  return transport.getBytes();
}

/**
 * Nothing may be left over after the read. That shows that skipped fields were passed over by
 * their exact length.
 */
function ours<T>(type: WireType<T>, bytes: Uint8Array): T | undefined {
  const transport = new BufferTransport(bytes);
  const value = type.read(new BinaryProtocol(transport));
  expect(transport.available).toBe(0);
  return value;
}

// Letters outside the basic plane, and a byte order mark that is part of the text.
const text = '\ufeff𠮷野家 🦉 naïve';

test('records read as the other implementation wrote them, with what we do not know skipped', () => {
  const bytes = reference.encode(
    record({
      1: i32(3),
      2: list('i32'),
      3: binary(Uint8Array.of(0, 255, 128)),
      4: string(text),
      // Not the type that this field has.
      5: string('12'),
      6: record({ 2: bool(false), 5: bool(true), 6: i64(-5), 99: list('record', record({ 1: i32(1) })) }),
      7: string('zh-Hant'),
      20: { type: 'double', value: 0.5 },
      21: { type: 'i16', value: -2 },
      22: { type: 'byte', value: 7 },
      23: { type: 'map', of: ['string', 'record'], value: [[string('a'), record({ 4: i64(2) })]] },
      24: { type: 'set', of: 'i64', value: [i64(1), i64(2)] },
      25: list('string', string('x'), string('')),
    }),
  );
  // Field 5 arrived with another type and fields 20 to 25 have no definition, as does 99 in the
  // inner record; none of them shows up here, and the fields after them are still read correctly.
  expect(ours(Types.InitializeRequest, bytes)).toEqual({
    clientType: 3,
    supportedPlacements: [],
    savedState: Uint8Array.of(0, 255, 128),
    locale: text,
    debugParams: { dataLogging: false, frequentSyncs: true, cooldownPeriodMillis: -5 },
    uiLanguage: 'zh-Hant',
  });
});

test('a list of other elements than ours counts as absent, an empty one is empty whatever it says', () => {
  const read = (messages: reference.Value) =>
    ours(Types.MessageResponse, reference.encode(record({ 1: messages, 2: string('guid') })));
  // The strings still have to be skipped in full, or the guid behind them would not be found.
  expect(read(list('string', string('a'), string('b')))).toEqual({ messageRequestGuid: 'guid' });
  expect(read(list('string'))).toEqual({ messages: [], messageRequestGuid: 'guid' });
});

// The values lie around the places where digits get lost: the border between the two 32-bit
// halves, the largest safe integer and both ends of the 64-bit range.
test.each([
  0n,
  -1n,
  1_798_270_000_000n,
  2n ** 32n - 1n,
  -(2n ** 32n),
  2n ** 53n - 1n,
  2n ** 53n + 1n,
  -(2n ** 53n) - 1n,
  2n ** 63n - 1n,
  -(2n ** 63n),
])('the 64-bit number %s keeps every digit both ways', number => {
  const bytes = reference.encode(record({ 6: i64(number) }));
  const message = ours(Types.InAppMessage, bytes);
  // If the field were missing, `BigInt(NaN)` would throw and fail the test.
  expect(BigInt(message?.expires ?? NaN)).toBe(number);
  // 2^53 - 1 comes as a number, while 2^53 + 1 comes as a bigint, because as a number it would
  // round to 2^53.
  expect(typeof message?.expires).toBe(Number.isSafeInteger(Number(number)) ? 'number' : 'bigint');
  expect(written(protocol => Types.InAppMessage.write(protocol, message!))).toEqual(bytes);
});

test('a call has the very bytes that the other implementation writes', () => {
  const transport = new BufferTransport();
  // The undefined `label` must leave no trace in the bytes, whereas the empty locale, the 0 and
  // the empty record are written. The sequence number counts too: the reference puts 1 in its
  // header.
  makeClient(MainAppV2, new BinaryProtocol(transport)).syncMessages({
    guid: 'g',
    knownMessages: [{ key: text }, {}],
    supportedPlacements: [2, 0],
    events: [{ type: 2, timeOccurred: 1_798_270_000_000, messageKey: 'k', label: undefined }],
    locale: '',
    commEngineJsVersion: 2,
    clientType: -1,
  });
  expect(transport.getBytes()).toEqual(
    reference.encodeCall(
      'syncMessages',
      record({
        1: string('g'),
        2: list('record', record({ 1: string(text) }), record({})),
        3: list('i32', i32(2), i32(0)),
        4: list('record', record({ 1: i32(2), 2: i64(1_798_270_000_000), 3: string('k') })),
        5: string(''),
        6: i32(2),
        8: i32(-1),
      }),
    ),
  );
});
