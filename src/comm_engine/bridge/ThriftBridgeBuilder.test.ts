/*
 * Drives a complete bridge from both ends: a fake host object on window collects the texts sent, a
 * recording handler plays the page's service, and a second client over a plain buffer produces the
 * host's bytes. The bridge is built once, so its transport is shared by the tests, while the
 * collected texts, the recorded calls and the host objects are renewed around each. Malformed
 * input is checked by its effect: one exception sent and no operation run. The JSON transport is
 * tested by itself at the end.
 */
import fc from 'fast-check';
import { fromBase64, toBase64 } from 'lib0/buffer';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { MainAppV2, SharedAPIV2 } from '../records/CommunicationEngineClient';
import { BinaryProtocol, MessageType, TypeCode } from './BinaryProtocol';
import { BufferTransport } from './BufferTransport';
import { makeClient, type Operations } from './service';
import { build } from './ThriftBridgeBuilder';
import { i32, record, string } from './wireTypes';

const page = window as unknown as Record<string, unknown>;
let sent: string[];
let calls: unknown[][];

beforeEach(() => {
  sent = [];
  calls = [];
  // Setting this after the bridge was built is enough, because the notifier looks the host object
  // up at every text.
  page.commsEngine = { handlePageEvent: (text: string) => sent.push(text) };
});
afterEach(() => {
  // Corvanta and webkit take precedence over the global object, so one left behind would swallow
  // the next test's messages.
  for (const name of ['commsEngine', 'Corvanta', 'webkit']) delete page[name];
});

const { client, makeServer } = build('commsEngine', MainAppV2, SharedAPIV2);
/**
 * Each operation records its name and then its arguments, including those that arrive as
 * undefined.
 */
const handler = Object.fromEntries(
  Object.keys(SharedAPIV2).map(name => [name, (...args: unknown[]) => void calls.push([name, ...args])]),
) as Operations<typeof SharedAPIV2>;
const receive = makeServer(handler);

/** The bytes of one call of the host. */
function call<Name extends keyof typeof SharedAPIV2>(
  name: Name,
  ...args: Parameters<Operations<typeof SharedAPIV2>[Name]>
): Uint8Array {
  const transport = new BufferTransport();
  // A new client each time, so every message made here has sequence id 1.
  const host = makeClient(SharedAPIV2, new BinaryProtocol(transport));
  (host[name] as (...args: unknown[]) => void)(...args);
  return transport.getBytes();
}

function read(text: string) {
  const protocol = new BinaryProtocol(new BufferTransport(fromBase64(text)));
  const header = protocol.readMessageBegin();
  // Reads an exception's two fields. Fields with other ids or types are skipped, so calls can be
  // read as well; the second is named `code` to keep it from overwriting the header's `type`.
  return { ...header, ...record({ message: [1, string], code: [2, i32] }).read(protocol) };
}

const bytes = (...values: number[]) => Uint8Array.from(values);
const join = (...parts: Uint8Array[]) => Uint8Array.from(parts.flatMap(part => [...part]));

// Each step adds a host object that ranks higher, and the ones named `other` must change nothing.
// The last call finds no host and is dropped, so five calls leave four entries.
test('a message goes to the first host object present', () => {
  const taken: string[] = [];
  const taker = (name: string) => ({ handlePageEvent: () => taken.push(name) });
  page.commsEngine = taker('global');
  page.Corvanta = { other: taker('other') };
  client.log('');
  page.Corvanta = { commsEngine: taker('member') };
  client.log('');
  page.webkit = { messageHandlers: { other: {} } };
  client.log('');
  page.webkit = { messageHandlers: { commsEngine: { postMessage: () => taken.push('handler') } } };
  client.log('');
  for (const name of ['commsEngine', 'Corvanta', 'webkit']) delete page[name];
  client.log('');
  expect(taken).toEqual(['global', 'member', 'member', 'handler']);
});

test('each call is a message of its own, and a served call sends nothing back', () => {
  client.fetchHtml('a');
  client.dismissMessage(1);
  expect(sent.map(text => read(text).name)).toEqual(['fetchHtml', 'dismissMessage']);
  // The undefined argument is left out of the bytes; the operation's reader gives every declared
  // argument a place, so it comes back as undefined.
  receive(toBase64(call('htmlFetched', 'uri', undefined)));
  receive(toBase64(call('requestPlacement', 0)));
  expect(calls).toEqual([
    ['htmlFetched', 'uri', undefined],
    ['requestPlacement', 0],
  ]);
  expect(sent).toHaveLength(2);
});

const header = (type: number, name: string) => {
  const transport = new BufferTransport();
  // Writes a header with an empty body, to which the cases below append argument bytes of their
  // own.
  new BinaryProtocol(transport).sendMessage({ type, name, sequenceId: 7 }, () => {});
  return transport.getBytes();
};
const initialize = header(MessageType.CALL, 'initialize');
const { LIST, MAP, SET, STRING, RECORD, I32 } = TypeCode;
const huge = [0x7f, 0xff, 0xff, 0xff];
/**
 * Opens argument 1 as a record: the type code, then the id in two bytes.
 */
const request = [RECORD, 0, 1];

// The sequence id is 7 when the header could be read and -1 when it couldn't. The version bytes
// 0x80, 2, 0, 1 are -2147352575 as a signed number. The nesting case repeats 12, 1, 1, a record
// field with id 257 that holds another such field, until skip refuses the depth.
test.each<[string, Uint8Array, sequenceId: number, message: string]>([
  [
    'a reply',
    header(MessageType.REPLY, 'initialize'),
    7,
    'Server expects CALL but received unsupported message type: 2',
  ],
  ['an unknown operation', header(MessageType.CALL, 'toString'), 7, 'Unrecognized method name: toString'],
  ['another version', bytes(0x80, 2, 0, 1), -1, 'Bad version in readMessageBegin: -2147352575'],
  ['nothing', bytes(), -1, "Can't read 4 bytes, 0 are left"],
  [
    'a negative length',
    join(initialize, bytes(...request, STRING, 0, 4, 255, 255, 255, 255)),
    7,
    "Can't read -1 bytes, 0 are left",
  ],
  [
    'an enormous text',
    join(initialize, bytes(...request, STRING, 0, 4, ...huge, 65)),
    7,
    "Can't read 2147483647 bytes, 1 are left",
  ],
  [
    'an enormous list',
    join(initialize, bytes(...request, LIST, 0, 2, I32, ...huge)),
    7,
    'Impossible element count: 2147483647',
  ],
  [
    'an enormous unknown set',
    join(initialize, bytes(SET, 0, 9, RECORD, ...huge)),
    7,
    'Impossible element count: 2147483647',
  ],
  [
    'an enormous unknown map',
    join(initialize, bytes(MAP, 0, 9, I32, I32, 128, 0, 0, 0)),
    7,
    'Impossible element count: -2147483648',
  ],
  ['an unknown type', join(initialize, bytes(99, 0, 9)), 7, 'Unknown value type: 99'],
  [
    'endless nesting',
    join(
      initialize,
      new Uint8Array(300_000).map((_, at) => (at % 3 ? 1 : RECORD)),
    ),
    7,
    'Value nested too deeply',
  ],
])('%s is answered with an exception', (_, message, sequenceId, text) => {
  receive(toBase64(message));
  // Comparing the whole array also proves that exactly one answer was sent.
  expect(sent.map(read)).toEqual([expect.objectContaining({ type: 3, name: '', sequenceId, message: text })]);
  expect(calls).toEqual([]);
});

test('a message cut off anywhere runs nothing, and one with wrong bytes never breaks the bridge', () => {
  const whole = call('initialize', {
    supportedPlacements: [0, 1],
    savedState: bytes(1, 2, 3),
    debugParams: { apiLogging: true, cooldownPeriodMillis: 5 },
    uiLanguage: 'en',
  });
  // Even the longest of these lacks a byte, the STOP that ends the arguments, so reading fails
  // before the handler is called.
  for (let length = 0; length < whole.length; length++) receive(toBase64(whole.subarray(0, length)));
  // The lengths run from 0 to one less than the whole, which makes one exception for each byte of
  // it.
  expect(sent.map(text => read(text).type)).toEqual(Array.from(whole, () => 3));
  expect(calls).toEqual([]);

  // One to five pairs of position and new value. The length stays the same, and a value may happen
  // to equal the one it replaces.
  const damage = fc.array(fc.tuple(fc.nat(whole.length - 1), fc.nat(255)), { minLength: 1, maxLength: 5 });
  fc.assert(
    fc.property(damage, changes => {
      const damaged = whole.slice();
      for (const [at, value] of changes) damaged[at] = value;
      const before = calls.length + sent.length;
      receive(toBase64(damaged));
      // Damage may still leave a readable call, so either outcome is allowed: one operation run or
      // one exception sent, but not both and not neither.
      expect(calls.length + sent.length).toBe(before + 1);
    }),
    { numRuns: 2000 },
  );
});

test('an operation that fails is answered with its error, and text that is no base64 with nothing', () => {
  const fail = makeServer({
    ...handler,
    requestPlacement() {
      throw new RangeError('no room');
    },
  });
  fail(toBase64(call('requestPlacement', 0)));
  // The 6 is the code that makeProcessor gives to any error thrown while reading arguments or
  // running the operation.
  expect(sent.map(read)).toMatchObject([{ type: 3, sequenceId: 1, message: 'no room', code: 6 }]);
  // Decoding fails before there is a header to answer, so the error reaches the caller. The next
  // call shows that the bridge is ready again.
  expect(() => fail('%')).toThrow();
  fail(toBase64(call('placementIsVisible', 0)));
  expect(calls).toEqual([['placementIsVisible', 0]]);
  expect(sent).toHaveLength(1);
});

test('a host that calls back while it is called waits for the message at hand', () => {
  const order: string[] = [];
  const serve = makeServer({
    ...handler,
    requestPlacement() {
      client.fetchHtml('a');
      client.log('b');
      order.push('requestPlacement');
    },
    htmlFetched: uri => void order.push(`htmlFetched ${uri}`),
  });
  const names: string[] = [];
  page.commsEngine = {
    handlePageEvent(text: string) {
      names.push(read(text).name);
      // Only the first message calls back; the one from `log` is merely noted.
      if (names.length > 1) return;
      // Both texts just join the queue, since requestPlacement is still running, so the bad one
      // doesn't throw at this point.
      serve('%');
      serve(toBase64(call('htmlFetched', 'a', '')));
    },
  };
  // The text that is no base64 fails here, and holds up nothing.
  expect(() => serve(toBase64(call('requestPlacement', 0)))).toThrow();
  // requestPlacement finishes first. Then the bad text throws, and the `finally` block still
  // serves htmlFetched before the error leaves the outer call.
  expect(order).toEqual(['requestPlacement', 'htmlFetched a']);
  expect(names).toEqual(['fetchHtml', 'log']);
});

test('the JSON transport hands on each value at once and reads a text piece by piece', async () => {
  const { JsonNativeTransport } = await import('./JsonNativeTransport');
  const transport = new JsonNativeTransport(text => sent.push(text));
  transport.write({ a: [1] });
  expect(sent).toEqual(['{"a":[1]}']);
  transport.receive('abcde');
  // Reading past the end gives what is left instead of throwing, and readAll ignores the position.
  expect([transport.read(2), transport.read(9), transport.readAll()]).toEqual(['ab', 'cde', 'abcde']);
});
