/*
 * Drives the built page in a real browser through its message bridge, with the test playing the
 * host. A script that runs before the page's own code collects what the page sends; `call` passes
 * in an encoded call, takes that collection out and decodes it. The browser is shared, but the
 * tests get a new page each. The first test follows one message from delivery to dismissal and
 * feeds the saved state into the next page load, so its steps depend on their order.
 */
import type { Browser, Page } from 'playwright';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { builtPage, launch } from '../browser.ts';
import {
  binary,
  bool,
  decodeMessage,
  encodeCall,
  i32,
  i64,
  list,
  type Message,
  record,
  string,
  type Value,
} from './thriftReference.ts';

const address = builtPage('comm_engine/index');
const banner = 1;
/**
 * An action reaches the page as base64 of JSON. This one makes it answer with `dismissMessage`.
 */
const dismissLink = btoa(JSON.stringify({ e: 'closed', d: true }));

let browser: Browser;
let page: Page;

beforeAll(async () => {
  browser = await launch();
});
afterAll(() => browser.close());

beforeEach(async () => {
  page = await browser.newPage();
  // An init script runs again on each navigation, so after a reload the page also finds the host
  // object and an empty `sent`.
  await page.addInitScript(() => {
    const sent: string[] = [];
    Object.assign(window, { sent, commsEngine: { handlePageEvent: (text: string) => sent.push(text) } });
  });
  await page.goto(address);
  // Vitest runs a function returned from `beforeEach` as the cleanup after the test.
  return () => page.close();
});

/** Calls the page's service; gives what the page sent to the host meanwhile. */
async function call(operation: string, ...args: Value[]): Promise<Message[]> {
  const text = Buffer.from(encodeCall(operation, ...args)).toString('base64');
  const sent: string[] = await page.evaluate(message => {
    const host = window as unknown as { commsEngineReceive(text: string): void; sent: string[] };
    host.commsEngineReceive(message);
    // `splice(0)` empties the list as it returns it, so the next call doesn't see these messages
    // again.
    return host.sent.splice(0);
  }, text);
  return sent.map(message => decodeMessage(Buffer.from(message, 'base64')));
}

const names = (messages: Message[]) => messages.map(message => message.name);
const find = (messages: Message[], name: string) => messages.find(message => message.name === name)?.fields;

const start = (savedState = '') =>
  call(
    'initialize',
    record({
      1: i32(3),
      2: list('i32', i32(banner)),
      3: binary(new TextEncoder().encode(savedState)),
      7: string('en'),
    }),
  );

/**
 * Field 2 echoes the guid, which is field 1 of the request that `syncMessages` carried.
 */
const answer = (request: Message[], ...messages: Value[]) =>
  call(
    'processServerResponse',
    record({ 1: list('record', ...messages), 2: string(find(request, 'syncMessages')?.[1][1]) }),
  );

/**
 * The expiry in field 6 is the largest 64-bit number, beyond what a JavaScript number holds
 * exactly. The name tests both UTF-8 and escaping.
 */
const welcome = record({
  1: string('welcome'),
  3: record({ 1: string('template:welcome'), 2: string('{"name":"Zoë <b>"}') }),
  4: i32(banner),
  5: bool(true),
  6: i64(2n ** 63n - 1n),
});

test('a message is delivered, shown and dismissed, and stays dismissed after a reload', async () => {
  expect(await page.title()).toBe('Corvanta Communication Engine');
  const started = await start();
  expect(names(started)).toEqual(['saveState', 'placementsAvailable', 'syncMessages']);
  expect(find(started, 'syncMessages')?.[1]).toMatchObject({ 3: [banner], 5: 'en', 6: 2, 8: 3, 9: 'en' });

  expect(find(await answer(started, welcome), 'fetchHtml')?.[1]).toBe('template:welcome');
  const fetched = await call(
    'htmlFetched',
    string('template:welcome'),
    string('<p class="{{commEngine_clientType}}">Hello {{name}}</p>'),
  );
  expect(find(fetched, 'placementsAvailable')?.[1]).toEqual([banner]);

  // Before it is dismissed, the message outlives the page.
  await page.reload();
  const restarted = await start(find(fetched, 'saveState')?.[1]);
  expect(find(restarted, 'placementsAvailable')?.[1]).toEqual([banner]);

  const shown = await call('requestPlacement', i32(banner));
  expect(shown).toMatchObject([
    { name: 'show', fields: { 1: { 1: banner, 2: '<p class="android">Hello Zoë &lt;b&gt;</p>', 3: 1 } } },
  ]);
  expect(names(await call('placementIsVisible', i32(banner)))).toEqual(['saveState']);
  const closed = await call('userAction', i32(banner), string(dismissLink));
  expect(names(closed)).toEqual(['saveState', 'dismissMessage', 'saveState', 'placementsAvailable']);

  await page.reload();
  // Index 2 is the second `saveState`, sent after the dismissal; `find` would give the first.
  const again = await start(closed[2].fields[1]);
  expect(find(again, 'placementsAvailable')?.[1]).toEqual([]);
  const events = find(again, 'syncMessages')?.[1][4].map((event: Record<number, unknown>) => event[1]);
  expect(events).toEqual([0, 2, 1]);
  // The service hasn't taken the dismissal in yet, and sends the message once more.
  await answer(again, welcome);
  expect(names(await call('requestPlacement', i32(banner)))).toEqual([]);
});

test('a call that fails is answered with an exception', async () => {
  // `5` is valid JSON but not an object.
  expect(await call('userAction', i32(banner), string(btoa('5')))).toMatchObject([
    { name: '', type: 3, fields: { 2: 6 } },
  ]);
  // Plain objects inherit a `constructor`, so a simple property lookup would take this name for an
  // operation.
  expect(await call('constructor')).toEqual([
    { name: '', type: 3, fields: { 1: 'Unrecognized method name: constructor' } },
  ]);
});
