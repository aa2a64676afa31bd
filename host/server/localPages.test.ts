/*
 * Runs the handler of `GET local` against a real web server on a free port of 127.0.0.1.
 * `beforeAll` must have set the origin before a test builds its addresses from it. The handler is
 * called directly, so `get` makes up the little it reads: the two parameters and the host header.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { localPages } from './localPages.mjs';

let site: Server;
let origin: string;

beforeAll(async () => {
  site = createServer((request, response) => {
    if (request.url === '/moved') response.writeHead(302, { Location: '/page' }).end();
    else if (request.url === '/away') response.writeHead(302, { Location: 'http://example.com/' }).end();
    else if (request.url === '/page')
      response.writeHead(200, { 'Content-Type': 'text/html' }).end('<p>é</p>');
    else response.writeHead(404).end();
  });
  await new Promise<void>(resolve => site.listen(0, '127.0.0.1', resolve));
  origin = `http://127.0.0.1:${(site.address() as AddressInfo).port}`;
});

afterAll(() => site.close());

const get = (address: string, page?: string, host = 'localhost:4600') =>
  localPages['GET local'](
    '',
    '',
    { headers: { host } },
    new URLSearchParams(page ? { address, page } : { address }),
  );

test('gives a page of this machine, also after a redirect', async () => {
  const page = {
    address: `${origin}/page`,
    type: 'text/html',
    data: Buffer.from('<p>é</p>').toString('base64'),
  };
  expect(await get(`${origin}/page`)).toEqual(page);
  expect(await get(`${origin}/moved`)).toEqual(page);
  expect(await get(`${origin}/none`)).toBeNull();
});

test('nothing else: no other machine, no file, not the notes, no neighbour of the page', async () => {
  // `/away` passes the first check and is fetched; its `Location` goes through `checked` too,
  // which ends the loop before the other machine is asked.
  for (const address of ['http://example.com/', `${origin}/away`, 'file:///etc/hosts', 'page']) {
    expect(await get(address)).toBeNull();
  }
  // With the site's own port in the host header, the site counts as the notes themselves.
  expect(await get(`${origin}/page`, undefined, new URL(origin).host)).toBeNull();
  expect(await get(`${origin}/page`, 'http://127.0.0.1:1/')).toBeNull();
  expect(await get(`${origin}/page`, `${origin}/other`)).not.toBeNull();
});
