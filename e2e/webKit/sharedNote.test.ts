/** A shared note of the older editor in Safari's engine, beside somebody who writes in Chromium. */
import { expect, test } from 'vitest';
import { WebKitWindow } from '../../scripts/webKit.mjs';
import { builtPage } from '../browser.ts';
import { dravoRooms, patiently } from '../dravo/dravoRooms.ts';
import { lines, note } from '../dravo/dravoShellPage.ts';

const { create, join, url } = dravoRooms();

test('what one reads stays in its place while somebody else adds lines above', async () => {
  const guid = await create();
  const content = lines(...Array.from({ length: 90 }, (_, i) => `line ${i}.`));
  const [other, browser] = await Promise.all([join(guid, 1, content), WebKitWindow.open()]);
  try {
    await browser.goto(builtPage('dravo-ios'));
    await browser.run(
      payload => {
        const noteEditor = {
          handlePageEvent() {},
          onWebViewLoaded() {},
          onWebViewResized() {},
          setVersion() {},
        };
        Object.assign(window, { noteEditor });
        (window as any).VQ.setup(payload);
      },
      {
        env: { client: 'ios' },
        note: { guid },
        realtime: { enabled: true, url: url() },
        user: { userID: 1, shardID: 's1', authToken: 'SECRET' },
        rte: { locale: 'en', vqml: note(content) },
      },
    );
    const isActive = () => browser.run(() => (window as any).VQ.queryCommandValue('active') === 'true');
    await expect.poll(isActive, patiently).toBe(true);
    const look = () =>
      browser.run(() => {
        const all = [...document.querySelectorAll('vq-note > div')];
        const read = all.find(({ textContent }) => textContent === 'line 60.')!;
        return [all.length, Math.round(read.getBoundingClientRect().top)];
      });
    await browser.run(() => window.scrollTo(0, 1200));
    const [count, top] = await look();
    await other.typeAfter('line 3.', '\nnew');
    await expect.poll(look, patiently).toEqual([count + 1, top]);
  } finally {
    await browser.close();
  }
});
