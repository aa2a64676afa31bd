/*
 * Tests the host server over real HTTP, on a free port and with a notes folder in a temporary
 * directory. The tests share that server and folder, so what one stores is there for the next; the
 * first test expects an empty list of notes and has to run before others add any. Most requests go
 * through `ask`, which gives back the status and the text.
 */
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, writeFileSync } from 'node:fs';
import { request, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { NotesFolder } from './notesFolder.mjs';
import { createHostServer } from './server.mjs';

const folder = mkdtempSync(path.join(tmpdir(), 'host-'));
let server: Server;

beforeAll(async () => {
  // It lies beside the notes folder and one level above the site folder, where a path that climbs
  // out would find it.
  writeFileSync(path.join(folder, 'outside.json'), '"secret"');
  const notes = new NotesFolder(path.join(folder, 'notes'));
  await notes.prepare(mkdtempSync(path.join(tmpdir(), 'samples-')));
  const empty = mkdtempSync(path.join(folder, 'site-'));
  writeFileSync(path.join(empty, 'page.html'), '<html><head></head></html>');
  server = createHostServer({ app: empty, pages: empty, notes });
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
});

afterAll(() => server.close());

/**
 * Node's own `request` sends the path as it is given and allows any header, whereas `fetch` would
 * resolve `..` itself and not let Host be set. A body is sent as JSON, so a string is stored with
 * its quotation marks.
 */
function ask(method: string, address: string, body?: unknown, headers: Record<string, string> = {}) {
  const { port } = server.address() as AddressInfo;
  return new Promise<{ status?: number; text: string }>((resolve, reject) => {
    const sent = request({ port, host: '127.0.0.1', method, path: address, headers }, response => {
      let text = '';
      response.on('data', chunk => {
        text += chunk;
      });
      response.on('end', () => resolve({ status: response.statusCode, text }));
    });
    sent.on('error', reject);
    sent.end(body === undefined ? undefined : JSON.stringify(body));
  });
}

test('a note is made, changed, listed and deleted, and leaves no drafts', async () => {
  const { guid } = JSON.parse((await ask('POST', '/api/notes', { title: 'One' })).text);
  await ask('PUT', `/api/notes/${guid}`, { vqml: '<vq-note>text</vq-note>' });
  expect(JSON.parse((await ask('GET', '/api/notes')).text)).toMatchObject([
    { guid, title: 'One', vqml: '<vq-note>text</vq-note>' },
  ]);
  expect(readdirSync(path.join(folder, 'notes')).filter(name => name.includes('draft'))).toEqual([]);
  // Without a body the server parses an empty text, which is a SyntaxError and so 400.
  expect((await ask('PUT', `/api/notes/${guid}`, undefined)).status).toBe(400);
  await ask('DELETE', `/api/notes/${guid}`);
  expect((await ask('GET', `/api/notes/${guid}`)).status).toBe(404);
});

test('writes that come together all count, and one from an older version is refused', async () => {
  const { guid, updated } = JSON.parse((await ask('POST', '/api/notes', {})).text);
  const put = (change: object) => ask('PUT', `/api/notes/${guid}`, change);
  // Names the version a write started from, who writes, and the number of the write among that
  // writer's own.
  const from = (writer: string, count: number) => ({ updated, writer, count });
  expect((await put({ vqml: 'second', from: from('a', 2) })).status).toBe(200);
  // Writer `a` has already sent its second write, so its first arrives late: it is accepted with
  // 200 but doesn't replace `second`, as the last check shows. Writer `b` starts from the same old
  // version without having written since, and gets 409.
  expect((await put({ vqml: 'overtaken', from: from('a', 1) })).status).toBe(200);
  expect((await put({ vqml: 'stale', from: from('b', 1) })).status).toBe(409);
  // Sent together, these change different fields; if each wrote back the whole note it had read,
  // one would undo the other.
  await Promise.all([put({ title: 'Title' }), put({ contentClass: 'class' })]);
  const note = JSON.parse((await ask('GET', `/api/notes/${guid}`)).text);
  expect(note).toMatchObject({ vqml: 'second', title: 'Title', contentClass: 'class' });
});

test('what arrives in pieces is stored as it was sent, wherever they part', async () => {
  const { port } = server.address() as AddressInfo;
  const send = (address: string, bytes: Buffer, at: number) =>
    new Promise<Record<string, string>>((resolve, reject) => {
      const sent = request({ port, host: '127.0.0.1', method: 'POST', path: address }, async response => {
        resolve(JSON.parse(Buffer.concat(await response.toArray()).toString()));
      });
      sent.on('error', reject);
      sent.write(bytes.subarray(0, at));
      sent.end(bytes.subarray(at));
    });
  // These characters take two to four bytes in UTF-8, so some of the cuts fall inside a character.
  // Decoding each piece by itself would garble them.
  const note = { title: '蜜蜂', vqml: '<vq-note>é🐝</vq-note>' };
  const text = Buffer.from(JSON.stringify(note));
  const file = Buffer.from(Array.from({ length: 256 }, (_, byte) => byte));
  const hash = createHash('md5').update(file).digest('hex');
  // The JSON is 53 bytes long, so `at` ends at 52 and `at * 3` at 156, still inside the 256 bytes
  // of the file.
  for (let at = 1; at < text.length; at++) {
    const { guid, ...stored } = await send('/api/notes', text, at);
    expect(stored).toMatchObject(note);
    await ask('DELETE', `/api/notes/${guid}`);
    expect(await send('/api/resources', file, at * 3)).toEqual({ hash });
  }
});

test.each([
  ['another site', { origin: 'http://elsewhere.example' }],
  ['another site in a frame', { 'sec-fetch-site': 'cross-site' }],
  ['another name for this machine', { host: 'elsewhere.example' }],
])('refuses %s', async (_, headers) => {
  expect((await ask('GET', '/api/notes', undefined, headers)).status).toBe(403);
});

test.each([
  '/api/notes/..%2Foutside',
  '/pages/..%2F..%2Foutside.json',
  '/pages/../../outside.json',
  '/resources/..%2F..%2Foutside.json',
])('stays inside its folders: %s', async address => {
  // In the encoded addresses `..` reaches the server's handlers; in the plain one, parsing the URL
  // already removes it and the file is sought in the app's folder.
  const { status, text } = await ask('GET', address);
  expect(status).toBe(404);
  expect(text).not.toContain('secret');
});

test('a file that the browser wants no more, or that can not be read, ends one answer and stays open nowhere', async () => {
  const { hash } = JSON.parse((await ask('POST', '/api/resources', 'x'.repeat(5_000_000))).text);
  const { port } = server.address() as AddressInfo;
  // Where there is no `/proc/self/fd` the count is 0 throughout, and only the number of answers
  // and the last status are tested.
  const descriptors = () => (existsSync('/proc/self/fd') ? readdirSync('/proc/self/fd').length : 0);
  const before = descriptors();
  for (let i = 0; i < 20; i++)
    await new Promise<void>(resolve => {
      const sent = request({ port, host: '127.0.0.1', path: `/resources/${hash}` }, response => {
        // The file is about 5 MB, so the browser's side breaks off at the first chunk while most
        // of it is unsent.
        response.once('data', () => sent.destroy());
        response.once('close', resolve);
      }).end();
    });
  // One file left open for each of the 20 requests would exceed the margin of 10, which leaves
  // room for sockets still closing.
  await expect.poll(descriptors).toBeLessThan(before + 10);
  const folderInItsPlace = '0'.repeat(32);
  // A folder can be found by `stat` but isn't a file, so it must be refused before anything is
  // streamed.
  mkdirSync(path.join(folder, 'notes/resources', folderInItsPlace));
  expect((await ask('GET', `/resources/${folderInItsPlace}`)).status).toBe(404);
});

test('a player gets the part of a recording that it is wound to', async () => {
  const { hash } = JSON.parse((await ask('POST', '/api/resources', '0123456789')).text);
  // Stored with its quotation marks.
  const cases = [
    ['bytes=3-5', 206, '234'],
    ['bytes=9-', 206, '89"'],
    ['bytes=9-99', 206, '89"'],
    ['bytes=0-', 206, '"0123456789"'],
    ['bytes=99-', 200, '"0123456789"'],
    ['', 200, '"0123456789"'],
  ] as const;
  // The stored text is 12 bytes with its marks, so byte 3 is the digit 2 and `bytes=9-99` is cut
  // to bytes 9 to 11. A start beyond the end, or no range, gives the whole file with 200.
  for (const [range, status, text] of cases)
    expect(await ask('GET', `/resources/${hash}`, undefined, { range })).toEqual({ status, text });
});

test('a page finds the host objects before its own scripts', async () => {
  expect((await ask('GET', '/pages/page.html')).text).toContain('<head><script>Object.assign(window');
});
