/*
 * Runs the editor's commands by name and checks both what they answer and what they do to the
 * note, from search and letter case to links, export, templates and comments. `opened` brings a
 * page to the point where it holds a note, and `ask` fetches a command's value and parses it. The
 * note may still be drawing by then, so tests wait for an element or poll before they rely on the
 * layout. One browser serves all tests, and pages that a test leaves open go when it is closed at
 * the end.
 */
import type { Browser } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { EditorPage, launch } from './editorPage.ts';

let browser: Browser;

beforeAll(async () => {
  browser = await launch();
});
afterAll(() => browser.close());

async function opened(client: string, blocks: string): Promise<EditorPage> {
  const editor = await EditorPage.open(browser, client);
  await editor.initialize();
  await editor.setup(`<vq-note>${blocks}</vq-note>`);
  return editor;
}

/**
 * Only for commands whose value is a JSON string; anything else makes the parse throw. Asking can
 * also act on the note: a search marks its matches in it.
 */
const ask = async (editor: EditorPage, name: string, value?: unknown) =>
  JSON.parse(await editor.call('queryCommandValue', name, value));

const meta = JSON.stringify({ lang: 'JavaScript', title: '' }).replaceAll('"', '&quot;');
const code = (text: string) => `<div style="--vq-codeblock:true; --vq-meta:${meta};">${text}</div>`;
/**
 * Two hundred lines push whatever follows them far below the window, so it isn't on screen when
 * the note opens.
 */
const farDown = '<div>Line</div>'.repeat(200);

test('a search finds words at the edges of blocks, in all of a long code and in foreign blocks', async () => {
  const lines = Array.from({ length: 400 }, (_, i) => (i % 100 === 99 ? 'let dog;' : 'let a;'));
  const editor = await opened(
    'win',
    `<div>first cat</div><div>dog here</div>${code(lines.join('\n'))}<div><svg><text>a dog</text></svg></div>`,
  );
  await editor.page.locator('.cm-editor .cm-line').first().waitFor();
  const { count, items } = await ask(editor, 'search', { value: 'dog', noteSearchMatching: true });
  expect(count).toBe(6);
  const tops = items.map(([{ top }]: [{ top: number }]) => top);
  // Dropping duplicates and sorting must change nothing, so each match has a top of its own and
  // they come in the order of the note. That includes matches in code lines that aren't drawn.
  expect(tops).toEqual([...new Set<number>(tops)].sort((a, b) => a - b));
  await ask(editor, 'search', { value: '' });
  expect(await editor.page.locator('.search-match').count()).toBe(0);
});

test('the search dialog goes to words in code that was never on screen, and to far lines of it', async () => {
  const lines = Array.from({ length: 400 }, (_, i) =>
    i % 200 === 150 ? `${'let a; '.repeat(60)}dog` : 'let a;',
  );
  const editor = await opened('web', `${farDown}${code(lines.join('\n'))}${farDown}`);
  const { page } = editor;
  await page.setViewportSize({ width: 1400, height: 800 });
  await page.locator('[data-cmd=searchAndReplace]').click();
  const dialog = page.getByRole('search');
  await dialog.getByRole('textbox').fill('dog');
  // The third round expects the first place again: Next wraps around after the last match.
  for (const place of ['1/2', '2/2', '1/2']) {
    await expect.poll(() => dialog.locator('output').innerText()).toBe(place);
    // Being in the document isn't enough. The element at the centre of the mark must belong to the
    // mark, which fails when it is scrolled out, covered or absent.
    const isSeen = () =>
      page.evaluate(() => {
        const mark = document.querySelector('.cm-line .current-match');
        const { left, top, width, height } = mark?.getBoundingClientRect() ?? new DOMRect();
        return !!mark?.contains(document.elementFromPoint(left + width / 2, top + height / 2));
      });
    await expect.poll(isSeen).toBe(true);
    await dialog.getByRole('button', { name: 'Next' }).click();
  }
});

test('the rectangle of a match is where it shows, at any zoom; a read-only note is not replaced in', async () => {
  const editor = await opened('win', '<div>one two three</div>');
  await editor.call('execCommand', 'zoomscale', '1.5');
  await editor.page.getByText('150%').waitFor();
  // Compares the left edge that the command reports with where the browser paints the mark. Each
  // poll searches anew, since the zoom may still be moving the text.
  const distance = async () => {
    const { items } = await ask(editor, 'search', { value: 'three' });
    return Math.abs(items[0][0].left - (await editor.page.locator('.search-match').boundingBox())!.x);
  };
  await expect.poll(distance).toBeLessThan(2);
  await editor.call('execCommand', 'active', false);
  // The refusal comes back as the string `'false'`, not as a boolean, and the text must be
  // unchanged.
  expect(await editor.call('execCommand', 'replace', { keyword: 'one', target: '1' })).toBe('false');
  expect(await editor.content()).toContain('one two');
});

test('who changes the case of the word around the caret writes on in it; a chosen word is written over', async () => {
  const editor = await opened('win', '<div>one two</div>');
  // Positions count from 1 at the start of the text, so `two` spans 5 to 8. A caret at 6 stands
  // after the `t`: the word becomes `TWO`, and `x` goes in after the `T`. With 5 to 8 selected,
  // `x` replaces the word.
  for (const [from, to, expected] of [
    [6, 6, 'one TxWO'],
    [5, 8, 'one x'],
  ]) {
    await editor.setup('<vq-note><div>one two</div></vq-note>', { guid: expected });
    await editor.call('execCommand', 'selection', { anchor: from, head: to, type: 'text', focus: true });
    await editor.call('execCommand', 'uppercase');
    await editor.page.keyboard.press('x');
    await expect.poll(() => editor.content()).toContain(`>${expected}<`);
  }
});

test('a link, a lock and a copied format take the words of a task whose line is selected', async () => {
  const task = '<div><vq-todo checked="true"/>read this</div>';
  const editor = await opened('mac', `<div><b>bold</b></div>${task}`);
  const { page } = editor;
  await page.getByText('bold').dblclick();
  await editor.call('execCommand', 'formatpainter', 'onetimeformat');
  const select = () => page.getByText('read this').click({ clickCount: 3 });
  // This one selection serves all that follows: it receives the copied bold, it must allow the
  // lock, and its words fill the link.
  await select();
  await expect.poll(() => editor.content()).toContain('<b>read this</b>');

  expect(await editor.call('queryCommandEnabled', 'crypt')).toBe(true);
  await editor.call('execCommand', 'createlink');
  const form = page.getByRole('form', { name: 'Add a link' });
  await form.getByLabel('Text').fill('read that');
  await form.getByLabel('Link').fill('a.test');
  await page.keyboard.press('Enter');
  await expect
    .poll(() => editor.content())
    .toMatch(/<vq-todo checked="true" \/><a href="http:\/\/a.test"[^>]*>read that</);
});

test('what has never been on screen is exported as the rest', async () => {
  const editor = await opened(
    'mac',
    `${farDown}${code('let a;')}<div><svg><text>drawn</text></svg></div><div><br/></div>`,
  );
  await editor.call('execCommand', 'setselectionatend');
  await editor.call('execCommand', 'mathblock', { type: 'insert', latex: 'e^x' });
  // Loading the saved content again makes the export start from markup, formula included, rather
  // than from what the insertion has drawn.
  await editor.setup(await editor.content());
  const presented = async () => (await ask(editor, 'presentation')).data;
  await expect.poll(presented).toContain('<span style="color:#770088">let</span>');
  // The drawing must come before the formula, as in the note.
  expect(await presented()).toMatch(/drawn.*e\^x/);
  expect((await ask(editor, 'exportWord')).parts['word/document.xml']).toContain('770088');
});

test('no card is made of an address that runs', async () => {
  const editor = await opened('mac', '<div><br/></div>');
  const address = 'javascript:alert(1)';
  // Each of these commands takes an address by a different way. The exports are then searched as
  // whole strings, so the address would be found in whichever field it ended up.
  await editor.call('execCommand', 'bookmark', { type: 'insert', url: address });
  await editor.call('execCommand', 'baidumap', { baiduLink: address });
  await editor.call('execCommand', 'insertBaiduPanContent', [{ name: 'a', path: address }]);
  await editor.call('execCommand', 'updateWemeetBlock', { type: 'insert', guid: 'm', meetingLink: address });
  for (const name of ['presentation', 'exportWord'])
    expect(JSON.stringify(await ask(editor, name))).not.toContain('javascript:');
});

test("a phone's video popover takes an address", async () => {
  const editor = await opened('android', '<div><br/></div>');
  // Requests to the outside are aborted, so the test needs no network; only the address written
  // into the note counts. The video's id is taken from the path and put into the player's query.
  await editor.page.route('https://**', route => route.abort());
  await editor.call('execCommand', 'onlinevideo');
  await editor.page.getByRole('dialog').getByRole('textbox').fill('https://www.bilibili.com/video/BV1x');
  await editor.page.keyboard.press('Enter');
  await expect.poll(() => editor.content()).toContain('player.html?bvid=BV1x');
});

test.each([
  ['a note', {}],
  ['a real-time note', { realtime: { convertToRTE: true } }],
])('an applied template is undone in one step in %s, though its code isn’t drawn yet', async (_, option) => {
  const editor = await EditorPage.open(browser, 'mac');
  // The handler doesn't connect to a server, so the page gets a socket that opens and stays
  // silent, and nothing has to listen at the address given below.
  await editor.page.routeWebSocket(/rooms/, () => {});
  await editor.initialize({ realtime: { url: 'ws://127.0.0.1:1/rooms' } });
  await editor.setup('<vq-note><div>Mine</div></vq-note>', option);
  // Applying, saving and undoing run in one task, so the template's code block can't be drawn in
  // between. A single undo has to bring back the old text all the same.
  const [applied, undone] = await editor.page.evaluate(() => {
    const { VQ } = window as any;
    const content = '<vq-note><div style="--vq-codeblock:true">Template</div></vq-note>';
    VQ.execCommand('content', { content, allowUndo: true });
    const saved = VQ.queryCommandValue('content');
    VQ.execCommand('undo');
    return [saved, VQ.queryCommandValue('content')];
  });
  expect(applied).toContain('Template');
  expect(undone).toContain('>Mine<');
  await editor.page.close();
});

test("an item's handle opens the block menu alone, which starts a comment in a real-time note", async () => {
  const editor = await EditorPage.open(browser, 'mac');
  const { page } = editor;
  await page.routeWebSocket(/rooms/, () => {});
  await editor.initialize({ realtime: { url: 'ws://127.0.0.1:1/rooms' } });
  await editor.setup('<vq-note><ul><li><div>Item</div></li></ul></vq-note>', {
    realtime: { convertToRTE: true },
  });
  // The handle belongs to the item under the pointer, so the hover comes before the click.
  await page.getByText('Item').hover();
  await page.locator('.list-drag-handle').click();
  const comment = page.getByRole('menuitem', { name: 'CMT' });
  await comment.waitFor();
  // Counted only once the menu is there, so a toolbar that opened along with it would be noticed.
  expect(await page.locator('vq-panels').getByRole('toolbar').count()).toBe(0);
  await comment.click();
  await page.locator('.__commentEditor__').waitFor();
});
