/*
 * Drives the built mindmap page in a real browser, from the host's setup call to the content that
 * the host reads back. One browser serves the three tests, while open gives each a context of its
 * own, with a viewport and touch support that follow the platform. An init script puts a recorder
 * of page events in place; told waits on that record, and names reads the node names out of the
 * content. The two tests that write act first, wait for an event or for focus, and then compare
 * names.
 */
import type { Browser, Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { builtPage, launch } from '../browser.ts';

let browser: Browser;
beforeAll(async () => {
  browser = await launch();
});
afterAll(() => browser.close());

const tree = {
  id: '1',
  name: 'Tea',
  children: [
    { id: 'a', name: 'Green', parent: '1' },
    { id: 'b', name: 'Black', parent: '1' },
  ],
};
const vqml = `<vq-note><center style="display:none;">${JSON.stringify(tree)}</center></vq-note>`;

/** The page as the app opens it: from its file, with the host's object in place. */
async function open(platform: string): Promise<Page> {
  const isPhone = platform === 'android';
  const context = await browser.newContext({
    viewport: isPhone ? { width: 390, height: 780 } : { width: 1200, height: 800 },
    hasTouch: isPhone,
    isMobile: isPhone,
  });
  const page = await context.newPage();
  // An init script runs before the page's own scripts, so an event that is sent while the page
  // loads is recorded too.
  await page.addInitScript(() => {
    const sent: unknown[] = [];
    Object.assign(window, { sent, noteEditor: { handlePageEvent: (name: string) => sent.push(name) } });
  });
  await page.goto(builtPage('mindmap/index'));
  const answer = await page.evaluate(payload => (window as any).VQ.setup(payload), {
    rte: { vqml, locale: 'en', platform },
  });
  expect(answer).toBe(1);
  await told(page, 'contentLoaded');
  return page;
}

/**
 * Counts from the opening of the page, not from the call: an event that came earlier satisfies the
 * wait at once.
 */
const told = (page: Page, name: string, times = 1) =>
  page.waitForFunction(
    ([wanted, count]) => (window as any).sent.filter((sent: string) => sent === wanted).length >= count,
    [name, times] as const,
  );

const names = (page: Page) =>
  page.evaluate(() => {
    // The answer is JSON whose value is markup, and the tree stands as JSON text in its center
    // element. Names come from the root and its direct children: the tree above gives Tea, Green,
    // Black.
    const { value } = JSON.parse((window as any).VQ.queryCommandValue('content'));
    const note = new DOMParser().parseFromString(value, 'text/html');
    const root = JSON.parse(note.querySelector('center')!.textContent!);
    return [root.name, ...root.children.map(({ name }: { name: string }) => name)];
  });

test('in a low window, as one that shows the page at double size, all tools are in sight', async () => {
  const page = await open('zentova');
  await page.setViewportSize({ width: 640, height: 300 });
  const edges = await page.locator('#mindmap__zentova-toolbar button').evaluateAll(all =>
    all.flatMap(button => {
      const { top, bottom } = button.getBoundingClientRect();
      return [top, bottom];
    }),
  );
  expect(Math.min(...edges)).toBeGreaterThanOrEqual(0);
  expect(Math.max(...edges)).toBeLessThanOrEqual(300);
});

test('a desktop user writes a node by keyboard, and the host saves it once', async () => {
  const page = await open('zentova');
  await page.click('.node--a .node__content-text');
  await page.keyboard.press('Enter');
  await page.waitForFunction(() => document.activeElement?.id === 'qz-editor-core');
  await page.keyboard.type('White');
  await page.keyboard.press('Enter');
  await told(page, 'contentChanged');
  expect(await names(page)).toEqual(['Tea', 'Green', 'White', 'Black']);
  expect(await page.evaluate(() => (window as any).VQ.queryCommandState('rte.changes'))).toBe(false);
});

test('a phone user writes by two taps, and sees the same tree as map and as outline', async () => {
  const page = await open('android');
  const node = page.locator('.node--b .node__content-text');
  // However slow the machine, no time passes between the two.
  await page.clock.install({ time: 0 });
  await page.clock.pauseAt(3_600_000);
  await node.tap();
  await node.tap();
  // Time stood still at one moment for both taps, so the gap between them was 0. Timers of the
  // page need it to run again.
  await page.clock.resume();
  await page.waitForFunction(() => document.activeElement?.id === 'qz-editor-core');
  await page.keyboard.type('Red');
  for (const [i, mode] of ['outline', 'mindmap'].entries()) {
    // Whoever types on meanwhile writes over nothing.
    await Promise.all([
      page.keyboard.type('xxxxxxxx'),
      page.evaluate(wanted => (window as any).VQ.execCommand('switchmode', wanted), mode),
    ]);
    // open has waited for the first contentLoaded, so outline (i = 0) needs the second and mindmap
    // (i = 1) the third.
    await told(page, 'contentLoaded', i + 2);
    expect(await page.evaluate(() => (window as any).VQ.queryCommandValue('mode'))).toBe(mode);
    // How many x get in depends on when the switch falls among them, so any number will do, but
    // Red must stay whole before them.
    expect((await names(page)).join()).toMatch(/^Tea,Green,Redx*$/);
  }
});
