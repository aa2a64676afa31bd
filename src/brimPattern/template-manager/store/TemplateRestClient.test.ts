import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { refusal, serveTemplates } from '../testing/templateService';
import { TemplateRestClient } from './TemplateRestClient';

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const makeClient = (user = {}, embedded = true) =>
  new TemplateRestClient('https://service', user, { guid: 'note' }, embedded);

test('a failing request waits longer each time, and not at all once it worked', async () => {
  let works = false;
  const requests = serveTemplates([], {
    'GET metadata/-': () => (works ? [] : new Response('<html>', { status: 502 })),
  });
  const client = makeClient();
  await expect(client.listTemplates()).rejects.toThrow('502 - <html>');
  expect(client.failureFromConnectivity).toBe(true);
  works = true;
  const second = client.listTemplates();
  await vi.advanceTimersByTimeAsync(1900);
  expect(requests).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(100);
  expect(await second).toEqual([]);
  expect(client.failureFromConnectivity).toBe(false);
  await client.listTemplates();
});

test('a request that gets no answer ends, so that the next can be sent', async () => {
  const silent = (_: string, { signal }: RequestInit) =>
    new Promise((_, reject) => signal?.addEventListener('abort', () => reject(new Error('aborted'))));
  vi.stubGlobal('fetch', silent);
  const outcome = expect(makeClient().createTemplate({ guid: 'a' })).rejects.toThrow('aborted');
  await vi.advanceTimersByTimeAsync(60_000);
  await outcome;
});

test('the service says how long a list may be used again', async () => {
  let header = 'private, max-age=600';
  serveTemplates([], {
    'GET metadata/-': () => new Response('[]', { headers: { 'x-vq-cache': header } }),
  });
  const client = makeClient();
  await client.listTemplates();
  expect(client.maxAges).toEqual({ listTemplates: 600, listPublicTemplates: 300, getTemplate: 300 });
  header = 'max-age=abc';
  await client.listTemplates();
  expect(client.maxAges.listTemplates).toBe(300);
});

test.each([403, 200])('a refusal is the service’s word, also with the status %i', async status => {
  serveTemplates([], { 'PUT ': () => refusal(102, undefined, status) });
  const client = makeClient();
  await expect(client.updateTemplate({ guid: 'a' })).rejects.toMatchObject({ code: 102, persistent: true });
  expect(client.failureFromConnectivity).toBe(false);
});

test('another’s answer with a good status changes nothing', async () => {
  const elsewhere = () => ({ error: 'please log in' });
  const requests = serveTemplates([], { 'POST ': elsewhere, 'PUT ': elsewhere, 'DELETE ': elsewhere });
  const client = makeClient();
  await expect(client.createTemplate({ guid: 'a' })).rejects.toThrow('no word');
  await expect(client.updateTemplate({ guid: 'a' })).rejects.toThrow('no word');
  await expect(client.removeTemplate('a', false)).rejects.toThrow('no word');
  // It waits before it asks again.
  client.removeTemplate('a', false).catch(() => {});
  await vi.advanceTimersByTimeAsync(1900);
  expect(requests).toHaveLength(3);
});

test('paths and credentials say who asks for what', async () => {
  const requests = serveTemplates([], { 'POST ': () => 'OK', 'GET -/': () => [] });
  const team = makeClient({ businessID: 4, businessAuthToken: 'team', userName: '小明' });
  await team.listTemplates('a/b?c');
  expect(requests[0]).toEqual({
    method: 'GET',
    path: '-/a/b?c?version=2',
    told: { userName: '小明', noteGUID: 'note', businessId: 4, businessAuth: 'team' },
  });
  await team.applyTemplate({ guid: 'a', bid: 4, public: true, orig_note_guid: 'o' });
  expect(requests[1]).toMatchObject({ path: 'stat/a/business-usage', told: { origNoteGUID: 'o' } });
  const personal = makeClient({ businessAuthToken: 'team' });
  expect(await personal.createTemplate({ guid: 'x', isBusinessNote: true })).toEqual({ guid: 'x' });
  expect(requests[2].told).toMatchObject({ businessAuth: 'team' });
  expect(requests[2].told).not.toHaveProperty('isBusinessNote');
});
