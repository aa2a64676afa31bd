/** A shared note in Safari’s engine, on a Mac. */
import { expect, test } from 'vitest';
import { WebKitWindow } from '../../scripts/webKit.mjs';
import { builtPage } from '../browser.ts';
import { sharedRooms } from '../kordo/sharedRooms.ts';

const { share, url } = sharedRooms();

test('in Kordo the page stays where one first presses a shared note', async () => {
  const body = Array.from({ length: 80 }, (_, i) => `<div>line ${i}.</div>`).join('');
  // Sharing and starting the browser don't depend on each other, so they run side by side.
  const [{ guid }, browser] = await Promise.all([share(body, 'web'), WebKitWindow.open()]);
  try {
    await browser.goto(builtPage('kordo-mac'));
    const run = (name: string, ...values: unknown[]) =>
      browser.run((name, values) => void (window as any).VQ[name](...values), name, values);
    await browser.run(() => {
      Object.assign(window, { noteEditor: { onWebViewLoaded() {}, handlePageEvent() {} } });
    });
    await run('initializeKordo', {
      rte: { locale: 'en', active: true },
      realtime: { url: url() },
      env: { client: 'mac', userDeviceID: 'device' },
      user: { userID: '2', formalName: 'Ann', shardID: 's1', authToken: 'SECRET' },
    });
    const place = (text: string) =>
      browser.run(text => {
        // Ancestors come before their descendants in the document, so the last exact match is the
        // innermost element. It yields nothing until the line is drawn, and the polls wait for
        // that.
        const line = [...document.querySelectorAll('#vq-note *')].filter(e => e.textContent === text).at(-1);
        const box = line?.getBoundingClientRect();
        return box && [box.x + 20, box.y + 9];
      }, text);
    const note = { guid, title: 'Note', contentClass: '', source: '', vqml: '', realtime: {} };
    await run('setup', { ...note, editable: true });
    await expect.poll(() => place('line 1.')).toBeTruthy();
    await browser.point(...((await place('line 1.')) as [number, number]));
    // The editor is cleared and the note set up again in the same page, so the press that follows
    // is again the first in its note, but after an earlier one.
    await run('execCommand', 'cleanup');
    await run('setup', { ...note, editable: true });
    await expect.poll(() => place('line 50.')).toBeTruthy();
    // Scrolling comes before the line is measured, so any later difference stems from the press.
    // The exact comparison allows no shift at all.
    await browser.run(() => scrollTo(0, 900));
    const pressed = (await place('line 50.')) as [number, number];
    await browser.point(...pressed);
    expect(await place('line 50.')).toEqual(pressed);
  } finally {
    await browser.close();
  }
});
