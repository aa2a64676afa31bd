/*
 * Plays a phone's on-screen keyboard against a second page on the same shared note and checks
 * which lines come out. `share` opens the pages, the phone first; `caretAtEnd` places the carets,
 * and `phoneKeyboard` sends keys and compositions over a DevTools session. A composition stays
 * open until something ends it, so a test can step in while a word is half done. Lines are
 * compared after `settled` or by polling, since changes travel through the relay.
 */
import { expect, test } from 'vitest';
import { composeWord } from '../browser.ts';
import type { EditorPage } from './editorPage.ts';
import { codeBlock } from './kordoBlocks.ts';
import { inEditor, linesOf, sharedRooms } from './sharedRooms.ts';

const { share } = sharedRooms();

const pause = (time: number) => new Promise(resolve => setTimeout(resolve, time));

const caretAtEnd = ({ page }: EditorPage, line: number) =>
  page.evaluate(`{
    const { view } = VQ.getEditor();
    const { doc, tr, selection } = view.state;
    const end = doc.children.slice(0, ${line} + 1).reduce((size, { nodeSize }) => size + nodeSize, -1);
    view.focus();
    view.dispatch(tr.setSelection(selection.constructor.near(doc.resolve(end))));
  }`);

/** What the host would save now, and what the page shows at that moment. */
const saved = ({ page }: EditorPage): Promise<{ saved: string; shown: string }> =>
  page.evaluate(`(() => {
    const textIn = lines => [...lines].map(line => line.textContent).join('|').replace(/\\s/g, ' ');
    const shown = textIn(document.querySelectorAll('#vq-note > *'));
    const { value } = JSON.parse(VQ.queryCommandValue('content'));
    return { shown, saved: textIn(new DOMParser().parseFromString(value, 'text/html').querySelectorAll('p')) };
  })()`);

/** As keyboards of phones do it: keys have no names, the page changes by itself, and words are composed. */
async function phoneKeyboard({ page }: EditorPage) {
  const session = await page.context().newCDPSession(page);
  const key = { windowsVirtualKeyCode: 229, key: 'Unidentified' };
  return {
    async backspace() {
      const commands = ['deleteBackward'];
      // The key has no name from which an edit could follow, so `commands` tells the browser which
      // one to make.
      await session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key, commands });
      await session.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key });
    },
    /** Answers once the web view has taken the key, which a busy one does late. */
    async enter() {
      const commands = ['insertNewline'];
      // Both events go out without waiting for the first to be answered, so a busy page has the
      // release queued right behind the press.
      await Promise.all([
        session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key, commands }),
        session.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key }),
      ]);
    },
    compose: (text: string) => composeWord(session, text),
    accept: (text: string) => session.send('Input.insertText', { text }),
    async word(word: string) {
      // Sends the word as a growing composition, so ' w3' goes as ' ', ' w' and ' w3', each after
      // a nameless key press.
      for (let end = 1; end <= word.length; end++) {
        await session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key });
        const text = word.slice(0, end);
        await composeWord(session, text);
      }
      await session.send('Input.insertText', { text: word });
    },
  };
}

test.each([1, 2, 3])(
  'a phone writes beside somebody else, and the host saves at any moment: row %i',
  async seed => {
    let state = seed;
    // `>>> 0` keeps the state an unsigned 32-bit number, so the result runs from 0 to limit - 1.
    // Seed 1 gives the state 1015568748, about 0.236 of the range, so the first `below(2)` is 0
    // and the first step deletes. The three loops below draw from one state, so which of them gets
    // which number still depends on timing.
    const below = (limit: number) => {
      state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
      return Math.floor((state / 2 ** 32) * limit);
    };
    const { pages, settled } = await share('<p>first line</p><p>second line</p>', 'android', 'web');
    const [phone, other] = pages;
    const keyboard = await phoneKeyboard(phone);
    await caretAtEnd(phone, 0);
    await caretAtEnd(other, 1);
    let expected = 'first line';
    const letters = 'abcdefghijklmnopqrstuvwxyz';
    let isWriting = true;
    const saves: { saved: string; shown: string }[] = [];
    const others = (async () => {
      for (const letter of letters) {
        await other.page.keyboard.type(letter);
        await pause(20 + below(60));
      }
    })();
    const host = (async () => {
      while (isWriting) {
        saves.push(await saved(phone));
        await pause(below(40));
      }
    })();
    for (let step = 0; step < 16; step++) {
      if (below(2)) {
        const word = ` w${step}`;
        await keyboard.word(word);
        expected += word;
      } else {
        // One to six Backspaces, but at most one fewer than the letters left, so the line never
        // gets empty. With a single letter left the count is 0 and the step does nothing.
        for (let count = Math.min(1 + below(6), expected.length - 1); count > 0; count--) {
          await keyboard.backspace();
          expected = expected.slice(0, -1);
          await pause(below(50));
        }
      }
    }
    // Must come before the wait below: `host` loops for as long as this is true, so the wait would
    // never end.
    isWriting = false;
    await Promise.all([others, host]);
    await settled();
    const whole = [expected, `second line${letters}`];
    for (const page of pages) expect(await linesOf(page)).toEqual(whole);
    expect((await saved(phone)).shown).toBe(whole.join('|'));
    for (const save of saves) expect(save.saved).toBe(save.shown);
  },
);

const closings = {
  'the note closes': 'VQ.cleanup()',
  'the next note comes': `VQ.setup({ guid: 'next', title: '', contentClass: '', source: '', vqml: '' })`,
  'the app is put away': `{
    Object.defineProperty(document, 'hidden', { value: true });
    document.dispatchEvent(new Event('visibilitychange'));
  }`,
};

test.each(Object.entries(closings))(
  'a half composed word reaches the others when %s',
  async (_when, close) => {
    const { pages, settled } = await share('<p>first line</p>', 'android', 'web');
    const [phone, other] = pages;
    await settled();
    await caretAtEnd(phone, 0);
    await (await phoneKeyboard(phone)).compose(' and');
    await phone.page.evaluate(close);
    await expect.poll(() => linesOf(other)).toEqual(['first line and']);
  },
);

test('who takes back a half composed word hears the others again, and they hear of it', async () => {
  const { pages, settled } = await share('<p>first line</p><p>second</p>', 'android', 'web');
  const [phone, other] = pages;
  await settled();
  await caretAtEnd(phone, 0);
  const keyboard = await phoneKeyboard(phone);
  await keyboard.word(' and');
  // So long a step of undo lasts.
  await pause(600);
  await keyboard.compose(' more');
  // The pause has put ' and' into a step of its own, so this takes back just the half composed '
  // more'.
  await phone.call('execCommand', 'undo');
  await caretAtEnd(other, 1);
  await other.page.keyboard.type(' line');
  for (const page of pages) await expect.poll(() => linesOf(page)).toEqual(['first line and', 'second line']);
});

test('a word that a phone composes in code stands once, and others’ changes come when it ends, however it does', async () => {
  // Each row holds what the block must contain at last and the act that ends the word. In
  // 'oneXnew' the X stands where the other page took out the line break; undo drops the word and
  // leaves 'oneX'. The deletion has to stay the last row, as it removes the document's last block.
  const ends: [code: string, end: (phone: EditorPage) => Promise<unknown>][] = [
    ['oneXnew', async phone => (await phoneKeyboard(phone)).accept('new')],
    ['oneXnew', phone => caretAtEnd(phone, 0)],
    ['oneX', phone => phone.call('execCommand', 'undo')],
    ['oneXnew', phone => phone.call('execCommand', 'active', false)],
    [
      // What others wrote in it outlives it.
      'X',
      phone =>
        inEditor(phone, ({ view }) => {
          const { size } = view.state.doc.content;
          view.dispatch(view.state.tr.delete(size - view.state.doc.lastChild.nodeSize, size));
        }),
    ],
  ];
  const { pages, settled } = await share(
    `<p>text</p>${ends.map(() => codeBlock('one')).join('')}`,
    'android',
    'web',
  );
  const [phone, other] = pages;
  await phone.page.locator('.cm-line').last().waitFor();
  await settled();
  const keyboard = await phoneKeyboard(phone);
  for (const [index, [code, end]] of ends.entries()) {
    // The row before may have left the page read-only through `active` false.
    await phone.call('execCommand', 'active', true);
    await caretAtEnd(phone, index + 1);
    for (const part of ['n', 'ne']) await keyboard.compose(part);
    // The line break before the word.
    await caretAtEnd(other, index + 1);
    await other.page.keyboard.press('Backspace');
    await other.page.keyboard.type('X');
    // Gives the other's edit time to reach the phone while the word is open, before the
    // composition goes on.
    await pause(200);
    await keyboard.compose('new');
    await end(phone);
    for (const { page } of pages)
      await expect
        .poll(() => page.evaluate(`VQ.getEditor().view.state.doc.maybeChild(${index + 1})?.textContent`))
        .toBe(code);
  }
});

test('what is composed offline is in the save, and reaches the others from there', async () => {
  const { guid, pages, settled } = await share('<p>first line</p>', 'android', 'web');
  const [phone, other] = pages;
  await settled();
  await inEditor(phone, editor => editor.websocketProvider.disconnect());
  await caretAtEnd(phone, 0);
  await (await phoneKeyboard(phone)).compose(' and');
  const { yDoc } = JSON.parse(await phone.call('queryCommandValue', 'content'));
  await phone.call('cleanup');
  await caretAtEnd(other, 0);
  await other.page.keyboard.type(' more');
  await phone.setup('', { guid, realtime: {} });
  await phone.call('execCommand', 'rtecontent', { yDocLocalBase64: yDoc });
  await settled();
  // Both words were written behind 'line' without knowledge of each other, so either may come
  // first; sorting leaves their order out of the check.
  for (const page of pages)
    expect((await linesOf(page))[0].split(' ').sort()).toEqual(['and', 'first', 'line', 'more']);
});

// The last column is the first line after ' new', a Backspace and the command. Undo restores just
// the letter, the paste lands behind 'ne', and read-only keeps the shortened text.
test.each([
  ['undo', 'undo', undefined, 'keep this new'],
  ['a paste', 'paste', { type: 'plain', value: 'X' }, 'keep this neX'],
  ['the turn to read-only', 'active', false, 'keep this ne'],
])('%s right after a Backspace finds the letter gone', async (_what, name, value, expected) => {
  const { pages, settled } = await share('<p>keep this</p><p>other</p>', 'android', 'web');
  const [phone] = pages;
  const keyboard = await phoneKeyboard(phone);
  await caretAtEnd(phone, 0);
  await keyboard.word(' new');
  // So long a step of undo lasts.
  await pause(600);
  const call = JSON.stringify([name, value]);
  await phone.page.evaluate(
    `document.addEventListener('input', () => setTimeout(() => VQ.execCommand(...${call})), { once: true })`,
  );
  await keyboard.backspace();
  // Leaves the timer set by the input listener time to run; `settled` alone could be satisfied
  // before the command has been called.
  await pause(100);
  await settled();
  for (const page of pages) expect((await linesOf(page))[0]).toBe(expected);
});

test('Enter comes where a tap has put the caret, whatever is drawn in that moment, and as often as it was pressed', async () => {
  const { pages, settled } = await share('<p>one</p><p>two</p><p>three</p>', 'android', 'web');
  const [phone] = pages;
  const keyboard = await phoneKeyboard(phone);
  await caretAtEnd(phone, 0);
  // The page hears of the new caret only after this, and something else changes the note before.
  await phone.page.evaluate(`{
    const { view } = VQ.getEditor();
    const { node, offset } = view.domAtPos('one two'.length + 2);
    getSelection().collapse(node, offset);
    view.dispatch(view.state.tr.insertText('X', 1));
  }`);
  // Blocks the page for 800 ms, in a timer so that `evaluate` itself can return. The presses below
  // start 150 ms apart, so all three go out while the page is busy.
  await phone.page.evaluate(`setTimeout(() => {
    const start = performance.now();
    while (performance.now() - start < 800);
  })`);
  const presses: Promise<void>[] = [];
  for (let count = 0; count < 3; count++) {
    presses.push(keyboard.enter());
    await pause(150);
  }
  await Promise.all(presses);
  await settled();
  for (const page of pages) expect(await linesOf(page)).toEqual(['Xone', 'two', '', '', '', 'three']);
  // The key itself may come before that news.
  await phone.page.evaluate(`addEventListener('keydown', () => {
    const { node, offset } = VQ.getEditor().view.domAtPos(2);
    getSelection().collapse(node, offset);
  }, { capture: true, once: true })`);
  // The listener moves the caret to position 2, between 'X' and 'one', just as the key arrives, so
  // the line has to split there and not where the last Enter left the caret.
  await keyboard.enter();
  await settled();
  for (const page of pages) expect(await linesOf(page)).toEqual(['X', 'one', 'two', '', '', '', 'three']);
});
