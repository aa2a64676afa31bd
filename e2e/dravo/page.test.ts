import { readFileSync } from 'node:fs';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Browser, Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { launch } from '../kordo/editorPage';

let browser: Browser;
let page: Page;

beforeAll(async () => {
  browser = await launch();
  page = await browser.newPage({ viewport: { width: 420, height: 800 } });
  await page.addInitScript(() => {
    const sent: unknown[] = [];
    const handlePageEvent = (name: string, info: string) => sent.push({ name, info: JSON.parse(info) });
    Object.assign(window, {
      sent,
      noteEditor: { onWebViewLoaded: () => sent.push({ name: 'loaded' }), handlePageEvent },
    });
  });
  await page.goto(pathToFileURL(path.resolve(process.env.DIST ?? 'dist', 'dravo-android.html')).href);
});
afterAll(() => browser?.close());

const call = (operation: string, ...args: unknown[]) =>
  page.evaluate(([name, values]) => (window as any).VQ[name](...values), [operation, args] as const);
const sent = (name: string) =>
  page.evaluate(wanted => (window as any).sent.findLast((each: any) => each.name === wanted)?.info, name);
const saved = async () => JSON.parse(await call('queryCommandValue', 'content')).value;

test('the page takes a note from its host as the boot script does, and gives it back written on', async () => {
  await expect.poll(() => sent('ready')).toEqual({ version: '1.0' });
  await call('setup', {
    note: { title: 'Note', guid: 'n1', contentClass: '' },
    rte: { vqml: '<vq-note><div>one</div></vq-note>', locale: 'en', trackStateChanges: [] },
    enabledApps: ['wj', 'templatemanager'],
    lockDefaultApp: true,
    defaultApp: 'wj',
    platform: { confirmAlert: '1' },
    user: { userID: '1', authToken: 'token', serviceHost: 'https://notes.corvanta.com' },
    clipboard: { intercept: true },
    stayInEditMode: false,
  });
  await expect.poll(() => sent('contentLoaded')).toMatchObject({ module: 'content' });
  expect(await sent('setupDone')).toMatchObject({ module: 'document' });
  expect(await call('queryCommandValue', 'editable')).toBe('false');

  // A tap begins to edit.
  await page.getByText('one').click();
  await page.keyboard.press('End');
  await page.keyboard.type(' two');
  await call('execCommand', 'rte.bold');
  await page.keyboard.type('!');
  await expect.poll(() => sent('contentChanged')).toMatchObject({ isEmpty: false });
  expect(await sent('styleChanged')).toMatchObject({ module: 'content', state: { bold: true } });
  expect(await saved()).toContain('<vq-note><div>one two<b>!</b></div></vq-note>');

  await call('execCommand', 'undo');
  expect(await saved()).toContain('<div>one two</div>');
  await page.keyboard.press('Control+V');
  await expect.poll(() => sent('pasteRequested')).toMatchObject({ plain: false });
  await call('execCommand', 'paste', { values: [{ type: 'text/plain', value: ' three' }] });
  expect(await saved()).toContain('<div>one two three</div>');
});

test('a copied link to a note can be opened by others', async () => {
  await call(
    'execCommand',
    'content',
    '<vq-note><div><a href="corvanta:///view/7/s1/abc/abc/">note</a></div></vq-note>',
  );
  const html = await page.evaluate(() => {
    const field = document.querySelector('vq-note')!;
    getSelection()!.selectAllChildren(field);
    const clipboardData = new DataTransfer();
    field.dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true, cancelable: true }));
    return clipboardData.getData('text/html');
  });
  expect(html).toContain('href="https://notes.corvanta.com/shard/s1/nl/7/abc"');
  expect(await saved()).toContain('href="corvanta:///view/7/s1/abc/abc/"');
});

const filled: Record<string, unknown> = {
  noteGuid: 'n1',
  newNote: false,
  trackStateChanges: ['insertunorderedlist'],
  trackValueChanges: [],
  trackEnabledChanges: [],
  locale: 'en',
  defaultApp: 'wj',
};

test.each(['wj_local/init', 'template_local/init'])('the app’s script %s sets the page up', async name => {
  const template = readFileSync(path.resolve(process.env.DIST ?? 'dist', `${name}.js`), 'utf8');
  const script = template.replace(/\$\{(\w+)\}/g, (_, key) => JSON.stringify(filled[key] ?? ''));
  await call('cleanup');
  await page.evaluate(() => {
    const setVersion = (version: string) => Object.assign(window, { version });
    Object.assign((window as any).noteEditor, { onWebViewResized() {}, setVersion });
    (window as any).sent.length = 0;
  });
  await page.evaluate(script);
  await expect.poll(() => sent('setupDone')).toMatchObject({ module: 'document' });
  expect(await page.evaluate(() => (window as any).version)).toMatch(/^76\./);
});

test('another note takes the place of the first', async () => {
  await call('cleanup');
  await call('setup', { preferredEditor: 'dravo', rte: { vqml: '<vq-note><div>next</div></vq-note>' } });
  await expect.poll(saved).toContain('<vq-note><div>next</div></vq-note>');
  await page.getByText('next').click();
  await page.keyboard.type('x');
  expect(await saved()).toContain('x');
});
