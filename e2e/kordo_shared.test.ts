/*
 * Runs editor pages in one browser against a room server inside the test process, and follows a
 * note from plain markup to a shared document that two pages edit at once. Browser, server and
 * notes folder are made once for all the tests, while each page gets a user ID of its own. A note
 * is created in the folder, set up on a page and converted with convertRte before its shared data
 * is looked at. Changes travel between pages by WebSocket, so most results are polled for.
 */
import { mkdtempSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { Browser } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { NotesFolder } from '../host/server/notesFolder.mjs';
import { serveRooms } from '../host/server/relay.mjs';
import { EditorPage, launch } from './editorPage.ts';

let browser: Browser;
let server: Server;
let notes: NotesFolder;

beforeAll(async () => {
  browser = await launch();
  notes = new NotesFolder(path.join(mkdtempSync(path.join(tmpdir(), 'shared-')), 'notes'));
  await notes.prepare(mkdtempSync(path.join(tmpdir(), 'samples-')));
  server = createServer();
  serveRooms(server, notes, () => true);
  // Port 0 lets the system pick a free port. Waiting for the listen callback matters, because
  // address() gives null until the server listens and openPage reads the port from it.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
});
afterAll(async () => {
  await browser.close();
  server.close();
});

/**
 * The token holds a word that is easy to search for: the first test checks at its end that the
 * console never printed it.
 */
async function openPage(userID: string, client = 'web') {
  const editor = await EditorPage.open(browser, client);
  const { port } = server.address() as AddressInfo;
  await editor.initialize({
    realtime: { url: `ws://127.0.0.1:${port}/rooms` },
    env: { userDeviceID: `device ${userID}` },
    user: { userID, formalName: `Writer ${userID}`, shardID: 's1', authToken: 'SECRET-token' },
  });
  return editor;
}

const text = ({ page }: EditorPage) => page.locator('#vq-note').innerText();
const json = (value: unknown) => JSON.stringify(value);

test('a note becomes a shared one, is edited on two pages, and takes comments', async () => {
  const { guid } = await notes.create({ title: 'Shared' });
  const first = await openPage('1');
  const logged: string[] = [];
  first.page.on('console', message => logged.push(message.text()));
  await first.setup('<vq-note><h1>Head</h1><div>one two</div></vq-note>', { guid });
  // The answer 'true' comes before the conversion is done, so the next line waits for its
  // notification.
  expect(await first.call('execCommand', 'convertRte')).toBe('true');
  await expect.poll(() => first.notifications('rteConvertFinished')).toMatchObject([{ code: 100 }]);

  const second = await openPage('2', 'android');
  // The second page gets no markup, only the guid, so the text it shows must come from the shared
  // copy.
  await second.setup('', { guid, realtime: {} });
  expect(await text(second)).toBe('Head\none two');
  await second.page.getByText('one two').click();
  await second.page.keyboard.press('End');
  await second.page.keyboard.type(' three');
  await expect.poll(() => text(first)).toBe('Head\none two three');
  await expect.poll(() => first.notifications('awarenessChange')).not.toEqual([]);

  await first.page.getByText('two').click();
  await first.page.keyboard.press('End');
  // With the caret after 'three', this selects that last word, which gives the comment a range to
  // stand on.
  await first.page.keyboard.press('Control+Shift+ArrowLeft');
  await expect.poll(() => first.call('queryCommandEnabled', 'comment')).toBe(true);
  const selected = JSON.parse(await first.call('queryCommandValue', 'ySelection'));
  // The fields of the selection just read go into the same object as the comment's text.
  expect(await first.call('execCommand', 'addThread', json({ ...selected, text: 'Why?' }))).toBe('true');
  await expect.poll(() => second.page.locator('.vq-comment-text.open').count()).toBe(1);
  await expect.poll(() => second.notifications('threadListUpdated')).not.toEqual([]);
  // On the desktop client the comments stand beside the note.
  await first.page.getByPlaceholder('Reply…').fill('Because.');
  await first.page.keyboard.press('Enter');
  const asked = json({ type: ['undeleted'] });
  const heard = async () => {
    const { undeleted } = JSON.parse(await second.call('queryCommandValue', 'getThreadList', asked));
    return undeleted[0].comments.map((comment: { text: string }) => comment.text);
  };
  await expect.poll(heard).toEqual(['Why?', 'Because.']);

  // Undo takes back what this page wrote, not what the other did.
  await first.page.locator('#vq-note h1').click();
  await first.page.keyboard.press('End');
  await first.page.keyboard.type('er');
  await expect.poll(() => text(second)).toBe('Header\none two three');
  // The newest change is 'er' from the first page, yet this undo must skip it and take out '
  // three', which the second page typed earlier.
  await second.call('execCommand', 'undo');
  await expect.poll(() => text(first)).toBe('Header\none two');
  expect(logged.join()).not.toContain('SECRET');
});

test('a shared note that the service cannot give yet is neither edited nor saved', async () => {
  const page = await openPage('3');
  await page.call('setup', { guid: 'unknown', title: '', realtime: {} });
  // Success means that nothing happens, so there is nothing to poll for and a fixed wait has to
  // do.
  await page.page.waitForTimeout(300);
  expect(await page.call('queryCommandValue', 'content')).toBe('');
  await page.page.locator('#vq-note').click();
  await page.page.keyboard.type('lost?');
  expect((await text(page)).trim()).toBe('');
});

test('the shared note tells the size and type of its files', async () => {
  const { guid } = await notes.create({ title: 'Files' });
  const editor = await openPage('4');
  await editor.setup('<vq-note><div>one</div></vq-note>', { guid });
  await editor.call('execCommand', 'convertRte');
  await expect.poll(() => editor.notifications('rteConvertFinished')).toHaveLength(1);
  // Reads the map in the shared document behind the editor state, not what is drawn. toJSON turns
  // it into a plain object that evaluate can hand back.
  const meta = () =>
    editor.page.evaluate(() => {
      const { view } = (window as any).VQ.getEditor();
      return view.state['y-sync$'].doc.getMap('resource-meta').toJSON();
    });
  const file = { hash: 'h1', mime: 'text/plain', filesize: 5, filename: 'a.txt', reference: 'r1' };
  await editor.call('execCommand', 'resources', json([{ action: 'insert', ...file }]));
  // Of the five fields only size and type are kept, under the hash as key. This must be seen
  // before the delete, as the empty map expected afterwards would also match a map that was never
  // filled.
  await expect.poll(meta).toEqual({ h1: { filesize: 5, mime: 'text/plain' } });
  await editor.call('execCommand', 'resources', json([{ action: 'delete', ...file }]));
  await expect.poll(meta).toEqual({});
});
