/*
 * Answers the HTTP requests of the host app and its pages from one server. A request must first
 * pass `isOwnRequest`; then the first part of its path chooses between the JSON api, stored
 * resources, the `third` services, the built pages and the app's own files. Handlers write their
 * answer themselves or return a value that is written for them. Whatever fails is thrown, and one
 * catch at the end turns it into a status, so handlers need no error answers of their own.
 */
import { open, readFile, stat } from 'node:fs/promises';
import { createServer } from 'node:http';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';
import { createAIGateway } from './aiGateway.mjs';
import { Conflict } from './notesFolder.mjs';
import { requestedPart } from './requestedPart.mjs';
import { sendRecording } from './sampleRecording.mjs';
import { templateCatalogue } from './templateCatalogue.mjs';
import { createTemplateService } from './templateService.mjs';

const types = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.woff2': 'font/woff2',
};
/**
 * This is 256 MiB, counted over the chunks as they arrive, not taken from a Content-Length header.
 */
const maximumBody = 256 * 1024 * 1024;

/** The host objects have to be there before the page's first script, as the native app does it. */
const hostObjects = '<script>Object.assign(window, window.parent.hostObjects)</script>';

/**
 * Thrown anywhere below `answer` to end the request with this status. It has no `code`, so its
 * answer has an empty body.
 */
class Refused extends Error {
  constructor(status) {
    super(String(status));
    this.status = status;
  }
}

/** What its user can do something about. */
const reasons = {
  EACCES: 'the notes folder can’t be written',
  EPERM: 'the notes folder can’t be written',
  EROFS: 'the notes folder can’t be written',
  ENOENT: 'the notes folder is gone',
  ENOTDIR: 'the notes folder is gone',
  ENOSPC: 'the disk is full',
  EDQUOT: 'the disk is full',
};

/**
 * `JSON.parse` throws a SyntaxError for a malformed or empty body, which makes it the client's
 * error, 400. What isn't recognised becomes 500, and that is the status that gets logged.
 */
function statusOf(error) {
  if (error instanceof Refused) return error.status;
  if (error instanceof Conflict) return 409;
  return error instanceof SyntaxError ? 400 : 500;
}

/** Both ends are closed in any case: also when the browser wants no more, or the file can't be read on. */
async function stream(response, file, headers) {
  const handle = await open(file);
  const { status, start, end, headers: about } = requestedPart(response.req, (await handle.stat()).size);
  response.writeHead(status, { ...headers, ...about });
  // The stream's `end` is inclusive, as in a Content-Range: for `bytes=3-5` it reads three bytes.
  // For a whole file `end` is the size, one past the last byte, and reading stops at the end of
  // the file.
  await pipeline(handle.createReadStream({ start, end }), response);
}

async function bodyOf(request) {
  const chunks = [];
  let size = 0;
  for await (const chunk of request) {
    size += chunk.length;
    // Checked before the chunk is kept, so no more than the maximum is ever gathered in `chunks`.
    if (size > maximumBody) throw new Refused(413);
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}

/** Another site may neither read nor change anything here, under whatever name it reaches us. */
export function isOwnRequest(request) {
  const { host = '', origin } = request.headers;
  const known = /^(localhost|127\.0\.0\.1|\[::1\])(:\d+)?$/.test(host);
  const site = request.headers['sec-fetch-site'];
  const foreign = site !== undefined && site !== 'same-origin' && site !== 'none';
  return known && !foreign && (origin === undefined || origin === `http://${host}`);
}

/**
 * Serves the host app, the built pages below `/pages/`, and the notes. `routes` maps "METHOD /name"
 * to a handler of (rest of the path, body, request) that returns JSON.
 */
export function createHostServer({ app, pages, notes, routes = {}, aiGateway = createAIGateway() }) {
  const templateService = createTemplateService(notes.read.bind(notes));

  async function sendFile(response, folder, name, change = text => text) {
    // With the slash in front, `normalize` can't climb above the root: `/../../outside.json`
    // becomes `/outside.json`, which is then looked for inside `folder`.
    const file = path.join(folder, path.normalize(`/${name}`));
    const found = await stat(file).catch(() => null);
    if (!found?.isFile()) throw new Refused(404);
    const type = types[path.extname(file)] ?? 'application/octet-stream';
    const headers = { 'Content-Type': type, 'Cache-Control': 'no-cache' };
    // Only HTML goes through `change`. It is read whole for that, so a Range header has no effect
    // on it, whereas other files are streamed and may be sent in part.
    if (!type.startsWith('text/html')) return stream(response, file, headers);
    const html = await readFile(file, 'utf8');
    response.writeHead(200, headers);
    response.end(change(html));
  }

  // Keys are "METHOD resource", and the rest of the path comes as the first argument. `routes` is
  // spread last, so a route with the same key replaces the one here. A handler that returns null
  // is answered with 404.
  const api = {
    'GET notes': async guid => (guid ? notes.read(guid) : notes.list()),
    'POST notes': async (_, body) => notes.create(JSON.parse(body)),
    'PUT notes': async (guid, body) => notes.update(guid, JSON.parse(body)),
    'DELETE notes': async guid => {
      await notes.remove(guid);
      return true;
    },
    'POST resources': async (_, body) => ({ hash: await notes.addResource(body) }),
    ...routes,
  };

  async function answer(request, response) {
    if (!isOwnRequest(request)) throw new Refused(403);
    const address = new URL(request.url, 'http://localhost');
    // Decoding comes before splitting, so `%2F` separates parts like a plain slash:
    // `/api/notes/..%2Foutside` hands the handler `../outside`. What uses such a name as a path
    // must itself keep it inside its folder.
    const [, area, ...rest] = decodeURIComponent(address.pathname).split('/');
    const name = rest.join('/');
    if (area === 'api') {
      const [resource, ...where] = rest;
      const handler = api[`${request.method} ${resource}`];
      if (!handler) throw new Refused(404);
      // The body is read to its end for every method, GET too, before the handler starts.
      const result = await handler(where.join('/'), await bodyOf(request), request, address.searchParams);
      if (result === null) throw new Refused(404);
      response.writeHead(200, { 'Content-Type': 'application/json' });
      response.end(JSON.stringify(result));
    } else if (area === 'resources') {
      const file = notes.resourceFile(name);
      const found = file && (await stat(file).catch(() => null));
      if (!found?.isFile()) throw new Refused(404);
      // Attachments are anybody's files: shown as data, they never become a page of this site.
      await stream(response, file, {
        'Content-Type': /^(image|audio|video)\/[\w.+-]+$/.test(address.searchParams.get('type') ?? '')
          ? address.searchParams.get('type')
          : 'application/octet-stream',
        'Content-Security-Policy': "default-src 'none'; style-src 'unsafe-inline'; sandbox",
        'X-Content-Type-Options': 'nosniff',
      });
    } else if (area === 'third' && rest[0] === 'ai-gateway') {
      await aiGateway(rest.slice(1).join('/'), await bodyOf(request), response);
    } else if (area === 'third' && rest[0] === 'advanced-template') {
      const found = templateCatalogue(rest.slice(1), `http://${request.headers.host}`, address.searchParams);
      if (!found) throw new Refused(404);
      response.writeHead(200, { 'Content-Type': found[0] });
      response.end(found[1]);
    } else if (area === 'third' && rest[0] === 'template') {
      const result = await templateService(request.method, rest.slice(1), await bodyOf(request));
      if (result === null) throw new Refused(404);
      response.writeHead(200, { 'Content-Type': 'text/plain; charset=utf-8' });
      response.end(result);
    } else if (name === 'ai-resource/ext/play-audio') {
      sendRecording(request, response);
    } else if (area === 'pages') {
      await sendFile(response, pages, name, html => html.replace(/<head[^>]*>/, head => head + hostObjects));
    } else {
      // The first part of the path belongs to the file's name here, so it is put back:
      // `/assets/app.js` is `assets/app.js` in the app's folder.
      await sendFile(response, app, address.pathname === '/' ? 'index.html' : [area, ...rest].join('/'));
    }
  }

  return createServer((request, response) => {
    answer(request, response).catch(error => {
      // The browser has gone, or hears by the broken connection that the file isn't whole.
      if (response.destroyed) return;
      const status = statusOf(error);
      if (status === 500) console.error(error);
      // Once a file has begun to stream its status is already sent, and a second `writeHead` would
      // throw.
      if (!response.headersSent) response.writeHead(status, { 'Content-Type': 'text/plain; charset=utf-8' });
      // An error whose code isn't in `reasons` ends the answer without text.
      response.end(reasons[error.code]);
    });
  });
}
