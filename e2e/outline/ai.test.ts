/*
 * Tests the outline's AI dialog in a browser whose https requests and event streams the tests
 * answer themselves. `open` loads a page, routes its requests to canned JSON, puts its own
 * `EventSource` in place and only then hands the note over, so nothing the note starts can slip
 * past. A test then opens the dialog, writes a prompt or edits the note, and calls `answer` to
 * push one finished message into the first stream. What counts is the tree that comes out, as
 * `shape` prints it: children in parentheses, siblings parted by spaces. One browser serves all
 * tests, and their pages are closed after each.
 */
import type { Browser } from 'playwright';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { launch } from '../browser';
import { closePages, node, OutlinePage, root, vqmlOf } from './outlinePage';

let browser: Browser;
beforeAll(async () => {
  browser = await launch();
});
afterEach(() => closePages(browser));
afterAll(() => browser.close());

interface Stream {
  isClosed?: boolean;
  onmessage?: (event: { data: string }) => void;
}
/**
 * The page's window gets a `streams` array that TypeScript knows nothing of, so code that runs in
 * the page casts to this.
 */
type WithStreams = { streams: Stream[] };

const withAI = { aiConfig: { helpMeWriteEnabled: true, clientEnabled: true } };

/** The services answer by the end of their path, and the test writes the streams. */
async function open(platform: string, answers: Record<string, object> = {}) {
  // `load` comes without a note. The routes and the `EventSource` below have to stand before
  // `setup`, or the first requests would go out to the network.
  const outline = await OutlinePage.load(browser, platform);
  const asked: string[] = [];
  await outline.page.route(/^https:/, route => {
    const { origin, pathname } = new URL(route.request().url());
    // The query is dropped, so a test can compare plain addresses whatever parameters were sent.
    asked.push(origin + pathname);
    // Requests with credentials may not be answered with a wildcard origin, so the header names
    // the literal origin `null`, which a browser sends for a page without an origin of its own.
    const headers = { 'access-control-allow-origin': 'null', 'access-control-allow-credentials': 'true' };
    // Only the last segment of the path picks the answer: a path that ends in `/v1/status` gets
    // `answers.status`. A request without an entry gets an empty object and still succeeds.
    return route.fulfill({ headers, json: answers[pathname.split('/').at(-1)!] ?? {} });
  });
  await outline.page.evaluate(() => {
    const streams: Stream[] = [];
    // The class is declared inside the callback because Playwright sends the callback's source to
    // the page, where nothing from the test's own scope exists.
    class EventSource implements Stream {
      isClosed = false;
      constructor() {
        streams.push(this);
      }
      close() {
        this.isClosed = true;
      }
    }
    // `streams` is put on the window together with the class, so that later `evaluate` calls find
    // the streams which the page has opened since.
    Object.assign(window, { streams, EventSource });
  });
  await outline.setup(root(node('a')), platform, withAI);
  // An empty list has length 0, which is falsy, so this waits until the page has constructed its
  // first stream.
  const streamOpens = () =>
    outline.page.waitForFunction(() => (window as unknown as WithStreams).streams.length);
  const answer = async (text: string) => {
    await streamOpens();
    // The message is passed as an argument, as the callback cannot close over it in the page. It
    // carries the whole text with `stop`, so one message is a complete answer.
    const data = JSON.stringify({
      event: 'CONTENT',
      status: { code: 8200 },
      data: { text, finish_reason: 'stop' },
    });
    await outline.page.evaluate(
      sent => (window as unknown as WithStreams).streams[0].onmessage?.({ data: sent }),
      data,
    );
  };
  return { outline, page: outline.page, asked, answer, streamOpens };
}

test("the host pastes a prompt, and the answer's words all become nodes", async () => {
  const { outline, page, answer } = await open('mac');
  await outline.write('a');
  await page.click('#outline-toolbar #AI');
  await page.click('#AI-Modal textarea');
  // 70 times three letters make 210 characters, and the counter must then read 200/200: a paste by
  // the host is cut at the limit as well.
  await outline.exec('paste', { type: 'plain', value: 'tea'.repeat(70) });
  await page.getByText('200/200').waitFor();
  await page.getByLabel('send').click();
  // The bold run and the plain one after it belong to the same item, so they must join into one
  // name, with the nested item as its child.
  await answer('<ul><li><b>Plan</b>: buy tea<ul><li>green</li></ul></li></ul>');
  await page.getByText('Insert').click();
  expect(await outline.shape()).toBe('Root(a(Plan: buy tea(green)))');
});

test.each(['outline', 'mindmap'])('the host cuts words of the prompt, and no node (%s)', async view => {
  const { outline, page } = await open('mac');
  if (view === 'outline') await outline.write('a');
  else {
    await outline.switchTo(view);
    await outline.exec('navigateto', 'a');
  }
  // Each view has a button of its own for the dialog, and the selector takes the one of the view
  // that is shown.
  await page.locator('#outline-toolbar #AI, .toolbar__node-ai').click();
  const prompt = page.locator('#AI-Modal textarea');
  await prompt.click();
  // The selection covers the last word only. Copy and cut from the host must then work on `tea` in
  // the prompt and leave `green ` there, while the node `a` keeps its name.
  await outline.press('"green tea"', 'Control+Shift+ArrowLeft');
  expect(await outline.query('copy')).toContain('"plain":"tea"');
  await outline.exec('cut');
  expect(await prompt.inputValue()).toBe('green ');
  expect(await outline.shape()).toBe('Root(a)');
});

test('a text stays open while the answer to it comes', async () => {
  const { outline, page, answer } = await open('mac');
  await outline.write('a', 'Control+a');
  await page.click('[name="SelectedMenuContainer"] #AI');
  // Writing goes on before and after the answer. Both pieces must end up in the name, and the
  // answer becomes a child instead of replacing the text.
  await outline.press('End', '" one"');
  await answer('<ul><li>Plan</li></ul>');
  await outline.press('" two"');
  expect(await outline.shape()).toBe('Root(a one two(Plan))');
});

test.each(['outline', 'mindmap'])(
  'a newer tree from the host leaves the prompt and its answer (%s)',
  async view => {
    const { outline, page, answer } = await open('mac');
    // The host's tree keeps `a` and adds or renames `b`, so a test can tell from the name of `b`
    // which tree arrived last.
    const send = (name: string) =>
      outline.exec('content', JSON.stringify({ content: vqmlOf(root(node('a'), node('b', { name }))) }));
    if (view === 'outline') await outline.write('a');
    else {
      await outline.switchTo(view);
      await outline.exec('navigateto', 'a');
    }
    await page.locator('#outline-toolbar #AI, .toolbar__node-ai').click();
    await page.click('#AI-Modal textarea');
    await outline.press('"tea"');
    await send('theirs');
    await outline.press('"pot"');
    expect(await page.locator('#AI-Modal textarea').inputValue()).toBe('teapot');
    await page.getByLabel('send').click();
    // This tree comes between the question and its answer. `Plan` must still go below `a`, next to
    // a `b` that is now called `more`.
    await send('more');
    await answer('<ul><li>Plan</li></ul>');
    await page.locator('#AI-Modal').getByText('Insert').click();
    expect(await outline.shape()).toBe('Root(a(Plan) more)');
  },
);

test('the dialog is dragged by its frame, within the window, and leaves with its view', async () => {
  const { outline, page } = await open('mac');
  await page.click('#outline-toolbar #AI', { force: true });
  const { x, y } = (await page.locator('#AI-Modal').boundingBox())!;
  // The press is 200 to the right of the dialog's corner and 8 below it. Following the pointer to
  // 0, 0 would put the corner at -200, -8, so ending at 0, 0 shows that the window's edge holds
  // it.
  await page.mouse.move(x + 200, y + 8);
  await page.mouse.down();
  await page.mouse.move(0, 0, { steps: 4 });
  await page.mouse.up();
  expect(await page.locator('#AI-Modal').boundingBox()).toMatchObject({ x: 0, y: 0 });
  await outline.switchTo('mindmap');
  expect(await page.locator('#AI-Modal').count()).toBe(0);
});

test('an answer for one note never reaches the next', async () => {
  const { outline, page, answer, streamOpens } = await open('mac');
  await outline.write('1', 'Control+a');
  await page.click('[name="SelectedMenuContainer"] #AI');
  // The stream has to be open before the next note is set up, otherwise there would be no late
  // answer to deliver.
  await streamOpens();
  await outline.setup(root(node('next')), 'mac', withAI);
  await outline.write('1');
  // `close` here only sets a flag, so the message still reaches a handler that is left on the
  // stream. The tree and the flag are therefore both checked.
  await answer('<ol><li>late</li></ol>');
  expect(await outline.shape()).toBe('Root(next)');
  expect(await page.evaluate(() => (window as unknown as WithStreams).streams[0].isClosed)).toBe(true);
});

test("the host's switch turns the AI off, also for the next view", async () => {
  const { outline, page } = await open('mac');
  await outline.exec('aiClientEnable', { clientEnabled: false });
  // The second pass runs after both views have been drawn anew, which shows that the switch
  // outlives the view it was thrown in.
  for (const _ of ['now', 'after a switch']) {
    await page.click('#outline-toolbar #AI', { force: true });
    await outline.told('aiClientDisabled');
    await outline.switchTo('mindmap');
    await outline.switchTo('outline');
  }
});

test('the services have hosts, and a phone number is asked for once', async () => {
  const { outline, page, asked } = await open('zentova', {
    'QZFrontEnd.AI': { showAI: '1' },
    status: { status: { code: 200 }, data: { status: 10 } },
    'BindPhoneNumberJSON.action': { success: true },
  });
  await outline.write('a');
  await page.click('#outline-toolbar #AI');
  await page.getByRole('checkbox').check();
  await page.getByText('立即体验').click();
  await page.getByPlaceholder('请输入手机号').fill('13812345678');
  await page.getByPlaceholder('请输入短信验证码').fill('1234');
  await page.getByRole('button', { name: '绑定手机号' }).click();
  await page.getByLabel('Cancel').click();
  // The dialog is opened a second time, and `Tips` must show now where the form for the phone
  // number stood before.
  await page.click('#outline-toolbar #AI');
  await page.getByText('Tips').waitFor();
  // A `Set` keeps the order of first insertion, so this checks the order in which the services
  // were first asked, while repeated requests do not matter.
  expect([...new Set(asked)]).toEqual([
    'https://config.corvanta.example/configfiles/json/com.morvelin.web/default/QZFrontEnd.AI',
    'https://app.corvanta.example/third/ai-registration/v1/status',
    'https://app.corvanta.example/BindPhoneNumberJSON.action',
  ]);
});

test('who writes to the assistant goes on there when a newer tree comes, or the host takes a snapshot', async () => {
  const { outline, page } = await open('mac');
  await outline.write('a');
  await page.click('#outline-toolbar #AI');
  await page.click('#AI-Modal textarea');
  await outline.press('"one "');
  const newer = root(node('a', { name: 'theirs' }));
  await outline.exec('content', JSON.stringify({ content: vqmlOf(newer) }));
  await outline.press('"two "');
  for (const command of ['snapshotStart', 'snapshotFinish']) await outline.exec(command);
  await outline.press('"three"');
  expect(await page.inputValue('#AI-Modal textarea')).toBe('one two three');
  expect(await outline.shape()).toBe('Root(theirs)');
});

test('who closes the assistant, or presses below the rows, writes on where they were', async () => {
  const { outline, page } = await open('mac');
  // The caret stands before `b`. Each closing is followed by a `1`, which makes `a 11b`; the press
  // below adds the `2`, Enter splits there, and the `3` opens the second row: `a 112` and `3b`.
  await outline.write('a', '" b"', 'ArrowLeft');
  for (const close of ['Cancel', 'Escape']) {
    await page.click('#outline-toolbar #AI');
    await page.click('#AI-Modal textarea');
    if (close === 'Cancel') await page.locator('#AI-Modal').getByLabel(close).click();
    else await page.keyboard.press(close);
    await outline.press('"1"');
  }
  await page.click('.outline__bottom-bar span');
  await outline.press('"2"', 'Enter', '"3"');
  expect(await outline.shape()).toBe('Root(a 112 3b)');
});

test('who turns from the assistant to another row writes there', async () => {
  const { outline, page } = await open('mac');
  await outline.write('a');
  await page.click('#outline-toolbar #AI');
  await page.click('#AI-Modal textarea');
  await outline.press('"tea"');
  await outline.row('1', '.outline__node-content').click();
  await outline.press('"!"');
  expect([await page.inputValue('#AI-Modal textarea'), await outline.shape()]).toEqual(['tea', 'Root!(a)']);
});
