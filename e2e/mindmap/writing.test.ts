/** What is being written belongs to the note, whatever the host, the window or a key does meanwhile. */
import type { Page } from 'playwright';
import { afterAll, afterEach, beforeAll, describe, expect, test } from 'vitest';
import { sendSafariKey } from '../../src/common/testing/safariKey.ts';
import { launch } from '../browser';
import { composeWord } from '../browser.ts';
import {
  androidAgent,
  closePages,
  type HostWindow,
  node,
  OutlinePage,
  payloadOf,
  root,
  vqmlOf,
} from '../outline/outlinePage';

let browser: Awaited<ReturnType<typeof launch>>;
beforeAll(async () => {
  browser = await launch();
});
afterEach(() => closePages(browser));
afterAll(() => browser.close());

/**
 * A function, so that each call builds its tree anew and a test may change or spread one without
 * touching another's. The remark of b is there to be continued: "er" typed behind "old" gives
 * "older".
 */
const tree = () => root(node('a'), node('b', { remark: { htmlContent: '<p>old</p>' } }));

/** A host that saves whenever it is told of a change, and at no other time. */
const saveWhenTold = (page: Page) =>
  page.evaluate(() => {
    const { VQ, sent } = window as unknown as HostWindow;
    const host = window as unknown as { saved: string; noteEditor: object };
    host.noteEditor = {
      handlePageEvent(name: string, info: string) {
        sent.push([name, JSON.parse(info)]);
        // The content is asked for inside the handler, in the same turn as the event. So saved
        // holds what the page can give at the very moment it tells of a change, and a change that
        // it doesn't tell of is missing there.
        if (name === 'contentChanged') host.saved = JSON.parse(VQ.queryCommandValue('content')!).value;
      },
    };
  });
/**
 * Reads the host's copy and doesn't ask the page for its content. That keeps apart what the page
 * has told by itself and what it would answer when asked, which is what editor.saved is used for.
 */
const lastSave = (page: Page) => page.evaluate(() => (window as unknown as { saved: string }).saved);

/**
 * The host that saves is put in place after setup, so what is told while setup runs doesn't count
 * as a save. Tests that need a host which doesn't save replace noteEditor once more.
 */
async function open(view: 'mindmap' | 'outline', platform = 'windows'): Promise<OutlinePage> {
  const editor = await OutlinePage.load(browser, platform);
  await editor.setup(tree(), platform, {}, { outlineModeEnabled: view === 'outline' });
  await saveWhenTold(editor.page);
  return editor;
}

/**
 * Leaves the text of node a open with the caret at its end, so that the next keys of a test go on
 * there. An empty text just opens the node: nothing is changed, but the caret stands ready.
 */
async function write(editor: OutlinePage, view: 'mindmap' | 'outline', text: string): Promise<void> {
  if (view === 'outline') await editor.write('a', 'End');
  else {
    await editor.page.dblclick('.node--a .node__content-text');
    // The double click returns before the editor need have the focus. Keys that are pressed sooner
    // would go to the map instead of the text.
    await editor.page.waitForFunction(() => document.activeElement?.id === 'qz-editor-core');
    await editor.press('End');
  }
  // In a press, what stands in double quotes is typed as text, and anything else is the name of a
  // key or a combination.
  await editor.press(`"${text}"`);
}

/**
 * Opens the remark of b and leaves the caret behind what it holds. The focus may be on any element
 * within the container, hence closest rather than a fixed id.
 */
async function writeRemark(editor: OutlinePage, text: string): Promise<void> {
  await editor.exec('navigateto', 'b');
  await editor.exec('editnoderemark');
  await editor.page.waitForFunction(() =>
    document.activeElement?.closest('#mindmap__remarkEditor-container'),
  );
  await editor.press('End', `"${text}"`);
}

/**
 * Three ways in which a note is taken from whoever is writing. The same list runs against node
 * texts in both views and against remarks, so an entry that is added here is tried in each of
 * those places.
 */
const ends: [string, (editor: OutlinePage) => Promise<unknown>][] = [
  ['cleanup', editor => editor.host(VQ => VQ.cleanup())],
  ['the next note', editor => editor.setup(root(node('c')), 'windows')],
  ['a note that may no longer be edited', editor => editor.exec('content.active', false)],
];

describe.each(['mindmap', 'outline'] as const)('in the %s', view => {
  test.each(ends)('all of a steady typing is told before %s', async (_, end) => {
    const editor = await open(view);
    await write(editor, view, ' and the words of a whole long sentence');
    await end(editor);
    // The end follows the last letter with no pause, when the change may not have been told yet.
    // The poll lets the event come a little later, but the text in it has to be complete, from the
    // old "a" to the last word.
    await expect.poll(() => lastSave(editor.page)).toContain('a and the words of a whole long sentence');
  });

  test('a command and the end of the note in one turn are told', async () => {
    const editor = await open(view);
    await write(editor, view, '');
    await editor.exec('cancelediting');
    if (view === 'outline') await editor.write('a');
    else await editor.exec('navigateto', 'a');
    // Both calls run in one turn of the page, so no timer and no later task of the page can come
    // between them. A deletion that is told from a delayed task must therefore be told by cleanup
    // itself, and the check below reads the save once, without a poll.
    await editor.host(VQ => {
      VQ.execCommand('deletenode');
      VQ.cleanup();
    });
    expect(await lastSave(editor.page)).not.toContain('"id":"a"');
  });

  test('an input method keeps its Enter and Escape, as Safari tells of them', async () => {
    const editor = await open(view);
    await write(editor, view, 'x');
    // While a word is composed these keys belong to the input method. Taken by the page, Enter or
    // Escape would end the writing or begin another node, and the y wouldn't land behind the x.
    // The shape shows one node with "axy", so neither key was acted on.
    for (const key of ['Enter', 'Escape'])
      await editor.page.locator('[contenteditable]:focus').evaluate(sendSafariKey, key);
    await editor.press('"y"');
    expect(await editor.shape()).toBe('Root(axy b)');
  });
});

// Each row names where one writes, the button to click and what that button opens. The remark is
// written on the map, so its row opens the mindmap view; the selector of what is opened must match
// nothing after Escape.
test.each([
  ['mindmap', '#mindmap__zentova-toolbar-theme', '.toolbar__themes'],
  ['mindmap', '#node__textarea #setColor', '#node__textarea [aria-label="#FF0000"]'],
  ['remark', '#setColor', '[aria-label="#FF0000"]'],
  ['outline', '.outline__node-menu-entrance', '.outline__node-menu'],
  ['outline', '#face', '.outline__toolbar-popover:not(.hide)'],
  ['outline', '#setColor', '[aria-label="#FF0000"]'],
] as const)(
  'in the %s, Escape closes only what %s has opened: one writes on',
  async (view, button, opened) => {
    const editor = await open(view === 'outline' ? view : 'mindmap', 'mac');
    await (view === 'remark' ? writeRemark(editor, '') : write(editor, view, ''));
    // Selects the last letter, so the button is clicked with a selection in the text. End lets go
    // of it later; otherwise the "!" would replace that letter instead of following it.
    await editor.press('Shift+ArrowLeft');
    await editor.page.click(button);
    await editor.page.locator(opened).first().waitFor();
    await editor.press('Escape');
    await expect.poll(() => editor.page.locator(opened).count()).toBe(0);
    await editor.press('End', '"!"');
    // The quotes around a! make sure that the node's whole name is meant, not a part of some
    // longer text. The remark is markup with tags around its words, so there the plain letters
    // have to do.
    expect(JSON.stringify(await editor.saved())).toContain(view === 'remark' ? 'old!' : '"a!"');
  },
);

test.each(ends)('a remark that is being written is saved and told before %s', async (_, end) => {
  const editor = await open('mindmap');
  await writeRemark(editor, 'er words');
  // Asking for the content while the remark is open must yield the words so far and yet leave the
  // editor open: the next press goes on behind them.
  expect(JSON.stringify(await editor.saved())).toContain('older words');
  await editor.press('" still"');
  await end(editor);
  await expect.poll(() => lastSave(editor.page)).toContain('older words still');
  // The container is counted once the save has arrived, because each of the three ends must also
  // take the remark editor off the page.
  expect(await editor.page.locator('#mindmap__remarkEditor-container').count()).toBe(0);
});

test('who presses Tab in a remark writes on there, and nothing behind it hears of Enter', async () => {
  const editor = await open('mindmap');
  await writeRemark(editor, 'er');
  // On the map, Tab makes a child and Enter a sibling. The shape at the end is still Root(a b), so
  // none of these keys got through to the map behind the remark.
  await editor.press('Tab', 'Tab', '"!"', 'Enter', '"more"', 'Escape');
  const { children } = await editor.saved();
  // Tags become bars, so "older!" and "more" must have at least one tag between them: Enter made a
  // new paragraph in the remark, and the two Tabs left no letters before the "!".
  expect(children![1].remark?.htmlContent?.replace(/<[^>]*>/g, '|')).toMatch(/older!\|+more/);
  expect(await editor.shape()).toBe('Root(a b)');
});

test('who writes a remark goes on in it after a snapshot, or a moment without the right to write', async () => {
  const editor = await open('mindmap');
  await writeRemark(editor, 'er');
  // Nothing is clicked between the interruption and the next letters. The focus and the caret have
  // to come back by themselves, first after the snapshot and then after the right to write is
  // taken and given back.
  for (const command of ['snapshotStart', 'snapshotFinish']) await editor.exec(command);
  await editor.press('" still"');
  for (const active of [false, true]) await editor.exec('content.active', active);
  await editor.press('Enter', '"!"');
  const [, { name, remark }] = (await editor.saved()).children!;
  // Letters that had missed the remark would have gone to the selected node and replaced its name,
  // so the name is checked along with the remark.
  expect(name).toBe('b');
  // The border between two paragraphs becomes a bar and the other tags vanish: "older still" and
  // "!" stand in two paragraphs, as Enter left them.
  expect(remark?.htmlContent?.replace(/<\/p><p[^>]*>/g, '|').replace(/<[^>]*>/g, '')).toBe('older still|!');
  // Once it is done, letters are the node's again.
  await editor.page.click('text=Done');
  // The node is selected but its text isn't open, so a letter takes the place of the whole name: b
  // becomes c.
  await editor.press('"c"');
  expect(await editor.shape()).toBe('Root(a c)');
});

test("what the app formats after a snapshot is the node's text, not the remark that one was writing", async () => {
  const editor = await open('mindmap');
  await writeRemark(editor, 'er');
  for (const command of ['snapshotStart', 'snapshotFinish']) await editor.exec(command);
  await editor.exec('editnodemark', { format: 'bold', richTextEditorType: 1 });
  const [, { html, remark }] = (await editor.saved()).children!;
  // The two checks belong together. Bold in the node's html shows that the command did something,
  // and its absence from the remark shows that it didn't do it there.
  expect(html).toContain('<strong>b</strong>');
  expect(remark?.htmlContent).not.toContain('strong');
});

test('a host that asks for the title hears what is being written there', async () => {
  const editor = await OutlinePage.load(browser, 'windows');
  await editor.setup(tree(), 'windows', {}, { outlineModeEnabled: false });
  // Selects the root by its id and opens its text, both in one turn of the page.
  await editor.host(VQ => ['navigateto', 'editnode'].map(name => VQ.execCommand(name, '1')));
  await editor.press('End', '" of all"');
  // No key or command has ended the writing by now, so the answer has to take in text that is
  // still in the open editor: "Root" and " of all".
  expect(await editor.query('rootnodetitle')).toBe('Root of all');
});

// Each entry of letters is the whole word as it stands at that moment, not the letter that is
// added. The third row goes through five states for a word of two syllables, in which a finished
// syllable stays while the next one is built.
test.each([
  { letters: ['w', 'wo', 'wor'], word: 'wor' },
  { letters: ['n', 'ni'], word: '你' },
  { letters: ['ㅎ', '하', '한', '한ㄱ', '한그'], word: '한글' },
])('on Android, undo takes $word out of a remark as a whole', async ({ letters, word }) => {
  const editor = await OutlinePage.load(browser, 'android', androidAgent);
  await editor.setup(tree(), 'android', {}, { outlineModeEnabled: false });
  await writeRemark(editor, '');
  const keyboard = await editor.page.context().newCDPSession(editor.page);
  for (const text of letters) {
    await composeWord(keyboard, text);
    // The pause lets the page handle each state by itself, as it comes when a person types. Sent
    // in one burst, the states might be taken as one change, and steps for single letters would go
    // unnoticed.
    await editor.page.waitForTimeout(60);
  }
  // This ends the composition: the finished word takes the place of the letters composed so far.
  // For the second row, "ni" becomes "你".
  await keyboard.send('Input.insertText', { text: word });
  await editor.exec('undo');
  // The angle brackets leave no room for a rest. If undo took back a single state, "wo" would
  // still stand behind "old".
  expect((await editor.saved()).children![1].remark?.htmlContent).toMatch(/>old</);
});

test('a remark that was saved half-way and then cancelled is the old one, and leaves no step', async () => {
  const editor = await open('mindmap');
  await writeRemark(editor, 'er');
  expect(JSON.stringify(await editor.saved())).toContain('older');
  // The query above has already given "older" to the host. So Cancel has to put the old remark
  // back into content that was handed out, and not merely close the editor.
  await editor.page.click('text=Cancel');
  await editor.page.locator('#mindmap__remarkEditor-container').waitFor({ state: 'detached' });
  expect(JSON.stringify(await editor.saved())).toContain('<p>old</p>');
  // A disabled undo button shows that neither the half-way save nor its taking back has been kept
  // as a step.
  expect(await editor.page.locator('#mindmap__zentova-toolbar-undo').isDisabled()).toBe(true);
});

test('the text box stays open for a new line, for a resized window, and for saves', async () => {
  const editor = await open('mindmap');
  await write(editor, 'mindmap', '1');
  // These two combinations put a line break into the text, where Enter alone ends the writing.
  await editor.press('Alt+Enter', 'Control+Shift+Enter', '"2"');
  await editor.page.setViewportSize({ width: 700, height: 500 });
  await editor.saved();
  await editor.press('"3"');
  // In the name, the line breaks between the digits appear as blanks, so blanks are taken out
  // before the comparison. What counts is that 1, 2 and 3 follow one another in one node.
  expect((await editor.saved()).children![0].name?.replaceAll(' ', '')).toBe('a123');
  await editor.press('Enter');
  // The text is closed by now, and one undo takes back everything since it was opened, line breaks
  // included.
  await editor.exec('undo');
  expect(await editor.shape()).toBe('Root(a b)');
});

test("what has been written outlasts the host's commands, its pictures of the map, and a late image", async () => {
  const editor = await open('mindmap');
  await write(editor, 'mindmap', '1');
  // The query for the map's content comes while the text is open and must already hold the 1. Each
  // interruption below is followed by one more digit, so a lost caret, a closed editor or a
  // replaced text would show up as a gap in a1234.
  expect(await editor.query('mindmapmodule')).toContain('a1');
  for (const command of ['editnode', 'redo']) await editor.exec(command);
  await editor.press('"2"');
  // The image arrives for the node whose text is open. The check at the end wants both in the same
  // node, the finished name and the hash of the image.
  await editor.exec('resources', [{ hash: 'h', url: 'data:,', width: 60, height: 40 }]);
  await editor.press('"3"');
  for (const command of ['snapshotStart', 'snapshotFinish']) await editor.exec(command);
  await editor.press('"4"');
  expect((await editor.saved()).children![0]).toMatchObject({ name: 'a1234', relatedImage: { hash: 'h' } });
});

test.each(['mindmap', 'outline'] as const)(
  'who is writing goes on in the same place after a snapshot, or a moment without the right to write (%s)',
  async view => {
    const editor = await open(view);
    // This host does nothing on a change. What is written is therefore still unsaved when the
    // host's tree arrives, and the page has to bring the two together.
    await editor.host(() => Object.assign(window, { noteEditor: { handlePageEvent() {} } }));
    await write(editor, view, '13');
    // The caret now stands between 1 and 3, so the place can be told from the result: the 2 after
    // the snapshot gives a12|3, and the "!" after the lock gives a12!3. At the end of the text, a
    // caret that was merely put last would look right too.
    await editor.press('ArrowLeft');
    const { vqml } = payloadOf(root(node('a'), node('b', { name: 'theirs' })), 'windows').rte;
    await editor.exec('snapshotStart');
    // The newer tree comes in the middle of the snapshot. It knows node a without the written
    // digits and has another name for b; the result must have both.
    await editor.exec('content', JSON.stringify({ content: vqml }));
    await editor.exec('snapshotFinish');
    await editor.press('"2"');
    for (const active of [false, true]) await editor.exec('content.active', active);
    await editor.press('"!"');
    await expect.poll(() => editor.shape()).toBe('Root(a12!3 theirs)');
  },
);

test.each(['mindmap', 'outline'] as const)(
  'letters right after a moved caret stay together in the %s',
  async view => {
    const editor = await open(view);
    await write(editor, view, '1');
    // Without waiting for the page, as fingers do.
    const keys = await editor.page.context().newCDPSession(editor.page);
    const codes: Record<string, number> = { ArrowLeft: 37, End: 35 };
    // The messages go out in order without waiting for an answer, 8 rounds of 5 keys with a press
    // and a release each, 80 in all. Promise.all just waits until the last of them has been
    // handled.
    await Promise.all(
      Array(8)
        .fill(['ArrowLeft', 'End', 'x', 'y', 'z'])
        .flat()
        .flatMap(key => {
          // The protocol wants a key code with each press. Letters have the code of their capital,
          // so x is sent as 88, the code of X; the two keys that move the caret are looked up in
          // the table above.
          const press = { key, windowsVirtualKeyCode: codes[key] ?? key.toUpperCase().charCodeAt(0) };
          // A press that carries text also inserts it. Arrow and End have none and go out as
          // rawKeyDown, which moves the caret without writing.
          const text = key.length === 1 ? key : undefined;
          return [
            keys.send('Input.dispatchKeyEvent', { ...press, type: text ? 'keyDown' : 'rawKeyDown', text }),
            keys.send('Input.dispatchKeyEvent', { ...press, type: 'keyUp' }),
          ];
        }),
    );
    // ArrowLeft and End cancel each other out, so each round belongs at the very end. An editor
    // that notes the caret too late would put some letter one place to the left and tear an "xyz"
    // apart.
    expect((await editor.saved()).children![0].name).toBe(`a1${'xyz'.repeat(8)}`);
    // Before the editor has heard of the move, a command has it drawn anew.
    await editor.host(VQ => {
      // The browser tells of a changed selection in a later task. As the command follows in the
      // same turn, the editor must read the caret from the page itself; going by what it last
      // heard, it would put the 2 at the end.
      getSelection()!.modify('move', 'backward', 'documentboundary');
      VQ.execCommand('createlink', { type: 'link', url: 'https://tea.example/' });
    });
    await editor.press('"2"');
    expect((await editor.saved()).children![0].name).toBe(`2a1${'xyz'.repeat(8)}`);
  },
);

test.each(['mindmap', 'outline'] as const)(
  'undo takes a link back before the words that are older, and leaves them whole (%s)',
  async view => {
    const editor = await open(view);
    await write(editor, view, '1');
    await editor.exec('createlink', { type: 'link', url: 'https://a.test/' });
    const steps: string[] = [];
    // Two steps back and two forward, with a look at name and link after each. The link was made
    // last and so has to go first, while the 1 stays; forward, the 1 returns before the link.
    for (const key of ['Control+z', 'Control+z', 'Control+y', 'Control+y']) {
      await editor.press(key);
      const [{ name, relatedUrl }] = (await editor.saved()).children!;
      steps.push(`${name}${relatedUrl?.url ? ' linked' : ''}`);
    }
    expect(steps).toEqual(['a1', 'a', 'a1', 'a1 linked']);
  },
);

test('on the map, undo takes the words since an icon first, then the icon, then older words, and one writes on', async () => {
  const editor = await open('mindmap');
  await write(editor, 'mindmap', '1');
  for (const button of ['#mindmap__zentova-toolbar-icon', '.mindmap__icons button'])
    await editor.page.click(button);
  await editor.press('"2"');
  const steps: string[] = [];
  // The digits on both sides of the icon must not melt into one step, although they were typed
  // into the same open text. From "a12 icon", undo takes the 2, the icon and the 1, and redo
  // brings them back the other way round. The last entry types a 3 to show that the caret is at
  // the end again.
  for (const key of ['Control+z', 'Control+z', 'Control+z', 'Control+y', 'Control+y', 'Control+y', '"3"']) {
    await editor.press(key);
    const [{ name, icons }] = (await editor.saved()).children!;
    steps.push(`${name}${icons?.length ? ' icon' : ''}`);
  }
  expect(steps).toEqual(['a1 icon', 'a1', 'a', 'a1', 'a1 icon', 'a12 icon', 'a123 icon']);
});

test('on the map, who brings a deleted node back by key while writing writes on, and not over that node', async () => {
  const editor = await open('mindmap');
  await editor.exec('navigateto', 'b');
  await editor.exec('deletenode');
  await write(editor, 'mindmap', '1');
  // The first undo takes the 1 back and the second brings b back. The text of a stays open all the
  // while, so the 2 is added to a; had the returning node been selected, the 2 would have replaced
  // its name.
  await editor.press('Control+z', 'Control+z', '"2"');
  expect(await editor.shape()).toBe('Root(a2 b)');
});

test('neither a link from the host nor a drag to nowhere has the next letter replace the text', async () => {
  const editor = await open('mindmap');
  await write(editor, 'mindmap', '1');
  for (const item of ['insert', 'add-link']) await editor.page.click(`#mindmap__zentova-toolbar-${item}`);
  await editor.exec('createlink', { type: 'link', url: 'https://tea.example/' });
  await editor.press('"2"');
  const { x, y, height } = (await editor.page.locator('.node--b .node__content-text').boundingBox())!;
  const { mouse } = editor.page;
  // A drag of b that begins 4 pixels above the lower edge of its text and ends 4 pixels below it,
  // 8 pixels in all. It drops the node on no other, and the order of the nodes is the same
  // afterwards.
  await mouse.move(x + 4, y + height - 4);
  await mouse.down();
  await mouse.move(x + 4, y + height + 4, { steps: 3 });
  await mouse.up();
  await editor.press('"3"');
  // A list is compared with its length, so this also says that the drag and the link have made no
  // further node.
  expect((await editor.saved()).children).toMatchObject([
    { name: 'a123', relatedUrl: { url: 'https://tea.example/' } },
    { name: 'b' },
  ]);
});

test('the buttons over a text leave the caret where it is, and the word that is being composed', async () => {
  const editor = await open('mindmap');
  await write(editor, 'mindmap', '1');
  const inputMethod = await editor.page.context().newCDPSession(editor.page);
  for (const button of ['setAlignCenter', 'setBold']) {
    // The é is still being composed when the button is clicked. It has to stay once and in place,
    // and the 2 has to follow it: "a1", then "é2" for each of the two buttons.
    await composeWord(inputMethod, 'é');
    await editor.page.click(`#${button}`);
    await editor.press('"2"');
  }
  expect((await editor.saved()).children![0].name).toBe('a1é2é2');
});

test.each(['mindmap', 'outline'] as const)(
  'one step back takes a word that was composed over others (%s)',
  async view => {
    const editor = await open(view);
    await write(editor, view, '12');
    // Selects the 1 and the 2, so that the composition replaces them from its first letter on.
    await editor.press('Shift+ArrowLeft', 'Shift+ArrowLeft');
    const inputMethod = await editor.page.context().newCDPSession(editor.page);
    await composeWord(inputMethod, 'ni');
    await inputMethod.send('Input.insertText', { text: '你' });
    await expect.poll(() => editor.shape()).toBe('Root(a你 b)');
    // The removal of "12" and the arrival of the new word are one step. Kept as two, this single
    // undo would stop at "a" with nothing behind it.
    await editor.press('Control+z');
    await expect.poll(() => editor.shape()).toBe('Root(a12 b)');
  },
);

test.each(['mindmap', 'outline'] as const)(
  'on a busy page, a word that is composed right after Home stands there too (%s)',
  async view => {
    const editor = await open(view, 'mac');
    await write(editor, view, '12');
    await editor.page.evaluate(() => {
      // Timers that the page sets from now on run a second late, as on a page with too much to do.
      // The browser's own function is kept in a constant first; without that, the replacement
      // would call itself.
      const { setTimeout } = window;
      window.setTimeout = ((run: TimerHandler, delay = 0) =>
        setTimeout(run, delay + 1000)) as typeof setTimeout;
    });
    // Backspace takes the 2, and Home puts the caret before the a. The composition starts at once,
    // long before a delayed timer could tell the editor of that move, and the word still has to
    // come first: éa1.
    await editor.press('Backspace', 'Home');
    const inputMethod = await editor.page.context().newCDPSession(editor.page);
    await composeWord(inputMethod, 'é');
    await inputMethod.send('Input.insertText', { text: 'é' });
    expect((await editor.saved()).children![0].name).toBe('éa1');
  },
);

test.each(['mindmap', 'outline'] as const)(
  'the newer tree that the host sends takes nothing from who is writing, and they go on in it (%s)',
  async view => {
    const editor = await open(view);
    const { vqml } = payloadOf(root(node('a'), node('b', { name: 'theirs' })), 'windows').rte;
    // A host that hasn't saved yet.
    await editor.host(() => Object.assign(window, { noteEditor: { handlePageEvent() {} } }));
    await write(editor, view, '1');
    await editor.exec('content', JSON.stringify({ content: vqml }));
    await editor.press('"2"');
    await expect.poll(() => editor.shape()).toBe('Root(a12 theirs)');
    // The 4 comes first and then the caret goes back before it, so that a tree arrives with the
    // caret inside the written text. The 3 must land between: a12|4 becomes a1234.
    await editor.press('"4"', 'ArrowLeft');
    await editor.exec('content', JSON.stringify({ content: vqml }));
    // Makes a node that the host's tree doesn't know: a sibling in the outline, a child on the
    // map. The same tree is sent once more, and the new node has to outlast it with the caret
    // still in it, so that the 5 gives "c5".
    await editor.press('"3"', 'ArrowRight', view === 'outline' ? 'Enter' : 'Tab', '"c"');
    await editor.exec('content', JSON.stringify({ content: vqml }));
    await editor.press('"5"');
    await expect
      .poll(() => editor.shape())
      .toBe(view === 'outline' ? 'Root(a1234 c5 theirs)' : 'Root(a1234(c5) theirs)');
    // An input method goes on with its word.
    const inputMethod = await editor.page.context().newCDPSession(editor.page);
    await composeWord(inputMethod, 'ni');
    // The other name makes this tree differ from the one before, so there is something to take
    // over in the middle of the word. Both must show up at the end: "news" from the host, and the
    // composed word between 5 and 6.
    await editor.exec('content', JSON.stringify({ content: vqml.replace('theirs', 'news') }));
    await inputMethod.send('Input.insertText', { text: '你' });
    await editor.press('"6"');
    await expect.poll(() => editor.shape()).toContain('c5你6');
    expect(await editor.shape()).toContain('news');
  },
);

test.each(['mindmap', 'outline'] as const)(
  'two who write in one text keep their words, and each goes on behind their own (%s)',
  async view => {
    const editor = await open(view);
    await editor.host(() => Object.assign(window, { noteEditor: { handlePageEvent() {} } }));
    await write(editor, view, ' mine');
    // Each pair is the name that the other writer has given to a, and the key pressed after it
    // arrives. First "a mine" and "a theirs" become "a mine theirs", and the "!" follows "mine".
    // The second name holds "mine!" already, which must not be doubled; the "?" goes behind it:
    // "their a mine!? theirs".
    for (const [name, key] of [
      ['a theirs', '"!"'],
      ['their a mine! theirs', '"?"'],
    ]) {
      const { vqml } = payloadOf(root(node('a', { name }), node('b')), 'windows').rte;
      await editor.exec('content', JSON.stringify({ content: vqml }));
      await editor.press(key);
      // Asks for the content after each round, since the name in the next round is one that the
      // other writer can have just after getting these words.
      await editor.saved();
    }
    await expect.poll(() => editor.shape()).toBe('Root(their a mine!? theirs b)');
  },
);

test.each(['mindmap', 'outline'] as const)(
  'a word that is composed on Android stands once, though somebody else writes in its text (%s)',
  async view => {
    const editor = await OutlinePage.load(browser, 'android', androidAgent);
    await editor.setup(tree(), 'android', {}, { outlineModeEnabled: view === 'outline' });
    await write(editor, view, ' ');
    const inputMethod = await editor.page.context().newCDPSession(editor.page);
    await composeWord(inputMethod, 'wo');
    const { vqml } = payloadOf(root(node('a', { name: 'a theirs' }), node('b')), 'android').rte;
    await editor.exec('content', JSON.stringify({ content: vqml }));
    // Each state of a composition replaces the one before. Although the text was merged with the
    // other's in between, "word" has to take the place of "wo"; put in beside it, the letters
    // would stand there twice.
    await composeWord(inputMethod, 'word');
    await inputMethod.send('Input.insertText', { text: 'word' });
    await expect.poll(() => editor.shape()).toBe('Root(a word theirs b)');
  },
);

test.each(['mindmap', 'outline'] as const)(
  'who is writing goes on in a branch that somebody else has moved and folded meanwhile (%s)',
  async view => {
    const editor = await open(view);
    await editor.host(() => Object.assign(window, { noteEditor: { handlePageEvent() {} } }));
    await write(editor, view, '1');
    const inputMethod = await editor.page.context().newCDPSession(editor.page);
    // Taking a string apart gives its letters: "bc" makes b the new parent of a and c its
    // neighbour, "cb" the other way round. So the branch moves twice while one writes in it.
    for (const [parent, other] of ['bc', 'cb']) {
      // A folded node has an empty children list and keeps its nodes in _children. The node being
      // written would thus be hidden by the tree that arrives, and yet the writing has to go on in
      // it.
      const folded = node(parent, { isFolded: true, children: [], _children: [node('a')] });
      const { vqml } = payloadOf(root(folded, node(other)), 'windows').rte;
      await composeWord(inputMethod, 'é');
      await editor.exec('content', JSON.stringify({ content: vqml }));
      // A row that moves is drawn anew, which ends the word.
      if (view === 'mindmap') await inputMethod.send('Input.insertText', { text: 'é' });
      await editor.press('"2"');
    }
    await expect.poll(() => editor.shape()).toBe('Root(c(a1é2é2) b)');
  },
);

test.each(['mindmap', 'outline'] as const)(
  'an input method goes on with its word when somebody else moves its line past another (%s)',
  async view => {
    const editor = await open(view);
    await editor.host(() => Object.assign(window, { noteEditor: { handlePageEvent() {} } }));
    await write(editor, view, '1');
    const inputMethod = await editor.page.context().newCDPSession(editor.page);
    const compose = (text: string) => composeWord(inputMethod, text);
    await compose('é');
    const { vqml } = payloadOf(root(node('b'), node('a')), 'windows').rte;
    await editor.exec('content', JSON.stringify({ content: vqml }));
    await inputMethod.send('Input.insertText', { text: 'é' });
    // A second word shows that the input method is still tied to the text after the line has
    // moved. The first alone could have been finished from what had been composed before the move.
    await compose('ü');
    await inputMethod.send('Input.insertText', { text: 'ü' });
    await expect.poll(() => editor.shape()).toBe('Root(b a1éü)');
  },
);

test.each(['mindmap', 'outline'] as const)(
  'who undoes a word by the app writes on where it stood, though the next one begins alike (%s)',
  async view => {
    const editor = await open(view);
    await write(editor, view, '');
    // "an " stands before the old "a" and begins with the same letter. Comparing the text before
    // and after the undo can't tell which "a" is left, and a guess would put the caret behind it.
    // The result xa wants the caret at the start, where the words had been.
    await editor.press('Home', '"an "');
    await editor.exec('undo');
    await editor.press('"x"');
    expect(await editor.shape()).toBe('Root(xa b)');
  },
);

test.each(['mindmap', 'outline'] as const)(
  'who undoes words that took the place of others writes on behind those, not among their letters (%s)',
  async view => {
    const editor = await open(view);
    await editor.setup(
      root(node('a', { name: 'tea' })),
      'windows',
      {},
      { outlineModeEnabled: view === 'outline' },
    );
    await write(editor, view, '');
    // "late" and "tea" share letters, so a comparison letter by letter could find parts of the one
    // in the other and leave the caret among them. It belongs behind the whole word that came
    // back: "teax".
    await editor.press('Control+a', '"late"');
    await editor.exec('undo');
    await editor.press('"x"');
    expect(await editor.shape()).toBe('Root(teax)');
  },
);

describe.each(['mindmap', 'outline'] as const)(
  'words that were written, selected and lost in the %s',
  view => {
    // Each row has a title, the shape after the loss and the way the words are lost. Two blanks
    // before b mean that the text of a ends in a blank: "a one " followed by the blank between
    // nodes. In the fourth row an "a" is typed after deleting everything, so the text looks
    // untouched although there is something to undo.
    test.each<[string, string, (editor: OutlinePage) => Promise<unknown>]>([
      ['cut by the app', 'Root(a one  b)', editor => editor.exec('cut')],
      ['cut by a key', 'Root(a one  b)', editor => editor.press('ControlOrMeta+x')],
      ['written over', 'Root(a one three b)', editor => editor.press('"three"')],
      ['deleted with all others', 'Root(a b)', editor => editor.press('ControlOrMeta+a', 'Delete', '"a"')],
      [
        'deleted letter by letter',
        'Root(a b)',
        editor => editor.press('ArrowRight', ...Array(8).fill('Backspace')),
      ],
      [
        'cut, and brought back by a key for a moment',
        'Root(a one  b)',
        async editor => {
          // After the key has brought the cut words back, the app's undo goes to the state before
          // any writing, and two redos pass through the writing and the cut again. The row so ends
          // at the same shape as a plain cut, and the common steps below can follow.
          await editor.exec('cut');
          await editor.press('ControlOrMeta+z');
          for (const [command, shape] of [
            ['undo', 'Root(a b)'],
            ['redo', 'Root(a one two b)'],
            ['redo', 'Root(a one  b)'],
          ]) {
            await editor.exec(command);
            expect(await editor.shape()).toBe(shape);
          }
        },
      ],
    ])('come back by the undo of the app: %s', async (_, left, lose) => {
      const editor = await open(view);
      await write(editor, view, ' one two');
      // Selects "two". The row that deletes letter by letter lets go of it by ArrowRight and then
      // needs 8 Backspaces, as " one two" has 8 characters.
      await editor.press(...Array(3).fill('Shift+ArrowLeft'));
      await lose(editor);
      expect(await editor.shape()).toBe(left);
      // The writing and the loss are two steps. The first undo restores the words whole, the
      // second takes them away, and two redos lead back to the shape with which the loss ended.
      for (const [command, shape] of [
        ['undo', 'Root(a one two b)'],
        ['undo', 'Root(a b)'],
        ['redo', 'Root(a one two b)'],
        ['redo', left],
      ]) {
        await editor.exec(command);
        expect(await editor.shape()).toBe(shape);
      }
    });
  },
);

test.each(['mindmap', 'outline'] as const)(
  'one can undo and redo what one did before somebody else changed the map, and that alone (%s)',
  async view => {
    const editor = await open(view);
    if (view === 'outline') await editor.write('b');
    else await editor.exec('navigateto', 'b');
    await editor.exec('deletenode');
    await write(editor, view, ' mine');
    // With this the host has the content without b and with " mine". The newer tree below is built
    // on that: it has the words, lacks b, and brings a change and a node of its own.
    await editor.saved();
    const newer = root(node('a', { name: 'their a mine' }), node('c'));
    await editor.exec('content', JSON.stringify({ content: vqmlOf(newer) }));
    // Undo takes away " mine" but not "their", which somebody else wrote, and then brings b back
    // to its place before c. Redo repeats the two steps in their first order, and c stays
    // throughout.
    for (const [command, shape] of [
      ['undo', 'Root(their a c)'],
      ['undo', 'Root(their a b c)'],
      ['redo', 'Root(their a c)'],
      ['redo', 'Root(their a mine c)'],
    ]) {
      await editor.exec(command);
      expect(await editor.shape()).toBe(shape);
    }
  },
);

test.each(['mindmap', 'outline'] as const)(
  'no undo brings the nodes of one map into another that the host has turned to (%s)',
  async view => {
    const editor = await open(view);
    if (view === 'outline') await editor.write('b');
    else await editor.exec('navigateto', 'b');
    await editor.exec('deletenode');
    await editor.saved();
    await editor.exec('content', JSON.stringify({ content: vqmlOf(root(node('c'))) }));
    // Both are checked, the state that a host's button would show and the command itself, because
    // a host can send undo without asking first.
    expect(await editor.host(VQ => VQ.queryCommandEnabled('undo'))).toBe(false);
    await editor.exec('undo');
    expect(await editor.shape()).toBe('Root(c)');
  },
);

test.each([
  ['mindmap', 'Other(c)', [node('c')]],
  ['mindmap', 'Other', []],
  ['outline', 'Other(c)', [node('c')]],
  ['outline', 'Other', []],
] as const)(
  'what one has just written stays in its map when the host turns to another, and so do the next letters (%s, %s)',
  async (view, shape, children) => {
    const editor = await open(view);
    await write(editor, view, ' and more');
    // The new map arrives and saved is read in one turn. The words of the old map must therefore
    // be told before the content command returns; a save from a later task would come too late for
    // this check.
    const savedAtOnce = await editor.host(
      (VQ, content) => {
        VQ.execCommand('content', { content });
        return (window as unknown as { saved: string }).saved;
      },
      vqmlOf({ ...root(...children), name: 'Other' }),
    );
    expect(savedAtOnce).toContain('"a and more"');
    // The node that was open is gone, but the keys keep coming. They must not open or rename
    // anything in the other map, whether it has a child or consists of its root alone.
    await editor.press('"xyz"');
    expect(await editor.shape()).toBe(shape);
  },
);

test("the remark of one map's root that somebody is writing doesn't go on in another that the host turns to", async () => {
  const editor = await open('mindmap');
  for (const command of ['navigateto', 'editnoderemark']) await editor.exec(command, '1');
  await editor.page.waitForFunction(() =>
    document.activeElement?.closest('#mindmap__remarkEditor-container'),
  );
  await editor.press('"mine"');
  // Unlike a child that has vanished, the root has a counterpart in the other map. The open remark
  // could pass over to that one, with "mine" or with the next letters, so the remark is expected
  // to be missing altogether.
  await editor.exec('content', { content: vqmlOf({ ...root(node('c')), name: 'Other' }) });
  await editor.press('"xyz"');
  expect(await editor.saved()).toMatchObject({ name: 'Other' });
  expect((await editor.saved()).remark).toBeUndefined();
});

describe.each(['mindmap', 'outline'] as const)(
  'the undo of the app leaves the words written before, in the %s',
  view => {
    // Goes into a paste as its html: a JSON list of two nodes. The same words go along as plain
    // text.
    const cards = JSON.stringify(['two', 'three'].map(id => node(id)));
    test.each<[string, string, unknown]>([
      ['a format', 'editnodemark', { format: 'bold', richTextEditorType: 1 }],
      ['a heading', 'editnodeblock', { format: 'h1', value: 'h1', richTextEditorType: 1 }],
      ['a paste', 'paste', { type: 'plain', value: 'two' }],
      ['several pasted texts', 'paste', { html: cards, plain: 'two three' }],
    ])('%s', async (_, command, value) => {
      const editor = await open(view);
      await write(editor, view, ' one');
      await editor.press('Control+a');
      // A format needs the selected text, but a paste would replace it. For pastes the caret
      // therefore goes to the end first.
      if (command === 'paste') await editor.press('End');
      const states = [await editor.saved()];
      await editor.exec(command, value);
      states.push(await editor.saved());
      // Without a visible change by the command, the comparison after the undo would hold even if
      // undo did nothing.
      expect(states[1].children).not.toEqual(states[0].children);
      await editor.exec('undo');
      expect((await editor.saved()).children).toEqual(states[0].children);
      await editor.exec('redo');
      expect((await editor.saved()).children).toEqual(states[1].children);
    });

    test.each<[string, string, unknown]>([
      ['a heading', 'editnodeblock', { format: 'h1', value: 'h1', richTextEditorType: 1 }],
      ['several pasted texts', 'paste', { html: cards, plain: 'two three' }],
    ])('%s, given while a word is composed', async (_, command, value) => {
      const editor = await open(view);
      await write(editor, view, ' one ');
      // The composition is left open: the command and the undo both come before the word is
      // finished. The undo may take back the command alone, and the é has to stay as part of what
      // was written before.
      await composeWord(await editor.page.context().newCDPSession(editor.page), 'é');
      await editor.exec(command, value);
      await editor.exec('undo');
      expect(await editor.shape()).toBe('Root(a one é b)');
    });
  },
);

test.each(['mindmap', 'outline'] as const)(
  'who undoes pasted lines by a key writes on where they were put (%s)',
  async view => {
    const editor = await open(view);
    await write(editor, view, ' one');
    // Puts the caret between n and e. After the undo it has to be there again and not at the end
    // of the line, so the "!" gives "on!e".
    await editor.press('ArrowLeft');
    await editor.exec('paste', { type: 'plain', value: 'two\nthree' });
    await editor.press('Control+z', '"!"');
    expect(await editor.shape()).toBe('Root(a on!e b)');
  },
);

test.each(['mindmap', 'outline'] as const)(
  'a single letter in a format of its own stays when the words behind it are undone (%s)',
  async view => {
    const editor = await open(view);
    await write(editor, view, ' H');
    // Writes a plain H, a bold 2 and a plain O, and undoes once. The switches of format part the
    // letters into pieces, and the undo takes the O alone; a 2 that was counted with the letters
    // behind it would go as well.
    await editor.press('ControlOrMeta+b', '"2"', 'ControlOrMeta+b', '"O"', 'ControlOrMeta+z');
    expect(await editor.shape()).toBe('Root(a H2 b)');
  },
);

test.each(['mindmap', 'outline'] as const)(
  'words that a key has undone are redone by the toolbar, and one writes on there (%s)',
  async view => {
    const editor = await open(view);
    await write(editor, view, ' one');
    await editor.press('ControlOrMeta+z');
    expect(await editor.shape()).toBe('Root(a b)');
    // The undo was given by a key inside the text and the redo comes from a button outside it.
    // Both have to work on the same order of steps, and the caret must be in the text afterwards,
    // behind "one".
    await editor.page.getByRole('button', { name: 'Redo' }).click();
    await editor.press('" two"');
    expect(await editor.shape()).toBe('Root(a one two b)');
  },
);

test.each(['mindmap', 'outline'] as const)(
  'words that a key has undone come back after an undo by the toolbar, too (%s)',
  async view => {
    const editor = await open(view);
    const step = (name: string) => editor.page.getByRole('button', { name }).click();
    await write(editor, view, ' one');
    await editor.press('ControlOrMeta+b', '" two"', 'ControlOrMeta+z');
    // All of the bold word: its first letter, too.
    expect(await editor.shape()).toBe('Root(a one b)');
    // One goes on there as by keys.
    await step('Undo');
    expect(await editor.shape()).toBe('Root(a b)');
    // The shape is that of the start already, so this undo has no written words left to take. The
    // single Redo after it has to bring back both words, the plain and the bold one, although they
    // went in two steps.
    await editor.exec('undo');
    await step('Redo');
    expect(await editor.shape()).toBe('Root(a one two b)');
    // The text is as it was opened: the step before that is the next.
    await write(editor, view, ' three');
    // The key takes back " three". The undo by command then goes on to the step before the text
    // was opened again, and two redos return first to "one two" and then to all three words.
    await editor.press('ControlOrMeta+z');
    await editor.exec('undo');
    expect(await editor.shape()).toBe('Root(a b)');
    await editor.exec('redo');
    await editor.exec('redo');
    expect(await editor.shape()).toBe('Root(a one two three b)');
  },
);

test.each(['mindmap', 'outline'] as const)(
  'letters that are taken back after a save stay away when a newer tree comes (%s)',
  async view => {
    const editor = await open(view);
    await editor.host(() => Object.assign(window, { noteEditor: { handlePageEvent() {} } }));
    await write(editor, view, '1');
    // The tree is built from the content with the 1 in it, as a host sends it that has saved at
    // that moment. The Backspace comes later, so the 1 in the arriving tree is older than its
    // deletion and must not return; the new node c is taken over.
    const newer = root(...(await editor.saved()).children!, node('c'));
    await editor.press('Backspace');
    await editor.exec('cancelediting');
    await editor.exec('content', JSON.stringify({ content: payloadOf(newer, 'windows').rte.vqml }));
    expect(await editor.shape()).toBe('Root(a b c)');
  },
);

test('a newer tree from the host brings no joined words back, and leaves selected what is selected', async () => {
  // Gives the tree of the start with one more node, whose name changes from call to call so that
  // each tree is a newer one. It still has a and b apart.
  const newer = (name: string) =>
    JSON.stringify({
      content: payloadOf(root(...tree().children!, node('c', { name })), 'windows').rte.vqml,
    });
  const outline = await open('outline');
  await outline.host(() => Object.assign(window, { noteEditor: { handlePageEvent() {} } }));
  // Backspace at the start of b joins it to a, which gives the row "ab" with the caret between the
  // letters. The tree that follows still knows b as a row of its own, and must not bring it back.
  await outline.write('b', 'Home', 'Backspace');
  await outline.exec('content', newer('theirs'));
  // Selects the b behind the caret. The selection has to outlast another tree, so that the x
  // replaces just that letter: "ax".
  await outline.press('Shift+End');
  await outline.exec('content', newer('more'));
  await outline.press('"x"');
  await expect.poll(() => outline.shape()).toBe('Root(ax more)');
  // Saved by now: the text becomes another, and nobody has selected that.
  await outline.press('Control+a');
  await outline.exec('content', newer('most'));
  await outline.press('"y"');
  // The y is added to the a instead of replacing it, and b is a row of its own again, as the
  // host's tree has it.
  await expect.poll(() => outline.shape()).toBe('Root(ay b most)');

  const map = await open('mindmap');
  await map.exec('navigateto', 'b');
  await map.exec('content', newer('theirs'));
  // The node is selected and its text isn't open, so the letter replaces its name. That it is b
  // which becomes x shows that the selection outlasted the new tree.
  await map.press('"x"');
  await expect.poll(() => map.shape()).toBe('Root(a x theirs)');
});

test('rows that are selected in the outline stay so when a newer tree comes from the host', async () => {
  const outline = await open('outline');
  await outline.selectRows('a', 'b');
  const newer = root(...tree().children!, node('c'));
  await outline.exec('content', JSON.stringify({ content: payloadOf(newer, 'windows').rte.vqml }));
  // Delete takes the rows that are selected. The new row c came later and doesn't belong to them,
  // so it alone is left.
  await outline.press('Delete');
  await expect.poll(() => outline.shape()).toBe('Root(c)');
});

test('whoever writes far from the root still sees it when a newer tree comes from the host', async () => {
  const branches = (first: string) =>
    root(node('first', { name: first }), ...Array.from({ length: 60 }, (_, i) => node(`n${i}`)));
  // Sixty branches reach far beyond the window, so the node that is written stands well away from
  // the root. The first branch gets a longer name in the newer tree, which makes the map lay
  // itself out again.
  const editor = await open('mindmap');
  await editor.setup(branches('ours'), 'windows', {}, { outlineModeEnabled: false });
  await editor.host(() => Object.assign(window, { noteEditor: { handlePageEvent() {} } }));
  await editor.exec('navigateto', 'n55');
  await editor.exec('editnode');
  await editor.press('"x"');
  const written = editor.page.locator('.node--n55');
  const height = async () => (await written.boundingBox())!.y;
  // The map may still be moving after the node is opened. The position is noted once the node is
  // within the height of the window, and everything later is measured against it.
  await expect.poll(height).toBeLessThan(700);
  const before = await height();
  await editor.exec(
    'content',
    JSON.stringify({ content: payloadOf(branches('theirs'), 'windows').rte.vqml }),
  );
  // Until the new name is drawn, the old layout is still on the page, and comparing positions
  // would prove nothing.
  await editor.page.locator('.node--first', { hasText: 'theirs' }).waitFor({ state: 'attached' });
  // A precision of 0 digits allows for less than half a pixel of difference.
  expect(await height()).toBeCloseTo(before, 0);
});

/** Two hundred rows, scrolled to where that one stands in the middle. */
async function openLongOutline(middle = 'r150') {
  const rows = Array.from({ length: 200 }, (_, i) => node(`r${i}`));
  const editor = await open('outline');
  await editor.setup(root(...rows), 'windows');
  await editor.host(() => Object.assign(window, { noteEditor: { handlePageEvent() {} } }));
  await editor.page.evaluate(id => document.getElementById(id)!.scrollIntoView({ block: 'center' }), middle);
  const height = async (id: string) => (await editor.row(id).boundingBox())!.y;
  // The rows are handed out too, so that a test can build the newer tree from the same nodes, and
  // height measures where a row stands in the window.
  return { editor, rows, height };
}

test.each([
  ['writes', 'r150'],
  ['reads', 'r150'],
  ['writes', 'r3'],
])(
  'a long outline stays where one %s (%s) when somebody else adds and moves rows above',
  async (what, id) => {
    const { editor, rows, height } = await openLongOutline(id);
    // Whoever reads has no caret in the text, so the place has to be kept without one.
    if (what === 'writes') await editor.write(id);
    const before = await height(id);
    const added = Array.from({ length: 5 }, (_, i) => node(`new${i}`));
    // Five new rows come first, followed by r199 from the very end. So six rows are put above the
    // one that is watched, and the total grows from 200 to 205.
    const newer = root(...added, rows[199], ...rows.slice(0, 199));
    await editor.exec('content', JSON.stringify({ content: payloadOf(newer, 'windows').rte.vqml }));
    await editor.row('new0').waitFor({ state: 'attached' });
    expect(await height(id)).toBeCloseTo(before, 0);
  },
);

// Each row has a command that begins the interruption and one that ends it, with their values.
// snapshotFinish has none, so active is undefined there.
test.each([
  ['the host’s snapshot', ['snapshotStart', {}], ['snapshotFinish']],
  ['a lock for a moment', ['content.active', false], ['content.active', true]],
] as const)(
  'who scrolls a little during %s goes on writing',
  async (_name, [start, value], [end, active]) => {
    const { editor } = await openLongOutline();
    await editor.write('r150', '"a"');
    await editor.exec(start, value);
    // The wheel call returns before the page need have seen the event. The class on the body shows
    // that it has arrived, so the scrolling surely falls before the end of the interruption.
    await editor.page.evaluate(() =>
      addEventListener('wheel', () => document.body.classList.add('turned'), { once: true }),
    );
    await editor.page.mouse.wheel(0, 40);
    await editor.page.locator('body.turned').waitFor({ state: 'attached' });
    await editor.exec(end, active);
    await editor.press('"b"');
    // The blanks around the name make sure that it is complete: both letters are in r150, one from
    // before the interruption and one from after it.
    expect(await editor.shape()).toContain(' r150ab ');
  },
);

test('who looks elsewhere while the outline is locked is not led back to the text that they left', async () => {
  const { editor } = await openLongOutline();
  await editor.write('r150');
  await editor.exec('content.active', false);
  // To the very top: the browser scrolls over several frames.
  await editor.page.mouse.wheel(0, -20_000);
  const scrolled = () => editor.page.evaluate(() => window.scrollY);
  // The lock is lifted once the page has come to rest at the top. Otherwise a later check of the
  // position couldn't tell the end of this scrolling from a jump back to the text.
  await expect.poll(scrolled).toBe(0);
  await editor.exec('content.active', true);
  expect(await scrolled()).toBe(0);
  // The text that was left isn't opened again either: nothing on the page can be written in until
  // one chooses a place.
  expect(await editor.page.locator('[contenteditable]').count()).toBe(0);
});

test.each([
  ['a map', {}],
  ['a map that is just begun', { initCreated: '1' }],
])('a remark that is being written in %s outlasts the newer tree that the host sends', async (_, state) => {
  const editor = await open('mindmap');
  await editor.setup({ ...tree(), ...state }, 'windows', {}, { outlineModeEnabled: false });
  // The state is given to the first tree and to the newer one alike. The newer one renames a and
  // leaves b with its old remark, so the words expected in that remark can come from the writer
  // alone.
  const newer = { ...root(node('a', { name: 'theirs' }), tree().children![1]), ...state };
  const { vqml } = payloadOf(newer, 'windows').rte;
  await editor.host(() => Object.assign(window, { noteEditor: { handlePageEvent() {} } }));
  await writeRemark(editor, 'er');
  const inputMethod = await editor.page.context().newCDPSession(editor.page);
  // The tree arrives in the middle of a word. Once it is finished, the word has to follow "older"
  // a single time, with the "!" behind it.
  await composeWord(inputMethod, 'ni');
  await editor.exec('content', JSON.stringify({ content: vqml }));
  await inputMethod.send('Input.insertText', { text: '你' });
  await editor.press('"!"');
  const [a, b] = (await editor.saved()).children!;
  expect([a.name, b.name]).toEqual(['theirs', 'b']);
  expect(b.remark?.htmlContent).toContain('older你!');
});

test.each(['', '2'])(
  'on the map, the undo that follows the last letter takes the step before it, also after a change by somebody else and "%s"',
  async more => {
    const editor = await open('mindmap');
    await write(editor, 'mindmap', '');
    for (const button of ['#mindmap__zentova-toolbar-icon', '.mindmap__icons button'])
      await editor.page.click(button);
    await editor.press('"1"');
    // Taken after the 1 was typed, so the tree that comes back has the writer's own text and icon
    // in it. Just b is changed, as if somebody else had been there.
    const newer = await editor.saved();
    Object.assign(newer.children![1], { name: 'theirs', html: '<p>theirs</p>' });
    await editor.exec('content', { content: vqmlOf(newer) });
    await editor.press(`"${more}"`);
    const steps: string[] = [];
    // The first undo takes the typed digits, be it the 1 alone or the 1 and the 2, and the second
    // takes the icon. The name "theirs" stays through both, since it is no step of the writer.
    for (const key of ['Control+z', 'Control+z']) {
      await editor.press(key);
      const [{ name, icons }, b] = (await editor.saved()).children!;
      steps.push(`${name}${icons?.length ? ' icon' : ''} ${b.name}`);
    }
    expect(steps).toEqual(['a icon theirs', 'a theirs']);
  },
);

test('on the map, the undo that follows the last letter takes the step before it, also after a hundred steps', async () => {
  const editor = await open('mindmap');
  await write(editor, 'mindmap', '');
  await editor.host(VQ => {
    // Gives the node 101 links in one turn, numbered 0 to 100. After the 1 is typed, the first
    // undo takes that letter and the second the last link, so number 99 has to be back.
    for (let i = 0; i <= 100; i++) VQ.execCommand('createlink', { type: 'link', url: `https://a.test/${i}` });
  });
  await editor.press('"1"', 'Control+z', 'Control+z');
  const [{ name, relatedUrl }] = (await editor.saved()).children!;
  expect([name, relatedUrl?.url]).toEqual(['a', 'https://a.test/99']);
});

describe.each(['mindmap', 'outline'] as const)('where somebody else changes the line (%s)', view => {
  test.each([
    ['a space', 'Space', 'oh one new two there', 'oh one new two there'],
    ['a line break', 'Control+Enter', 'oh one new two there', 'oh one|new two there'],
  ])('the next word comes behind %s that one has just written', async (_, key, name, lines) => {
    const editor = await open(view);
    const given = root(node('a', { name: 'one two' }));
    await editor.setup(given, 'windows', {}, { outlineModeEnabled: view === 'outline' });
    await editor.host(() => Object.assign(window, { noteEditor: { handlePageEvent() {} } }));
    await write(editor, view, '');
    // Three steps from the start lead behind "one", where the blank or the line break goes. The
    // arriving line has "oh" before and "there" behind, so the caret has to move along and still
    // stay behind what was just put in.
    await editor.press('Home', 'ArrowRight', 'ArrowRight', 'ArrowRight', key);
    const newer = root(node('a', { name: 'oh one two there' }));
    await editor.exec('content', JSON.stringify({ content: payloadOf(newer, 'windows').rte.vqml }));
    await editor.press('"new"');
    // In the name a line break counts as a blank, so both rows expect the same words there. Where
    // the line is broken shows in the html, in which the border between paragraphs becomes a bar.
    await expect.poll(async () => (await editor.saved()).children![0].name?.replace(/\s+/g, ' ')).toBe(name);
    const { html = '' } = (await editor.saved()).children![0];
    expect(
      html
        .replace(/<\/p><p[^>]*>/g, '|')
        .replace(/<[^>]*>/g, '')
        .replace(/\s+/g, ' '),
    ).toBe(lines);
  });
  // In one tree the node has moved under b with its text as it was; in the other it stays in
  // place, with words added on both sides.
  const moved = root(node('b', { children: [node('a', { name: 'hello' })] }));
  const written = root(node('a', { name: 'oh hello there' }), node('b'));
  test.each([
    ['moved', moved, 'Root(b(helxlo))'],
    ['written', written, 'Root(oh helxlo there b)'],
  ])('the next letter comes at the caret, in the format chosen for it: %s', async (_, newer, wanted) => {
    const editor = await open(view);
    const given = root(node('a', { name: 'hello' }), node('b'));
    await editor.setup(given, 'windows', {}, { outlineModeEnabled: view === 'outline' });
    await write(editor, view, '');
    // The caret stands behind "hel", and the format is switched on with nothing selected, so it
    // holds for the next letter alone by intention. The tree arrives before that letter, and both
    // place and format have to outlast it: a bold x in "helxlo".
    await editor.press('ArrowLeft', 'ArrowLeft', 'Control+b');
    await editor.exec('content', JSON.stringify({ content: payloadOf(newer, 'windows').rte.vqml }));
    await editor.press('"x"');
    await expect.poll(() => editor.shape()).toBe(wanted);
    expect(JSON.stringify(await editor.saved())).toContain('<strong>x</strong>');
  });

  test('who writes within a line goes on behind the last word, though others come before and behind it', async () => {
    const editor = await open(view);
    const rename = (name: string) => root(node('a', { name }));
    await editor.setup(
      rename('one two three four'),
      'windows',
      {},
      { outlineModeEnabled: view === 'outline' },
    );
    await editor.host(() => Object.assign(window, { noteEditor: { handlePageEvent() {} } }));
    await write(editor, view, '');
    // Leaves " my" behind "two", so the line reads "one two my three four" with the caret in its
    // middle.
    await editor.press('Home', 'Control+ArrowRight', 'Control+ArrowRight', '" my"');
    const { vqml: content } = payloadOf(rename('one and two three or four'), 'windows').rte;
    await editor.exec('content', JSON.stringify({ content }));
    // The other's "and" and "or" stand on both sides of the caret. The writer goes on with the
    // same word, which must come out as "myself" behind "two" and before "three".
    await editor.press('"self"');
    await expect.poll(() => editor.shape()).toBe('Root(one and two myself three or four)');
  });
});

describe.each(['mindmap', 'outline'] as const)('who writes in a text goes on (%s)', view => {
  // In both rows the newer tree has lost the node in which one writes. Its text has either moved
  // into z, giving "zhello", or gone with it.
  test.each([
    ['there, where somebody else joins it to another', 'zhello', 'Root(zhelxlo)'],
    ['above it, where somebody else deletes it', 'z', 'Root(zx)'],
  ])('%s', async (_, name, expected) => {
    const editor = await open(view);
    const given = root(node('z'), node('a', { name: 'hello' }));
    await editor.setup(given, 'windows', {}, { outlineModeEnabled: view === 'outline' });
    await write(editor, view, '');
    // Two letters from the end, behind "hel". Where the text was joined to z the x keeps that
    // place, "zhelxlo"; where it was deleted, the x goes to the end of z.
    await editor.press('ArrowLeft', 'ArrowLeft');
    const newer = root(node('z', { name }));
    await editor.exec('content', JSON.stringify({ content: payloadOf(newer, 'windows').rte.vqml }));
    await editor.press('"x"');
    await expect.poll(() => editor.shape()).toBe(expected);
  });
});

test('a format that was chosen before a newer tree came is over once it is switched off, also in a row that moves', async () => {
  const outline = await open('outline');
  await write(outline, 'outline', '');
  await outline.press('Control+b');
  const newer = root(node('b'), node('c', { children: [node('a')] }));
  await outline.exec('content', JSON.stringify({ content: payloadOf(newer, 'windows').rte.vqml }));
  // The x is written in the format chosen before the tree came, and the y after it was switched
  // off. Shift+Tab then moves the row out from under c, which must not bring the format back for
  // the z.
  await outline.press('"x"', 'Control+b', '"y"', 'Shift+Tab', '"z"');
  await expect.poll(() => outline.shape()).toBe('Root(b c axyz)');
  expect(JSON.stringify(await outline.saved())).toContain('<strong>x</strong>yz');
});

test('a remark that another has written meanwhile is not replaced by the next letter', async () => {
  const editor = await open('mindmap');
  await writeRemark(editor, '');
  // Selects the whole old remark. The tree that follows puts another text in its place, and the
  // selection must not pass over to that: the "!" is added to "theirs" instead of replacing it.
  await editor.press('Control+a');
  const theirs = root(node('a'), node('b', { remark: { htmlContent: '<p>theirs</p>' } }));
  await editor.exec('content', JSON.stringify({ content: payloadOf(theirs, 'windows').rte.vqml }));
  await editor.press('"!"');
  const remark = (await editor.saved()).children![1].remark?.htmlContent;
  expect(remark?.replace(/<[^>]*>/g, '')).toBe('theirs!');
});

test('after a right click by Control on the Mac no node sticks to the pointer', async () => {
  const editor = await open('mindmap', 'mac');
  const { x, y } = (await editor.page.locator('.node--a .node__content-text').boundingBox())!;
  await editor.page.mouse.move(x + 5, y + 5);
  // The system's menu takes the release.
  await editor.page.evaluate(
    ([clientX, clientY]) =>
      document
        .elementFromPoint(clientX, clientY)!
        .dispatchEvent(new MouseEvent('mousedown', { bubbles: true, ctrlKey: true, clientX, clientY })),
    [x + 5, y + 5],
  );
  // No release has come since the press. If the press had begun a drag, this way across the map
  // would carry the node along and show the placeholder.
  await editor.page.mouse.move(x + 80, y + 60, { steps: 4 });
  expect(await editor.page.locator('#mindmap__drag-node-placeholder').count()).toBe(0);
  expect(JSON.parse((await editor.query('currentstate'))!).currentState).toBe('childnode');
});

test('on a Mac, a letter that is typed with Option begins a text like any other', async () => {
  const editor = await OutlinePage.load(browser);
  // The platform has to be in place before the page's scripts ask for it. An init script takes
  // effect from the next load on, so the page is loaded again before setup.
  await editor.page.addInitScript(`Object.defineProperty(navigator, 'platform', { get: () => 'MacIntel' })`);
  await editor.page.reload();
  await editor.setup(tree(), 'mac', {}, { outlineModeEnabled: false });
  await editor.exec('navigateto', 'a');
  // A dispatched event writes nothing by itself; it lets the page open the text of the selected
  // node. The letter follows by insertText once the editor has the focus, and together they must
  // give a single ś in place of the old name.
  await editor.page.dispatchEvent('body', 'keydown', { key: 'ś', keyCode: 83, altKey: true });
  await editor.page.waitForFunction(() => document.activeElement?.id === 'qz-editor-core');
  await editor.page.keyboard.insertText('ś');
  await editor.press('"roda"');
  expect(await editor.shape()).toBe('Root(środa b)');
});

test.each(['mindmap', 'outline'] as const)(
  'a Hebrew sentence with an English word is read from the right, while one writes it and later (%s)',
  async view => {
    const editor = await OutlinePage.load(browser);
    const more = { outlineModeEnabled: view === 'outline' };
    await editor.setup(root(node('a', { name: 'שלום world' })), 'windows', {}, more);
    const isFromRight = () =>
      editor.page.evaluate(() => {
        // Goes through the texts on the page and measures those that begin with the Hebrew word
        // and can be seen. A hidden copy of the text is passed over, as its position would say
        // nothing.
        const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
        const lefts: number[] = [];
        while (texts.nextNode()) {
          const text = texts.currentNode as Text;
          if (!text.data.startsWith('שלום') || !text.parentElement!.checkVisibility()) continue;
          const range = new Range();
          // Place 0 is the first Hebrew letter and place 5 the w, behind four letters and a blank.
          // Their left edges tell the direction of the sentence, not just of the Hebrew word in
          // it.
          for (const at of [0, 5]) {
            range.setStart(text, at);
            range.setEnd(text, at + 1);
            lefts.push(range.getBoundingClientRect().left);
          }
        }
        // Compares the last text that was measured. Read from the right, the sentence has its
        // first letter further right than the English word, so the edge at place 0 is the greater
        // one.
        return lefts.at(-2)! > lefts.at(-1)!;
      });
    expect(await isFromRight()).toBe(true);
    // Opens the text and adds a full stop, so the second look finds the sentence while it is being
    // written, and the first one found it merely displayed.
    await write(editor, view, '.');
    expect(await isFromRight()).toBe(true);
  },
);
