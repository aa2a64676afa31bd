/*
 * Registers Vitest hooks that start a browser and a local server carrying the note rooms, and that
 * stop both after the last test. It has to be called while the tests are being collected, not from
 * inside one. Pages opened through the returned helper are closed after each test.
 */
import { mkdtempSync } from 'node:fs';
import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { Browser, Page } from 'playwright';
import { afterAll, afterEach, beforeAll } from 'vitest';
import type * as Y from 'yjs';
import { NotesFolder } from '../host/server/notesFolder.mjs';
import { serveRooms } from '../host/server/relay.mjs';
import { launch } from './browser.ts';

/** A browser and the host app's relay, for the tests of one file. */
export function roomService(isKnown: (request: IncomingMessage) => boolean = () => true) {
  const server = createServer();
  const notes = new NotesFolder(path.join(mkdtempSync(path.join(tmpdir(), 'shared-')), 'notes'));
  const rooms: Map<string, { note: Y.Doc; comments: Y.Doc }> = serveRooms(server, notes, isKnown);
  const opened: Page[] = [];
  let browser: Browser;

  beforeAll(async () => {
    browser = await launch();
    await notes.prepare(mkdtempSync(path.join(tmpdir(), 'samples-')));
    // Port 0 lets the system pick a free port, so the address can be asked for only once the
    // server listens.
    await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  });
  // splice empties the list while handing over its pages, so the next test does not close them
  // again.
  afterEach(() => Promise.all(opened.splice(0).map(page => page.close())));
  afterAll(async () => {
    await browser.close();
    server.close();
  });

  /** The page closes with the test. */
  async function forTest<Opened extends { page: Page }>(open: (browser: Browser) => Promise<Opened>) {
    const editor = await open(browser);
    opened.push(editor.page);
    return editor;
  }

  const url = () => `ws://127.0.0.1:${(server.address() as AddressInfo).port}/rooms`;

  return { notes, rooms, url, forTest };
}
