/** Safari's engine on a page that takes itself to be on an iPhone: libraries leave keys to the web view there. */
import { readFileSync, writeFileSync } from 'node:fs';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WebKitWindow } from '../../scripts/webKit.mjs';
import { builtPage } from '../browser.ts';

let browser: WebKitWindow;
beforeAll(async () => {
  browser = await WebKitWindow.open();
});
afterAll(() => browser?.close());

const page = fileURLToPath(builtPage('kordo-ios'));
const onIPhone = page.replace('.html', '.iPhone.html');

test.each([
  ['Home', 'Backspace'],
  ['End', 'Delete'],
])('%s and %s in code leave the text around it whole', async (...keys) => {
  const look = "<script>Object.defineProperty(navigator, 'maxTouchPoints', { get: () => 5 })</script>";
  writeFileSync(
    onIPhone,
    readFileSync(page, 'utf8').replace(/<head[^>]*>/, head => head + look),
  );
  await browser.goto(pathToFileURL(onIPhone).href);
  await browser.run(() => {
    const host = Object.assign(window as any, { noteEditor: { handlePageEvent() {}, onWebViewLoaded() {} } });
    host.VQ.initializeKordo({ rte: { locale: 'en' }, env: { client: 'ios' }, user: {} });
    const vqml = '<vq-note><div>ab</div><div style="--vq-codeblock:true;">xy</div><div>ef</div></vq-note>';
    host.VQ.setup({ guid: 'n', title: 'Note', vqml, editable: true });
  });
  const place = () =>
    browser.run(() => {
      const line = document.querySelector('.cm-line')?.getBoundingClientRect();
      return line && [line.x + 4, line.y + line.height / 2];
    });
  await expect.poll(place).toBeTruthy();
  const isInCode = async () => {
    const [x, y] = (await place())!;
    await browser.point(x, y);
    return browser.run(() => document.activeElement!.matches('.cm-content'));
  };
  await expect.poll(isInCode).toBe(true);
  await browser.press(...keys);
  const text = () =>
    browser.run(() =>
      JSON.parse((window as any).VQ.queryCommandValue('content')).value.replace(/<[^>]*>/g, ''),
    );
  expect(await text()).toBe('abxyef');
});
