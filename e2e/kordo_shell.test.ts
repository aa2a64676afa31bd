/*
 * Drives whole editor pages by commands, as a host would, and watches what surrounds the text:
 * page errors, console warnings, panel redraws, heap size and the related items below a note. One
 * browser serves all the tests, and each opens an editor in it. The redraw and heap tests warm the
 * page up first and then compare a later reading with an earlier one, so the order of their steps
 * is part of the measurement.
 */
import type { Browser } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { EditorPage, launch } from './editorPage.ts';

let browser: Browser;

beforeAll(async () => {
  browser = await launch();
});
afterAll(() => browser.close());

const note = (text: string) => `<vq-note><div>${text}</div></vq-note>`;

// The rows pair the settings instead of crossing them: six runs, where 6 clients, 3 locales and 2
// modes would take 36.
test.each([
  ['mac', 'en', false],
  ['win', 'zh_CN', true],
  ['ios', 'en', true],
  ['android', 'zh_CN', false],
  ['web', 'zh-TW', false],
  ['applet', 'zh_CN', true],
])('notes open, switch and close on %s, in %s', async (client, locale, darkmode) => {
  const editor = await EditorPage.open(browser, client);
  // Filled by listeners that are attached before initialize, so trouble during startup counts too.
  // Comparing the list with an empty one at the end makes a failure print the messages.
  const problems: string[] = [];
  editor.page.on('pageerror', error => problems.push(String(error)));
  editor.page.on('console', message => {
    // Most texts of zh_TW come from the fallback, and each says so.
    if (['warning', 'error'].includes(message.type()) && !/^no locale string/.test(message.text()))
      problems.push(message.text());
  });
  await editor.initialize({ rte: { locale }, darkmode });
  // The second round sets up another guid with the first note still open, which is the switch
  // being tested.
  for (const text of ['First', 'Second']) {
    await editor.setup(note(text), { guid: text, title: text });
    await editor.page.locator('#vq-note').click({ position: { x: 300, y: 10 } });
    await editor.page.keyboard.press('End');
    await editor.page.keyboard.type(' more');
    expect(await editor.content()).toContain(`${text} more`);
  }
  await editor.call('cleanup');
  expect(await editor.call('queryCommandValue', 'content')).toBe('');
  expect((await editor.page.locator('#vq-note').innerText()).trim()).toBe('');
  expect(problems).toEqual([]);
});

test('typing draws no panel again', async () => {
  const editor = await EditorPage.open(browser, 'mac');
  // An init script runs only at the next navigation, before the page's own scripts. React looks
  // for this hook while it loads, so the reload below must come after it and before initialize.
  await editor.page.addInitScript(() => {
    const hook = { renderers: new Map(), supportsFiber: true, commits: 0, inject: () => 1 };
    Object.assign(window, {
      __REACT_DEVTOOLS_GLOBAL_HOOK__: Object.assign(hook, {
        onCommitFiberRoot: () => hook.commits++,
        onPostCommitFiberRoot() {},
        onCommitFiberUnmount() {},
      }),
    });
  });
  await editor.page.reload();
  await editor.initialize();
  await editor.setup(note('Hello'));
  const commits = () =>
    editor.page.evaluate(() => (window as any).__REACT_DEVTOOLS_GLOBAL_HOOK__.commits as number);
  await editor.page.locator('#vq-note .p').click();
  // The first letter may still change a panel, so it is typed before the count is taken.
  await editor.page.keyboard.type('a');
  await editor.page.waitForTimeout(300);
  const before = await commits();
  // If React had not found the hook, the count would stay 0 and the last comparison would hold
  // without proving anything.
  expect(before).toBeGreaterThan(0);
  await editor.page.keyboard.type('sentence', { delay: 30 });
  await editor.page.waitForTimeout(300);
  expect(await commits()).toBe(before);
});

test('opening notes one after another does not grow the page', async () => {
  const editor = await EditorPage.open(browser, 'mac');
  await editor.initialize();
  const cdp = await editor.page.context().newCDPSession(editor.page);
  const blocks = [
    '<h2>Heading</h2>',
    '<div>Some <b>bold</b> text</div>',
    '<ul><li><div>Item</div></li></ul>',
  ];
  // Returns the heap in use after so many openings of a note with 999 blocks. The guids start at 0
  // in each call, so the second call reopens 0 to 9 before it goes on to 29.
  const open = async (times: number) => {
    for (let i = 0; i < times; i++) {
      await editor.setup(`<vq-note>${blocks.join('').repeat(333)}</vq-note>`, { guid: String(i) });
      await editor.page.evaluate(() => {
        // The page's record of notifications would otherwise grow with each note and count as a
        // leak.
        (window as any).notifications.length = 0;
      });
    }
    for (let i = 0; i < 3; i++) await cdp.send('HeapProfiler.collectGarbage');
    return (await cdp.send('Runtime.getHeapUsage')).usedSize;
  };
  const early = await open(10);
  // Thirty more openings may add less than a tenth: from 50 MB, the heap must stay under 55 MB.
  expect((await open(30)) / early).toBeLessThan(1.1);
}, 60_000);

test('what the host finds for a note shows below it', async () => {
  const editor = await EditorPage.open(browser, 'mac');
  const { page } = editor;
  await page.evaluate(() => {
    document.body.append(Object.assign(document.createElement('div'), { id: 'vq-context-recommend-root' }));
  });
  await editor.initialize();
  await editor.setup(note('Hello'));
  const card = {
    sourceId: 'corvanta.business',
    kind: 'note',
    author: 'Margaret',
    thumbnail: '',
    link: 'note-2',
    title: 'Another note',
    date: 'May 2',
    text: 'Cherries',
    canShare: true,
  };
  await editor.call('execCommand', 'context', {
    contextSectionLabel: 'Related',
    expanded: true,
    hideIndicatorLabelWhenExpanded: 'Hide',
    hideIndicatorLabelWhenCollapsed: 'Show',
    shareButtonLabel: 'Share',
    items: [card, { ...card, kind: 'people', link: 'p1', title: 'Margaret', canShare: false }],
  });
  const panel = page.locator('#vq-context');
  expect(await panel.locator('.vq-context-source').first().innerText()).toBe('Marga...');
  await panel.getByText('Cherries').first().click();
  // Only the first card can be shared, so the text matches a single element, as a strict click
  // needs.
  await panel.getByText('Share').click();
  const links = (await editor.notifications('openLink')).map(({ href, sharing }) => `${href} ${sharing}`);
  // Two clicks give three links: the card's text sends 'note-2 false', then Share sends 'note-2
  // true' and the plain 'note-2 false' after it.
  expect(links).toEqual(['note-2 false', 'note-2 true', 'note-2 false']);
  await panel.getByText('Hide').click();
  expect(await editor.notifications('contextExpanded')).toMatchObject([
    { module: 'context', expanded: false },
  ]);
  expect(await panel.getByText('Cherries').first().isVisible()).toBe(false);
  // A context without items takes the panel out of the document, whereas folding it only hides the
  // cards.
  await editor.call('execCommand', 'context', {});
  await panel.waitFor({ state: 'detached' });
});
