/*
 * Checks the message descriptions against raw protobuf bytes, and the client against a stubbed
 * `fetch`. The stubs note or echo what a request carries, so the tests can see the address and the
 * token that would leave the page. Each test builds its own client, and the stubs and timers are
 * undone after each test.
 */
import { fromBinary } from '@bufbuild/protobuf';
import { afterEach, expect, test, vi } from 'vitest';
import { bytesOf, framed } from '../testing/catalogueService';
import { messageOf, toObject } from './serviceMessages';
import { TemplateServiceClient } from './TemplateServiceClient';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const read = (name: Parameters<typeof messageOf>[0], bytes: number[]) =>
  toObject(messageOf(name), fromBinary(messageOf(name), new Uint8Array(bytes)));

test('messages hold what the service reads, and nothing that it takes for granted', () => {
  // 8 is field 1 as a varint (1 × 8 + 0), and 2 its value. The list that wasn't given takes no
  // bytes.
  expect([...bytesOf('IncrementTemplateUsageCountRequest', { clienttype: 2 })]).toEqual([8, 2]);
  // 300 is split into groups of seven bits, low group first: 44 + 128 = 172, then 2. The tag 170,
  // 1 is 42 + 128 = 170, or field 21 with a length; the two platforms follow packed in 2 bytes.
  // The empty title is the default and isn't written.
  expect([...bytesOf('Template', { templateid: 300, platform: [1, 2], title: '' })]).toEqual([
    8, 172, 2, 170, 1, 2, 1, 2,
  ]);
});

test('an answer reads as a plain object, whatever the service has added to it', () => {
  // 58, 1, 97 is field 7 with the one letter "a". 160, 6 is 32 + 6 × 128 = 800, or field 100 as a
  // varint, which the description lacks and the result leaves out.
  const banner = [58, 1, 97, 160, 6, 1];
  expect(read('Banner', banner)).toEqual({
    terminaltype: 0,
    platform: 0,
    type: 0,
    value: '',
    enabled: false,
    bannerid: 0,
    bannerimage: 'a',
  });
  // 26, 4 opens field 3 with 4 bytes: field 1 is 7 and field 2 is 9. The missing preview count
  // reads as 0.
  expect(read('GetTemplateStatisticsResponse', [26, 4, 8, 7, 16, 9])).toEqual({
    code: 0,
    message: '',
    statisticsList: [{ templateid: 7, usagecount: 9, previewcount: 0 }],
  });
  // An unset message such as `result` is left out, while unset scalars get their defaults.
  expect(read('GetAllSeriesV2Reply', [])).toEqual({ code: 0, message: '' });
});

test('a call reaches the service of the user or of the team', async () => {
  const asked: [string, string | null][] = [];
  vi.stubGlobal('fetch', async (address: string, { headers }: RequestInit) => {
    asked.push([address, new Headers(headers).get('auth')]);
    return framed(bytesOf('GetAllSeriesV2Reply', { result: { seriesinfo: '[]', productionversion: 7 } }));
  });
  const answer = await new TemplateServiceClient({
    user: { serviceHost: 'a.example', authToken: 't' },
  }).getAllSeries({ currentVersion: 0 });
  expect(answer.result).toEqual({ seriesinfo: '[]', productionversion: 7 });
  await new TemplateServiceClient({ user: { serviceHost: 'a.example', businessID: 5 } }).getAllSeries({
    currentVersion: 0,
  });
  // A business id alone changes the path. Without a token the header is still sent, but empty.
  expect(asked).toEqual([
    [
      'https://a.example/third/advanced-template/grpcweb/advancedtemplate.AdvancedTemplateService/GetAllSeriesV2',
      't',
    ],
    [
      'https://a.example/third/advanced-template-sb/grpcweb/advancedtemplate.AdvancedTemplateService/GetAllSeriesV2',
      '',
    ],
  ]);
});

// The token goes to the host and its subdomain over https. A host that merely begins with the same
// name gets none, nor does plain http.
test.each([
  ['https://a.example/note', 't'],
  ['https://static.a.example/note', 't'],
  ['https://a.example.elsewhere.example/note', null],
  ['http://a.example/note', null],
])('%s is told the token %s', async (address, token) => {
  // The answer is the header itself as JSON, with `null` when the request had none.
  vi.stubGlobal('fetch', async (_: string, { headers }: RequestInit) =>
    Response.json(new Headers(headers).get('auth')),
  );
  const client = new TemplateServiceClient({ user: { serviceHost: 'a.example', authToken: 't' } });
  expect(JSON.parse(await client.fetchNoteContent(address))).toBe(token);
});

test.each([
  [
    "a template's note",
    (client: TemplateServiceClient) => client.fetchNoteContent('https://notes.example/1'),
  ],
  ['a page of the library', (client: TemplateServiceClient) => client.fetchBaiduChannelPage({})],
])('%s that never comes can be asked for again', async (_, ask) => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  // Settles only when the request is aborted, as with a server that never answers.
  const silent = (_: string, { signal }: RequestInit = {}) =>
    new Promise((_, reject) => signal?.addEventListener('abort', () => reject(new Error('aborted'))));
  vi.stubGlobal('fetch', silent);
  const ended = vi.fn();
  // Not awaited, since it can't end before the faked clock moves on.
  ask(new TemplateServiceClient({})).catch(ended);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(ended).toHaveBeenCalled();
});
