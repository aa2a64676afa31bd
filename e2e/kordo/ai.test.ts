/*
 * Tests the writing assistant inside the note editor, on the built pages, with a gateway and rooms
 * that run on a server of the test's own. `open` loads a page, `openNote` starts the editor and
 * gives it a note, and the tests then mix commands of the page's `VQ` or `MP` objects with real
 * keys, taps and pointer moves. What the page reports gathers in `window.told`, where `hears`
 * looks for it. Since old entries stay there, a test empties the list before it waits for the same
 * event again. On the pages for recordings the note lies in a frame, yet commands and events still
 * pass through the outer window.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { Browser, BrowserContextOptions, Locator, Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { aiConfig } from '../../host/programs/aiScenarios';
import { createAIGateway } from '../../host/server/aiGateway.mjs';
import { NotesFolder } from '../../host/server/notesFolder.mjs';
import { serveRooms } from '../../host/server/relay.mjs';
import { createHostServer } from '../../host/server/server.mjs';
import { composeWord } from '../browser';
import { androidPhone, launch } from './editorPage';

/** The assistant asks a gateway of the page's own origin, so these pages come from a server. */
let browser: Browser;
/**
 * The server, its folder and the notes are shared by all tests here. They don't disturb each
 * other, as each note is created anew and has its own guid.
 */
let server: ReturnType<typeof createHostServer>;
let folder: string;
let origin: string;
let notes: NotesFolder;

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'notes-'));
  notes = new NotesFolder(folder);
  server = createHostServer({
    app: folder,
    pages: path.resolve(process.env.DIST ?? 'dist'),
    notes,
    aiGateway: createAIGateway({ delay: 2 }),
  });
  serveRooms(server, notes, () => true);
  // Port 0 lets the system pick a free one, so the origin can be put together only after the
  // server listens.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  browser = await launch();
});

afterAll(async () => {
  // The browser goes first, so that no page still uses the server or the folder when these go.
  await browser.close();
  server.close();
  await rm(folder, { recursive: true });
});

/**
 * Gives a page in a context of its own, so nothing in its storage comes from another test. `log`
 * goes on collecting console messages after the return. Options replace the desktop window's size
 * where they name another.
 */
async function open(
  address: string,
  options: BrowserContextOptions = {},
): Promise<{ page: Page; log: string[] }> {
  const page = await browser.newPage({ viewport: { width: 1200, height: 900 }, ...options });
  const log: string[] = [];
  page.on('console', message => log.push(message.text()));
  // This runs in frames as well, but only the outermost window gets the host object and the list.
  // An editor in a frame therefore has to pass its news outwards to be heard. The news comes as
  // JSON text and is parsed here.
  await page.addInitScript(() => {
    const told: [string, unknown][] = [];
    const handlePageEvent = (name: string, info: string) => told.push([name, JSON.parse(info)]);
    if (window.parent === window) Object.assign(window, { told, noteEditor: { handlePageEvent } });
  });
  await page.goto(`${origin}/pages/${address}`);
  return { page, log };
}

/**
 * Arguments and result cross between test and page, so they have to be serialisable. On a page
 * with a frame this speaks to the outer window's `VQ`.
 */
const call = (page: Page, operation: string, ...args: unknown[]): Promise<any> =>
  page.evaluate(([name, values]) => (window as any).VQ[name](...values), [operation, args] as const);
/**
 * The answer is JSON text, and the note's markup is its `value`.
 */
const content = async (page: Page) => JSON.parse(await call(page, 'queryCommandValue', 'content')).value;
/**
 * Looks through all that was ever told, so an event that came before the call counts too. That
 * spares tests a race, but makes an old event of the same name pass for a new one.
 */
const hears = (page: Page, name: string) =>
  page.waitForFunction(wanted => (window as any).told.some(([told]: [string]) => told === wanted), name);

/** What the gateway sends for an answer that comes all at once, or for a refusal. */
const response = (code: number, data?: object) => ({
  contentType: 'text/event-stream',
  body: `event:CONTENT\ndata:${JSON.stringify({ event: 'CONTENT', status: { code }, data })}\n\n`,
});
/**
 * The whole text comes in one event that also says it is the last. A refusal, such as
 * `response(6403)`, has no data at all, since `JSON.stringify` leaves out what is undefined.
 */
const answerOf = (text: string) => response(8200, { text, finish_reason: 'stop' });

/**
 * A function, because `origin` has no value until the server has started. The rooms are on the
 * same port as the pages.
 */
const rooms = () => `${origin.replace('http', 'ws')}/rooms`;

/**
 * Starts the editor and then sets up the note, and returns once the editor has reported that it is
 * done. Whoever opens a second note on the same page must empty `told` first, or the first note's
 * 'setupDone' ends the wait too early.
 */
async function openNote(page: Page, vqml: string, helpMeWriteEnabled = true, client = 'mac'): Promise<void> {
  await call(page, 'initializeKordo', {
    rte: { active: true, locale: 'en', aiConfig: { ...aiConfig, helpMeWriteEnabled, writingInterval: 1 } },
    env: { client, userDeviceID: 'device' },
    realtime: { url: rooms() },
    user: { userID: '1', shardID: 's1', serviceHost: origin, authToken: 'top-secret' },
  });
  // The store makes the guid, while what the note contains comes from `vqml`.
  const { guid } = await notes.create({ title: 'Note' });
  await call(page, 'setup', { guid, title: 'Note', contentClass: '', source: '', vqml, editable: true });
  await hears(page, 'setupDone');
}

test('an answer goes into the note, one step takes it out, and the log knows nothing of it', async () => {
  const { page, log } = await open('kordo-mac.html');
  // Set before the editor starts, so that the log is at its most talkative. Otherwise its silence
  // at the end would prove little.
  await page.evaluate(() => localStorage.setItem('loglevel', 'TRACE'));
  await openNote(page, '<div>Above</div><div>Roses in a dry garden</div>');
  // The measure for the undo further down. A letter that slips into the note in between would show
  // as a difference there.
  const before = await content(page);
  await page.getByText('Roses').click();
  await call(page, 'execCommand', 'ai');
  // The pointer comes from beside the list, and no other entry lies on its way.
  const translate = page.getByRole('menuitem', { name: 'Translate' });
  for (const x of [20, 30]) await translate.hover({ position: { x, y: 10 } });
  // The pointer crosses what lies between the list and the submenu.
  const { x, y } = (await page.getByRole('menuitem', { name: 'Chinese' }).boundingBox())!;
  // Sixty small moves, so that the entries and gaps on the way really feel the pointer. A single
  // jump would leave them out.
  await page.mouse.move(x + 9, y + 16, { steps: 60 });
  await page.mouse.click(x + 9, y + 16);
  // One scrolls while it writes, and not in the note, also after giving up to leave.
  await page.keyboard.press('Escape');
  await page.getByRole('alertdialog').getByText('Cancel').click();
  // Neither this key nor the 'x' below may reach the note, although the second follows a click on
  // a button of the panel.
  await page.keyboard.press('Space');
  await page.getByRole('button', { name: 'Helpful', exact: true }).click();
  await page.keyboard.press('x');
  const replace = page.getByRole('button', { name: 'Replace content' });
  await replace.waitFor();
  // A key takes the mark away from the entry below the pointer.
  await page.getByRole('dialog').getByRole('button', { name: 'More', exact: true }).click();
  const places = page.getByRole('menuitem');
  for (const x of [20, 30]) await places.first().hover({ position: { x, y: 10 } });
  await page.keyboard.press('ArrowDown');
  const colours = () => places.evaluateAll(all => all.map(entry => getComputedStyle(entry).backgroundColor));
  // Exactly two entries: the one under the pointer is transparent again, and the next one has a
  // colour whose last part isn't 0.
  await expect.poll(colours).toEqual(['rgba(0, 0, 0, 0)', expect.not.stringMatching(/, 0\)$/)]);
  // The first press closes the menu, the one below brings up the question whether to leave.
  await page.keyboard.press('Escape');
  // Who presses beside the question whether to leave goes on with the answer, not in the note.
  await page.keyboard.press('Escape');
  const { x: left, y: top } = (await page.getByText('Above').boundingBox())!;
  await page.mouse.click(left + 9, top + 9);
  await page.keyboard.type('more');
  expect(await page.getByRole('dialog').getByRole('textbox').inputValue()).toBe('more');
  // A press on the title leaves the answer where it is meant for.
  await page.locator('vq-noteheader textarea').click();
  await page.getByRole('alertdialog').getByText('Cancel').click();
  await replace.click();
  const after = await content(page);
  // The answer speaks of roses, too. One match therefore means that it took the place of the line
  // and wasn't added to it.
  expect(after.match(/Roses/g)).toHaveLength(1);
  expect(after).toContain('<b>sample</b>');
  // The marks by which the editor knows a growing answer mustn't be saved with the note.
  expect(after).not.toMatch(/aiBlockId|aiRequestId/i);
  await call(page, 'execCommand', 'undo');
  expect(await content(page)).toBe(before);
  // Undoing also has to bring the caret back to the end of the line, or the '!' would land
  // elsewhere.
  await page.keyboard.type('!');
  expect(await content(page)).toContain('Roses in a dry garden!');
  expect(log.join('\n')).not.toMatch(/top-secret|Roses in/);
});

test('a note with a recording is the host’s editor, in a frame', async () => {
  const { page } = await open('ai_media/index.html?lang=en');
  await hears(page, 'mediaPageReady');
  await page.evaluate(() =>
    (window as any).MP.execCommand('setupMediaPage', {
      wjurl: '../kordo-framed.html',
      mediaData: {
        contentClass: 'VOICE_NOTE',
        status: { convertStatus: 'FINISHED', polishStatus: 'FINISHED' },
      },
    }),
  );
  // This comes from the editor in the frame, and `VQ` can be used for the note from then on.
  await hears(page, 'ready');
  await openNote(page, '<div>Summary</div>');
  await page.frameLocator('iframe').getByText('Summary').click();
  await page.keyboard.press('End');
  // Who listens writes on: neither the player's buttons nor its slider keep the keys.
  await page.getByRole('button', { name: 'Play' }).click();
  await page.keyboard.type(' of');
  await page.getByRole('slider').click();
  await page.keyboard.type(' it');
  await hears(page, 'contentChanged');
  expect(await content(page)).toContain('Summary of it');

  // The last letters of a title are told before the note goes.
  await page.frameLocator('iframe').locator('vq-noteheader textarea').click();
  // The title grows from 'Note' by 'b', 'oo', 'k' and '2' to 'Notebook2', with the player being
  // used in between.
  await page.keyboard.type('b');
  await page.getByRole('slider').click();
  await page.keyboard.type('oo');
  // The list of speeds is left as it was.
  await page.getByRole('combobox').click();
  await page.keyboard.press('Escape');
  await page.keyboard.type('k');
  for (const _ of ['opened', 'closed']) await page.getByRole('combobox').click();
  // News of the recording leaves the title to be told.
  await page.evaluate(`MP.execCommand('setMediaData', { title: 'Meeting' })`);
  await page.keyboard.type('2');
  // Clearing and reading happen in one script, without a pause. So the last title has to be told
  // while `clear` runs, and not by a timer afterwards.
  expect(
    await page.evaluate(
      `MP.execCommand('clear'); told.findLast(([name]) => name === 'titleChanged')[1].title`,
    ),
  ).toBe('Notebook2');

  // The next note has a frame of its own, as high as it is.
  await page.evaluate(`told.length = 0`);
  await page.locator('iframe').waitFor({ state: 'detached' });
  await page.evaluate(
    `MP.execCommand('setupMediaPage', { wjurl: '../kordo-framed.html', mediaData: { contentClass: 'SIMPLE_NOTE' } })`,
  );
  await hears(page, 'ready');
  await openNote(page, '<div>line</div>'.repeat(99));
  // More than 18 pixels for each of the 99 lines: the frame is as high as its note and doesn't
  // scroll by itself.
  await expect.poll(async () => (await page.locator('iframe').boundingBox())?.height).toBeGreaterThan(1800);

  // The page around the note goes along with the caret.
  await page.frameLocator('iframe').getByText('line').first().click();
  await page.keyboard.press('PageDown');
  const top = await page.evaluate(() => scrollY);
  expect(top).toBeGreaterThan(500);
  await page.keyboard.type('s');
  // At least two lines follow the one with the 's', so the caret went down by about a page and not
  // to the end.
  expect(await content(page)).toMatch(/lines.*line<.*line</s);
  await page.keyboard.press('Control+End');
  await expect.poll(() => page.evaluate(() => scrollY)).toBeGreaterThan(top + 500);
});

test('a recording that the connection didn’t bring plays once that is back', async () => {
  const { page } = await open('ai_media/index.html?lang=en');
  await hears(page, 'mediaPageReady');
  const url = `${origin}/third/ai-resource/ext/play-audio`;
  // Each request for the recording fails until the route is taken away again.
  await page.route(url, route => route.abort());
  await page.evaluate(mediaData => (window as any).MP.execCommand('setupMediaPage', { mediaData }), {
    url,
    contentClass: 'VOICE_NOTE',
  });
  // The player must have met the failure before the connection returns, or the test would only
  // show a plain first start.
  await expect.poll(() => page.evaluate(`document.querySelector('audio')?.error?.code`)).toBeTruthy();
  await page.unroute(url);
  await page.getByRole('button', { name: 'Play' }).click();
  await expect.poll(() => page.evaluate(`document.querySelector('audio').currentTime`)).toBeGreaterThan(0);
});

test('who gives up the assistant’s work on a recording writes, and each recording opens at its note', async () => {
  const { page } = await open('ai_media/index.html?lang=en');
  await page.setViewportSize({ width: 700, height: 900 });
  await hears(page, 'mediaPageReady');
  const show = (id: string) =>
    page.evaluate(
      mediaData =>
        (window as any).MP.execCommand('setupMediaPage', { wjurl: '../kordo-framed.html', mediaData }),
      { id, contentClass: 'VOICE_NOTE', status: { convertStatus: 'FAIL' } },
    );
  await show('first');
  await hears(page, 'ready');
  await openNote(page, '<div>me</div>');
  // Keys lead to what is offered, not into the note behind it.
  const before = await content(page);
  await page.getByRole('tab', { name: 'Transcript' }).focus();
  // From the tab the keys walk through what is offered in place of the failed work. Had one of
  // them reached the note, the content would differ.
  for (const key of ['Tab', 'Tab', 'Enter', 'Tab', 'Enter']) await page.keyboard.press(key);
  expect(await content(page)).toBe(before);
  // Typed before the 'me' of the note. 'Some' shows that the focus has gone into the note, with
  // the caret at its beginning.
  await page.keyboard.type('So');
  expect(await content(page)).toContain('Some');
  // The first recording is left at its transcript. The second mustn't take that over, but open at
  // its note.
  await page.getByRole('tab', { name: 'Transcript' }).click();
  await show('second');
  await page.getByText('Analysis Failed').waitFor();
});

test('far down in the note of a recording one comments where one looks, and comes back from the top', async () => {
  const { page } = await open('ai_media/index.html?lang=en');
  await hears(page, 'mediaPageReady');
  await page.evaluate(
    `MP.execCommand('setupMediaPage', { wjurl: '../kordo-framed.html', mediaData: { contentClass: 'VOICE_NOTE' } })`,
  );
  await hears(page, 'ready');
  // Not done through `openNote`, as this note belongs to a user with a name and has no settings
  // for the assistant.
  await call(page, 'initializeKordo', {
    rte: { locale: 'en' },
    env: { client: 'mac', userDeviceID: 'device' },
    realtime: { url: rooms() },
    user: { userID: '1', formalName: 'Ann', shardID: 's1', authToken: 'SECRET-token' },
  });
  const { guid } = await notes.create({ title: 'Meeting' });
  // Seventy lines above and below keep the word in the middle away from both ends of the page.
  const lines = '<div>line</div>'.repeat(70);
  const link = '<div><a href="https://example.com">site</a></div>';
  const vqml = `<vq-note>${lines}<div>Decided</div>${link}${lines}</vq-note>`;
  await call(page, 'setup', { guid, title: 'Meeting', vqml, editable: true });
  await call(page, 'execCommand', 'convertRte');
  await hears(page, 'rteConvertFinished');

  const frame = page.frameLocator('iframe');
  const word = frame.locator('vq-note').getByText('Decided').last();
  // Playwright measures from the outer window even for what lies in a frame, so 900, the window's
  // height, is the right limit. An element without a box counts as unseen.
  const isSeen = async (place: Locator) => {
    const { y, height } = (await place.boundingBox()) ?? { y: -1, height: 0 };
    return y >= 0 && y + height <= 900;
  };
  // A double click selects the word, and the comment is tied to that selection.
  await word.dblclick({ position: { x: 20, y: 10 } });
  await call(page, 'execCommand', 'triggerThreadEditor', {});
  await expect.poll(() => isSeen(frame.locator('aside textarea'))).toBe(true);
  await page.keyboard.type('Why?');
  await page.keyboard.press('Enter');
  const comment = frame.locator('aside').getByText('Why?');
  await comment.waitFor();
  // One writes on in the note, and looks for the comment later.
  await page.keyboard.press('Enter');
  // The comment and its word are out of step now: the click below has to bring the page back down
  // to the word.
  await page.evaluate(() => scrollTo(0, 0));
  await comment.click();
  await expect.poll(() => isSeen(word)).toBe(true);

  await frame.getByText('site', { exact: true }).click();
  await frame.getByRole('button', { name: 'Copy', exact: true }).click();
  const notice = frame.getByText('Copied successfully');
  await notice.waitFor();
  // The frame is far higher than the window, so a notice placed by the frame's own height could
  // lie out of sight.
  await expect.poll(() => isSeen(notice)).toBe(true);
});

test('far down in the note of a recording the assistant asks where one looks before it closes', async () => {
  const { page } = await open('ai_media/index.html?lang=en');
  await hears(page, 'mediaPageReady');
  await page.evaluate(
    `MP.execCommand('setupMediaPage', { wjurl: '../kordo-framed.html', mediaData: { contentClass: 'VOICE_NOTE' } })`,
  );
  await hears(page, 'ready');
  await openNote(page, `${'<div>line</div>'.repeat(99)}<div>last</div>`);
  const frame = page.frameLocator('iframe');
  await frame.getByText('last').click();
  await call(page, 'execCommand', 'ai');
  const panel = frame.getByRole('dialog');
  await panel.waitFor();
  await page.keyboard.type('Gardens');
  await page.keyboard.press('Enter');
  // The page goes along while the panel grows below the note, and leads back to its beginning.
  await frame.getByText('What makes a good title?').waitFor();
  // How many pixels of the panel lie below the window's edge, negative when there is room to
  // spare. A limit of 2 leaves some play for rounding.
  const hidden = async () => {
    const { y, height } = (await panel.boundingBox())!;
    return y + height - 900;
  };
  await expect.poll(hidden).toBeLessThan(2);
  // The second frame is the note's. It must stay unscrolled, because following the panel is the
  // outer page's task.
  expect(await page.frames()[1].evaluate(() => scrollY)).toBe(0);
  await page.keyboard.press('Escape');
  // The question must lie within the window, though the frame in which it opens reaches far beyond
  // it.
  const { y, height } = (await frame.getByRole('alertdialog').boundingBox())!;
  expect(y).toBeGreaterThan(0);
  expect(y + height).toBeLessThan(900);
});

test('in a low window, too, one sees the answer that one has put into the note of a recording', async () => {
  const { page } = await open('ai_media/index.html?lang=en');
  await page.setViewportSize({ width: 1100, height: 600 });
  await hears(page, 'mediaPageReady');
  await page.evaluate(
    `MP.execCommand('setupMediaPage', { wjurl: '../kordo-framed.html', mediaData: { contentClass: 'VOICE_NOTE' } })`,
  );
  await hears(page, 'ready');
  await openNote(page, `${'<div>line</div>'.repeat(10)}<div>middle</div>${'<div>line</div>'.repeat(60)}`);
  const frame = page.frameLocator('iframe');
  await frame.getByText('middle').click();
  // This button belongs to the outer page, while the panel that it leads to opens in the frame.
  await page.getByRole('button', { name: 'AI Assistant' }).click();
  await page.getByText('Ask AI to write').click();
  await frame.getByRole('dialog').waitFor();
  await page.keyboard.type('Gardens');
  await page.keyboard.press('Enter');
  await frame.getByRole('button', { name: 'Save', exact: true }).click();
  await frame.getByRole('dialog').waitFor({ state: 'detached' });
  // The frame grows after its note.
  await page.evaluate(() => new Promise(resolve => setTimeout(resolve, 300)));
  const { y } = (await frame.locator('vq-note').getByText('Draft').boundingBox())!;
  expect(y).toBeGreaterThan(0);
  expect(y).toBeLessThan(600);
});

test('an assistant that is switched on later opens, and inserts at once', async () => {
  const { page } = await open('kordo-mac.html');
  await openNote(page, '<div>Roses</div>', false);
  await call(page, 'execCommand', 'aiConfig', { helpMeWriteEnabled: true });
  await page.getByText('Roses').click();
  // Inserting, undoing and reading run in one script, so the insertion has to be complete when the
  // command returns. If a command gave nothing back, the chain would end there and `after` would
  // differ from `before`.
  const [before, after] = await page.evaluate<string[]>(`[
    VQ.queryCommandValue('content'),
    VQ.execCommand('aiInsertResult', { content: { blockList: [{ safeMessageText: '~~~js\\ncode\\n~~~' }] } }) &&
      VQ.execCommand('undo') && VQ.queryCommandValue('content'),
  ]`);
  expect(after).toBe(before);
  const saved = await page.evaluate(`
    VQ.execCommand('aiInsertResult', { content: { blockList: [{ safeMessageText: '**kept**' }] } });
    VQ.queryCommandValue('content')`);
  expect(saved).toContain('<b>kept</b>');
  // What was inserted stays selected, hence the menu for a selection, and hence 'kept' as the
  // context below.
  expect(await call(page, 'execCommand', 'aiMenu')).toBe('aiSelectedContentMenu');
  await page.getByRole('menuitem', { name: 'Make shorter' }).waitFor();
  expect(await call(page, 'execCommand', 'aiRequestParams', {})).toBe('{"context":"kept"}');

  // Somebody else writes above the line. The panel goes along, and a press on the title ends it.
  const topOf = async (place: Locator) => (await place.boundingBox())!.y;
  // How far the panel is below the line. The line itself moves, so comparing the panel's place
  // alone would say nothing.
  const distance = async () =>
    Math.round((await topOf(page.getByRole('dialog'))) - (await topOf(page.getByText('kept').first())));
  const apart = await distance();
  await page.evaluate(`{
    const { view } = VQ.getEditor();
    view.dispatch(view.state.tr.insert(0, view.state.schema.nodes.p.create()));
  }`);
  // The empty paragraph pushes the line down. The panel follows when the distance is the same as
  // before.
  await expect.poll(distance).toBe(apart);
  await page.locator('vq-noteheader textarea').click();
  await page.keyboard.type('book');
  // No question comes up here, since the panel holds no answer that could be lost.
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0);
  expect(await page.locator('vq-noteheader textarea').inputValue()).toBe('Notebook');
});

test('who closes the assistant keeps the line, though the app has pasted into its prompt', async () => {
  const { page } = await open('kordo-mac.html');
  await openNote(page, '<div>Roses are red</div>');
  await page.getByText('Roses').click();
  await page.keyboard.press('End');
  await call(page, 'execCommand', 'ai');
  const panel = page.getByRole('dialog');
  await panel.waitFor();
  // The app's paste goes to where the focus is, the panel's prompt. It is emptied again so that
  // Escape closes the panel without asking.
  await call(page, 'execCommand', 'paste', { values: [{ type: 'text/plain', value: 'more' }] });
  await panel.getByRole('textbox').fill('');
  await page.keyboard.press('Escape');
  await panel.waitFor({ state: 'detached' });
  // Lands behind 'red' only if closing has put the caret back where it was before the panel
  // opened.
  await page.keyboard.type('!');
  expect(await content(page)).toContain('Roses are red!');

  // So does an answer that is all code, or a table. Below one that is a rule one writes on.
  for (const safeMessageText of ['ruled\n\n---', '~~~js\ncode\n~~~', '| a | b |\n| - | - |\n| c | d |']) {
    await call(page, 'execCommand', 'aiInsertResult', { content: { blockList: [{ safeMessageText }] } });
    await page.keyboard.type('?');
  }
  // The '?' follows each answer at its end: in a new line below the rule, within the code, and in
  // the table's last cell.
  expect(await content(page)).toMatch(/ruled<.*<hr[^>]*>.*>\?<.*>code\?<.*>a<.*>d\?</s);

  // What it wrote can be formatted, and made a list, as it stands selected.
  await call(page, 'execCommand', 'aiInsertResult', {
    content: { blockList: [{ safeMessageText: 'first\n\nsecond' }] },
  });
  // The inserted paragraphs are both still selected, so both become bold and both become items of
  // the list.
  await page.keyboard.press('Control+b');
  await call(page, 'execCommand', 'insertunorderedlist');
  expect(await content(page)).toMatch(/<li[^>]*><p[^>]*><b>first<.*<li[^>]*><p[^>]*><b>second</s);

  // Behind a list's last item, too, one writes on at the end.
  await call(page, 'execCommand', 'aiInsertResult', {
    content: { blockList: [{ safeMessageText: 'third' }] },
  });
  await page.keyboard.type('!');
  expect(await content(page)).toContain('third!');

  // An arrow goes to its end, and not into the next line.
  await page.getByText('Roses').click();
  for (const safeMessageText of ['fourth', 'fifth\n\n~~~\nsixth\n~~~', '~~~\nseventh\n~~~']) {
    await call(page, 'execCommand', 'aiInsertResult', { content: { blockList: [{ safeMessageText }] } });
    await page.keyboard.press('ArrowRight');
    await page.keyboard.type('!');
  }
  // The arrow drops the selection and stops at its end. In the second answer this is the code, so
  // 'sixth' gets the mark and 'fifth' doesn't.
  expect(await content(page)).toMatch(/fourth!.*fifth.*sixth!.*seventh!/s);
});

test('the page goes along with an answer below a long note', async () => {
  const { page } = await open('kordo-mac.html');
  await openNote(page, `${'<div>line</div>'.repeat(60)}<div>last</div>`);
  await page.getByText('last').click();
  await call(page, 'execCommand', 'ai');
  const panel = page.getByRole('dialog');
  await panel.waitFor();
  await page.keyboard.type('Gardens');
  await page.keyboard.press('Enter');
  await page.getByText('What makes a good title?').waitFor();
  // As in the note of a recording, the part of the panel below the window, but here the editor's
  // own page has to scroll.
  const hidden = async () => {
    const { y, height } = (await panel.boundingBox())!;
    return y + height - 900;
  };
  await expect.poll(hidden).toBeLessThan(2);
});

test('on a narrow tablet all that the assistant offers is in sight, also above the keyboard', async () => {
  const { page } = await open('kordo-ios.html', {
    ...{ viewport: { width: 375, height: 760 }, isMobile: true, hasTouch: true },
    userAgent: 'Mozilla/5.0 (iPad; CPU OS 17_0 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko)',
  });
  await openNote(page, `${'<div>line</div>'.repeat(40)}<div>last</div>`, true, 'ios');
  await page.getByText('last').tap();
  await call(page, 'execCommand', 'ai');
  const entry = (name: string) => page.getByRole('menuitem', { name });
  await entry('Change tone').waitFor();
  // Takes 330 pixels from the height, as a keyboard on the screen does, while the menu is already
  // open.
  await page.setViewportSize({ width: 375, height: 430 });
  // Checks the width as well, because submenus that open sideways could leave a window of 375
  // pixels.
  const isSeen = async (place: Locator) => {
    const { x, y, width, height } = (await place.boundingBox())!;
    return x >= 0 && x + width <= 375 && y >= 0 && y + height <= 430;
  };
  await expect.poll(() => isSeen(entry('Summarize'))).toBe(true);
  await entry('Change tone').tap();
  await expect.poll(() => isSeen(entry('Friendly'))).toBe(true);
  await entry('Friendly').tap();
  await page.getByRole('button', { name: 'Adjust' }).tap();
  await entry('Translate').tap();
  await expect.poll(() => isSeen(entry('French'))).toBe(true);
});

test.each([
  ['a note', false],
  ['a shared note', true],
])(
  'in %s, an answer that the app asks for grows in the empty line at the caret, and one step takes it out',
  async (_, isShared) => {
    const { page } = await open('kordo-mac.html');
    await openNote(page, '<div>Above</div><div><br/></div><div>Below</div>');
    if (isShared) {
      await call(page, 'execCommand', 'convertRte');
      await hears(page, 'rteConvertFinished');
    }
    const undo = () => call(page, 'execCommand', 'undo');
    // The first 15 positions of the document with '|' between blocks. This is short, but shows a
    // line too many or too few around the caret.
    const text = () => page.evaluate(`VQ.getEditor().view.state.doc.textBetween(0, 15, '|')`);
    await page.getByText('Above').last().click();
    await page.keyboard.type('!');
    // Leads from the end of the first line into the empty one, where the answer is to grow.
    await page.keyboard.press('ArrowDown');
    const asked = await text();
    // Kept as a list, so that it can be spread into `call` and also written into a script as JSON.
    const request = ['aiRequest', { description: { input: 'Roses' } }] as const;
    await call(page, 'execCommand', ...request);
    await hears(page, 'aiStatusChange');
    const answered = await content(page);
    expect(answered).toMatch(/Above!.*Roses.*Below/s);
    await undo();
    expect(await text()).toBe(asked);
    // Redoing has to bring back the very same content, not only the same words.
    await call(page, 'execCommand', 'redo');
    expect(await content(page)).toBe(answered);

    // So it is while it grows, and before its first words, be the line an empty one, its own, or its own above an empty one.
    await undo();
    // The gateway's own answer begins with a heading.
    for (const answer of [undefined, answerOf('Roses '.repeat(99))]) {
      if (answer)
        await page.route('**/text-completion-stream-v2', route => route.fulfill(answer), { times: 1 });
      await page.evaluate(`told.length = 0`);
      await call(page, 'execCommand', ...request);
      await page.locator('vq-note').getByText('Roses').last().waitFor();
      // The first words are there and the end hasn't been told yet. What still arrives after this
      // mustn't be written into the note.
      await undo();
      await hears(page, 'aiStatusChange');
      expect(await text()).toBe(asked);
    }
    for (const line of ['', 'Below', 'Above']) {
      if (line) await page.getByText(line).last().click();
      // Request and undo share one script, so no word of the answer can come between them. The
      // first round leaves the caret in the empty line, the others click on the line they name.
      await page.evaluate(`{
        told.length = 0;
        VQ.execCommand(...${JSON.stringify(request)});
        VQ.execCommand('undo');
      }`);
      await hears(page, 'aiStatusChange');
      expect(await text()).toBe(asked);
    }

    // The notice of a refusal gives way to the next answer, also after it was taken away and came back.
    await page.route('**/text-completion-stream-v2', route => route.fulfill(response(6403)), { times: 1 });
    // Forgets what was told before, so that the wait is for the end of this very answer.
    const answerTo = async (...command: readonly unknown[]) => {
      await page.evaluate(`told.length = 0`);
      await call(page, 'execCommand', ...command);
      await hears(page, 'aiStatusChange');
    };
    await answerTo(...request);
    await undo();
    await call(page, 'execCommand', 'redo');
    expect(await content(page)).toContain('re-enter it');
    await answerTo('aiContinue');
    // The part in front rules out the notice anywhere in the note, also across line breaks, before
    // it looks for the answer.
    expect(await content(page)).toMatch(/^(?!.*re-enter it).*Roses/s);

    // Who brings an answer back from elsewhere, and writes on, keeps it.
    const answer = { blockList: [{ safeMessageText: 'kept' }] };
    await call(page, 'execCommand', 'aiInsertResult', { content: answer });
    await undo();
    // Moves the caret away, so that only the redo can bring it back to the answer.
    await page.getByText('Above').last().click();
    await call(page, 'execCommand', 'redo');
    await page.keyboard.type('!');
    expect(await content(page)).toContain('kept!');
  },
);

test('who taps elsewhere while an answer grows writes there', async () => {
  const { page } = await open('kordo-mac.html');
  await openNote(page, '<div>Above</div><div>Below</div>');
  await page.getByText('Below').click();
  await call(page, 'execCommand', 'aiRequest', { description: { input: 'Roses' } });
  await page.locator('vq-note').getByText('Roses').waitFor();
  // The assistant's panel would take the answer from the app.
  expect(await call(page, 'execCommand', 'ai')).toBe('false');
  // The web view moves the caret, and the answer grows before it tells the page so.
  await page.evaluate(`{
    const { view } = VQ.getEditor();
    const writer = view.AIHelper;
    const grow = writer.appendAIBlockToView;
    writer.appendAIBlockToView = task => {
      delete writer.appendAIBlockToView;
      const { node, offset } = view.domAtPos(6);
      getSelection().collapse(node, offset);
      grow.call(writer, task);
    };
  }`);
  // Position 6 is behind the last letter of 'Above'. The selection is set there just before one
  // piece of the answer is written, and deleting the replaced method lets later pieces go the
  // usual way.
  await hears(page, 'aiStatusChange');
  await page.keyboard.type('!');
  expect(await content(page)).toContain('Above!');
});

test('on a phone one sees an answer grow amid a long note, reads elsewhere meanwhile, and writes on in it', async () => {
  const { page } = await open('kordo-android.html', {
    ...{ viewport: { width: 390, height: 430 }, isMobile: true, hasTouch: true },
    userAgent: androidPhone,
  });
  const lines = '<div>line</div>'.repeat(25);
  await openNote(page, `${lines}<div>asked</div>${lines}`, true, 'android');
  // The route below reads this when a request comes, so a new value counts from the next answer
  // on.
  let text = 'on and '.repeat(40);
  await page.route('**/text-completion-stream-v2', route => route.fulfill(answerOf(text)));
  const answer = page.getByText('on and');
  // Taps the line again each time, as the caret may be elsewhere by then, and returns while the
  // answer may still be growing.
  const ask = async () => {
    await page.getByText('asked').tap();
    await page.evaluate(`told.length = 0`);
    await call(page, 'execCommand', 'aiRequest', { description: { input: 'Roses' } });
    await answer.waitFor();
  };
  // Keyboards open each word that the caret comes to.
  await page.evaluate(() => {
    const { dom } = (window as any).VQ.getEditor().view;
    document.onselectionchange = () =>
      dom.dispatchEvent(new CompositionEvent('compositionstart', { bubbles: true }));
  });
  await ask();
  await hears(page, 'aiStatusChange');
  await page.evaluate(() => {
    document.onselectionchange = null;
  });
  const { y, height } = (await answer.boundingBox())!;
  // The window is 430 pixels high, so the answer ends in its lower part and is still in sight, but
  // for a pixel or two.
  expect(y + height).toBeGreaterThan(300);
  expect(y + height).toBeLessThan(432);

  await call(page, 'execCommand', 'undo');
  await ask();
  // Scrolled away while the answer grows. The page must stay at the top and not follow the caret
  // any longer.
  await page.evaluate(() => scrollTo(0, 0));
  await hears(page, 'aiStatusChange');
  expect(await page.evaluate(() => scrollY)).toBe(0);

  // Keyboards repeat the letters of a word whose line changes while they compose it, also in code.
  const keyboard = await page.context().newCDPSession(page);
  for (const start of ['', '~~~\n']) {
    await call(page, 'execCommand', 'undo');
    text = `${start}${'on and '.repeat(40)}`;
    await ask();
    // The keyboard composes the word letter by letter while the answer grows around it, and then
    // settles it with the whole word.
    for (const word of ['w', 'wh', 'why']) await composeWord(keyboard, word);
    await keyboard.send('Input.insertText', { text: 'why' });
    await hears(page, 'aiStatusChange');
    // 'why' stands once, right behind the answer's last word. Repeated letters, as in 'wwhwhy',
    // wouldn't match.
    expect(await content(page)).toMatch(/and ?why\s*</);
    await call(page, 'execCommand', 'undo');
  }
});
