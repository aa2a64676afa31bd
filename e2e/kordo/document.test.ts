/*
 * Plays the host of the built editor page in a real browser: hands it notes, answers its requests
 * and checks what it would save. One browser is shared, and each test opens a page of its own in
 * it. The usual path is `initialize`, then `setup`, which waits until the note is loaded, then
 * keys or clicks through Playwright, and at last `content`, `notifications` or the drawn page for
 * the check. Where the clipboard is intercepted, a key is a request to the host, which the test
 * answers through `execCommand`.
 */
import type { Browser } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { EditorPage, launch } from './editorPage.ts';

let browser: Browser;

beforeAll(async () => {
  browser = await launch();
});
afterAll(() => browser.close());

const longNote = `<vq-note>${Array.from({ length: 3000 }, (_, i) => `<div>Line ${i} of a note that goes on and on.</div>`).join('')}</vq-note>`;

test('a long note shows its start first, and is whole whenever the host asks', async () => {
  const editor = await EditorPage.open(browser, 'web');
  await editor.initialize();
  // All of this is one task in the page, with no await between `setup` and the two reads. A second
  // `evaluate` would give the page time to draw more, and `shown` might already hold the end.
  const [shown, saved] = await editor.page.evaluate(vqml => {
    const { VQ } = window as any;
    VQ.setup({ guid: 'n1', title: 'Note', vqml });
    const text = document.getElementById('vq-note')!.textContent!;
    return [text, JSON.parse(VQ.queryCommandValue('content')).value];
  }, longNote);
  expect(shown).toMatch(/^Line 0 /);
  expect(shown).not.toContain('Line 2999 ');
  expect(saved).toContain('Line 2999 ');

  await editor.setup(longNote);
  await editor.page.locator('#vq-note').getByText('Line 1 of').click();
  await editor.page.keyboard.press('End');
  await editor.page.keyboard.type('!');
  const content = await editor.content();
  // The caret went behind the full stop, so the typed mark follows it directly. The untouched end
  // must be saved along with the change.
  expect(content).toContain('on and on.!');
  expect(content).toContain('Line 2999 ');
});

test('what a host or a web page gives runs nothing, in the note or on paste', async () => {
  const editor = await EditorPage.open(browser, 'web');
  await editor.initialize();
  // The first six would set `window.ran` if their script ran; the last would hide the whole page
  // or load something from elsewhere. The checks at the end look for each of these effects.
  const tricks = [
    '<img src="x" onerror="window.ran=1">',
    '<svg onload="window.ran=1"><foreignObject><iframe src="javascript:parent.ran=1"></iframe></foreignObject></svg>',
    '<video src="x" onerror="window.ran=1"></video>',
    '<a href="javascript:window.ran=1">link</a>',
    '<foreign-content vqml="&lt;img src=x onerror=window.ran=1&gt;"></foreign-content>',
    '<div><table><tr><td><table><tr><td onclick="window.ran=1">cell</td></tr></table></td></tr></table></div>',
    '<style>body{display:none}</style><embed src="https://foreign.example/">',
  ].join('');
  const requests: string[] = [];
  // Listening starts before the note is handed over, so that what is asked for while it is drawn
  // is recorded too.
  editor.page.on('request', request => requests.push(request.url()));
  await editor.setup(`<vq-note><div>first</div>${tricks}</vq-note>`);
  await editor.page.locator('#vq-note').getByText('first').click();
  // The same markup comes in a second way, at the caret that the click has set.
  await editor.call('execCommand', 'paste', { values: [{ type: 'text/html', value: tricks }] });
  await editor.page
    .getByText('link')
    .first()
    .click({ modifiers: ['Control'] });
  // By the time that one more picture has failed, so have those of the note.
  await editor.page.evaluate(() => new Promise(onerror => Object.assign(new Image(), { onerror, src: 'x' })));
  expect(await editor.page.evaluate(() => 'ran' in window)).toBe(false);
  expect(requests.filter(url => /^https?:/.test(url))).toEqual([]);
  // A style that took effect would have hidden the body, and the note with it.
  expect(await editor.page.locator('#vq-note').isVisible()).toBe(true);
  expect(await editor.content()).not.toMatch(/onerror|onload|onclick|javascript:|<iframe|<style/i);
});

test('copy, cut and paste by key go through the host, and typing goes on after them', async () => {
  const editor = await EditorPage.open(browser, 'web');
  // With `intercept` the clipboard keys are reported to the host, and the test has to do the
  // host's part by calling `copy`, `cut` and `paste`.
  await editor.initialize({ clipboard: { intercept: true } });
  await editor.setup('<vq-note><div>one <b>two</b></div><div>three</div></vq-note>');
  const { page } = editor;
  await page.locator('#vq-note b').dblclick();
  await page.keyboard.press('Control+c');
  expect(await editor.notifications('copy')).toHaveLength(1);
  // The key press left a notification; the text and markup themselves come from this call, as
  // JSON.
  const copied = JSON.parse(await editor.call('execCommand', 'copy', {}));
  expect(copied.plain).toBe('two');

  await page.locator('#vq-note').getByText('three').click();
  await page.keyboard.press('End');
  for (const key of ['Shift+Insert', 'Control+Shift+v', 'Control+v']) await page.keyboard.press(key);
  const asked = await editor.notifications('pasteRequested');
  // Of the three keys just Control+Shift+v asks for plain text, hence true in the middle. The
  // single paste below is the answer to all of them.
  expect(asked.map(({ plain }) => plain)).toEqual([false, true, false]);
  await editor.call('execCommand', 'paste', { values: [{ type: 'text/html', value: copied.html }] });
  await page.keyboard.type('!');
  // The mark typed after the paste joins the bold word: the caret stands at the end of what was
  // pasted, and within its style.
  expect(await editor.content()).toContain('three<b>two!</b>');
  // The host has nothing to paste, and doesn't answer.
  await page.keyboard.press('Control+v');
  await page.keyboard.type('?');
  // The last key got no answer, yet the `?` has to land right behind the `!`.
  expect(await editor.content()).toContain('three<b>two!?</b>');

  // There are two bold words by now; the first is the one in the line that starts with `one`.
  await page.locator('#vq-note b').first().dblclick();
  await page.keyboard.press('Control+x');
  expect(await editor.notifications('cut')).toHaveLength(1);
  const cut = JSON.parse(await editor.call('execCommand', 'cut', {}));
  expect(cut.plain).toBe('two');
  // The pasted word now reads `two!?`, so `two</b>` could only be the one that was cut.
  expect(await editor.content()).not.toContain('two</b>');
  // Nothing has moved the caret since the cut, so the paste puts the word back where it was.
  await editor.call('execCommand', 'paste', { values: [{ type: 'text/html', value: cut.html }] });
  expect(await editor.content()).toContain('one <b>two</b>');
});

// In the second case the pasted lines follow a heading with `--vq-opened:0`; the last of them must
// still come into sight.
test.each(['', '<h1 style="--vq-opened:0;">Folded</h1>'])(
  'long text that is pasted by key leaves the caret in sight: %s',
  async heading => {
    const editor = await EditorPage.open(browser, 'win');
    const { page } = editor;
    await editor.initialize({ clipboard: { intercept: true } });
    await editor.setup('<vq-note><div>one</div></vq-note>');
    await page.getByText('one').click();
    await page.keyboard.press('Control+v');
    // At 9 pixels a line, ninety lines already take 810, more than the height of the page.
    const lines = Array.from({ length: 90 }, (_, i) => `<div>line ${i}</div>`);
    const value = `<vq-note>${heading}${lines.join('')}</vq-note>`;
    await editor.call('execCommand', 'paste', { values: [{ type: 'text/html', value }] });
    // While the line isn't drawn `boundingBox` gives null and the comparison fails, so the poll
    // goes on. 800 is the height that `EditorPage.open` sets by default.
    await expect.poll(async () => (await page.getByText('line 89').boundingBox())?.y).toBeLessThan(800);
    await page.close();
  },
);

test('who is faster than an app that pastes, copies or cuts late gets what the keys meant', async () => {
  const editor = await EditorPage.open(browser, 'win');
  await editor.initialize({ clipboard: { intercept: true } });
  const { page } = editor;
  const paste = ['paste', 'P'];
  const picture = ['resources', { action: 'insert', mime: 'image/png', hash: 'a', url: 'data:,' }];
  // Before `keys` the loop selects `two`, and after `answer` it types `Z`, which marks the caret.
  // In the first case ArrowRight leaves the selection, the paste is asked for behind `two`, and x,
  // Enter and y are typed before `P` arrives: `one twoPx`, then `yZ`. `copied` is the plain text
  // that the answer must return.
  const cases: [keys: string[], answer: unknown[], lines: string[], copied?: string][] = [
    [['ArrowRight', 'Control+v', 'x', 'Enter', 'y'], paste, ['one twoPx', 'yZ', 'end']],
    [['Control+v', 'x'], paste, ['one PxZ', 'end']],
    [['Control+v', 'Shift+X', 'Enter'], paste, ['one PX', 'Z', 'end']],
    [['ArrowRight', 'Enter', 'Control+v', 'x', 'y'], picture, ['one two', '*', 'xyZ', 'end']],
    [['Control+x', 'x'], ['cut'], ['one xZ', 'end'], 'two'],
    [['Control+c', 'x'], ['copy'], ['one xZ', 'end'], 'two'],
    [['Control+c', 'ArrowRight'], ['copy'], ['one twoZ', 'end'], 'two'],
    [['Control+x', 'Shift+Home', 'Control+c', 'End'], ['cut'], ['one Z', 'end'], 'two'],
    // The app fetches the second only now, when another note is there.
    [[], ['copy'], ['one Z', 'end'], 'one '],
  ];
  // The cases share a page and must keep their order: the last one presses none of its own keys
  // and gets `one `, which the Control+c of the case before asked for.
  for (const [keys, answer, lines, copied] of cases) {
    await editor.setup('<vq-note><div>one two</div><div>end</div></vq-note>', { editable: true });
    await page.getByText('one two').click();
    for (const key of ['End', 'Control+Shift+ArrowLeft', ...keys]) await page.keyboard.press(key);
    const given = await editor.call('execCommand', ...answer);
    if (copied) expect(JSON.parse(given).plain).toBe(copied);
    await page.keyboard.press('Z');
    // Turns the saved markup into bare texts. The start of a media tag becomes `*<`, so the star
    // survives the split while the rest is still cut away as a tag; `filter` drops the empty
    // strings between neighbouring tags.
    const texts = (await editor.content()).replace(/<vq-media/g, '*<').split(/<[^>]*>/);
    expect(texts.filter(Boolean), keys.join()).toEqual(lines);
  }
  // Code has an editor of its own.
  await editor.setup('<vq-note><div style="--vq-codeblock:true">one two</div></vq-note>', { editable: true });
  await page.locator('.cm-line').click();
  for (const key of ['End', 'Control+Shift+ArrowLeft', 'Control+v', 'x', 'Enter', 'y'])
    await page.keyboard.press(key);
  await editor.call('execCommand', 'paste', 'P');
  await page.keyboard.press('Z');
  // The selected `two` gives way to `P`, and Enter makes a line break within the same block.
  expect(await editor.content()).toMatch(/codeblock[^>]*>one Px\nyZ</);
});

test('a picture that comes late stands where it was asked for, and not amid the word that one writes', async () => {
  const editor = await EditorPage.open(browser, 'win', { viewport: { width: 1800, height: 800 } });
  const { page } = editor;
  await editor.initialize({ topMenuEnabled: true });
  // Two ways to ask the host for a picture. The loop takes the key as the note's guid, so each
  // round has a note of its own.
  const ways = {
    async menu() {
      await page.keyboard.type('/');
      await page.getByRole('option', { name: 'Image' }).click();
    },
    toolbar: () => page.getByRole('button', { name: 'Image' }).click(),
  };
  for (const [guid, ask] of Object.entries(ways)) {
    await editor.setup('<vq-note><div>one</div><div>end</div></vq-note>', { guid, editable: true });
    await page.getByText('one').click();
    await page.keyboard.press('End');
    await page.keyboard.press('Enter');
    // Notifications pile up over both rounds, so the new request shows as one more than before.
    const { length } = await editor.notifications('selectResource');
    await ask();
    // Typing has to wait for the request, or letters could come before the point at which the
    // picture was asked for.
    await expect.poll(() => editor.notifications('selectResource')).toHaveLength(length + 1);
    await page.keyboard.type('hel');
    // By the app's own menu.
    await editor.call('execCommand', 'paste', { values: [{ type: 'text/plain', value: 'l' }] });
    const picture = { action: 'insert', mime: 'image/png', hash: 'a', url: 'data:,' };
    await editor.call('execCommand', 'resources', picture);
    await page.keyboard.type('o');
    const texts = (await editor.content()).replace(/<vq-media/g, '*<').split(/<[^>]*>/);
    // `hel` was typed, `l` pasted, and `o` typed after the picture. The paste must not pass for
    // the awaited picture, and the word must stay in one piece behind it.
    expect(texts.filter(Boolean), guid).toEqual(['one', '*', 'hello', 'end']);
  }
});

test.each(['web', 'android'])(
  'every kind of block, written from nothing on %s, is read as it was saved',
  async client => {
    const editor = await EditorPage.open(browser, client);
    const { page } = editor;
    await editor.initialize();
    await editor.setup('<vq-note></vq-note>');
    await page.locator('#vq-note').focus();
    /** Goes on in an empty line at the end. */
    const goOn = () =>
      page.evaluate(() => {
        const { view } = (window as any).VQ.getEditor();
        const { tr, schema, doc } = view.state;
        // Adds a paragraph unless the note already ends in an empty one.
        if (doc.lastChild.type.name !== 'p' || doc.lastChild.content.size)
          view.dispatch(tr.insert(doc.content.size, schema.nodes.p.create()));
        // Read from the new state, as the dispatch may have changed it. An empty paragraph has
        // size 2, so one less than the end of the document lies inside it: in a note of just that
        // paragraph, position 1.
        const end = view.state.doc.content.size - 1;
        (window as any).VQ.execCommand('selection', { anchor: end, head: end });
      });
    // Blocks come in two ways, by marks typed at the start of a line here and by commands below.
    // Going to a fresh line in between keeps one from landing inside another.
    for (const line of ['# a', 'b **c** d', '- e', '1. f', '[] g', '> h', '--- ', '``` i = 1;', '$$j^2$$ ']) {
      await page.keyboard.type(line);
      await goOn();
    }
    const commands: [string, unknown?][] = [
      ['blockquote'],
      ['date'],
      ['inserttable', { rows: 2, columns: 3 }],
      ['insertsmarttable', { rows: 2, columns: 3 }],
      ['bookmark', { type: 'insert', url: 'https://k.example', title: 'k' }],
      ['inserttodo'],
    ];
    for (const [command, value] of commands) {
      expect(await editor.call('execCommand', command, value)).toBe('true');
      await page.keyboard.type('l');
      await goOn();
    }
    const types = await page.evaluate(() =>
      (window as any).VQ.getEditor().view.state.doc.children.map((block: any) => block.type.name),
    );
    const kinds = 'h p ul ol todolist callout hr codeblock mathblock blockquote table smarttable bookmark';
    // Order and extra blocks don't matter here, since plain paragraphs may stand between.
    expect(types).toEqual(expect.arrayContaining(kinds.split(' ')));
    const saved = await editor.content();
    await editor.setup(saved, { guid: 'again' });
    // A new table has no width of its own until it is read: then that of its columns.
    const widths = / width="(?:390|570)px"|width:(?:390|570)px;/g;
    // Widths are stripped from the second reading alone, so one of these in `saved` would make the
    // comparison fail.
    expect((await editor.content()).replace(widths, '')).toBe(saved);
  },
);

test('a word that is deleted right after it was written comes back alone', async () => {
  const editor = await EditorPage.open(browser, 'web');
  const { keyboard } = editor.page;
  await editor.initialize();
  await editor.setup('<vq-note><div>one</div></vq-note>');
  await editor.page.getByText('one').click();
  await keyboard.press('End');
  await keyboard.type(' two three');
  await keyboard.press('Control+Backspace');
  const texts = [];
  // Typing and deleting are separate steps. The first undo brings `three` back, the second takes
  // away all that was typed, and the redo restores ` two three` in one go.
  for (const key of ['Control+z', 'Control+z', 'Control+y']) {
    await keyboard.press(key);
    texts.push(await editor.page.locator('#vq-note').innerText());
  }
  expect(texts).toEqual(['one two three', 'one', 'one two three']);
});

test('Backspace takes back the table that was made of typed brackets', async () => {
  const editor = await EditorPage.open(browser, 'web');
  await editor.initialize();
  await editor.setup('<vq-note><div>one</div><div><br/></div></vq-note>');
  const { page } = editor;
  await page.locator('#vq-note').getByText('one').click();
  await page.keyboard.press('ArrowDown');
  await page.keyboard.type('[][] ');
  const table = page.locator('#vq-note table').first();
  await table.waitFor();
  // The new table is measured.
  await page.waitForTimeout(300);
  await page.keyboard.press('Backspace');
  await table.waitFor({ state: 'detached' });
  // It isn't enough that the table is gone: the brackets must be there again as text.
  expect(await editor.content()).toMatch(/\[\]\[\]/);
});
