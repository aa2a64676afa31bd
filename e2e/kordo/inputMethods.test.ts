/*
 * Drives the editor in a real browser along the ways by which text comes other than by plain
 * typing: composed words, words inserted whole, corrections, and a phone's own key events. A test
 * asks for one client in the shared browser, loads a small note with `open`, places the selection
 * with `select`, and sends raw input over a CDP session tied to that page. The outcome is read
 * back as bare text by `textOf` or as markup from `content()`, often by polling, since the editor
 * may take input up later. Numbers in the cases are ProseMirror document positions: a block's
 * opening, its closing and each letter count one.
 */
import type { CDPSession, Page } from 'playwright';
import { afterAll, expect, test } from 'vitest';
import { composeWord } from '../browser.ts';
import { androidPhone, EditorPage, launch } from './editorPage.ts';
import { bookLine, codeBlock, formula, thoughtLine } from './kordoBlocks.ts';
import { media, openClient, resources } from './kordoMedia.ts';

/**
 * The top-level await holds back the registration of the tests until the browser is up, so they
 * can use it without a check.
 */
const browser = await launch();
afterAll(() => browser.close());

/**
 * Takes twelve positions: four openings, four letters and four closings. Behind `<div>top</div>`,
 * which ends at 5, it runs to 17, with the letters of `cell` from 9 to 13. The selections below
 * count on that.
 */
const table = '<table><tr><td><div>cell</div></td></tr></table>';
/**
 * Behind `<div>top</div>` the letters of the two cells run from 9 to 11 and from 15 to 17, since
 * two closings and two openings part them.
 */
const smartTable =
  '<table style="--vq-headInfos:[{},{}];--vq-type:smarttable;"><tr><td><div>ab</div></td><td><div>cd</div></td></tr></table>';
/**
 * One position wide, however long the text in it: behind `top` and one letter it lies between 7
 * and 8.
 */
const date = '<span style="--vq-timestamp:1700000000000;--vq-type:date;">2023-11-14</span>';
const picture = media('picture');

/**
 * The picture's resource goes along even when the blocks have no picture, so a case can insert one
 * later. Loops call this again on the same page for their next case.
 */
const open = (editor: EditorPage, blocks: string, guid: string) =>
  editor.setup(`<vq-note>${blocks}</vq-note>`, { guid, editable: true, resources: [resources.picture] });

/**
 * Takes a selection in ProseMirror's JSON form and sets it in the editor's state directly, without
 * a mouse or a key. Positions refer to the document as it stands at that moment, so letters
 * composed before the call have to be counted in.
 */
const select = (page: Page, selection: object) =>
  page.evaluate(selection => {
    const { view } = (window as any).VQ.getEditor();
    // The current selection is an instance of a subclass such as the text selection. The prototype
    // of its constructor is therefore the base class, whose `fromJSON` picks the subclass by the
    // `type` in the JSON.
    const Selection = Object.getPrototypeOf(view.state.selection.constructor);
    view.focus();
    const tr = view.state.tr.setSelection(Selection.fromJSON(view.state.doc, selection));
    // ProseMirror marks selections made by mouse or touch with this meta. With it the editor can
    // take the selection for the user's own choice, which decides below whether a picture is
    // replaced.
    view.dispatch(tr.setMeta('pointer', true));
  }, selection);

/** The saved text, with a sign for each picture or formula. */
const textOf = async (editor: EditorPage) =>
  (await editor.content()).replace(/<(?:img|vq-media)\b/g, '*<').replace(/<[^>]*>|\s/g, '');

/**
 * Ends a running composition with this character in place of its letters. Without one it inserts
 * the character as an emoji panel would, with no key event at all, so it serves both as the end of
 * `compose` and as a way of writing by itself.
 */
const commit = (keyboard: CDPSession) => keyboard.send('Input.insertText', { text: '你' });

/** The word as far as it is composed, with the caret at its end unless it is led back. */
async function write(keyboard: CDPSession, text: string, caret = text.length): Promise<void> {
  // 229 is the key code a page sees when an input method handles the key, so the editor learns
  // that a key went down but not which. An empty `text` afterwards takes the composed word back.
  await keyboard.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', windowsVirtualKeyCode: 229 });
  await composeWord(keyboard, text, caret);
}

/**
 * Each step replaces the one before, so `n`, `ni` and the commit leave a single 你.
 */
async function compose(keyboard: CDPSession): Promise<void> {
  for (const text of ['n', 'ni']) await write(keyboard, text);
  await commit(keyboard);
}

/**
 * `anchor` is where the selection began and `head` where the caret is, so a head below the anchor
 * is a selection drawn upwards.
 */
const text = (anchor: number, head: number) => ({ type: 'text', anchor, head });
/**
 * `<div>top</div>` covers 0 to 5, so 5 is the block right behind it.
 */
const block = { type: 'node', anchor: 5 };

/**
 * Every `between` stands between `<div>top</div>` and `<div>end</div>`, so its first letter, in a
 * plain line, is at 6. For the whole lines, 6 to 10 spans `a` (6 to 7), the border (7 to 9) and
 * `b` (9 to 10). `onPhone` is given only where a phone differs: there a selected block stays and
 * the text goes behind it.
 */
const selections: [name: string, between: string, selection: object, expected: string, onPhone?: string][] = [
  ['whole lines', '<div>a</div><div>b</div>', text(6, 10), 'top你end'],
  ['two formats', '<div><b>a</b>bc</div>', text(6, 8), 'top你cend'],
  ['a date', `<div>a${date}b</div>`, text(7, 8), 'topa你bend'],
  ['a link', '<div>a<a href="https://a.test/">b</a>c</div>', text(7, 8), 'topa你cend'],
  // A tap there selects these by the way.
  ['a picture', picture, block, 'top你end', 'top*你end'],
  ['a picture among others', picture.repeat(3), { ...block, anchor: 6 }, 'top*你*end', 'top**你*end'],
  ['a formula', formula('x'), block, 'top你end', 'top*你end'],
  ['into a table', table, text(2, 10), 't你end'],
  ['out of a table', table, text(10, 19), 'top你nd'],
  // As one drags the end of a phone's selection.
  ['into the next cell', smartTable, text(10, 16), 'top你cdend'],
  ['into code', codeBlock('code'), text(2, 8), 't你deend'],
  ['a whole line and the start of code', `<div>ab</div>${codeBlock('code')}`, text(6, 12), 'top你deend'],
  ['passages of a book', bookLine('g', 'a') + thoughtLine('g', 'b'), text(1, 10), '你end'],
  ['into a passage', bookLine('g', 'ab') + thoughtLine('g', 'c'), text(2, 7), 't你bcend'],
  ['from the end of a passage', bookLine('g', 'ab') + thoughtLine('g', 'cd'), text(8, 11), 'topab你dend'],
];

// Runs each selection twice, once with a composed word and once with a bare insertion, which must
// have the same outcome.
test.each(['win', 'android'])('text that comes without a key replaces selected blocks: %s', async client => {
  const editor = await openClient(browser, client);
  const keyboard = await editor.page.context().newCDPSession(editor.page);
  for (const [name, between, selection, expected, onPhone = expected] of selections) {
    // This `write` hides the outer function. Its `name` goes into the guid and the failure
    // message, so one can tell which of the two ways failed.
    for (const write of [compose, commit]) {
      await open(editor, `<div>top</div>${between}<div>end</div>`, name + write.name);
      // Read from the editor and not spelled out, because undo has to bring back just what it
      // showed for this note.
      const before = await textOf(editor);
      await select(editor.page, selection);
      await write(keyboard);
      await expect
        .poll(() => textOf(editor), { message: `${write.name}: ${name}` })
        .toBe(client === 'win' ? expected : onPhone);
      // A single undo must take back both the word and the removal of what was selected, also when
      // the word came in several composition steps.
      await editor.call('execCommand', 'undo');
      await expect.poll(() => textOf(editor), { message: `undone: ${name}` }).toBe(before);
    }
  }
});

// Typing over a selected picture deletes it, so the editor has to tell a choice by click or arrow
// key from a selection that focus, a command or the host brought about. The cases pair a way to
// the picture with whether it survives the key `X`.
test('a picture is replaced by what one writes only where somebody has chosen it', async () => {
  const editor = await openClient(browser, 'win');
  const { keyboard } = editor.page;
  const run = (...command: unknown[]) => editor.call('execCommand', ...command);
  const click = () => editor.page.locator('vq-note img').first().click();
  // Goes through the editor's own command, unlike `select`, so no pointer mark is set.
  const at = (place: number) => run('selection', { anchor: place, head: place, focus: true });
  // In the results `*` means that the picture is still there: `*X` has the letter behind it, while
  // a bare `X` has it in the picture's place. Position 4 is the end of `top`, and 2 is the start
  // of `end` below a picture, which takes 0 to 1.
  const cases: [way: string, blocks: string, go: () => Promise<unknown>, expected: string][] = [
    ['the first key in a note without text', picture, () => run('focus'), '*X'],
    [
      'the end of a note without text',
      picture + picture,
      () => run('setselectionatend').then(() => run('focus')),
      '**X',
    ],
    [
      'down from the title',
      `${picture}<div>end</div>`,
      () => run('focusheader').then(() => keyboard.press('ArrowDown')),
      '*Xend',
    ],
    ['a click', picture, click, 'X'],
    [
      'a click after an undo',
      picture,
      () =>
        run('delete')
          .then(() => run('undo'))
          .then(click),
      'X',
    ],
    [
      'a click before the note was locked for a moment',
      picture,
      () =>
        click()
          .then(() => run('active', false))
          .then(() => run('active', true))
          .then(() => run('focus')),
      '*X',
    ],
    [
      'a click and another place',
      picture,
      () => click().then(() => editor.page.getByRole('button', { name: 'Center align' }).click()),
      '*X',
    ],
    [
      'a click and its download',
      picture,
      () => click().then(() => editor.page.getByRole('button', { name: 'Save as' }).click()),
      '*X',
    ],
    [
      'an arrow key',
      `<div>top</div>${picture}`,
      () => at(4).then(() => keyboard.press('ArrowRight')),
      'topX',
    ],
    [
      'an arrow key out of code',
      `${codeBlock('code')}${picture}`,
      () =>
        editor.page
          .locator('.cm-line')
          .last()
          .click()
          .then(() => keyboard.press('ArrowDown')),
      'codeX',
    ],
    [
      'Backspace below it',
      `${picture}<div>end</div>`,
      () => at(2).then(() => keyboard.press('Backspace')),
      '*Xend',
    ],
    [
      'the host, after a click',
      `${picture}<div>end</div>`,
      () => click().then(() => run('selection', { anchor: 0, head: 1, type: 'node' })),
      '*Xend',
    ],
  ];
  for (const [way, blocks, go, expected] of cases) {
    await open(editor, blocks, way);
    await go();
    // Waits for the next frame and then for a task behind it, so what the page put off to that
    // frame is done before the key comes. Without the wait the key could meet a selection that
    // isn't settled.
    await editor.page.evaluate(() => new Promise(done => requestAnimationFrame(() => setTimeout(done))));
    await keyboard.press('X');
    await expect.poll(() => textOf(editor), { message: way }).toBe(expected);
  }
});

/**
 * Only the attribute, so that the cases can put it into their own tags.
 */
const address = 'href="https://a.test/"';

/**
 * The line comes behind `top ` in the same block, so its first letter is at 5. In `linked`, 8 is
 * thus between `lin` and `ked`. With `<i>x</i>` in front, the same 8 is one letter earlier,
 * between `li` and `nked`. `before` is a command with its argument, run once the selection stands;
 * an empty one runs nothing.
 */
const formats: [name: string, line: string, selection: [number, number], before: string, after: string][] = [
  ['bold in the middle of a link', `<a ${address}>linked</a>`, [8, 8], 'bold', '<a>lin<b>你好!</b>ked</a>'],
  [
    'a colour in a link',
    `<a ${address}>linked</a>`,
    [8, 8],
    'forecolor #ff0000',
    '<a>lin<span>你好!</span>ked</a>',
  ],
  ['the middle of a link', `<a ${address}>linked</a>`, [8, 8], '', '<a>lin你好!ked</a>'],
  ['a link with a format', `<a ${address}><i>x</i>linked</a>`, [8, 8], '', '<a><i>x</i>li你好!nked</a>'],
  ['a link’s first word', `<a ${address}>first middle</a>`, [5, 10], 'delete', '<a>你好! middle</a>'],
  ['bold before a word', 'end', [5, 5], 'bold', 'top <b>你好!</b>end'],
];

// Position 4 is behind the blank of `ab cd`. The insertion parts the line there, and the word must
// come in front of `cd`, not over the new picture or above it.
test('on a phone, a word that is composed right after a picture has come stands below that', async () => {
  const editor = await openClient(browser, 'android');
  const keyboard = await editor.page.context().newCDPSession(editor.page);
  await open(editor, '<div>ab cd</div>', 'picture');
  await select(editor.page, text(4, 4));
  await editor.call('execCommand', 'resources', { ...resources.picture, action: 'insert' });
  // Nothing is awaited between the command and the first letter, as the word is meant to come
  // right after the picture.
  await compose(keyboard);
  await expect.poll(() => textOf(editor)).toBe('ab*你cd');
});

// The steps are what the keyboard shows one after the other in place of the word. Those for
// `green` first lose letters down to `g` and then grow again, so the word must be followed in both
// directions. In `tee on` the piece that is rewritten holds a blank.
test.each([
  ['many b<b>oo</b>k two', 'book', ['bôok', 'bốok']],
  ['many b<a href="https://a.test/">o</a>ok two', 'book', ['bôok', 'bốok']],
  ['many gr<b>ee</b>n two', 'green', ['gree', 'gre', 'gr', 'g', 'ga', 'gat']],
  ['many t<b>ee</b> on two', 'tee on', ['the one']],
])(
  'in %s, where a word has two formats, Android’s keyboard rewrites that alone, and writes on behind it',
  async (line, word, steps) => {
    const editor = await openClient(browser, 'android');
    const keyboard = await editor.page.context().newCDPSession(editor.page);
    await open(editor, `<div>${line}</div>`, word);
    const before = await editor.content();
    // `many ` has five characters, so the word begins at text offset 5, and `book` ends at 9. The
    // document position is one more, 10, because the line's opening counts there.
    const end = 5 + word.length;
    await select(editor.page, text(end + 1, end + 1));
    // It takes up the word as it stands.
    const caret = { selectionStart: word.length, selectionEnd: word.length };
    // Offsets into the text, not document positions. They tell the browser to turn text that
    // already stands there into the composed word, across the border between its formats.
    const place = { replacementStart: 5, replacementEnd: end };
    await keyboard.send('Input.imeSetComposition', { text: word, ...caret, ...place });
    for (const text of steps) await write(keyboard, text);
    // Committed just as it was last composed, and then a separate character follows. That one must
    // land behind the word, not in it or in its place.
    await keyboard.send('Input.insertText', { text: steps.at(-1)! });
    await keyboard.send('Input.insertText', { text: '!' });
    await expect.poll(() => textOf(editor)).toBe(`many${steps.at(-1)}!two`.replaceAll(' ', ''));
    // What comes behind the word, and the word.
    for (let i = 0; i < 2; i++) await editor.call('execCommand', 'undo');
    // Compares the markup, not only the text, so undo has to restore the two formats inside the
    // word too.
    expect(await editor.content()).toBe(before);
  },
);

test('the next note comes without an error while Android’s keyboard rewrites a word of two formats', async () => {
  const editor = await openClient(browser, 'android');
  const keyboard = await editor.page.context().newCDPSession(editor.page);
  await open(editor, '<div>b<b>oo</b>k</div>', 'first');
  await select(editor.page, text(5, 5));
  // The replaced offsets 0 to 4 are the whole of `book`, and the caret goes to the end of the new
  // text.
  const word = { selectionStart: 4, selectionEnd: 4, replacementStart: 0, replacementEnd: 4 };
  await keyboard.send('Input.imeSetComposition', { text: 'book', ...word });
  // No commit follows: the word is still being composed when the next note is opened, and nothing
  // of it may show up there.
  await write(keyboard, 'bôok');
  await open(editor, '<div>next</div>', 'next');
  expect(await textOf(editor)).toBe('next');
});

test.each(['win', 'android'])('a composed word has the format of its place: %s', async client => {
  const editor = await openClient(browser, client);
  const keyboard = await editor.page.context().newCDPSession(editor.page);
  for (const [name, line, [from, to], command, expected] of formats) {
    await open(editor, `<div>top ${line}</div>`, name);
    await select(editor.page, text(from, to));
    // Runs after the selection is set and before the first letter. `forecolor #ff0000` is split
    // into the command and its argument.
    if (command) await editor.call('execCommand', ...command.split(' '));
    // The last step has a blank inside the composed text, as input methods show syllables. The
    // commit must replace all of it.
    for (const text of ['n', 'ni', 'ni h']) await write(keyboard, text);
    await keyboard.send('Input.insertText', { text: '你好' });
    // The next letter comes behind it.
    await keyboard.send('Input.insertText', { text: '!' });
    // Attributes are dropped from tags with a plain name, so `<a href="…">` reads `<a>`. A colour
    // thus shows only as a `span`, and its value isn't compared.
    const markup = async () => (await editor.content()).replace(/<(\w+) [^>]*>/g, '<$1>');
    await expect.poll(markup, { message: name }).toContain(expected);
  }
});

// Taking a composition back deletes text right beside an inline node, where the browser may remove
// or move more than the letters. The node and the caret behind it have to outlast that.
test.each(['win', 'android'])(
  'a composed word that is taken back leaves what it stood beside, and the caret there: %s',
  async client => {
    const editor = await openClient(browser, client);
    const keyboard = await editor.page.context().newCDPSession(editor.page);
    const box = '<vq-todo checked="true"/>';
    // `ab` ends at 3 and the box or date takes 3 to 4, so the caret at 4 is right behind it. The
    // lines vary whether text follows the node and whether a format wraps it.
    for (const line of [`ab${box}cd`, `ab${box}`, `ab<b>${box}</b>cd`, `ab${date}cd`, `ab${date}`]) {
      await open(editor, `<div>${line}</div>`, line);
      await select(editor.page, text(4, 4));
      const before = await editor.content();
      // The empty step cancels the word without committing anything.
      for (const text of ['n', 'ni', '']) await write(keyboard, text);
      await expect.poll(() => editor.content(), { message: line }).toBe(before);
      await commit(keyboard);
      // The character must stand behind the node. Digits and hyphens are allowed between because a
      // date has a text of its own; a box has none.
      await expect.poll(() => textOf(editor), { message: line }).toMatch(/^ab[\d-]*你(?:cd)?$/);
    }
  },
);

test.each(['away', 'over it'])(
  'a composed word that is taken back in an empty line leaves the caret there, with the pointer %s',
  async pointer => {
    const editor = await openClient(browser, 'win');
    const { page } = editor;
    const keyboard = await page.context().newCDPSession(page);
    await open(editor, '<div>top</div><div><br/></div><div>end</div>', pointer);
    // The first line takes 0 to 5 and the empty one opens at 5, so 6 is inside it.
    await select(page, text(6, 6));
    if (pointer === 'over it') await page.locator('vq-note > :nth-child(2)').hover();
    // The handle is waited for in both cases, so that it is already there when the letters come
    // and go in the line.
    await page.locator('.block-insert-handle').waitFor();
    for (const text of ['n', 'ni', '']) await write(keyboard, text);
    // A real key shows where the caret was left: anywhere but in the empty line, the `X` wouldn't
    // come between `top` and `end`.
    await page.keyboard.press('X');
    await expect.poll(() => textOf(editor)).toBe('topXend');
  },
);

test('a format that is chosen while a word is composed is that of the text behind it', async () => {
  const editor = await openClient(browser, 'android');
  const keyboard = await editor.page.context().newCDPSession(editor.page);
  await open(editor, '<div>top end</div>', 'format');
  await select(editor.page, text(5, 5));
  // Left uncommitted, so that the command falls into the composition.
  await write(keyboard, 'foo');
  await editor.call('execCommand', 'bold');
  await keyboard.send('Input.insertText', { text: 'foo' });
  // The first text behind the word. It is the blank that starts the bold, and `foo` stays plain:
  // `top foo<b> bar</b>end`.
  await keyboard.send('Input.insertText', { text: ' ' });
  await write(keyboard, 'bar');
  await keyboard.send('Input.insertText', { text: 'bar' });
  await expect.poll(() => editor.content()).toContain('top foo<b> bar</b>end');
  // It was chosen for that word alone: one that is off again stays off.
  await editor.call('execCommand', 'bold');
  await write(keyboard, 'baz');
  await keyboard.send('Input.insertText', { text: 'baz' });
  await keyboard.send('Input.insertText', { text: '!' });
  await expect.poll(() => editor.content()).toContain('top foo<b> bar</b>baz!end');
});

// When a command rebuilds the line, the browser and the editor may differ on where the composed
// letters are. The next step brings the whole word again, and it must replace the old letters, not
// stand beside them.
test.each(['win', 'android'])(
  'a word goes on, once, in the line that a command changes: %s',
  async client => {
    const editor = await openClient(browser, client);
    const keyboard = await editor.page.context().newCDPSession(editor.page);
    const inserts = ['inserttodo', 'inserthorizontalrule', 'callout'];
    for (const command of ['insertunorderedlist', 'inserttodolist', 'heading', ...inserts]) {
      // With two steps the command runs twice while the word is composed, with one step once. For
      // `heading` that means a heading by `h1` and then a paragraph again by `p`.
      for (const rest of [['nih', 'niha'], ['nih']]) {
        await open(editor, '<div>top end</div>', command + rest);
        await select(editor.page, text(5, 5));
        for (const text of ['n', 'ni']) await write(keyboard, text);
        for (const text of rest) {
          await editor.call('execCommand', command, text === 'nih' ? 'h1' : 'p');
          await write(keyboard, text);
        }
        await commit(keyboard);
        await expect.poll(() => textOf(editor), { message: command }).toBe('top你end');
      }
      // These put something new into the note, so they are tried inside the word as well. The part
      // after that is for the commands that change the line itself.
      if (inserts.includes(command)) {
        // In the middle of the word they part it.
        await open(editor, '<div>top end</div>', `parted by ${command}`);
        await select(editor.page, text(5, 5));
        // The caret is led back to 1, so the command finds it between `n` and `i`.
        await write(keyboard, 'ni', 1);
        await editor.call('execCommand', command);
        await write(keyboard, 'nih');
        await commit(keyboard);
        await expect.poll(() => textOf(editor), { message: command }).toBe('top你end');
        continue;
      }
      // A word that begins anew leaves the letters.
      await write(keyboard, 'n');
      await editor.call('execCommand', command, 'p');
      // `h` doesn't continue `n`, so it counts as a new word: `n` stays as a letter and the 你
      // comes behind it.
      for (const text of ['h', 'ha']) await write(keyboard, text);
      await commit(keyboard);
      await expect.poll(() => textOf(editor), { message: command }).toBe('top你n你end');
    }
  },
);

// Here the command moves the caret out of the line, so the opposite holds from a command that
// changes the line: `ni` has to stay, and the next letters are a word in the new place.
test.each(['win', 'android'])(
  'who goes on by a command while a word is composed writes the next one there: %s',
  async client => {
    const editor = await openClient(browser, client);
    const keyboard = await editor.page.context().newCDPSession(editor.page);
    // Counts the two composed letters in. The first line is `topni` by then and takes 0 to 7, so 8
    // is the start of `end`.
    const place = { anchor: 8, head: 8, focus: true };
    for (const command of [
      'callout',
      'blockquote',
      'inserthorizontalrule',
      'inserttodo',
      'date',
      'selection',
    ]) {
      await open(editor, '<div>top</div><div>end</div>', command);
      await select(editor.page, text(4, 4));
      for (const text of ['n', 'ni']) await write(keyboard, text);
      await editor.call('execCommand', command, command === 'selection' ? place : undefined);
      for (const text of ['h', 'ha']) await write(keyboard, text);
      await commit(keyboard);
      // `ni` must close its line, and the 你 must follow directly on a tag. The class between them
      // keeps an earlier 你 from being skipped.
      await expect.poll(() => editor.content(), { message: command }).toMatch(/topni<[^你]*>你/);
    }
  },
);

// The caret at 5 is right before `two`. When the editor looks for the letters `tw` after the
// command, those of `two` fit as well, and they must not be taken for the composed word.
test('a word that goes on after a command leaves the next one alone, which begins alike', async () => {
  const editor = await openClient(browser, 'android');
  const keyboard = await editor.page.context().newCDPSession(editor.page);
  for (const command of ['inserttodo', 'undo']) {
    await open(editor, '<div>one two</div>', command);
    await select(editor.page, text(5, 5));
    for (const text of ['t', 'tw']) await write(keyboard, text);
    await editor.call('execCommand', command);
    await write(keyboard, 'twi');
    await keyboard.send('Input.insertText', { text: 'twice' });
    await expect.poll(() => textOf(editor), { message: command }).toBe('onetwicetwo');
  }
});

// No further composition step comes after the command here, only the final text. It may equal the
// letters that stand there or be quite another word, and either way it replaces them once.
test('a word that is accepted, or another that is picked for it, after a command has changed its line, stands there once', async () => {
  const editor = await openClient(browser, 'android');
  const keyboard = await editor.page.context().newCDPSession(editor.page);
  // Position 5 is right before `end`, and 3 is inside the first word, between `to` and `p`. `nine
  // ` brings its own blank, which `textOf` drops, so `topnine!end` is what is left.
  const cases: [command: string, place: number, expected: string, word?: string][] = [
    ['insertunorderedlist', 5, 'topnine!end', 'nine '],
    ['heading', 3, 'to你!pend', '你'],
    ['insertunorderedlist', 5, 'topni!end'],
    ['heading', 3, 'toni!pend'],
    ['inserttodo', 3, 'toni!pend'],
    ['callout', 3, 'toni!pend'],
  ];
  for (const [command, place, expected, word = 'ni'] of cases) {
    await open(editor, '<div>top end</div>', command + word);
    await select(editor.page, text(place, place));
    for (const text of ['n', 'ni']) await write(keyboard, text);
    await editor.call('execCommand', command, 'h1');
    // The `!` comes as an insertion of its own, to show that the caret is behind the word after it
    // was replaced.
    for (const text of [word, '!']) await keyboard.send('Input.insertText', { text });
    await expect.poll(() => textOf(editor), { message: command }).toBe(expected);
  }
});

// After the command the letters `the` may still be awaited as a word that goes on. Once the writer
// has gone elsewhere, a word that begins alike must no longer replace them.
test('who goes elsewhere after a command has changed the line of a word, and glides one that begins alike, keeps both', async () => {
  const editor = await openClient(browser, 'android');
  const { page } = editor;
  const keyboard = await page.context().newCDPSession(page);
  const ways = {
    Enter: () => page.keyboard.press('Enter'),
    ArrowDown: () => page.keyboard.press('ArrowDown'),
    // 14 is the start of `end` once the first line is a list item: three openings, the seven
    // characters of `top the`, three closings and one more opening.
    tap: () => select(page, text(14, 14)),
    callout: () => editor.call('execCommand', 'callout'),
  };
  for (const [way, go] of Object.entries(ways))
    for (const word of [way === 'callout' ? 'there' : 'them', 'th']) {
      await open(editor, '<div>top </div><div>end</div>', way + word);
      await select(page, text(5, 5));
      for (const text of ['t', 'th', 'the']) await write(keyboard, text);
      await editor.call('execCommand', 'insertunorderedlist');
      await go();
      // The whole word comes in a single step, as a glided one does, so there is no first letter
      // to tell a new word by.
      await write(keyboard, word);
      await keyboard.send('Input.insertText', { text: word });
      // Wants `the` whole behind `top` and the new word somewhere after it. A replaced `the` would
      // leave nothing for the second part to match.
      await expect.poll(() => textOf(editor), { message: way }).toMatch(new RegExp(`^topthe.*${word}`));
    }
});

test('a word goes on, once, though the host locks the note for a moment', async () => {
  const editor = await openClient(browser, 'android');
  const { page } = editor;
  const keyboard = await page.context().newCDPSession(page);
  await open(editor, '<div>top end</div>', 'locked');
  await select(page, text(5, 5));
  for (const text of ['n', 'ni']) await write(keyboard, text);
  // Both calls run in one script, so the page gets no turn of its own between the lock and the
  // release.
  await page.evaluate(`for (const active of [false, true]) VQ.execCommand('active', active)`);
  await write(keyboard, 'nih');
  await commit(keyboard);
  await expect.poll(() => textOf(editor)).toBe('top你end');
  // A lock that lasts takes the keyboard away.
  await editor.call('execCommand', 'active', false);
  await expect.poll(() => page.evaluate('document.activeElement === document.body')).toBe(true);
});

test.each(['130', '120'])(
  'what replaces a selection in code on Android stays whole: Chrome %s',
  async version => {
    // The version is changed only in the user agent, not in the browser that runs, so it tests the
    // ways the editor chooses by what that string says.
    const userAgent = androidPhone.replace('130', version);
    const editor = await EditorPage.open(browser, 'android', { userAgent });
    await editor.initialize();
    const { page } = editor;
    const keyboard = await page.context().newCDPSession(page);
    // The same three letters by single keys, by insertions in two pieces, and by a composed word.
    // Only the first of these pieces may replace the selection; the rest go behind it.
    const byKeys = () => page.keyboard.type('new');
    const byPieces = async () => {
      for (const text of ['ne', 'w']) await keyboard.send('Input.insertText', { text });
    };
    const composed = async () => {
      for (const text of ['n', 'ne', 'new']) await write(keyboard, text);
      await keyboard.send('Input.insertText', { text: 'new' });
    };
    for (const [ways, write] of Object.entries({ byKeys, byPieces, composed })) {
      await open(editor, `<div>top</div>${codeBlock('one', 'two')}<div>end</div>`, ways);
      await page.locator('.cm-line').nth(1).waitFor();
      // As fingers select: the page tells the editor.
      await page.evaluate(() => {
        const code = document.querySelector<HTMLElement>('.cm-content')!;
        code.focus();
        const [first, second] = [...code.querySelectorAll('.cm-line')].map(line => line.firstChild!);
        getSelection()!.setBaseAndExtent(first, 0, second, 0);
      });
      // The editor hears of a DOM selection by an event, later. Until its state has 6 to 10, which
      // is `one` and the line break, the writing could start from an old selection.
      await expect
        .poll(() => page.evaluate(() => (window as any).VQ.getEditor().view.state.selection.toJSON()))
        .toEqual(text(6, 10));
      await write();
      await expect.poll(() => textOf(editor), { message: ways }).toBe('topnewtwoend');
    }
    // Drawn up into the code, from the line, the passage or the item below it.
    for (const [end, below] of [
      [16, '<div>end</div>'],
      [16, bookLine('g', 'end')],
      [18, '<ul><li><div>end</div></li></ul>'],
    ] as const) {
      await open(editor, `<div>top</div>${codeBlock('one', 'two')}${below}`, below);
      await page.locator('.cm-line').nth(1).waitFor();
      await select(page, text(end, 11));
      await composed();
      await expect.poll(() => textOf(editor), { message: below }).toBe('toponetnewend');
    }
    // What follows runs for the older version alone.
    if (version === '130') return;
    // The host reads the note, or opens another, as soon as a word stands.
    await open(editor, `<div>top</div>${codeBlock('one')}`, 'at once');
    await page.locator('.cm-line').first().waitFor();
    await select(page, text(7, 7));
    for (const text of ['n', 'ni']) await write(keyboard, text);
    await page.evaluate(() => {
      const read = () => Object.assign(window, { read: (window as any).VQ.queryCommandValue('content') });
      // The microtask runs right after the listener, before a timer or frame, so what it reads
      // must already have the committed word. With the caret at 7, behind `o`, that gives `o你ne`.
      window.addEventListener('compositionend', () => queueMicrotask(read), { once: true });
    });
    await commit(keyboard);
    await expect.poll(() => page.evaluate(() => (window as any).read)).toContain('o你ne');
  },
);

test('what is composed in code on Android goes where the caret is, whatever changes the code meanwhile', async () => {
  const editor = await EditorPage.open(browser, 'android', { userAgent: androidPhone });
  await editor.initialize();
  const { page } = editor;
  const keyboard = await page.context().newCDPSession(page);
  const run = (...command: unknown[]) => editor.call('execCommand', ...command);
  // The change is spliced into a script as source and dispatched to the editor, so it comes
  // neither from the keyboard nor from a command.
  const other = (change: string) =>
    page.evaluate(`{ const { view } = VQ.getEditor(); view.dispatch(view.state.tr.${change}); }`);
  // Each case begins with `old` composed at the end of `one`, so the code reads `oneold` and
  // `two`. Position 16 is then the end of `two`. Replacing 8 to 10 takes `e` and `o` and leaves
  // `on+ld`. In the case of the code above, `old` itself is untouched, so the composition goes on
  // and `new` takes its place.
  const cases: [name: string, expected: string, ...commands: (() => Promise<unknown>)[]][] = [
    ['undo', 'toponenewtwoend', () => run('undo')],
    ['paste', 'toponeold+newtwoend', () => run('paste', { type: 'plain', value: '+' })],
    ['all deleted', 'topnewend', () => run('selectall'), () => run('delete')],
    ['all selected', 'topnewend', () => run('selectall')],
    ['the caret elsewhere', 'toponeoldtwonewend', () => select(page, text(16, 16))],
    ['the word itself changed', 'topon+ldnewtwoend', () => other("insertText('+', 8, 10)")],
    ['the code above', 'top+onenewtwoend', () => other("insertText('+', 6)")],
    ['locked and opened', 'toponeoldnewtwoend', () => run('active', false), () => run('active', true)],
  ];
  for (const [name, expected, ...commands] of cases) {
    await open(editor, `<div>top</div>${codeBlock('one', 'two')}<div>end</div>`, name);
    await page.locator('.cm-line').nth(1).waitFor();
    await select(page, text(9, 9));
    for (const text of ['o', 'ol', 'old']) await write(keyboard, text);
    // The commands run before `old` is committed, and the steps of `new` follow with no commit
    // between. Whether they replace `old` or follow it depends on whether the change ended the
    // word.
    for (const command of commands) await command();
    for (const text of ['n', 'ne', 'new']) await write(keyboard, text);
    await keyboard.send('Input.insertText', { text: 'new' });
    await expect.poll(() => textOf(editor), { message: name }).toBe(expected);
  }
});

test('Enter in code counts on a slow Android phone, where the next letters come before a frame is drawn', async () => {
  const editor = await EditorPage.open(browser, 'android', { userAgent: androidPhone });
  await editor.initialize();
  const { page } = editor;
  const keyboard = await page.context().newCDPSession(page);
  const composed = async () => {
    for (const text of ['n', 'ne', 'new']) await write(keyboard, text);
    await keyboard.send('Input.insertText', { text: 'new' });
  };
  await page.evaluate(() => {
    const frame = window.requestAnimationFrame.bind(window);
    // Delays each frame by at least 300 ms, so what the editor leaves for a frame isn't done yet
    // when the letters arrive. It lasts for the page, so both ways run under it.
    window.requestAnimationFrame = draw => window.setTimeout(frame, 300, draw);
  });
  const ways = { composed, byKeys: () => page.keyboard.type('new') };
  for (const [way, write] of Object.entries(ways)) {
    await open(editor, `<div>top</div>${codeBlock('one', 'two')}<div>end</div>`, way);
    await page.locator('.cm-line').nth(1).waitFor();
    await select(page, text(9, 9));
    await page.keyboard.press('Enter');
    await write();
    // Leaves the code for a line below it, and the second `new` has to go there.
    await page.keyboard.press('Control+Enter');
    await write();
    // The `s` flag lets the dots match line breaks as well.
    await expect.poll(() => editor.content(), { message: way }).toMatch(/one\nnew\ntwo\s*<.*>new<.*>end</s);
  }
});

test('a word that Android begins in code before the page hears of the tap stands where that was', async () => {
  const editor = await EditorPage.open(browser, 'android', { userAgent: androidPhone, hasTouch: true });
  await editor.initialize();
  const { page } = editor;
  await open(editor, `<div>top</div>${codeBlock('one', 'two')}<div>end</div>`, 'tapped');
  const line = page.locator('.cm-line').nth(1);
  await line.waitFor();
  // Sends the key event of an input method from within the click itself, and notes at once where
  // the editor thinks the caret is. It has to have caught up with the tap by then.
  await page.evaluate(() =>
    addEventListener('click', ({ target }) => {
      target!.dispatchEvent(new KeyboardEvent('keydown', { keyCode: 229, bubbles: true }));
      Object.assign(window, { place: (window as any).VQ.getEditor().view.state.selection.head });
    }),
  );
  const { x, y } = (await line.boundingBox())!;
  // Far to the right of the short line, which puts the caret at its end: `two` runs from 10 to 13.
  await page.touchscreen.tap(x + 200, y + 5);
  await expect.poll(() => page.evaluate('window.place')).toBe(13);
});

// The copy command is given the block's position, 5, while the caret is at 9, behind `one`.
// Whatever comes next must go to the caret and not replace the block as if it were selected.
test('what comes after the app has copied a code block on a phone goes where the writer is, not over the block', async () => {
  const editor = await EditorPage.open(browser, 'android', { userAgent: androidPhone, hasTouch: true });
  await editor.initialize();
  const { page } = editor;
  const keyboard = await page.context().newCDPSession(page);
  const insert = (text: string) => keyboard.send('Input.insertText', { text });
  const composed = async () => {
    for (const text of ['n', 'ne', 'new']) await write(keyboard, text);
    await insert('new');
  };
  // Here the writer moves first, so the word belongs at the end of `two`, unlike in the other
  // three ways.
  const tapped = async () => {
    const { x, y } = (await page.locator('.cm-line').nth(1).boundingBox())!;
    await page.touchscreen.tap(x + 200, y + 5);
    // The code had the focus before.
    await expect.poll(() => page.evaluate('VQ.getEditor().view.state.selection.head')).toBe(13);
    await composed();
  };
  const pasted = () => editor.call('execCommand', 'paste', { type: 'plain', value: 'new' });
  const ways = { composed, dictated: () => insert('new'), pasted, tapped };
  for (const [way, write] of Object.entries(ways)) {
    await open(editor, `<div>top</div>${codeBlock('one', 'two')}<div>end</div>`, way);
    await page.locator('.cm-line').nth(1).waitFor();
    await select(page, text(9, 9));
    await editor.call('execCommand', 'copyCodeBlock', { pos: 5 });
    await write();
    const expected = way === 'tapped' ? 'toponetwonewend' : 'toponenewtwoend';
    await expect.poll(() => textOf(editor), { message: way }).toBe(expected);
  }
});

test.each(['mac', 'android'])(
  'a word that is dictated after an answer stands behind it: %s',
  async client => {
    const editor = await EditorPage.open(browser, client);
    await editor.initialize({ rte: { aiConfig: { helpMeWriteEnabled: true, clientEnabled: true } } });
    const { page } = editor;
    const keyboard = await page.context().newCDPSession(page);
    await open(editor, '<div>top</div><div>end</div>', client);
    await page.getByText('top').click();
    const content = { blockList: [{ safeMessageText: 'one\n\ntwo' }] };
    await editor.call('execCommand', 'aiInsertResult', { content });
    // It is shown as it is recognised, and no key tells of it.
    for (const text of ['n', 'ne']) await composeWord(keyboard, text);
    await keyboard.send('Input.insertText', { text: 'new' });
    await expect.poll(() => textOf(editor)).toBe('toponetwonewend');
  },
);

test.each([
  ['pictures', picture.repeat(2), '**', '你*'],
  ['code and a picture', codeBlock('code') + picture, 'code*', 'code你'],
])('a word is composed in a note that has nothing but %s', async (name, blocks, before, expected) => {
  // The click selects the first picture, and there may be no line of text that could take the
  // letters. The word has to replace that picture and leave the other: `**` becomes `你*`.
  const editor = await openClient(browser, 'web');
  await open(editor, blocks, name);
  await editor.page.locator('#vq-note img').first().click();
  const keyboard = await editor.page.context().newCDPSession(editor.page);
  const key = { type: 'rawKeyDown', windowsVirtualKeyCode: 229, code: 'KeyN' } as const;
  // With Control it only changes what the input method writes.
  await keyboard.send('Input.dispatchKeyEvent', { ...key, modifiers: 2 });
  expect(await textOf(editor)).toBe(before);
  await keyboard.send('Input.dispatchKeyEvent', key);
  await composeWord(keyboard, 'n');
  await commit(keyboard);
  await expect.poll(() => textOf(editor)).toBe(expected);
});

// These keys come as a phone sends them, and the blocks are tried both at the very start of the
// note and below a line.
test('Android’s Enter and Backspace act on selected blocks and lines', async () => {
  const editor = await EditorPage.open(browser, 'android', { userAgent: androidPhone });
  await editor.initialize();
  const { page } = editor;
  const keyboard = await page.context().newCDPSession(page);
  // The key has no name, only code 229. `commands` makes the browser carry out the deletion
  // itself, as a phone's keyboard would ask of it.
  const backspace = { windowsVirtualKeyCode: 229, key: 'Unidentified', commands: ['deleteBackward'] };
  for (const block of [picture, '<hr/>', table]) {
    for (const top of ['', '<div>top</div>']) {
      // Counts opening tags of lines and blocks, including the line inside a table's cell, so only
      // the difference to the count before says anything.
      const lines = async () => (await editor.content()).match(/<(?:div|hr|vq-media|table)/g)!.length;
      const show = async () => {
        await open(editor, `${top}${block}<div>end</div>`, block + top);
        // Without the line on top the block is the first thing in the note, at 0.
        await select(page, { type: 'node', anchor: top ? 5 : 0 });
        return lines();
      };
      const message = top + block;
      const before = await show();
      await page.keyboard.press('Enter');
      // One more line than before also shows that the block is still there, with the new line
      // beside it.
      await expect.poll(lines, { message }).toBe(before + 1);
      await show();
      await keyboard.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...backspace });
      await keyboard.send('Input.dispatchKeyEvent', { type: 'keyUp', ...backspace });
      await expect.poll(() => editor.content(), { message }).not.toMatch(/<(?:hr|vq-media|table)/);
    }
  }
  await open(editor, '<div>one two</div><div>three</div><div>four end</div>', 'lines');
  // From behind `one` at 4 to right before `end` at 22, with the whole line `three` in between.
  // Enter removes all that and parts what is left.
  await select(page, text(4, 22));
  await page.keyboard.press('Enter');
  await expect.poll(() => editor.content()).toMatch(/one<.*>end</);
});

test('Backspaces that follow each other at once on Android leave the text behind the caret whole', async () => {
  const editor = await EditorPage.open(browser, 'android', { userAgent: androidPhone });
  await editor.initialize();
  const keyboard = await editor.page.context().newCDPSession(editor.page);
  const key = { windowsVirtualKeyCode: 229, key: 'Unidentified', commands: ['deleteBackward'] };
  await open(editor, `${table}<ul><li><div>one</div></li><li><div>two</div></li></ul><div>end</div>`, 'held');
  // 22 is the start of `two`: the table takes 0 to 12, and the list, its first item and the
  // opening of the second take the rest. The presses eat what is before it, and `two` must stay
  // whole.
  await select(editor.page, text(22, 22));
  const start = Date.now() / 1000;
  for (let presses = 0; presses < 9; presses++) {
    // One taps at leisure, and the busy phone takes all at once.
    const timestamp = start + presses / 5;
    // The release is sent without waiting for the editor to have dealt with the press.
    await Promise.all([
      keyboard.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key, timestamp }),
      keyboard.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key, timestamp }),
    ]);
  }
  await expect.poll(() => textOf(editor)).toBe('twoend');
});

test('Backspace held down on Android ends at the note’s start, or at a picture it has selected', async () => {
  const editor = await EditorPage.open(browser, 'android', { userAgent: androidPhone });
  await editor.initialize();
  const { page } = editor;
  const keyboard = await page.context().newCDPSession(page);
  const key = { windowsVirtualKeyCode: 229, key: 'Unidentified', commands: ['deleteBackward'] };
  /** The keyboard sends a press for each 50 ms. */
  async function hold(): Promise<void> {
    const start = Date.now() / 1000;
    // Twelve presses for three letters, so nine come when there is nothing left to delete in the
    // line.
    for (let presses = 0; presses < 12; presses++) {
      const timestamp = start + presses / 20;
      await keyboard.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key, timestamp });
      await keyboard.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key, timestamp });
    }
  }
  await open(editor, '<div>one</div>', 'text');
  await select(page, text(4, 4));
  await hold();
  expect(await textOf(editor)).toBe('');
  // The title is in a field above the text, and the surplus presses must not reach it.
  expect(await page.locator('textarea[class*=titleInput]').inputValue()).toBe('Note');
  await open(editor, `<div>top</div>${picture}<div>one</div>`, 'picture');
  await select(page, text(10, 10));
  await hold();
  // The three letters go and the picture stays, though presses go on after it has been selected.
  expect(await textOf(editor)).toBe('top*');
});

test('a pattern that came with its blank leaves what follows where the caret is', async () => {
  const editor = await openClient(browser, 'android');
  const { page } = editor;
  for (const pattern of ['# ', '1. ', '`c` ']) {
    await open(editor, '<div>a</div><div><br/></div><div>end</div>', pattern);
    await select(page, text(4, 4));
    // The pattern and its blank come as one piece, then a further blank and two letters one by
    // one. All of these must follow in order at the caret, which the change to a heading, a list
    // or code could misplace.
    for (const typed of [pattern, ' ', 'x', 'y']) await page.keyboard.insertText(typed);
    await expect.poll(() => editor.content()).toMatch(/ xy<.*>end</);
  }
});

test('several lines come at once from a keyboard’s clipboard', async () => {
  const editor = await openClient(browser, 'android');
  await open(editor, '<div>top</div><div>end</div>', 'lines');
  await select(editor.page, text(4, 4));
  await editor.page.keyboard.insertText(' a\nb\nc');
  // The first line joins the one with the caret, and the others become lines of their own before
  // `end`.
  await expect
    .poll(() => editor.content())
    .toMatch(/>top a<\/div><div[^>]*>b<\/div><div[^>]*>c<\/div><div[^>]*>end</);
});

test('a selection that ends in a table outlasts a format', async () => {
  const editor = await openClient(browser, 'win');
  await open(editor, `<div>top</div>${table}<div>end</div>`, 'format');
  // From behind the `t` of `top` to behind the `c` in the cell. The second command needs the
  // selection the first one left, so two `<i>` show that it still reached both the line and the
  // table.
  await select(editor.page, text(2, 10));
  await editor.call('execCommand', 'bold');
  await editor.call('execCommand', 'italic');
  expect((await editor.content()).match(/<i>/g)).toHaveLength(2);
});

test('a tap just above the last picture puts the caret into the line there', async () => {
  const editor = await openClient(browser, 'android');
  const { page } = editor;
  await open(editor, `<div>top</div><div>line</div>${picture}`, 'gap');
  await page.locator('vq-note img[src^="data:"]').waitFor();
  // The caret starts in `top`, so a tap that moved nothing would leave the character there and not
  // behind `line`.
  await select(page, text(2, 2));
  const { y } = (await page.locator('vq-note > :last-child').boundingBox())!;
  // Two pixels above the picture's box, far to the right, in the gap between the line and the
  // picture.
  await page.touchscreen.tap(340, y - 2);
  await commit(await page.context().newCDPSession(page));
  await expect.poll(() => textOf(editor)).toBe('topline你*');
});

/** The browser's menu, or a phone's own tools, write in place of what stands from one text to another. */
const writeAnew = (page: Page, [first, last]: [string, string], text: string) =>
  page.evaluate(
    ([first, last, text]) => {
      // The walker only goes forward, so `last` has to come after `first`. If both are the same
      // text it is not searched for again, as the walker has already passed it.
      const texts = document.createTreeWalker(document.querySelector('vq-note')!, NodeFilter.SHOW_TEXT);
      const find = (wanted: string) => {
        while (texts.nextNode() && texts.currentNode.nodeValue !== wanted);
        return texts.currentNode as Text;
      };
      const startContainer = find(first);
      const endContainer = last === first ? startContainer : find(last);
      const place = { startContainer, startOffset: 0, endContainer, endOffset: endContainer.length };
      getSelection()!.setBaseAndExtent(startContainer, 0, endContainer, endContainer.length);
      const dataTransfer = new DataTransfer();
      dataTransfer.setData('text/plain', text);
      const inputType = 'insertReplacementText';
      const targetRanges = [new StaticRange(place)];
      const event = { inputType, dataTransfer, targetRanges, bubbles: true, cancelable: true };
      const isLeft = startContainer.parentElement!.dispatchEvent(new InputEvent('beforeinput', event));
      // `dispatchEvent` returns false when a listener has cancelled the event. Only if the editor
      // left it alone does the browser's own insertion follow, as it would with a real event.
      if (isLeft) document.execCommand('insertHTML', false, text);
    },
    [first, last, text] as const,
  );

test.each<[name: string, replaced: [string, string], text: string, expected: RegExp]>([
  ['a word of a link stays in it', ['tea', 'tea'], 'team', /the <a [^>]*>team<\/a>!/],
  ['a sentence that begins with a link is none', ['tea', ' is good'], 'We like it', /the\sWe like it!</],
])('what is corrected, with the caret behind it: %s', async (name, replaced, text, expected) => {
  const editor = await openClient(browser, 'win');
  const { page } = editor;
  await open(editor, `<div>the <a ${address}>tea</a> is good</div>`, name);
  await writeAnew(page, replaced, text);
  // Shows where the caret is and which format it has: the `!` has to come behind the new text and
  // outside the link.
  await page.keyboard.type('!');
  expect(await editor.content()).toMatch(expected);
});

test('a Mac corrects a word in the middle of a link as its blank comes, and one writes on behind that', async () => {
  const editor = await openClient(browser, 'mac');
  const { page } = editor;
  await open(editor, `<div><a ${address}>a cup of tehnow</a></div>`, 'blank');
  await page.getByText('a cup').click();
  await page.evaluate(() => {
    const text = getSelection()!.focusNode!;
    // 12 is the offset in the text behind `a cup of teh`, so the blank goes right before `now`.
    getSelection()!.collapse(text, 12);
    document.execCommand('insertText', false, ' ');
    // Offsets 9 to 12 are `teh`. The correction comes in the same script as the blank, before the
    // page gets another turn, and the caret must stay behind the blank.
    const targetRanges = [
      new StaticRange({ startContainer: text, startOffset: 9, endContainer: text, endOffset: 12 }),
    ];
    const event = { inputType: 'insertReplacementText', data: 'tea', targetRanges, bubbles: true };
    text.parentElement!.dispatchEvent(new InputEvent('beforeinput', event));
  });
  await page.keyboard.type('right');
  await expect.poll(() => textOf(editor)).toBe('acupoftearightnow');
});

test('a link’s last word that Android’s keyboard corrects stays in the link', async () => {
  const editor = await openClient(browser, 'android');
  await open(editor, `<div>the <a ${address}>old repotr</a> now</div>`, 'corrected');
  // The caret is inside the word, behind `rep`, while the composition takes up the whole word.
  await select(editor.page, text(12, 12));
  const keyboard = await editor.page.context().newCDPSession(editor.page);
  // In the text `the old repotr now` the word covers offsets 8 to 14, up to the link's last
  // letter. Both the new word and the text behind it must keep to their side of the link's end.
  const word = { selectionStart: 6, selectionEnd: 6, replacementStart: 8, replacementEnd: 14 };
  await keyboard.send('Input.imeSetComposition', { text: 'report', ...word });
  await keyboard.send('Input.insertText', { text: 'report' });
  await expect.poll(() => editor.content()).toMatch(/the <a [^>]*>old report<\/a> now</);
});
