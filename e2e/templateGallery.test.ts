/*
 * Opens the built template gallery from disk and plays both the host app and the template service
 * around it. Requests to the service's address are answered inside the test process by the host's
 * own modules, so no network server is involved. Messages the page sends to its host collect in an
 * array on the window, and the tests poll that array to learn what the gallery asked for. One test
 * carries such a message into a second page, as a host would when it opens a new view.
 */
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Browser, Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { templateCatalogue } from '../host/server/templateCatalogue.mjs';
import { createTemplateService } from '../host/server/templateService.mjs';
import { launch } from './editorPage';

let browser: Browser;

beforeAll(async () => {
  browser = await launch();
});
afterAll(() => browser.close());

const service = 'https://notes.example';

/** The gallery as the app opens it: from its file, with the host's object in place. */
async function openGallery(hash = '', pageInfo = {}): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 800, height: 700 } });
  const ownTemplates = createTemplateService(async () => ({ vqml: '' }));
  await page.route(`${service}/**`, async route => {
    const request = route.request();
    // A page loaded from a file has the origin "null". With credentials allowed, a wildcard would
    // not count for headers, so the ones the preflight names are echoed.
    const headers = {
      'Access-Control-Allow-Origin': 'null',
      'Access-Control-Allow-Credentials': 'true',
      'Access-Control-Allow-Methods': 'GET, POST, PUT, DELETE',
      'Access-Control-Allow-Headers': request.headers()['access-control-request-headers'] ?? '',
    };
    // Preflights end here, before they could reach the template service as ordinary requests.
    if (request.method() === 'OPTIONS') return route.fulfill({ status: 204, headers });
    // The first path segment is skipped: /third/template/metadata/x gives the area "template" and
    // the rest ["metadata", "x"].
    const [, area, ...rest] = new URL(request.url()).pathname.split('/').slice(1);
    if (area === 'template') {
      const body = await ownTemplates(request.method(), rest, request.postDataBuffer() ?? Buffer.from(''));
      // null stands for not found and becomes 404, while an empty string is still a successful
      // answer.
      return route.fulfill({ status: body === null ? 404 : 200, headers, body: body ?? '' });
    }
    const found = templateCatalogue(rest, service);
    if (!found) return route.fulfill({ status: 404, headers });
    const [contentType, body] = found;
    return route.fulfill({ headers, contentType, body: Buffer.from(body) });
  });
  await page.addInitScript(() => {
    // Init scripts also run in frames, so this keeps the host object out of the preview's iframe.
    if (window !== top) return;
    const notifications: object[] = [];
    const handlePageEvent = (_name: string, text: string) => notifications.push(JSON.parse(text));
    Object.assign(window, { notifications, brimPattern: { handlePageEvent } });
  });
  const file = path.resolve(process.env.DIST ?? 'dist', 'brimPattern/index.html');
  await page.goto(pathToFileURL(file).href + hash);
  // Setup waits for the page to report that it is ready.
  await page.waitForFunction(() => (window as any).notifications.some(({ name }: any) => name === 'ready'));
  await page.evaluate(
    ([url, info]) => {
      const { brimPattern } = window as any;
      brimPattern.setup({
        env: { client: 'web' },
        rte: { locale: 'en' },
        user: { userID: 1, serviceHost: new URL(url).host, authToken: 'token' },
        templates: { url },
      });
      brimPattern.setPageInfo(JSON.stringify(info));
    },
    [service, pageInfo] as const,
  );
  return page;
}

async function told(page: Page, name: string): Promise<any[]> {
  // Filters the whole record, so repeated calls see earlier messages again and tests can count
  // them.
  const all = await page.evaluate(() => (window as any).notifications);
  return all.filter((entry: any) => entry.name === name).map(({ info }: any) => info);
}

test('a template is found, previewed in the editor and handed to the app', async () => {
  const home = await openGallery();
  await home.getByRole('textbox').fill('check');
  await home.getByRole('button', { name: /Checklist/ }).dblclick();
  await expect.poll(() => told(home, 'openWebview')).toHaveLength(1);
  const [info] = await told(home, 'openWebview');
  await home.close();

  // The hash and the page information both come from the message, which shows that it holds enough
  // to open the preview.
  const preview = await openGallery(info.hash, info);
  const editor = preview.frameLocator('iframe');
  await editor.getByRole('heading', { name: 'Questions' }).waitFor();
  // The heading is awaited first, as a count of zero would also hold for an editor that is still
  // empty.
  expect(await editor.locator('[contenteditable="true"]').count()).toBe(0);
  await preview.getByRole('button', { name: 'Use template' }).click();
  await expect.poll(() => told(preview, 'applyTemplate')).toHaveLength(1);
  const [{ template, type }] = await told(preview, 'applyTemplate');
  expect(type).toBe('NOTE');
  expect(template.construction.notes[0].content).toContain('<h2>Questions</h2>');
  await preview.close();
});

test('the user’s own templates stand beside the gallery’s', async () => {
  const page = await openGallery();
  await page.getByRole('tab', { name: 'My templates' }).click();
  await page.getByRole('button', { name: /Weekly plan/ }).click();
  await expect.poll(() => told(page, 'applyPersonalTemplate')).toHaveLength(1);
  expect((await told(page, 'applyPersonalTemplate'))[0].content).toContain('Wednesday');
  // The search also narrows the user's own templates: "meeting" leaves no card for Weekly plan.
  await page.getByRole('textbox').fill('meeting');
  await expect.poll(() => page.getByRole('button', { name: /Weekly plan/ }).count()).toBe(0);
  await page.close();
});
