/*
 * Drives the note editor in a real browser and checks what its host and its writer would notice:
 * the content, the messages sent to the host, the focus and what is drawn. One browser serves the
 * whole run, while the tests open pages of their own in it. The usual path is to open a page for a
 * client, initialize the editor, set up a note from markup, act by keys, clicks or host commands,
 * and then read the result back. Where the page can't tell enough, a CDP session counts listeners,
 * heap bytes or live objects, or composes a word as an input method does.
 */
import type { Browser } from 'playwright';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { composeWord } from '../browser.ts';
import { androidPhone, EditorPage, launch } from './editorPage.ts';
import { codeBlock } from './kordoBlocks.ts';

/**
 * Set by the hook below, so it can be used inside tests and hooks, but not in the tables of
 * test.each, which are built before any hook runs.
 */
let browser: Browser;

beforeAll(async () => {
  browser = await launch();
});
// The promise is returned, so the runner waits until the browser has closed.
afterAll(() => browser.close());

/**
 * The text goes into the markup as it is, without escaping: a caller may pass tags, as in
 * '<span>a</span>', or '' for a note with one empty block.
 */
const note = (text: string) => `<vq-note><div>${text}</div></vq-note>`;

test.each([
  ['mac', 'en', false],
  ['win', 'zh_CN', true],
  ['ios', 'en', true],
  ['android', 'zh_CN', false],
  ['web', 'zh-TW', false],
  ['applet', 'zh_CN', true],
])('notes open, switch and close on %s, in %s', async (client, locale, darkmode) => {
  const editor = await EditorPage.open(browser, client);
  // Filled by the two listeners below, which are in place before the editor starts, so errors of
  // its start count too.
  const problems: string[] = [];
  editor.page.on('pageerror', error => problems.push(String(error)));
  editor.page.on('console', message => {
    // Most texts of zh_TW come from the fallback, and each says so.
    if (['warning', 'error'].includes(message.type()) && !/^no locale string/.test(message.text()))
      problems.push(message.text());
  });
  await editor.initialize({ rte: { locale }, darkmode });
  // The second round opens a note over one that has just been edited, which is the switch under
  // test.
  for (const text of ['First', 'Second']) {
    await editor.setup(note(text), { guid: text, title: text });
    await editor.page.locator('#vq-note').click({ position: { x: 300, y: 10 } });
    // The click lands somewhere in the first line; End takes the caret behind its text, so that
    // 'First' becomes 'First more' and not something split in the middle.
    await editor.page.keyboard.press('End');
    await editor.page.keyboard.type(' more');
    expect(await editor.content()).toContain(`${text} more`);
  }
  await editor.call('cleanup');
  expect(await editor.call('queryCommandValue', 'content')).toBe('');
  expect((await editor.page.locator('#vq-note').innerText()).trim()).toBe('');
  // Stands last so that problems raised while the note closes are seen as well.
  expect(problems).toEqual([]);
});

test('typing draws no panel again', async () => {
  const editor = await EditorPage.open(browser, 'mac');
  // An init script runs before the page's own scripts, but only from the next load on, hence the
  // reload below. React looks for this hook when its renderer starts, so a hook put in later would
  // count nothing.
  await editor.page.addInitScript(() => {
    const hook = { renderers: new Map(), supportsFiber: true, commits: 0, inject: () => 1 };
    Object.assign(window, {
      __REACT_DEVTOOLS_GLOBAL_HOOK__: Object.assign(hook, {
        // Object.assign gives back the same object it was handed, so this counter is the one that
        // the test later reads from window.
        onCommitFiberRoot: () => hook.commits++,
        onPostCommitFiberRoot() {},
        onCommitFiberUnmount() {},
      }),
    });
  });
  // With a faked clock, delayed work runs when the test says so, and no real second has to pass.
  await editor.page.clock.install();
  await editor.page.reload();
  await editor.initialize();
  await editor.setup(note('Hello'));
  const commits = () =>
    editor.page.evaluate(() => (window as any).__REACT_DEVTOOLS_GLOBAL_HOOK__.commits as number);
  await editor.page.locator('#vq-note .p').click();
  await editor.page.keyboard.type('a');
  // The last thing that the first key changes.
  await editor.page.locator('[data-cmd=undo][aria-disabled=false]').waitFor();
  // Runs the timers that the first key started, so that their drawing falls before the count and
  // not into the comparison.
  await editor.page.clock.runFor(1000);
  const before = await commits();
  // If React had never reached the hook, both counts would be 0 and the comparison at the end
  // would hold for no reason.
  expect(before).toBeGreaterThan(0);
  await editor.page.keyboard.type('sentence');
  await editor.page.clock.runFor(1000);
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
  // A note has 3 × 333 = 999 blocks, big enough for one that is kept to show in the heap. The
  // guids begin at '0' again with each call, so the second round reuses the first ten.
  const open = async (times: number) => {
    for (let i = 0; i < times; i++) {
      await editor.setup(`<vq-note>${blocks.join('').repeat(333)}</vq-note>`, { guid: String(i) });
      await editor.page.evaluate(() => {
        // The page keeps its messages to the host in this array; unless emptied, it would grow
        // with the openings and be taken for a leak.
        (window as any).notifications.length = 0;
      });
    }
  };
  const used = async () => {
    // Collects more than once, as what one pass frees can make further objects free for the next.
    for (let i = 0; i < 3; i++) await cdp.send('HeapProfiler.collectGarbage');
    return (await cdp.send('Runtime.getHeapUsage')).usedSize;
  };
  // Ten openings come before the first measure, so that what is loaded or cached once belongs to
  // the starting value and isn't counted as growth.
  await open(10);
  const early = await used();
  await open(30);
  // What still waits for its time may hold the note before.
  await expect.poll(async () => (await used()) / early).toBeLessThan(1.1);
}, 60_000);

test.each(['mac', 'android'])(
  'a note that one has written in leaves no listener behind: %s',
  async client => {
    const editor = await EditorPage.open(browser, client);
    await editor.initialize();
    const cdp = await editor.page.context().newCDPSession(editor.page);
    // The protocol wants a handle to the object, so window is evaluated first. Types are sorted,
    // since the order of registering doesn't matter, but repeated ones stay: a second 'resize'
    // makes the list longer and the comparison fails.
    const listeners = async () => {
      const { result } = await cdp.send('Runtime.evaluate', { expression: 'window' });
      const all = await cdp.send('DOMDebugger.getEventListeners', { objectId: result.objectId! });
      return all.listeners.map(({ type }) => type).sort();
    };
    const write = async (guid: string) => {
      await editor.setup(note('Hello'), { guid });
      await editor.call('execCommand', 'focus');
      await editor.page.keyboard.type('a');
    };
    // The first note is written in before the count, so listeners that the editor adds once, on
    // first use, are part of the expected list.
    await write('first');
    const early = await listeners();
    for (const guid of ['second', 'third']) await write(guid);
    expect(await listeners()).toEqual(early);
  },
);

test('the editors of code go with their note, also those of Android', async () => {
  const editor = await EditorPage.open(browser, 'android', { userAgent: androidPhone });
  await editor.initialize();
  await editor.setup(`<vq-note>${codeBlock('one')}${codeBlock('two')}</vq-note>`);
  const cdp = await editor.page.context().newCDPSession(editor.page);
  const { result } = await cdp.send('Runtime.evaluate', { expression: 'EditContext.prototype' });
  // Asks the engine for all living objects that inherit from EditContext.prototype. The answer is
  // a handle to an array in the page, so its length has to be read by a function that runs there.
  const count = async () => {
    const { objects } = await cdp.send('Runtime.queryObjects', { prototypeObjectId: result.objectId! });
    const { result: length } = await cdp.send('Runtime.callFunctionOn', {
      objectId: objects.objectId!,
      functionDeclaration: 'function () { return this.length; }',
    });
    // The array itself holds on to each object found. Without the release, the first count would
    // keep both alive and the later poll could never reach 0.
    await cdp.send('Runtime.releaseObject', { objectId: objects.objectId! });
    return length.value;
  };
  // Two code blocks, two edit contexts. This also shows that the count works before 0 is expected
  // of it.
  await expect.poll(count).toBe(2);
  await editor.setup(note('Hello'), { guid: 'next' });
  await expect.poll(count).toBe(0);
});

test('what the host finds for a note shows below it', async () => {
  const editor = await EditorPage.open(browser, 'mac');
  const { page } = editor;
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
  // The eight letters of 'Margaret' are cut to five and three dots.
  expect(await panel.locator('.vq-context-source').first().innerText()).toBe('Marga...');
  await panel.getByText('Cherries').first().click();
  await panel.getByText('Share').click();
  const links = (await editor.notifications('openLink')).map(({ href, sharing }) => `${href} ${sharing}`);
  // Two clicks give three messages: the text of the card opens the note, and the Share button
  // tells of the sharing first and then of a plain opening.
  expect(links).toEqual(['note-2 false', 'note-2 true', 'note-2 false']);
  await panel.getByText('Hide').click();
  expect(await editor.notifications('contextExpanded')).toMatchObject([
    { module: 'context', expanded: false },
  ]);
  expect(await panel.getByText('Cherries').first().isVisible()).toBe(false);
  // A context without items takes the panel out of the document; being hidden would not be enough
  // for the wait below.
  await editor.call('execCommand', 'context', {});
  await panel.waitFor({ state: 'detached' });
});

/**
 * The common start in its fixed order: option goes to the editor as a whole, setup to the single
 * note. Tests that must act between these steps, or run them in one turn, call them on their own.
 */
async function opened(client: string, vqml: string, option = {}, setup = {}) {
  const editor = await EditorPage.open(browser, client);
  await editor.initialize(option);
  await editor.setup(vqml, setup);
  return editor;
}
/**
 * A locator looks its element up anew at each use, so it stays good when another note draws
 * another title field.
 */
const titleOf = ({ page }: EditorPage) => page.locator('vq-noteheader textarea');
/**
 * Gives undefined as long as no title has been told, so that a poll can go on instead of failing.
 */
const lastTitle = async (editor: EditorPage) => (await editor.notifications('titleChanged')).at(-1)?.title;

test('a setup that is refused leaves nothing of the note before', async () => {
  const editor = await opened('mac', note('A'), {}, { title: 'Title of A' });
  await titleOf(editor).click();
  // The null markup is what gets this setup refused. The title field has the focus at this moment,
  // so whatever is left of note A would take the key typed below.
  await editor.call('setup', { guid: 'B', title: 'Title of B', vqml: null });
  await editor.call('execCommand', 'active', true);
  await titleOf(editor).waitFor({ state: 'detached' });
  await editor.page.keyboard.type('!');
  // With no note open, the title reads as a single space, while the content reads as an empty
  // string.
  expect(await editor.call('queryCommandValue', 'title')).toBe(' ');
  expect(await editor.notifications('titleChanged')).toEqual([]);
  expect(await editor.call('queryCommandValue', 'content')).toBe('');
});

test('what the host would format while one writes the title leaves the note alone', async () => {
  const editor = await opened('android', note('first line'), {}, { title: 'Title' });
  const before = await editor.content();
  await titleOf(editor).click();
  // The last two commands have no value, so undefined is passed on for them.
  for (const [name, value] of [['heading', 'h1'], ['insertunorderedlist'], ['codeblock']])
    await editor.call('execCommand', name, value);
  expect(await editor.content()).toBe(before);
});

test('a title that one is writing stays when the host shares the note by the one it heard last', async () => {
  const editor = await opened('mac', note('Body'), {}, { title: '' });
  await titleOf(editor).click();
  await editor.page.keyboard.type('Holidays');
  // 'H' stands for an earlier state of the title, which the host still believes in after
  // 'Holidays' has been typed. It must not find its way back into the field.
  await editor.call('execCommand', 'snapshotStart', { title: 'H' });
  await editor.call('execCommand', 'snapshotFinish');
  expect(await editor.call('queryCommandValue', 'title')).toBe('Holidays');
  await expect.poll(() => lastTitle(editor)).toBe('Holidays');
});

test('the title takes drops and pastes, whole characters only, and says when it is left', async () => {
  const editor = await opened(
    'mac',
    note('Body'),
    { user: { serviceHost: 'stage.test' } },
    { title: 'one two' },
  );
  const title = titleOf(editor);
  const box = (await title.boundingBox())!;
  // A DataTransfer can't be sent over from the test, so it is made in the page and passed on by
  // its handle.
  const dataTransfer = await editor.page.evaluateHandle(() => {
    const data = new DataTransfer();
    data.setData('text/plain', 'Secret ');
    return data;
  });
  await title.evaluate(
    (field, init) => field.dispatchEvent(new DragEvent('drop', { ...init, bubbles: true, cancelable: true })),
    { dataTransfer, clientX: box.x + 2, clientY: box.y + box.height / 2 },
  );
  await expect.poll(() => lastTitle(editor)).toBe('Secret one two');
  // The caret stands behind the dropped text, and a title has one line: the line break turns into
  // a space, which gives 'Secret a b one two'.
  await editor.call('execCommand', 'paste', { values: [{ type: 'text/plain', value: 'a\nb ' }] });
  await expect.poll(() => title.inputValue()).toBe('Secret a b one two');
  await title.press('Control+a');
  await editor.call('execCommand', 'cut');
  await expect.poll(() => title.inputValue()).toBe('');
  // The browser's own undo has to bring the text back, so the cut must be part of the field's
  // history; setting the value from a script would not be.
  await title.press('Control+z');
  await expect.poll(() => title.inputValue()).toBe('Secret a b one two');
  expect(await editor.content()).toContain('>Body<');

  // The emoji takes two UTF-16 units, 256 in all with the letters. The title told to the host has
  // the 254 letters alone: the emoji is dropped whole, and no half of it is left at the end.
  await title.fill(`${'a'.repeat(254)}😀`);
  await editor.call('execCommand', 'active', false);
  // Waits for the message that the title was left, so that the title read next is the one told by
  // then.
  await expect.poll(async () => (await editor.notifications('titleFocused')).at(-1).focus).toBe(false);
  expect(await lastTitle(editor)).toBe('a'.repeat(254));
  const logged = (await editor.notifications('saveLog')).filter(({ log }) => /notify\('title/.test(log));
  // An empty list would pass the next check without showing anything.
  expect(logged.length).toBeGreaterThan(0);
  expect(JSON.stringify(logged)).not.toContain('Secret');
});

test('sections that are null, and a default size without a font, are taken', async () => {
  const editor = await EditorPage.open(browser, 'android');
  // Markup, client and the null sections come in a single setup call, with no initialize before
  // it.
  await editor.call('setup', {
    rte: { vqml: note('A'), active: true },
    env: { client: 'android' },
    user: {},
    realtime: {},
    platform: null,
    note: null,
  });
  expect(await editor.content()).toContain('>A<');
  const sized = await opened('android', note('A'), { env: { defaultFontSize: '22' } });
  expect(await sized.call('queryCommandValue', 'fontsize')).toBe('22');
});

test("a note has its own book cover, and its tables the note's spacing", async () => {
  const editor = await opened('mac', note('A'), {}, { bookCover: { title: 'One', author: 'Somebody' } });
  // The second cover names no author, so 'Somebody' would show up if the covers were merged
  // instead of replaced.
  await editor.setup('<vq-note><div>inserttable</div><div>insertsmarttable</div></vq-note>', {
    bookCover: { title: 'Two' },
    paragraphSpacing: '3',
  });
  const cover = editor.page.locator('vq-book-cover');
  await expect.poll(() => cover.innerText()).toContain('Two');
  expect(await cover.innerText()).not.toContain('Somebody');
  for (const command of ['inserttable', 'insertsmarttable']) {
    // Each block holds the name of the command it is for, so the click puts the caret where that
    // table is to go.
    await editor.page.getByText(command).click();
    await editor.call('execCommand', command, { rows: 1, columns: 2 });
  }
  const spaces = editor.page.locator('#vq-note > :is(vq-table, vq-smarttable)');
  await expect
    .poll(() => spaces.evaluateAll(all => all.map(table => getComputedStyle(table).borderBottomWidth)))
    .toEqual(['30px', '30px']);
  // High contrast gives a transparent border the colour of the text.
  await editor.page.emulateMedia({ forcedColors: 'active' });
  const hasBars = spaces.evaluateAll(all =>
    all.some(table => getComputedStyle(table).borderBottomColor === getComputedStyle(table).color),
  );
  expect(await hasBars).toBe(false);
});

test('the zoom, the places of matches and the linked notes show', async () => {
  const editor = await opened('win', note('one two one'));
  const { page } = editor;
  await editor.call('execCommand', 'zoomscale', '+');
  await page.getByText('110%').waitFor();
  await page.getByRole('button', { name: 'Reset' }).click();
  await page.getByText('100%').waitFor();

  await editor.call('queryCommandValue', 'search', { value: 'one' });
  await page.locator('vq-panels mark').waitFor();
  // Has to clear both the marks among the panels and the matches in the note itself.
  await editor.call('execCommand', 'destroyhighlightbar');
  await expect.poll(() => page.locator('vq-panels mark, .search-match').count()).toBe(0);

  await editor.call('execCommand', 'graph', {
    type: 'setup',
    currentNodeGuid: 'n1',
    nodes: [{ nodeGuid: 'n2', nodeTitle: 'Other note', nodeInternalUrl: 'corvanta:///view/n2' }],
    edges: [{ sourceNodeGuid: 'n2', destinationNodeGuid: 'n1' }],
  });
  await page.getByRole('button', { name: 'Other note' }).click();
  expect(await editor.notifications('openLink')).toMatchObject([{ href: 'corvanta:///view/n2' }]);
  await editor.call('execCommand', 'tablecontent', true);
  await page.getByRole('button', { name: 'Other note' }).waitFor({ state: 'detached' });
});

test.each([
  [
    true,
    [
      ['aiButtonClick', { scenarioName: 'aippt' }],
      ['aiMoreButtonClick', {}],
    ],
  ],
  [
    false,
    [
      ['aiClientDisabled', {}],
      ['aiClientDisabled', {}],
    ],
  ],
] as const)(
  "a phone's empty note asks the host for the assistant (client enabled: %s)",
  async (clientEnabled, told) => {
    const aiConfig = {
      clientEnabled,
      helpMeWriteEnabled: true,
      placeholder: [{ scenarioName: 'aippt' }],
      scenario: { aippt: { 'en-text': 'Slides' } },
    };
    const editor = await opened('android', note(''), { rte: { aiConfig } }, { aiMode: true });
    // The index picks the expected message: 0 for 'Slides', the label from 'en-text', and 1 for
    // 'More'. With the client disabled, both buttons lead to the same message.
    for (const [i, name] of ['Slides', 'More'].entries()) {
      await editor.page.getByRole('button', { name }).click();
      expect((await editor.notifications(told[i][0])).at(-1)).toEqual({ ...told[i][1], version: '1.0' });
    }
  },
);

test.each(['zh_CN', 'zh_CN_#Hans', 'zh-Hans-CN', 'zh'])(
  'the assistant and a screen reader speak Chinese on a device in %s',
  async locale => {
    const aiConfig = {
      clientEnabled: true,
      helpMeWriteEnabled: true,
      placeholder: [{ scenarioName: 'poem' }],
      scenario: { poem: { text: '写诗', 'en-text': 'Poem' } },
    };
    const { page } = await opened('android', note(''), { rte: { aiConfig, locale } }, { aiMode: true });
    await page.getByRole('button', { name: '写诗' }).waitFor();
    // The word boundary accepts 'zh' and 'zh-CN' but not 'zh_CN', as an underscore counts as part
    // of the word. The locale of the host can't be put into the lang attribute unchanged.
    expect(await page.evaluate('document.documentElement.lang')).toMatch(/^zh\b/);
  },
);

test('the voice mode has a placeholder of its own', async () => {
  const { page } = await opened('android', note(''), { rte: { mode: 'voice' } });
  await page.getByRole('button', { name: 'Upload File' }).waitFor();
  // Counted only after the other button has appeared, since before the drawing this would be 0 in
  // any case.
  expect(await page.getByRole('button', { name: 'Apply Templates' }).count()).toBe(0);
});

test("on a phone a press on what can't be edited reaches each plugin once", async () => {
  const { page } = await opened('android', note('<span>a</span>'));
  const presses = await page.evaluate(() => {
    const { view } = Reflect.get(window, 'VQ').getEditor();
    let count = 0;
    // The handler returns undefined and so doesn't claim the event, which leaves the way free for
    // a second delivery to be counted.
    const props = { handleDOMEvents: { mousedown: () => void count++ } };
    // The Plugin class of the page is reached through an existing plugin, as a function evaluated
    // in the page can't use the imports of the test.
    const plugin = new view.state.plugins[0].constructor({ props });
    // Replaces the editor's plugins by the counting one, so nothing else can take the press first.
    view.updateState(view.state.reconfigure({ plugins: [plugin] }));
    const control = view.dom.appendChild(document.createElement('span'));
    control.contentEditable = 'false';
    // Dispatching runs the handlers at once, so the count is final when it is returned.
    control.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, cancelable: true }));
    return count;
  });
  expect(presses).toBe(1);
});

test('the title takes the focus that the host gives it in one go with the start of the page', async () => {
  const editor = await EditorPage.open(browser, 'mac');
  onTestFinished(() => editor.page.close());
  // All three calls run in one turn of the page: the command for the focus comes before the page
  // could draw in between. Separate calls from the test would leave time for that.
  await editor.page.evaluate(vqml => {
    const page = window as any;
    page.VQ.initializeKordo({
      rte: { locale: 'en', showNoteHeader: true },
      env: { client: 'mac' },
      user: {},
    });
    page.VQ.setup({ guid: 'n1', title: 'New', vqml });
    page.VQ.execCommand('focusheader');
  }, note('Body'));
  await expect.poll(() => titleOf(editor).evaluate(field => field === document.activeElement)).toBe(true);
});

// The second column is source text that runs in the page, where vqml is defined around it.
test.each([
  ['the next note', `VQ.setup({ guid: 'n2', title: 'Next', vqml })`],
  ['writing', `VQ.execCommand('active', true)`],
])('the title takes the focus that the host gives it in one go with %s', async (_, opening) => {
  const editor = await EditorPage.open(browser, 'mac');
  onTestFinished(() => editor.page.close());
  await editor.initialize({ rte: { showNoteHeader: true } });
  // For the case of writing, the note opens read-only, and the command 'active' is what makes it
  // editable. The other case is editable from the start.
  await editor.setup(note('Body'), { title: 'Next', editable: opening.includes('setup') });
  await editor.page.getByText('Next').last().waitFor();
  await editor.page.evaluate(
    `{ const vqml = ${JSON.stringify(note('Body'))}; ${opening}; VQ.execCommand('focusheader'); }`,
  );
  await expect.poll(() => titleOf(editor).evaluate(field => field === document.activeElement)).toBe(true);
  await editor.page.keyboard.type('!');
  // The focus alone isn't enough: the caret has to stand at the end, so that 'Next' becomes
  // 'Next!'.
  expect(await titleOf(editor).inputValue()).toBe('Next!');
});

test('who is led from the title into the note in one go with its start writes there', async () => {
  const editor = await EditorPage.open(browser, 'mac');
  onTestFinished(() => editor.page.close());
  await editor.initialize({ rte: { showNoteHeader: true } });
  await editor.setup(note('Body'), { title: 'Before' });
  await editor.page.evaluate(
    `VQ.setup({ guid: 'n2', title: 'Next', vqml: ${JSON.stringify(note('Body'))} });
    VQ.execCommand('focusheader'); VQ.execCommand('focus');`,
  );
  await editor.page.getByText('Next').last().waitFor();
  await editor.page.keyboard.type('!');
  expect(await editor.content()).toContain('Body!');
});

test('a title is stored on, though the browser never told that a word in it was finished', async () => {
  const editor = await EditorPage.open(browser, 'mac');
  await editor.initialize({ rte: { showNoteHeader: true } });
  await editor.setup('<vq-note><div>a</div></vq-note>');
  const { page } = editor;
  await page.locator('vq-noteheader textarea').click();
  await page.keyboard.press('End');
  const keyboard = await page.context().newCDPSession(page);
  await composeWord(keyboard, 'ni');
  await page.keyboard.type('!');
  // 'Note' stood in the field, 'ni' was composed and '!' typed. A title that waits for the end of
  // the composition would not be told here.
  await expect
    .poll(() => editor.notifications('titleChanged'))
    .toContainEqual(expect.objectContaining({ title: 'Noteni!' }));

  // A save in the middle of a word that makes the title too long leaves the word to the input method.
  await editor.setup(note('a'), { title: 'a'.repeat(254) });
  await titleOf(editor).click();
  await page.keyboard.press('Control+End');
  await composeWord(keyboard, 'nihao');
  // At this point the field holds 254 + 5 = 259 characters. Shortening it now would take the text
  // away from under the composition; the word chosen next replaces 'nihao' and brings the length
  // to 255.
  await editor.content();
  await keyboard.send('Input.insertText', { text: '你' });
  await expect.poll(() => titleOf(editor).inputValue()).toBe(`${'a'.repeat(254)}你`);

  // The host gives another title, and saves or closes before the page has drawn it.
  for (const then of ['queryCommandValue', 'cleanup'])
    await page.evaluate(next => {
      const { VQ, notifications } = window as any;
      notifications.length = 0;
      VQ.execCommand('title', 'Renamed');
      VQ[next]('content');
    }, then);
  const told = await editor.notifications('titleChanged');
  // The new title may be told or not; what must not come is any other one, such as that still
  // standing in the field.
  expect(told.filter(({ title }) => title !== 'Renamed')).toEqual([]);
});

test('an empty note invites to write, though the one before was left in the middle of a word', async () => {
  const editor = await EditorPage.open(browser, 'win');
  await editor.initialize();
  await editor.setup('<vq-note><div>word</div></vq-note>');
  await editor.page.getByText('word').click();
  const session = await editor.page.context().newCDPSession(editor.page);
  // The composition stays open when the next note is set up, so its state must not carry over and
  // hide the placeholder.
  await composeWord(session, 'neu');
  await editor.setup('<vq-note><div><br/></div></vq-note>', { guid: 'n2' });
  await editor.page.getByText('Start writing').waitFor();
});

test.each(['win', 'ios'])(
  'who begins a list by an empty note’s button after its title writes in the list: %s',
  async client => {
    const editor = await EditorPage.open(browser, client);
    const { page } = editor;
    await editor.initialize();
    await editor.setup('<vq-note><div><br/></div></vq-note>', { title: '' });
    const title = page.locator('vq-noteheader textarea');
    await title.click();
    await page.keyboard.type('Plan');
    // The title has the focus when the button is pressed. The caret must move into the new list
    // item, or 'first' would be added to 'Plan'.
    await page.getByRole('button', { name: 'Numbered List' }).click();
    await page.keyboard.type('first');
    expect(await title.inputValue()).toBe('Plan');
    expect(await editor.content()).toMatch(/<li><div[^>]*>first</);
  },
);

test('a short note ends with the window, and the host hears of its other spacing', async () => {
  const editor = await EditorPage.open(browser, 'mac');
  await editor.initialize();
  // The title has 25 × 8 = 200 characters and wraps, so the room left for the short note is
  // smaller than with a title of one line.
  await editor.setup(note('word'), { title: 'A title of several lines '.repeat(8) });
  const height = 'document.documentElement.scrollHeight';
  // The scroll height of the root is never less than the window's, so this value means that
  // nothing reaches beyond it.
  await expect.poll(() => editor.page.evaluate(height)).toBe(800);
  // In one turn: the note's new height is told a frame later, and its first one may be still on its way.
  const told = await editor.page.evaluate(`
    const before = notifications.length;
    VQ.execCommand('changePageSetting', { lineHeight: 'loose' });
    notifications.slice(before).map(({ name }) => name)`);
  expect(told).toContain('editorSizeChanged');
});
