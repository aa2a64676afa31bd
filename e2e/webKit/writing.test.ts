/** Each editor in Safari's engine, with real keys: what it makes of them, and what its host then saves. */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WebKitWindow } from '../../scripts/webKit.mjs';
import { builtPage } from '../browser.ts';
import { codeBlock } from '../kordo/kordoBlocks.ts';
import { media, resources } from '../kordo/kordoMedia.ts';

/**
 * One window serves the whole run; a test gets a fresh editor by loading its page again. It is not
 * a constant because the test of the code's menu closes this window and opens another for the
 * tests after it.
 */
let browser: WebKitWindow;
beforeAll(async () => {
  browser = await WebKitWindow.open();
});
// Should the window fail to open, `browser` is still undefined here; the optional call then leaves
// the first error to be read.
afterAll(() => browser?.close());

/**
 * Only `paste` and `uncaught` are put on the window by `actAsHost`; a page that is loaded anew has
 * neither until that has run again.
 */
interface Host {
  VQ: Record<string, (...args: unknown[]) => any>;
  paste(): void;
  uncaught: string[];
}

/** What an app does on a Mac: it owns the clipboard. */
function actAsHost(): void {
  // This runs inside the page, not in the test's process, so its body can use nothing of this
  // module but types, which are gone by then.
  const host = window as unknown as Host;
  let clipboard = { html: '', plain: '' };
  // Once the host has cut, its own clipboard counts: a later paste event no longer overwrites it
  // with what the browser's clipboard holds. Nothing sets this back until the page is loaded
  // again.
  let isCutByHost = false;
  const paste = () => {
    const { html, plain } = clipboard;
    const values = [
      { type: 'text/html', value: html },
      { type: 'text/plain', value: plain },
    ];
    host.VQ.execCommand('paste', { values, html, plaintext: plain });
  };
  const cut = () => {
    clipboard = JSON.parse(host.VQ.execCommand('cut'));
    isCutByHost = true;
  };
  // The page's events by name, and what the host does about them. A name that isn't here is passed
  // over, as `answers[name]` is then undefined.
  const answers: Record<string, () => void> = { cut, pasteRequested: paste };
  const readClipboard = ({ clipboardData }: ClipboardEvent) => {
    const [html, plain] = ['text/html', 'text/plain'].map(type => clipboardData!.getData(type));
    if (!isCutByHost) clipboard = { html, plain };
  };
  // It listens at the window while the event is still on its way down, so `clipboard` is filled
  // before the editor's own listeners further in can ask for the paste.
  addEventListener('paste', readClipboard, true);
  const uncaught: string[] = [];
  addEventListener('error', ({ message, error }) => {
    // Not thrown: sizes that change while they are told of are told in the next frame.
    if (!message.startsWith('ResizeObserver loop')) uncaught.push(`${message}\n${error?.stack ?? ''}`);
  });
  addEventListener('unhandledrejection', ({ reason }) => uncaught.push(String(reason)));
  const noteEditor = {
    // The answer waits for a task of its own, so the editor has returned from its call to the host
    // before the host calls back into it.
    handlePageEvent: (name: string) => answers[name] && setTimeout(answers[name]),
    onWebViewLoaded() {},
    onMindmapViewLoaded() {},
  };
  Object.assign(window, { noteEditor, paste, uncaught });
}

/** The lines of the note, or the names of the nodes, as a save has them; no list if it fails. */
const saved = () =>
  browser.run((): string[] => {
    // A failed query gives its `value` back as it is, which equals no expected list; a test that
    // polls then simply asks again.
    const { success, value } = JSON.parse((window as unknown as Host).VQ.queryCommandValue('content'));
    if (!success) return value;
    const note = new DOMParser().parseFromString(value, 'text/html').querySelector('vq-note')!;
    // A node comes before its children, depth first: the map below gives root, one, two, and
    // `slice(1)` drops the root, so that a map and a note of lines can be compared with the same
    // list. In a note, a `div` around others counts as well, with their joined text, which is why
    // tests with code look at the last entry or search the list.
    const namesOf = ({ name, children = [] }: any): string[] => [name, ...children.flatMap(namesOf)];
    const tree = note.querySelector('center');
    return tree
      ? namesOf(JSON.parse(tree.textContent!)).slice(1)
      : Array.from(note.querySelectorAll('div, h1'), line => line.textContent!);
  });

/** Where the end of a shown word is, once it has come to rest. */
const endOf = (word: string) =>
  browser.run(async wanted => {
    // The place of the frame before. The loop ends only when two looks in a row give the same
    // numbers, so a word that is still moving isn't pressed where it was. It has no limit of its
    // own: for a text that never shows, it goes on until something outside stops it.
    let before = '';
    for (;;) {
      await new Promise(requestAnimationFrame);
      const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
      // The walk itself is the work, so the body is empty. It stops at the first text node that
      // equals the word as a whole: 'one' is not found in 'one more'. At the end of the page the
      // last node stays current, hence the second comparison.
      while (texts.nextNode() && texts.currentNode.nodeValue !== wanted);
      if (texts.currentNode.nodeValue !== wanted) continue;
      const range = new Range();
      range.selectNodeContents(texts.currentNode);
      const { right, top, bottom } = range.getBoundingClientRect();
      // Two pixels inside the right edge and at half the height, so that a press lands on the
      // word's last letter and not beside it.
      const place: [number, number] = [right - 2, (top + bottom) / 2];
      if (before === String(place)) return place;
      before = String(place);
    }
  }, word);

const lines = '<vq-note><div>one</div><div>two</div></vq-note>';
const children = ['one', 'two'].map(name => ({ id: name, name }));
/**
 * A map's note holds its tree as JSON in a `center` element, and that element is how `saved` tells
 * a map from a note of lines.
 */
const tree = `<vq-note><center>${JSON.stringify({ id: '1', name: 'root', children })}</center></vq-note>`;
const note = { guid: 'n1', title: 'Note' };
const rte = { locale: 'en', platform: 'mac' };
const shared = { env: { client: 'mac' }, clipboard: { intercept: true }, user: { userID: '1' } };
const map = { note, rte: { ...rte, vqml: tree } };

/**
 * For each editor the built page and the calls that set it up, in order. The last call has to be
 * the one that carries the note, since a test sends it again by `setup.at(-1)`.
 */
const editors: Record<string, { file: string; setup: [operation: string, payload: object][] }> = {
  Kordo: {
    file: 'kordo-mac',
    setup: [
      ['initializeKordo', { rte, ...shared }],
      ['setup', { ...note, vqml: lines, editable: true }],
    ],
  },
  Dravo: {
    file: 'dravo-mac',
    setup: [['setup', { preferredEditor: 'dravo', note, rte: { ...rte, vqml: lines }, ...shared }]],
  },
  'the outline': { file: 'mindmap/index', setup: [['setup', { ...map, outlineModeEnabled: true }]] },
  'the map': { file: 'mindmap/index', setup: [['setup', map]] },
};

/**
 * `void` keeps the operation's result in the page, so it needn't be something that can be sent
 * here. It also means that nobody waits for work the operation has only begun; most callers poll
 * for the outcome.
 */
const call = (operation: string, ...args: unknown[]) =>
  browser.run(
    (name, values) => void (window as unknown as Host).VQ[name](...values),
    operation,
    args as object[],
  );

/** The caret stands behind the first word. */
async function open(name: string): Promise<void> {
  // The order matters: loading replaces the window and what was set on it, so the host comes after
  // that, and it must be there before the setup, during which the editor may already call it.
  const { file, setup } = editors[name];
  await browser.goto(builtPage(file));
  await browser.run(actAsHost);
  for (const one of setup) await call(...one);
  await write(name);
}

async function pressInto(word: string, clicks = 1): Promise<void> {
  // Each try looks for the word's place again, then tells whether the focus has come to something
  // that can be edited. The second between tries also keeps one press from being counted together
  // with the one before.
  const press = async () => {
    await browser.point(...(await endOf(word)), clicks);
    return browser.run(() => (document.activeElement as HTMLElement).isContentEditable);
  };
  // What has just come may still be on its way to its place.
  await expect.poll(press, { interval: 1000 }).toBe(true);
}

/**
 * This needs a text node that reads exactly 'one'. After a note has been replaced, it thus also
 * waits until the new one shows that word.
 */
async function write(name: string): Promise<void> {
  // A node of the map opens on the second click.
  await pressInto('one', name === 'the map' ? 2 : 1);
  // The press may have put the caret before the last letter; End takes it behind the word.
  await browser.press('End');
}

/**
 * The list belongs to the loaded page and begins empty with each `open`.
 */
const uncaught = () => browser.run(() => (window as unknown as Host).uncaught);

/**
 * The input method's way to write 你, by its number. For a fifth of a second Kordo's framework then takes an Enter
 * for the one that has accepted the word: no hand is as fast as this test.
 */
async function compose(): Promise<void> {
  // Text in inner quotes is typed letter by letter, the rest are keys. 4f60 is the hexadecimal
  // code point of 你, and Enter accepts it; tests that stop after "4f" leave the word half
  // composed.
  await browser.press('Control+Shift+u', '"4f60"', 'Enter');
  await new Promise(resolve => setTimeout(resolve, 250));
}

test.each(Object.keys(editors))(
  '%s takes letters and a composed word, cuts, pastes, takes all back, and saves',
  async name => {
    const isMap = name === 'the map';
    await open(name);
    await browser.press('" more"');
    await compose();
    await expect.poll(saved).toEqual(['one more你', 'two']);

    // In the map Enter ends the text, and Tab adds a node.
    await browser.press('Enter', ...(isMap ? ['Tab'] : []), '"next"');
    // The new line or node comes directly behind the first one, where the caret was, and so before
    // 'two'.
    const written = ['one more你', 'next', 'two'];
    await expect.poll(saved).toEqual(written);
    // Only the text is selected, not the line or node around it, so the cut leaves an empty entry
    // between the two others.
    await browser.press('Shift+Home', 'Control+x');
    await expect.poll(saved).toEqual(['one more你', '', 'two']);
    await browser.press('Control+v');
    // There the app's menu pastes, unasked.
    if (isMap) await browser.run(() => (window as unknown as Host).paste());
    await expect.poll(saved).toEqual(written);

    // The pasted node is still open for text; this ends it before the commands to undo and redo
    // are given.
    if (isMap) await browser.press('Enter');
    // Each look of the poll gives the command once more. So the test takes as many steps back as
    // the editor has made of the typing, and stops at the first look that matches; the steps
    // forward then start from there.
    const after = (command: string) => async () => {
      await call('execCommand', command);
      return saved();
    };
    await expect.poll(after('undo')).toEqual(['one', 'two']);
    await expect.poll(after('redo')).toEqual(written);
    expect(await uncaught()).toEqual([]);
  },
);

test.each(['Kordo', 'Dravo'])(
  'in %s a composed word takes the place of lines, and the format that was chosen',
  async name => {
    await open(name);
    // From the start of 'one' to the end of 'two': both lines are selected when the composing
    // begins, and one line with the new word has to be left.
    await browser.press('Home', 'Shift+ArrowDown', 'Shift+End');
    await compose();
    await expect.poll(saved).toEqual(['你']);
    await browser.press('Enter');
    await call('execCommand', 'bold');
    await compose();
    await expect.poll(saved).toEqual(['你', '你']);
    // Bold may be saved as a `b` element or as a style that names it. Either way the match runs on
    // to the next tag, so it ends with the text that is bold.
    const bold = await browser.run(() =>
      JSON.parse((window as unknown as Host).VQ.queryCommandValue('content')).value.match(
        /<b>[^<]*|bold[^<]*/g,
      ),
    );
    // Two words are in the note, but one match: the format chosen between them holds for the
    // second and hasn't spread to the first.
    expect(bold).toHaveLength(1);
    expect(bold[0]).toMatch(/你$/);
    expect(await uncaught()).toEqual([]);
  },
);

test.each(Object.keys(editors))(
  '%s: a line stays, and is written on, whose only word is pressed twice and deleted, with a blank behind it',
  async name => {
    await open(name);
    // The place is taken before the blank is typed, as the text then reads 'one ' and `endOf`
    // would wait for 'one' in vain.
    const [x, y] = await endOf('one');
    await browser.press('" "');
    // Sooner, the next press would be the third there.
    await new Promise(resolve => setTimeout(resolve, 600));
    // Twelve pixels left of the word's end, still on the word, so that the double press selects
    // it.
    await browser.point(x - 10, y, 2);
    await browser.press('Backspace', '"new"');
    // A blank that is left at either edge may be saved as a plain or as a no-break one; `trim`
    // takes off both.
    await expect.poll(async () => (await saved()).map(text => text.trim())).toEqual(['new', 'two']);
  },
);

test('in Dravo one writes on where one was before a search', async () => {
  await open('Dravo');
  await browser.press('" more"');
  // From here on the letters go to the search, so 'two' must not turn up in the note a second
  // time. The command `focus` then has to bring the caret back behind 'more', not to the start or
  // the end.
  await call('execCommand', 'search');
  await browser.press('"two"');
  await call('execCommand', 'focus');
  await browser.press('"!"');
  await expect.poll(saved).toEqual(['one more!', 'two']);
});

test('in Kordo an empty heading outlasts a word that is composed and given up there, and takes the next', async () => {
  await open('Kordo');
  await browser.press('Enter');
  await call('execCommand', 'heading', 'h1');
  // Half of a number and then Escape: the composing ends without a character, and the line is
  // empty again before the real word comes.
  await browser.press('Control+Shift+u', '"4f"', 'Escape');
  await compose();
  await browser.press('"!"');
  await expect.poll(saved).toEqual(['one', '你!', 'two']);
});

test('in Kordo a task whose whole text goes, or gives way to a composed word, keeps its box', async () => {
  await open('Kordo');
  const content = '<vq-note><div><vq-todo checked="true"/>one</div><div>two</div></vq-note>';
  await call('execCommand', 'content', { content });
  // The whole note has been replaced, so the caret is set again, behind the word of the new one.
  await write('Kordo');
  await browser.press('Shift+Home');
  await compose();
  await expect.poll(saved).toEqual(['你', 'two']);
  // The line now holds just 你, so deleting one word empties it; the sign typed next shows that the
  // line is still there to be written on.
  await browser.press('Control+Backspace', '"!"');
  await expect.poll(saved).toEqual(['!', 'two']);
  // `saved` tells texts only. Whether the box is still there, and still checked, shows in the
  // saved markup alone.
  const value = await browser.run(() => (window as unknown as Host).VQ.queryCommandValue('content'));
  expect(JSON.parse(value).value).toContain('<vq-todo checked="true" />!');
});

test('in Kordo a key that deletes a word takes no word of another line where only signs are left of its own', async () => {
  await open('Kordo');
  // No letter is left in this line, so a search for the word before the caret could run on into
  // 'one' above. Only the signs may go.
  await browser.press('Enter', '"(- "', 'Control+Backspace');
  await expect.poll(saved).toEqual(['one', '', 'two']);
  // The same the other way round: from the start of the line, deleting forward must stop before
  // 'two' below.
  await browser.press('" ."', 'Home', 'Control+Delete', '"!"');
  await expect.poll(saved).toEqual(['one', '!', 'two']);
});

test('in Dravo a task keeps its box when a key deletes its first word', async () => {
  await open('Dravo');
  const content = '<vq-note><div><vq-todo checked="true"/>one</div><div>two</div></vq-note>';
  await call('execCommand', 'content', { type: 'vqml', content });
  await write('Dravo');
  await browser.press('" more"', 'Home', 'Control+Delete');
  // With 'one' gone the blank stands first in its line, and is saved as a no-break space.
  await expect.poll(saved).toEqual(['\u00a0more', 'two']);
  const value = await browser.run(() => (window as unknown as Host).VQ.queryCommandValue('content'));
  expect(JSON.parse(value).value).toContain('<vq-todo checked="true" />\u00a0more');
  await call('execCommand', 'undo');
  // One step back returns the word and no more: had the deletion been joined with the typing
  // before it, ' more' would be gone too.
  expect(await saved()).toEqual(['one more', 'two']);
});

// Each row has the name of the case, the markup of the second line, and a piece of the saved
// markup that must be there afterwards. In the first two rows that piece spans both lines, to show
// that the first was left alone.
test.each([
  ['a task’s text, the box', '<vq-todo checked="true"/>two', '<div>one</div><div>two</div>'],
  ['indented text, the blanks', '\u00a0\u00a0two', '<div>one</div><div>two</div>'],
  ['text behind a file, the blank', '<vq-media hash="aa" type="application/pdf" /> two', ' />two</div>'],
  ['a task’s indented text, the blanks', '<vq-todo/>\u00a0\u00a0two', '<vq-todo checked="false" />two'],
])(
  'in Dravo a key that deletes a word takes, before %s, and no word of the line above',
  async (_, line, expected) => {
    await open('Dravo');
    const content = `<vq-note><div>one</div><div>${line}</div></vq-note>`;
    await call('execCommand', 'content', { type: 'vqml', content });
    await write('Dravo');
    // `write` has brought the focus into the note; now the caret is moved to just before 'two', by
    // counting three letters back from the end of its text. Two no-break spaces and 'two' make
    // five characters, so it stands at 2; where 'two' has a text node to itself, it stands at 0.
    await browser.run(() => {
      const texts = document.createTreeWalker(document.querySelector('vq-note')!, NodeFilter.SHOW_TEXT);
      while (texts.nextNode() && !texts.currentNode.nodeValue!.endsWith('two'));
      getSelection()!.collapse(texts.currentNode, texts.currentNode.nodeValue!.length - 3);
    });
    await browser.press('Control+Backspace');
    const value = () => browser.run(() => (window as unknown as Host).VQ.queryCommandValue('content'));
    await expect.poll(async () => JSON.parse(await value()).value).toContain(expected);
    expect(await saved()).toEqual(['one', 'two']);
  },
);

test.each(Object.keys(editors))(
  '%s: the note that comes while a word is composed takes its own first word whole',
  async name => {
    await open(name);
    await browser.press('Control+Shift+u', '"4f"');
    // The same note is sent again while the input method still holds "4f". Nothing of that half
    // word may get into the new text, nor may the next composed word lose its beginning.
    await call(...editors[name].setup.at(-1)!);
    await write(name);
    await browser.press('"!"');
    await compose();
    await browser.press('"?"');
    await expect.poll(saved).toEqual(['one!你?', 'two']);
  },
);

test.each(['Kordo', 'Dravo'])(
  '%s: text that the host puts in place while a word is composed stays whole, and so does the next word',
  async name => {
    await open(name);
    await browser.press('Control+Shift+u', '"4f"');
    const content = '<vq-note><div>one</div><div>else</div></vq-note>';
    await call('execCommand', 'content', { content, allowUndo: true });
    // There is no poll here: a save right after the command must already hold the host's text and
    // none of the half composed word.
    expect(await saved()).toEqual(['one', 'else']);
    await write(name);
    await browser.press('"!"');
    await compose();
    await browser.press('"?"');
    await expect.poll(saved).toEqual(['one!你?', 'else']);
    expect(await uncaught()).toEqual([]);
  },
);

test('Dravo: a newer copy has a half composed word once, and one writes on behind it', async () => {
  await open('Dravo');
  await browser.press('Control+Shift+u', '"4f"');
  // Whatever the editor saves for the half composed line is taken as it comes, and used both for
  // the copy and for the expected text. Were the half word put in again, the line would have it
  // twice.
  const [half] = await saved();
  await call('execCommand', 'content', { content: `<vq-note><div>${half}</div><div>new</div></vq-note>` });
  const isBack = () => browser.run(() => (document.activeElement as HTMLElement).isContentEditable);
  await expect.poll(isBack).toBe(true);
  await browser.press('"!"');
  expect(await saved()).toEqual([`${half}!`, 'new']);
});

// Both commands change the element around the line, and so interrupt the input method in the midst
// of its word.
test.each(['insertunorderedlist', 'heading'])(
  'in Kordo one writes on in a line that %s changes while a word is composed',
  async command => {
    await open('Kordo');
    await browser.press('Control+Shift+u', '"4f"');
    await call('execCommand', command, 'h1');
    // A moment later the line has the focus again.
    await expect
      .poll(() => browser.run(() => (document.activeElement as HTMLElement).isContentEditable))
      .toBe(true);
    // The composing has been broken off, so its letters stay as plain text and these two digits
    // are typed as such behind them: 'one', 'u4f', '60', then the newly composed 你 and the sign.
    await browser.press('"60"');
    await compose();
    await browser.press('"!"');
    await expect.poll(saved).toEqual(['oneu4f60你!', 'two']);
  },
);

test('in Kordo a word goes on to which another device has added words on either side', async () => {
  await open('Kordo');
  await browser.press('Control+Shift+u', '"4f"');
  await call('execCommand', 'content', {
    content: '<vq-note><div>new one more</div><div>two</div></vq-note>',
  });
  // Here the composing has not been broken off: "60" completes the number begun before the copy
  // came, and 你 lands directly behind 'one', between the words that were added on both sides.
  await browser.press('"60"', 'Enter', '"!"');
  await expect.poll(saved).toEqual(['new one你! more', 'two']);
  expect(await uncaught()).toEqual([]);
});

test('in Kordo the tools for selected words stand above them in a zoomed note, too, and so do those of the host', async () => {
  await open('Kordo');
  const vqml = `<vq-note>${'<div>line</div>'.repeat(9)}<div>last</div></vq-note>`;
  // Another `guid` makes this a different note from the one that `open` has shown.
  await call('setup', { ...note, guid: 'n2', vqml, editable: true });
  // Before the zoom: this engine tells the places in a zoomed note as they were without it.
  await pressInto('line');
  await call('execCommand', 'zoomscale', '1.5');
  // The note's new size is told within this time, which closes the tools.
  await browser.run(() => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve, 300))));
  // From the end of the note two letters back: 'st' of 'last' is selected, for which the tools
  // should appear.
  await browser.press('Control+End', 'Shift+ArrowLeft', 'Shift+ArrowLeft');
  const below = () =>
    browser.run(() => {
      // There may be more than one toolbar on the page. The first whose upper edge lies below the
      // window's is taken; until there is one, the poll goes on.
      const all = [...document.querySelectorAll('[role="toolbar"]')].map(bar => bar.getBoundingClientRect());
      const tools = all.find(({ top }) => top > 0);
      return (
        tools && document.caretRangeFromPoint(tools.left + 2, tools.bottom + 20)?.startContainer.textContent
      );
    });
  await expect.poll(below).toBe('last');
  // The coordinates that the host is told are tried out by asking which text lies at that point,
  // rather than by comparing numbers, which the zoom would blur.
  const told = await browser.run(() => {
    const { VQ } = window as unknown as Host;
    const { left, top, bottom } = JSON.parse(VQ.queryCommandValue('selectioncoords', 'from'));
    return document.caretRangeFromPoint(left + 1, (top + bottom) / 2)?.startContainer.textContent;
  });
  expect(told).toBe('last');
});

test('in Dravo a search finds its place in a zoomed note, and what is pasted there is shown to its end', async () => {
  await open('Dravo');
  const content = `<vq-note><div>one</div>${'<div>line</div>'.repeat(9)}<div>last</div>${'<div>line</div>'.repeat(60)}</vq-note>`;
  await call('execCommand', 'content', { type: 'vqml', content });
  await call('execCommand', 'zoomscale', 1.5);
  const found = await browser.run(() => {
    const { VQ } = window as unknown as Host;
    // The first rectangle of the first hit.
    const [[{ left, top, height }]] = JSON.parse(VQ.queryCommandValue('find', { value: 'last' })).items;
    // The hit's `top` counts from the start of the page, while `caretRangeFromPoint` wants a place
    // in the window, so what has been scrolled is taken off.
    return document.caretRangeFromPoint(left + 2, top - scrollY + height / 2)?.startContainer.textContent;
  });
  expect(found).toBe('last');
  await write('Dravo');
  // The last line is below the window's edge, and would be above it without the zoom.
  const rows = Math.round((await browser.run(() => innerHeight)) / 31);
  await call('execCommand', 'paste', { type: 'plain', value: 'x\n'.repeat(rows) });
  // The caret was in the first line, so the page can only have moved down by following the pasted
  // text.
  expect(await browser.run(() => scrollY)).toBeGreaterThan(0);
});

test('in Kordo Up goes from the start of a wrapped row to that of the one above', async () => {
  await open('Kordo');
  const vqml = `<vq-note><div>one</div><div>${'word '.repeat(100)}</div></vq-note>`;
  await call('setup', { ...note, guid: 'n2', vqml, editable: true });
  await browser.point(...(await endOf('one')));
  // Down three times leads from 'one' to the third row of the long line, and Up to the start of
  // the second. An x in the first row would stand before the first word, which the pattern below
  // rules out by its beginning.
  await browser.press('Home', 'ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowUp', '"x"');
  await expect.poll(async () => (await saved())[1]).toMatch(/^word .*xword/);
});

test('in Kordo who drags from the note’s last code to the empty page below selects the rest of the code', async () => {
  await open('Kordo');
  const vqml = `<vq-note><div>one</div>${codeBlock('two', 'three')}</vq-note>`;
  await call('setup', { ...note, guid: 'n2', vqml, editable: true });
  const [x, y] = (await endOf('two')).map(Math.round);
  const moveTo = (below: number) => ({ type: 'pointerMove', x, y: y + below, duration: 0 });
  const press = [moveTo(0), { type: 'pointerDown', button: 0 }];
  // The drag goes in steps, as a hand would: pressed at the end of 'two', moved to 20, 50, 80 and
  // 90 pixels below, and only there let go.
  const actions = [...press, ...[20, 50, 80, 90].map(moveTo), { type: 'pointerUp', button: 0 }];
  await browser.send('actions', { actions: [{ type: 'pointer', id: 'mouse', actions }] });
  // What is typed replaces the selection. If it reached to the end of the code, 'three' is gone
  // and the last line reads 'two!'.
  await browser.press('"!"');
  await expect.poll(async () => (await saved()).at(-1)?.trim()).toBe('two!');
});

test('in Kordo, for who only reads, all that is selected stays so for the menu of its code', async () => {
  await open('Kordo');
  const vqml = `<vq-note><div>one</div>${codeBlock('two')}</vq-note>`;
  await call('setup', { ...note, guid: 'n2', vqml, editable: false });
  const code = await endOf('two');
  await browser.press('Control+a');
  // The selection is read at the moment the menu is asked for, since that is when it must still be
  // whole. The title serves to carry it out of the listener.
  await browser.run(() =>
    addEventListener('contextmenu', event => {
      event.preventDefault();
      document.title = String(getSelection());
    }),
  );
  await browser.point(...code, 1, 2);
  const selected = await browser.run(() => document.title);
  // The driver never lets go of this button: later keys would come without Shift.
  await browser.close();
  browser = await WebKitWindow.open();
  // This comes after the exchange of windows, so that a failure here still leaves a usable window
  // to the tests that follow.
  expect(selected).toMatch(/one\s+two/);
});

test('in Kordo a press on a line of code leads there in a zoomed note, too', async () => {
  await open('Kordo');
  const vqml = `<vq-note><div>one</div>${codeBlock('two', 'three', 'four')}</vq-note>`;
  await call('setup', { ...note, guid: 'n2', vqml, editable: true });
  await call('execCommand', 'zoomscale', '1.5');
  const pressed = async () => {
    const place = await browser.run((): [number, number] => {
      const x = innerWidth / 2;
      // In a zoomed note the rectangles can't be relied on here, so the line is found by asking
      // what lies at points down the middle of the window. If none is found, the press goes to the
      // upper edge and the poll tries again.
      for (let y = 0; y < innerHeight; y += 4)
        if (document.elementFromPoint(x, y)?.textContent === 'two') return [x, y + 8];
      return [x, 0];
    });
    await browser.point(...place);
    return browser.run(() => getSelection()!.anchorNode?.textContent);
  };
  await expect.poll(pressed, { interval: 500 }).toBe('two');
});

test('in Kordo a press between letters leads there in a zoomed note, too, be it in a cell or on the last line', async () => {
  await open('Kordo');
  const cells = ['a', 'b', 'last cell'].map(text => `<td><div>${text}</div></td>`).join('');
  const cols = '<col style="width: 130px;"/>'.repeat(3);
  const table = `<table><colgroup>${cols}</colgroup><tbody><tr>${cells}</tr></tbody></table>`;
  const vqml = `<vq-note>${'<div>line</div>'.repeat(3)}${table}<div>last line</div></vq-note>`;
  await call('setup', { ...note, guid: 'n2', vqml, editable: true });
  await call('execCommand', 'zoomscale', '1.5');
  const press = async (text: string) => {
    const place = await browser.run((wanted): [number, number] => {
      for (let y = 0; y < innerHeight; y += 6)
        for (let x = 0; x < innerWidth; x += 4) {
          // Where there is no caret to be had, an empty range stands in; its offset is 0 and never
          // the 3 that is wanted.
          const { startContainer, startOffset } = document.caretRangeFromPoint(x, y) ?? new Range();
          // The engine may also name the nearest text for a point beside it. Only a point that
          // lies on the text's own element counts.
          const isOn = startContainer.parentElement === document.elementFromPoint(x, y);
          // Offset 3 is between 'las' and 't'. The first point found is at the upper edge of the
          // line, so the press goes six pixels lower.
          if (isOn && startOffset === 3 && startContainer.textContent === wanted) return [x, y + 6];
        }
      return [0, 0];
    }, text);
    await browser.point(...place);
    return browser.run(() => {
      const { anchorNode, anchorOffset } = getSelection()!;
      return `${anchorNode?.textContent} ${anchorOffset}`;
    });
  };
  for (const text of ['last cell', 'last line']) {
    await expect.poll(() => press(text), { interval: 1000 }).toBe(`${text} 3`);
    // The sign shows that the caret is truly where the selection claims: 'last cell' becomes
    // 'las!t cell'.
    await browser.press('"!"');
  }
  await expect.poll(async () => (await saved()).at(-1)).toBe('las!t line');
  expect(await saved()).toContain('las!t cell');
});

/** The browser shows a field a moment after it has got the focus. */
const scrollAway = () =>
  expect
    .poll(() =>
      browser.run(async () => {
        // Scrolling once isn't enough, as the browser may move the page back to the field. Ten
        // frames later the page must still be at 1200, else it is scrolled again.
        scrollTo(0, 1200);
        for (let frames = 0; frames < 10; frames++) await new Promise(requestAnimationFrame);
        return scrollY;
      }),
    )
    .toBe(1200);

test.each(['the note before has closed', 'a file is being named', 'one writes in code'])(
  'in Kordo the page stays where one presses a line when %s',
  async when => {
    await open('Kordo');
    if (when.startsWith('the note')) await call('cleanup');
    const more = Array.from({ length: 80 }, (_, i) => `<div>line ${i}</div>`).join('');
    const block = when.startsWith('one writes') ? codeBlock('code') : media('pdf');
    const vqml = `<vq-note><div>first</div>${block}${more}</vq-note>`;
    await call('setup', { ...note, guid: 'n2', vqml, editable: true, resources: Object.values(resources) });
    if (when.startsWith('a file')) {
      await browser.point(...(await endOf('a')));
      const button = () =>
        browser.run(() => {
          const box = document.querySelector('[aria-label="Rename"]')?.getBoundingClientRect();
          return box && [box.x + 4, box.y + 4];
        });
      await expect.poll(button).toBeTruthy();
      const [x, y] = (await button())!;
      await browser.point(x, y);
      await expect.poll(() => browser.run(() => document.activeElement!.tagName)).toBe('INPUT');
      await scrollAway();
    }
    if (when.startsWith('one writes')) {
      await expect.poll(() => browser.run(() => !!document.querySelector('.cm-line'))).toBe(true);
      await browser.point(...(await endOf('code')));
      await expect.poll(() => browser.run(() => !!document.activeElement!.closest('.cm-content'))).toBe(true);
      await scrollAway();
    }
    // Without scrolling, a line near the top is in view; after scrolling to 1200 it takes one
    // further down.
    const word = when.startsWith('the note') ? 'line 9' : 'line 45';
    // Above the lines a toolbar comes, and then what the file looks like.
    await expect
      .poll(() => browser.run(() => !!document.querySelector('.cm-line, .resource-frame')))
      .toBe(true);
    const place = await endOf(word);
    await browser.point(...place);
    await browser.press('"!"');
    await expect.poll(saved).toContain(`${word}!`);
    // The same height as before the press means that the page has not moved under the hand. The
    // word's end has moved to the right by the sign, so any number will do for that.
    expect(await endOf(`${word}!`)).toEqual([expect.any(Number), place[1]]);
  },
);

/**
 * A small notation for the table of cases: '# one' becomes a heading, and an empty text a line
 * with just a break.
 */
const line = (text: string) =>
  text.startsWith('# ') ? `<h1>${text.slice(2)}</h1>` : `<div>${text || '<br/>'}</div>`;
const notes: Record<string, (texts: string[]) => string> = {
  lines: texts => texts.map(line).join(''),
  items: texts => `<ul>${texts.map(text => `<li>${line(text)}</li>`).join('')}</ul>`,
  rows: texts => `<table>${texts.map(text => `<tr><td>${line(text)}</td></tr>`).join('')}</table>`,
  code: texts => `<div style="--vq-codeblock:true;">${texts.map(line).join('')}</div>`,
};

/**
 * Ends the word begun with "4f", if the input method still holds it. `compose` in its place starts
 * a new word, for the cases where the old one has been broken off.
 */
const endWord = () => browser.press('"60"', 'Enter');

// The word goes on, unless its own line was changed or moved.
test.each([
  ['lines', 'oNe,two,three', compose],
  ['lines', '# one,two,three', compose],
  ['lines', 'two,three,one', compose],
  ['lines', 'two,one,three', endWord],
  ['lines', ',one,,Two,three', endWord],
  ['rows', 'two,one,three', endWord],
  ['items', 'one,new,你,two,three', endWord],
  ['code', 'a new one,two,three', compose],
])('in Kordo one writes on in a note of %s while another device makes it %s', async (kind, copy, finish) => {
  await open('Kordo');
  const show = (texts: string) =>
    call('execCommand', 'content', { content: `<vq-note>${notes[kind](texts.split(','))}</vq-note>` });
  await show('one,,two,three');
  await write('Kordo');
  // In this case the copy already has a 你 that was written here, so that line is written first and
  // the half word is then composed in it, not in 'one'.
  if (copy.includes('你')) {
    await browser.press('Enter');
    await compose();
  }
  await browser.press('Control+Shift+u', '"4f"');
  await show(copy);
  await expect
    .poll(() => browser.run(() => document.activeElement!.matches('vq-note, .cm-content')))
    .toBe(true);
  await finish();
  await browser.press('"!"');
  // The line is known by 'one' or by the earlier 你, in either case of letters because one copy has
  // 'oNe'. What was composed and typed last must stand at its end.
  await expect.poll(saved).toContainEqual(expect.stringMatching(/(one|你).*你!$/im));
  expect(await uncaught()).toEqual([]);
});

test('in a narrow window, what is typed at a recording’s transcript doesn’t go into the note behind it', async () => {
  // This holds for the window from here on, and no later test in this file needs the former size.
  await browser.send('window/rect', { width: 700, height: 900 });
  await browser.goto(builtPage('ai_media/index'));
  const isThere = (name: string) => browser.run(name => name in window, name);
  await expect.poll(() => isThere('MP')).toBe(true);
  await browser.run(() => {
    const setup = { wjurl: '../kordo-framed.html', mediaData: { contentClass: 'VOICE_NOTE' } };
    Reflect.get(window, 'MP').execCommand('setupMediaPage', setup);
  });
  // The note's page is set up from within this one, so its operations are there only some time
  // after the command.
  await expect.poll(() => isThere('VQ')).toBe(true);
  for (const one of editors.Kordo.setup) await call(...one);
  await call('execCommand', 'focus');
  await browser.press('End');
  const pressTab = async (index: number) => {
    const place = await browser.run(index => {
      const { x, y } = document.querySelectorAll('[role=tab]')[index].getBoundingClientRect();
      return [x + 9, y + 9] as [number, number];
    }, index);
    await browser.point(...place);
  };
  // On the other tab an x is typed that must not reach the note. Back on the first, the sign has
  // to go where the caret was, behind 'one'.
  await pressTab(1);
  await browser.press('"x"');
  await pressTab(0);
  await browser.press('"!"');
  await expect.poll(saved).toEqual(['one!', 'two']);
});
