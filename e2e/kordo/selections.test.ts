/*
 * Drives a note editor in a real browser and checks what selecting, cutting, pasting, dragging and
 * typing do to a note's text. Some tests run over random notes: a seed yields numbers, these yield
 * a note and two places in it, and a check compares the saved markup with the text that lay
 * outside the selection. The other tests play one situation each with mouse and keyboard. Every
 * page is opened and initialized before its note is set up. One browser serves all tests but the
 * zoom test, which launches its own.
 */
import type { Browser } from 'playwright';
import type { Node } from 'prosemirror-model';
import type { TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { composeWord } from '../browser.ts';
import { EditorPage, launch } from './editorPage.ts';
import { bookLine, callout, card, codeBlock, formula, thoughtLine } from './kordoBlocks.ts';

/**
 * A global of the page, not of the test process, so it can be used only inside functions handed to
 * evaluate.
 */
declare const VQ: { getEditor(): { view: EditorView } };

let browser: Browser;
beforeAll(async () => {
  browser = await launch();
});
afterAll(() => browser.close());

/**
 * Sets how many notes each random test tries, and through the timeout below also how long such a
 * test may take.
 */
const rounds = Number(process.env.ROUNDS ?? 25);

/**
 * Gives a repeatable source of whole numbers from 0 up to, but not including, the limit. The same
 * seed gives the same row of numbers, so a failing round comes back on the next run.
 */
function randomOf(seed: number) {
  let state = seed;
  return (limit: number) => {
    // Math.imul keeps the low 32 bits of the product, which plain multiplication would lose to
    // rounding, and the shift by zero makes the sum an unsigned 32-bit number. So the quotient
    // below stays under 1.
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return Math.floor((state / 2 ** 32) * limit);
  };
}

/** No character of the note's text occurs twice. */
function generateNote(below: (limit: number) => number): string {
  // Letters are handed out in rising code order, two per call: the first text is U+4E01 U+4E02,
  // the next U+4E03 U+4E04. As the markup is built from left to right, a note's letters also stand
  // in rising order, and the test that pastes after another edit relies on this.
  let last = 0x4e00;
  const text = () => String.fromCharCode(++last, ++last);
  const line = () => `<div>${text()}</div>`;
  const item = () => `<li>${line()}</li>`;
  const row = () => `<tr><td>${line()}</td><td>${line()}${line()}</td></tr>`;
  // In the kind with two book lines and a thought line, all three get the same id: each call of
  // text() adds 2 to the counter, so last, last - 2 and last - 4 are the same number when each is
  // evaluated.
  const kinds = [
    () => `<div>${text()}<b>${text()}</b><a href="https://a.test/">${text()}</a></div>`,
    () => '<div><br/></div>',
    () => `<h2>${text()}</h2>`,
    () => `<div><vq-todo checked="true"/>${text()}</div>`,
    () => `<ul>${item()}<ul>${item()}${item()}</ul>${item()}</ul>`,
    () => `<ol>${item()}${item()}</ol>`,
    () =>
      `<ul><li><div><vq-todo checked="true"/>${text()}</div></li><li><div><vq-todo/>${text()}</div></li></ul>`,
    () => `<blockquote>${line()}${line()}</blockquote>`,
    () => callout(line() + line()),
    () => codeBlock(text(), text()),
    () => `<table>${row()}${row()}</table>`,
    () =>
      `${bookLine(`g${last}`, text())}${bookLine(`g${last - 2}`, text())}${thoughtLine(`g${last - 4}`, text())}`,
    () => '<hr/>',
    () => `<table style="--vq-type:smarttable;">${row()}${row()}</table>`,
    () => '<svg><path d="M0 0h9"></path></svg>',
    () => `<div>${text()}<vq-crypt cipher="AES" length="128">QUJD</vq-crypt>${text()}</div>`,
    () => '<a style="--vq-type:baidumap;--vq-poiName:p;--vq-baiduLink:https://a.test/">p</a>',
    () => '<a style="--vq-type:baidupan;--vq-path:/a;--vq-name:n">n</a>',
    () => `<div><a hreflang='{"type":"wemeet","name":"n","meetingLink":"https://a.test/"}'>n</a></div>`,
    () => formula('x^2'),
    () => card('https://a.test/page'),
    () => '<img src="https://a.test/picture.png"/>',
    () => '<vq-media hash="0123456789abcdef0123456789abcdef" type="application/pdf"/>',
  ];
  const blocks = Array.from({ length: 5 }, () => kinds[below(kinds.length)]());
  // The closing line is made after the blocks, so its letters are the highest. It also gives every
  // note at least one line of text to select in, even if all five blocks are without any.
  return `<vq-note>${blocks.join('')}${line()}</vq-note>`;
}

/**
 * Keeps only letters of the range that generateNote draws from, and drops tags together with their
 * attributes. A typed Latin letter such as x vanishes too, so saved text can be compared with the
 * text outside directly.
 */
const lettersOf = (markup: string) => markup.replace(/<[^>]*>|[^\u4e00-\u5fff]/g, '');

/** Selects between two places in the text, and tells the text outside of what is then selected. */
const select = ({ page }: EditorPage, ends: number[]) =>
  page.evaluate(ends => {
    // This function runs in the page and sees nothing of the test's scope, hence ends is passed in
    // as an argument.
    const { view } = VQ.getEditor();
    const { doc } = view.state;
    const places: number[] = [];
    doc.descendants((node: Node, pos) => {
      // A text block with content of size n offers n + 1 places, from before its first letter to
      // after its last. A block of two letters at position 0 gives 1, 2 and 3.
      for (let i = 0; node.isTextblock && i <= node.content.size; i++) places.push(pos + 1 + i);
    });
    // The remainder brings any number into the list: with 40 places, 913 means place 33. The
    // comparing function is needed because sort would otherwise order positions as strings, 10
    // before 9.
    const [from, to] = ends.map(end => places[end % places.length]).sort((a, b) => a - b);
    // The page offers no import of the library, so the base class is reached as the parent of the
    // current selection's class. Its fromJSON then builds a text selection whatever kind was there
    // before.
    const Selection = Object.getPrototypeOf(view.state.selection.constructor) as typeof TextSelection;
    view.focus();
    view.dispatch(
      view.state.tr.setSelection(Selection.fromJSON(doc, { type: 'text', anchor: from, head: to })),
    );
    // Read again after the dispatch, since the editor may have turned the text selection into
    // another kind, such as one of whole cells with several ranges. What counts is what is really
    // selected.
    const { ranges, empty } = view.state.selection;
    let outside = '';
    doc.descendants(({ text = '' }, pos) => {
      // A range holds the letter at its start but not the one at its end: with a range from 2 to
      // 4, the letters at 2 and 3 are inside.
      for (let i = 0; i < text.length; i++)
        if (!ranges.some(({ $from, $to }) => $from.pos <= pos + i && pos + i < $to.pos)) outside += text[i];
    });
    return { outside, empty, place: `${view.state.selection.from}–${view.state.selection.to} of ${doc}` };
  }, ends);

/**
 * Gets the note as it was saved before the selection, the letters outside the selection, and a
 * description of the place that serves as the message of a failed expectation.
 */
type Check = (editor: EditorPage, note: { saved: string; outside: string; place: string }) => Promise<void>;

/**
 * Opens one page and, round by round, sets up a random note, selects in it and runs the check.
 * Each round draws seven numbers, five for blocks and two for ends, even if its check is skipped,
 * so a higher ROUNDS repeats the same first rounds and adds more.
 */
async function forSelections(seed: number, check: Check): Promise<void> {
  const below = randomOf(seed);
  const editor = await EditorPage.open(browser, 'mac');
  await editor.initialize();
  for (let round = 0; round < rounds; round++) {
    await editor.setup(generateNote(below), { guid: `n${round}` });
    // The editor's own output is the measure, not the generated markup, which the editor may write
    // differently.
    const saved = await editor.content();
    const { outside, empty, place } = await select(editor, [below(1000), below(1000)]);
    // Two ends can fall on the same place. Then there is nothing to delete or cut, and Backspace
    // would take a letter outside.
    if (!empty) await check(editor, { saved, outside: lettersOf(outside), place });
  }
}

test('a letter typed over whole tables takes their place, and no more', async () => {
  const editor = await EditorPage.open(browser, 'mac');
  await editor.initialize();
  const table = '<table><tr><td>a</td></tr></table>';
  await editor.setup(`<vq-note>${table}${table}${formula('y')}<ul><li>一</li><li>二</li></ul></vq-note>`);
  // Each cell holds one letter and so has two places: 0 is before the first a, 3 after the second.
  // The selection covers both tables, and only the list's letters remain outside.
  const { outside } = await select(editor, [0, 3]);
  await editor.page.keyboard.press('x');
  const saved = await editor.content();
  expect([outside, lettersOf(saved)]).toEqual(['一二', '一二']);
  expect(saved).toMatch(/>x<\/div><img/);
});

/**
 * Cuts at once through the host's command and returns the function that pastes, so that a caller
 * can look at the note, or change it, in between.
 */
async function cut(editor: EditorPage) {
  const { html, plain, resources } = JSON.parse(await editor.call('execCommand', 'cut', {}));
  const values = [
    { type: 'text/html', value: html },
    { type: 'text/plain', value: plain },
  ];
  return () => editor.call('execCommand', 'paste', { values, resources });
}

/** The page cuts by itself, and the host reads the clipboard later. */
async function cutByPage(editor: EditorPage) {
  // The cut event is sent while execCommand runs, so html is filled before it is returned.
  // Listening on the window, the last stop of a bubbling event, lets handlers deeper in the page
  // write to the clipboard first. An empty html makes the whole function return a falsy value in
  // place of a paste function.
  const value = await editor.page.evaluate(() => {
    let html = '';
    const read = ({ clipboardData }: ClipboardEvent) => {
      html = clipboardData!.getData('text/html');
    };
    window.addEventListener('cut', read, { once: true });
    document.execCommand('cut');
    return html;
  });
  // What begins in code is cut by the code's own editor.
  return value && (() => editor.call('execCommand', 'paste', { values: [{ type: 'text/html', value }] }));
}

/** The cells of a smart table tell who changed them, and when. */
const withoutStamps = (markup: string) => markup.replace(/ --vq-(?:create|update)(?:Time|Member):\d+;/g, '');

/**
 * Milliseconds for a whole test: 25 rounds give 100,000.
 */
const timeout = rounds * 4000;

test.each([
  ['Backspace', 1],
  ['Delete', 2],
  ['x', 3],
])(
  '%s over a selection leaves all text outside it, once',
  (key, seed) =>
    forSelections(seed, async (editor, { outside, place }) => {
      await editor.page.keyboard.press(key);
      // A soft expectation notes the failure and lets the remaining rounds run, so one run shows
      // all the places that fail.
      expect.soft(lettersOf(await editor.content()), place).toBe(outside);
    }),
  timeout,
);

test.each([
  ['by the host', cut, 4],
  ['by the page', cutByPage, 6],
])(
  'what is cut %s and pasted back gives the same note',
  (_, cutOut, seed) =>
    forSelections(seed, async (editor, { saved, outside, place }) => {
      const paste = await cutOut(editor);
      // Without html from the page's cut there is nothing to paste back, and the round ends here.
      if (!paste) return;
      expect.soft(lettersOf(await editor.content()), place).toBe(outside);
      await paste();
      expect.soft(withoutStamps(await editor.content()), place).toBe(saved);
    }),
  timeout,
);

// Tries three ways of writing against three selections. A triple click takes the first line alone;
// the longer cases start at its beginning and go down a line, or down and on to the end of the
// second.
test('who selects lines and writes them anew keeps the check box of the first, with the tick', async () => {
  const editor = await EditorPage.open(browser, 'win');
  const { page } = editor;
  await editor.initialize();
  const keyboard = await page.context().newCDPSession(page);
  for (const write of [
    () => page.keyboard.type('new'),
    async () => {
      // Key code 229 is what a browser reports while an input method handles the key. The composed
      // word and the final insertText follow, as when such a method writes.
      await keyboard.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', windowsVirtualKeyCode: 229 });
      await composeWord(keyboard, 'new');
      await keyboard.send('Input.insertText', { text: 'new' });
    },
    () => editor.call('execCommand', 'paste', { type: 'text/plain', value: 'new' }),
  ]) {
    for (const more of [[], ['Shift+ArrowDown'], ['Shift+ArrowDown', 'Shift+End']]) {
      const task = (text: string) => `<div><vq-todo checked="true"></vq-todo>${text}</div>`;
      await editor.setup(`<vq-note>${task('some task')}${task('next')}</vq-note>`);
      await page.getByText('some task').click({ clickCount: 3 });
      // Home gives up the triple click's selection and puts the caret at the line's start, from
      // where the Shift keys extend.
      if (more.length) await page.keyboard.press('Home');
      for (const key of more) await page.keyboard.press(key);
      await write();
      // Shift+ArrowDown alone stops before the second line's text, so "next" survives and joins
      // the new word: "newnext". The other two cases leave just "new".
      const rest = more.length === 1 ? 'next' : '';
      const expected = `<vq-todo checked="true" />new${rest}<`;
      await expect.poll(() => editor.content(), { message: more.join() }).toContain(expected);
    }
  }
});

test('code is cut and pasted back before its editor has come', async () => {
  const editor = await EditorPage.open(browser, 'mac');
  await editor.initialize();
  // No further piece of the page arrives.
  await editor.page.evaluate(() => {
    // Scripts and styles that the page would load later by adding them to the head are never
    // attached, so the code stays without its own editor.
    document.head.appendChild = node => node;
  });
  await editor.setup(`<vq-note><div>a</div>${codeBlock('一二', '三四')}<div>b</div></vq-note>`);
  const saved = await editor.content();
  // Places 0 and 1 belong to "a", and 2 to 7 to the code, whose line break counts as one. So 3 is
  // after 一 and 6 after 三, and the cut spans the line break.
  await select(editor, [3, 6]);
  const paste = await cut(editor);
  await paste();
  expect(await editor.page.locator('.code-waiting').count()).toBe(1);
  expect(await editor.content()).toBe(saved);
  // Keys that go by lines know the code's.
  for (const key of ['End', 'Home', 'x']) await editor.page.keyboard.press(key);
  // After pasting, the caret stands behind 三. Home must go to the start of the second line; going
  // to the start of the whole block would put x before 一.
  expect(await editor.content()).toContain('x三四');
});

test('who drags from a line of code to the text below or above selects as far as that, and back', async () => {
  const editor = await EditorPage.open(browser, 'win');
  await editor.initialize();
  const { page } = editor;
  // Blocks are joined with a slash and lines of code with their own line break, which shows which
  // kind of border a selection crosses.
  const selected = () =>
    page.evaluate(() => {
      const { doc, selection } = VQ.getEditor().view.state;
      return doc.textBetween(selection.from, selection.to, '/');
    });
  const vqml = `<vq-note><div>top</div>${codeBlock('one', 'two')}<div>end</div></vq-note>`;
  await editor.setup(vqml, { guid: 'drag', editable: true });
  // Moves one pixel inside the text's left or right edge, in several steps so that the page sees a
  // movement and not one jump. The button stays as it is.
  const drag = async (text: string, side: 'left' | 'right') => {
    const { x, y, width, height } = (await page.getByText(text, { exact: true }).boundingBox())!;
    await page.mouse.move(side === 'left' ? x + 1 : x + width - 1, y + height / 2, { steps: 5 });
  };
  const line = page.locator('.cm-line').nth(1);
  await line.waitFor();
  const { x, y, height } = (await line.boundingBox())!;
  const toLine = (left: number) => page.mouse.move(x + left, y + height / 2, { steps: 5 });
  await toLine(7);
  // The button stays down from here until the last move, so one and the same drag leaves the code
  // downwards, crosses to the text above and comes back. Its fixed end is the start of "two".
  await page.mouse.down();
  await toLine(12);
  await drag('end', 'left');
  await expect.poll(selected).toMatch(/^two\s*\/$/);
  await drag('top', 'left');
  // Above the start, the selection turns round: "two", selected a moment ago, is now outside.
  await expect.poll(selected).toBe('top/one\n');
  // Well to the right of the short word, so the line is selected to its end.
  await toLine(100);
  await page.mouse.up();
  await expect.poll(selected).toBe('two');
  await page.keyboard.type('new');
  await expect.poll(() => editor.content()).toMatch(/one\nnew\s*</);
});

test('who presses the number of a line of code writes in that line', async () => {
  const editor = await EditorPage.open(browser, 'win');
  const { page } = editor;
  await editor.initialize();
  await editor.setup(`<vq-note><div>above</div>${codeBlock('one', 'two')}</vq-note>`);
  // Puts the caret outside the code first, so that only the press on the number can bring it into
  // line two.
  await page.getByText('above').click();
  await page.locator('.cm-lineNumbers').getByText('2', { exact: true }).click();
  await page.keyboard.type('x');
  expect(await editor.content()).toContain('xtwo');
});

test.each([true, false])(
  'a selection from code on into the text is cut by key (by the app: %s)',
  async intercept => {
    const editor = await EditorPage.open(browser, 'win');
    const { page } = editor;
    await editor.initialize({ clipboard: { intercept } });
    await editor.setup(`<vq-note>${codeBlock('code', 'the')}<div>cut</div><div>below</div></vq-note>`);
    const position = { x: 1, y: 8 };
    await page.locator('.cm-line').first().click({ position });
    await page.keyboard.press('ArrowRight');
    await page.getByText('below').click({ position, modifiers: ['Shift'] });
    await page.keyboard.press('Control+x');
    // With intercept the page only tells the host of the key, once, and the host must give the
    // command to cut. Without it the key alone cuts. Both ways must leave the same note.
    if (intercept) {
      expect(await editor.notifications('cut')).toHaveLength(1);
      await editor.call('execCommand', 'cut', {});
    }
    const lines = await page.evaluate(() =>
      VQ.getEditor().view.state.doc.children.map(node => node.textContent),
    );
    // The selection runs from behind "c" to the start of "below", so the rest of the code and the
    // line "cut" go, while "below" remains a block of its own.
    expect(lines).toEqual(['c', 'below']);
  },
);

// Each row names the line pressed first, the line pressed with Shift, how far right that press is,
// the text then selected, and the part of it marked in the code. At 1 the press comes before the
// first letter, at 300 behind the last.
test.each([
  ['above', 'code', 300, 'bove|code', 'code'],
  ['code', 'above', 1, 'above|c', 'c'],
  ['below', 'code', 1, 'code\n|b', 'code'],
  ['code', 'below', 300, 'ode\n|below', 'ode'],
])(
  'who presses the line %s, and then the line %s with Shift, selects all between, and sees it',
  async (first, second, x, selected, inCode) => {
    const editor = await EditorPage.open(browser, 'win');
    const { page } = editor;
    await editor.initialize();
    await editor.setup(`<vq-note><div>above</div>${codeBlock('code')}<div>below</div></vq-note>`);
    await page.locator('.cm-line').first().waitFor();
    const line = (text: string) => page.locator('#vq-note').getByText(text, { exact: true });
    await line(first).click({ position: { x: 1, y: 8 } });
    // Moves the fixed end one letter in, so the selection must begin exactly there: "bove", not
    // "above".
    await page.keyboard.press('ArrowRight');
    await line(second).click({ position: { x, y: 8 }, modifiers: ['Shift'] });
    const selection = await page.evaluate(() => {
      const { doc, selection } = VQ.getEditor().view.state;
      return doc.textBetween(selection.from, selection.to, '|');
    });
    expect(selection).toBe(selected);
    expect(await page.locator('.selected-code').allTextContents()).toEqual([inCode]);
    // Who leaves it replaces nothing.
    const text = () => page.evaluate(() => VQ.getEditor().view.state.doc.textContent);
    // Read once for all keys, so each turn of the loop has to remove its own # again with
    // Backspace.
    const before = await text();
    for (const key of ['End', 'Home', 'Control+ArrowRight', 'Alt+ArrowRight', 'ArrowLeft']) {
      await line(first).click({ position: { x: 1, y: 8 } });
      await line(second).click({ position: { x, y: 8 }, modifiers: ['Shift'] });
      await page.keyboard.press(key);
      await page.keyboard.type('#');
      // With the one # taken out, the text must be as before. Had the key left the selection
      // standing, # would have replaced it.
      expect((await text()).replace('#', ''), key).toBe(before);
      await page.keyboard.press('Backspace');
    }
  },
);

test('a press with Shift in the room below the text selects all up to there, and adds no line', async () => {
  const editor = await EditorPage.open(browser, 'win');
  const { page } = editor;
  await editor.initialize();
  await editor.setup('<vq-note><div>above</div><div>below</div></vq-note>');
  const line = (text: string) => page.locator('#vq-note').getByText(text, { exact: true });
  await line('above').click({ position: { x: 1, y: 8 } });
  await page.keyboard.press('ArrowRight');
  const { x, y, height } = (await line('below').boundingBox())!;
  // Shift is held by the keyboard because a click at bare coordinates takes no modifiers.
  await page.keyboard.down('Shift');
  await page.mouse.click(x + 20, y + height + 60);
  await page.keyboard.up('Shift');
  const selected = await page.evaluate(() => {
    const { doc, selection } = VQ.getEditor().view.state;
    return [doc.childCount, doc.textBetween(selection.from, selection.to, '|')];
  });
  // Still two blocks: the press 60 pixels under the last line made no new one, and the selection
  // ends at that line's end.
  expect(selected).toEqual([2, 'bove|below']);
});

test('who writes in the title, or nowhere yet, and presses a line with Shift, begins there and replaces nothing', async () => {
  const editor = await EditorPage.open(browser, 'win');
  const { page } = editor;
  await editor.initialize();
  for (const place of ['nowhere', 'title'])
    for (const line of ['below', 'code']) {
      // A guid for each case, such as "titlecode", so that no case sets up its note under the guid
      // of the one before.
      const guid = place + line;
      await editor.setup(
        `<vq-note><div>one</div>${codeBlock('code')}<div>below</div><div>end</div></vq-note>`,
        {
          guid,
        },
      );
      await page.locator('.cm-line').first().waitFor();
      if (place === 'title') await page.locator('vq-noteheader textarea').click();
      const pressed = page.locator('#vq-note').getByText(line, { exact: true });
      await pressed.click({ position: { x: 1, y: 8 }, modifiers: ['Shift'] });
      await page.keyboard.type('X');
      const lines = await page.evaluate(() =>
        VQ.getEditor().view.state.doc.children.map(node => node.textContent.trim()),
      );
      // Only the pressed line gains an X at its start. Had the press selected from somewhere else,
      // the X would have replaced text. The trimming drops the line break that code may end with.
      expect(lines).toEqual(['one', 'code', 'below', 'end'].map(text => (text === line ? `X${text}` : text)));
    }
});

/**
 * Lists the marks of embedded objects, sorted, so that two notes can be compared for having the
 * same ones whatever their order. Markup without any gives an empty list.
 */
const objectsOf = (markup: string) =>
  markup.match(/<(?:img|vq-media|vq-crypt|svg)\b|--vq-type:(?:bookmark|baidu)|title="wemeet"/g)?.sort() ?? [];

test(
  'what is cut and pasted after another edit brings all its text and objects, once',
  () =>
    forSelections(5, async (editor, { saved, place }) => {
      const paste = await cut(editor);
      const isInCode = await editor.page.evaluate(() => {
        const { view } = VQ.getEditor();
        // A new paragraph at the very front shifts every position behind it between the cut and
        // the paste.
        view.dispatch(view.state.tr.insert(0, view.state.schema.node('p')));
        return view.state.selection.$from.parent.type.name === 'codeblock';
      });
      await paste();
      const now = await editor.content();
      // Sorting ignores where the text was pasted but still shows a lost or doubled letter. The
      // saved side needs no sorting, as its letters already rise.
      expect.soft([...lettersOf(now)].sort().join(''), place).toBe(lettersOf(saved));
      // Code takes the clipboard's plain text.
      if (!isInCode) expect.soft(objectsOf(now), place).toEqual(objectsOf(saved));
    }),
  timeout,
);

test('what is selected and copied in a note that can only be read keeps its form', async () => {
  const editor = await EditorPage.open(browser, 'web');
  const { page } = editor;
  await editor.initialize({ rte: { showNoteHeader: true } });
  const table =
    '<table><tr><td><div>A1</div></td><td><div>B1</div></td></tr><tr><td><div>A2</div></td><td><div>B2</div></td></tr></table>';
  await editor.setup(`<vq-note>${codeBlock('top')}${formula('x^2')}${table}<div>end</div></vq-note>`, {
    editable: false,
  });
  // Reading the clipboard from a script needs this permission, and the checks below do so.
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  const copied = (type: string) =>
    page.evaluate(async kind => {
      const [item] = await navigator.clipboard.read();
      return item ? (await item.getType(kind)).text() : '';
    }, type);
  await page.keyboard.press('Control+a');
  await page.keyboard.press('Control+c');
  // The s flag lets the dot span line breaks, so whatever the formula gives may stand between
  // "top" and the cells, which come one to a line.
  await expect.poll(() => copied('text/plain')).toMatch(/^\s*top\n.*A1\nB1\nA2\nB2\nend$/s);
  expect(await copied('text/html')).toMatch(/^<div[^>]*--vq-codeblock.*--vq-mathblock.*<table/s);

  // A phone's own menu selects the page, and a finger drags from the title into the note.
  await page.getByRole('heading', { name: 'Note' }).waitFor();
  // No cell is empty, so '' finds none and the whole page stays selected. 'B1' selects from the
  // third letter of the title, which gives "te", up to the end of that cell.
  for (const end of ['', 'B1']) {
    await page.evaluate(last => {
      const selection = getSelection()!;
      selection.selectAllChildren(document.body);
      const title = document.querySelector('h1')!.firstChild!;
      const cell = [...document.querySelectorAll('#vq-note td')].find(each => each.textContent === last);
      if (cell) selection.setBaseAndExtent(title, 2, cell, cell.childNodes.length);
    }, end);
    await page.keyboard.press('Control+c');
    await expect
      .poll(() => copied('text/plain'))
      .toMatch(end ? /^te\n\s*top\n.*A1\nB1\s*$/s : /^Note\n\s*top\n.*B2\nend$/s);
    expect(await copied('text/html')).toMatch(/^<h1>.*--vq-codeblock.*--vq-mathblock.*<table/s);
  }
  // The browser's selection of a whole line ends where the next begins.
  await page.getByRole('heading', { name: 'Note' }).click({ clickCount: 3 });
  await page.keyboard.press('Control+c');
  await expect.poll(() => copied('text/plain')).toMatch(/^Note\n?$/);

  const note = page.locator('#vq-note');
  await note.getByText('end').click();
  const [first, last] = [
    (await note.getByText('A1').boundingBox())!,
    (await note.getByText('B2').boundingBox())!,
  ];
  await page.mouse.move(first.x + 1, first.y + first.height / 2);
  await page.mouse.down();
  await page.mouse.move(last.x + last.width - 1, last.y + last.height / 2, { steps: 5 });
  await page.mouse.up();
  await page.keyboard.press('Control+c');
  // Only the cells the drag passed over, row by row, with neither the formula before nor the line
  // after them.
  await expect.poll(() => copied('text/plain')).toBe('A1\nB1\nA2\nB2');

  // Who may write then still doesn't join cells.
  await editor.call('execCommand', 'active', true);
  await editor.call('execCommand', 'focus');
  await page.keyboard.type('x');
  // Typing over the four selected cells puts x before B1, and each other cell still ends by
  // itself.
  await expect.poll(() => editor.content()).toMatch(/x<.*B1<.*A2<.*B2</s);
});

// The second column only completes the test's title; the function takes just the client.
test.each([
  ['win', ''],
  ['android', ', and takes what a phone’s keyboard goes on writing'],
])('on %s a note that is opened after one in which all was selected has nothing selected%s', async client => {
  const editor = await EditorPage.open(browser, client);
  await editor.initialize();
  const { page } = editor;
  await editor.setup('<vq-note><div>one</div><h2>two</h2></vq-note>');
  await page.getByText('one', { exact: true }).click();
  const selected = () => page.evaluate(() => String(getSelection()));
  await page.keyboard.press('Control+a');
  await page.keyboard.press('Control+a');
  await expect.poll(selected).toContain('two');
  await editor.setup('<vq-note><div>three</div><h2>four</h2></vq-note>', { guid: 'next' });
  await page.getByText('four').waitFor();
  // This is the browser's own selection, not the editor's, and it must not carry over to the next
  // note.
  expect(await selected()).toBe('');
  if (client === 'android') {
    // Typed without any press in the new note, the letter must land at its very start.
    await page.keyboard.type('x');
    await expect.poll(() => editor.content()).toMatch(/>xthree<.*>four</);
  }
  await page.close();
});

test('selected words can be dragged in a zoomed note, also where the browser measures that as it were without', async () => {
  const older = await launch('--disable-blink-features=StandardizedBrowserZoom');
  const editor = await EditorPage.open(older, 'mac');
  const { page } = editor;
  await editor.initialize();
  await editor.setup(
    '<vq-note><div>top</div><div>one two three</div><div>next</div><div>below</div></vq-note>',
  );
  await editor.call('execCommand', 'zoomscale', 1.5);
  // Gives the middle of a word in pixels of the window. The word must stand within one text node
  // of the note, for the walk stops nowhere else.
  const middleOf = (word: string) =>
    page.evaluate(word => {
      const walker = document.createTreeWalker(document.querySelector('#vq-note')!, NodeFilter.SHOW_TEXT);
      while (!walker.nextNode()?.textContent?.includes(word));
      const text = walker.currentNode as Text;
      const range = new Range();
      range.setStart(text, text.data.indexOf(word));
      range.setEnd(text, text.data.indexOf(word) + word.length);
      const { left, right, top, bottom } = range.getBoundingClientRect();
      // This browser measures without the zoom, so the middle is multiplied by 1.5: edges at 100
      // and 140 give 0.75 × 240 = 180, which is 1.5 × 120.
      return { x: 0.75 * (left + right), y: 0.75 * (top + bottom) };
    }, word);
  let two = await middleOf('two');
  await expect
    .poll(
      async () => {
        // Compares each measurement with the one before. A distance of 0 means the zoom has
        // settled, and only then is the mouse aimed.
        const before = two;
        two = await middleOf('two');
        return Math.hypot(two.x - before.x, two.y - before.y);
      },
      { interval: 200 },
    )
    .toBe(0);
  await page.mouse.dblclick(two.x, two.y);
  await expect.poll(() => page.evaluate('getSelection().toString()')).toBe('two');
  const below = await middleOf('below');
  await page.mouse.move(two.x, two.y);
  await page.mouse.down();
  await page.mouse.move(below.x, below.y, { steps: 8 });
  await page.mouse.up();
  // The dropped word must land inside "below", as in "beltwoow".
  await expect.poll(() => editor.content()).toMatch(/>be\w*two\w+</);
  // A press on them that moves nothing puts the caret there.
  const moved = await middleOf('two');
  await page.mouse.dblclick(moved.x, moved.y);
  // The double click has selected the whole joined word. This click must only set the caret in it,
  // so ! splits the word and doesn't replace it.
  await page.mouse.click(moved.x, moved.y, { delay: 20 });
  await page.keyboard.type('!');
  await expect.poll(() => editor.content()).toMatch(/>\w+!\w+</);
  // The closing step for all tests knows only the shared browser, so this one is closed here.
  await older.close();
});
