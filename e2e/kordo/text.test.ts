/*
 * Drives a real note editor in a browser page and checks how keys, compositions, browser
 * extensions and commands change its text. Most tests follow one path: markup with a "|" for the
 * caret is loaded, input is sent, and the resulting document is written out as a short string to
 * compare. One browser and one editor page are shared, so each test loads its own note first and
 * the tests cannot run side by side. Only the letter case tests open further pages, because those
 * need their own locale.
 */
import type { Browser } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { composeWord } from '../browser.ts';
import { EditorPage, launch } from './editorPage.ts';

let browser: Browser;
let editor: EditorPage;

beforeAll(async () => {
  browser = await launch();
  editor = await EditorPage.open(browser, 'web');
  await editor.initialize();
});
afterAll(() => browser.close());

/** Opens a note with the caret at the "|" in its text. */
async function open(markup: string): Promise<void> {
  await editor.setup(`<vq-note>${markup}</vq-note>`, { editable: true });
  await editor.page.evaluate(() => {
    const { view } = (window as any).VQ.getEditor();
    const { tr, doc, selection } = view.state;
    let caret = 0;
    // The position of a text node plus the index of the bar in it is the bar's document position.
    // Without a bar, caret stays 0, nothing is deleted and the selection goes to the first place
    // that can hold one.
    doc.descendants((node: any, pos: number) => {
      if (node.text?.includes('|')) caret = pos + node.text.indexOf('|');
    });
    if (caret) tr.delete(caret, caret + 1);
    tr.setSelection(selection.constructor.near(tr.doc.resolve(caret)));
    // Kept out of the history, so that an undo in a test cannot bring the bar back.
    view.dispatch(tr.setMeta('addToHistory', false));
    view.focus();
  });
}

/** Some rules take a key only once in 100 ms: each is pressed when the page's clock is past that. */
async function press(keys: string): Promise<void> {
  const { page } = editor;
  for (const key of keys.split(' ')) {
    const now = await page.evaluate(() => performance.now());
    // Enter and Backspace wait 100 ms before they are pressed, so in "Enter Enter" the second
    // comes late enough to count. Other keys wait only until the clock has moved on.
    await page.waitForFunction(
      then => performance.now() > then,
      now + (/Enter|Backspace/.test(key) ? 100 : 0),
    );
    // The editor learns of a moved caret by an event that may come after the next key.
    await page.evaluate(() => document.dispatchEvent(new Event('selectionchange')));
    await page.keyboard.press(key);
  }
}

/** The note as text, with the caret: `p(ab|) ul(li(p(c)))`. */
const shape = (): Promise<string> =>
  editor.page.evaluate(() => {
    const { doc, selection } = (window as any).VQ.getEditor().view.state;
    const write = (node: any, pos: number): string => {
      // Only the head of the selection is shown, so a range looks like a caret at its moving end.
      // For p(ab) at position 0 the size is 4, and heads 1 to 3 give the offsets 0 to 2.
      const caret = node.isTextblock && selection.head > pos && selection.head < pos + node.nodeSize;
      let inner = '';
      let at = pos + 1;
      node.forEach((child: any) => {
        const own = child.isText ? child.text : write(child, at);
        inner += (inner && !node.isTextblock ? ' ' : '') + own;
        at += child.nodeSize;
      });
      const offset = selection.head - pos - 1;
      const text = caret && !inner.includes('(') ? `${inner.slice(0, offset)}|${inner.slice(offset)}` : inner;
      const { checked, indent } = node.attrs;
      const mark = checked ? '+' : indent ? `>${indent}` : '';
      return `${node.type.name}${mark}${node.isLeaf ? '' : `(${text})`}`;
    };
    // The document has no opening token of its own: starting at -1 puts its first child at 0. The
    // slice takes off the enclosing "doc(" and ")".
    return write(doc, -1).slice(4, -1);
  });

const ul = (...items: string[]) => `<ul>${items.map(item => `<li><div>${item}</div></li>`).join('')}</ul>`;
const quote = (...lines: string[]) =>
  `<div style="--vq-blockquote:true;">${lines.map(line => `<div>${line}</div>`).join('')}</div>`;

// A nested list stands beside the item above it, not inside. Leaving it takes one Enter more than
// leaving an outer list: after "Tab", three lead to a paragraph, where two do at the outer level.
test.each([
  [ul('a|b'), 'Enter', 'ul(li(p(a)) li(p(|b)))'],
  [ul('a|'), 'Enter Enter', 'ul(li(p(a))) p(|)'],
  [ul('a', 'b|'), 'Tab', 'ul(li(p(a)) ul(li(p(b|))))'],
  [ul('a', 'b|'), 'Tab Enter Enter Enter', 'ul(li(p(a)) ul(li(p(b)))) p(|)'],
  [ul('a', '|b'), 'Tab Shift+Tab', 'ul(li(p(a)) li(p(|b)))'],
  [ul('a', '|b'), 'Backspace Backspace', 'ul(li(p(a|b)))'],
  [`${ul('a|')}<div>b</div>`, 'Delete', 'ul(li(p(a|b)))'],
  [`<div>a|</div>${ul('b', 'c')}`, 'Delete', 'p(a|b) ul(li(p(c)))'],
  [`${quote('a', 'b|')}<div>c</div>`, 'Enter Enter', 'blockquote(p(a) p(b)) p(|) p(c)'],
  [`${quote('a')}<div>|b</div>`, 'Backspace', 'blockquote(p(a|b))'],
  ['<h2>a|b</h2>', 'Enter', 'h(a) h(|b)'],
  ['<h2>ab|</h2>', 'Enter', 'h(ab) p(|)'],
  ['<div>a</div><div><br/></div><h2>|b</h2>', 'Backspace', 'p(a) h(|b)'],
  ['<div>|</div>', '1 . Space a Enter b', 'ol(li(p(a)) li(p(b|)))'],
  ['<div>|</div>', '[ ] Space a Enter Enter', 'todolist(li(p(a))) p(|)'],
])('%s: %s', async (markup, keys, expected) => {
  await open(markup);
  await press(keys);
  expect(await shape()).toBe(expected);
});

test.each([
  ['<div>|</div>', 'p(你好|)'],
  [ul('a|b'), 'ul(li(p(a你好|b)))'],
  [quote('|a'), 'blockquote(p(你好|a))'],
  ['<h1>a|</h1>', 'h(a你好|)'],
])('%s takes a composition as one step', async (markup, expected) => {
  await open(markup);
  const before = await shape();
  const input = await editor.page.context().newCDPSession(editor.page);
  for (const text of ['n', 'ni', 'nih', 'nihao']) await composeWord(input, text);
  await input.send('Input.insertText', { text: '你好' });
  await expect.poll(shape).toBe(expected);
  // A single undo must restore both text and caret. Were a stage such as "nih" recorded as its own
  // step, the note would stop there.
  await editor.call('execCommand', 'undo');
  await expect.poll(shape).toBe(before);
});

test('a word goes where the last key has led, also before the note hears of that', async () => {
  await open('<div>a|b</div><div>cd</div>');
  await editor.page.keyboard.press('Shift+ArrowDown');
  const selected = () =>
    editor.page.evaluate(() => !(window as any).VQ.getEditor().view.state.selection.empty);
  await expect.poll(selected).toBe(true);
  // Swallows the next selectionchange at the window, before listeners on the document get it, so
  // the editor still holds the old range when the composition starts. The press helper would not
  // do here: the event it dispatches before the key would use up this one-time listener.
  await editor.page.evaluate(() =>
    addEventListener('selectionchange', event => event.stopPropagation(), { capture: true, once: true }),
  );
  await editor.page.keyboard.press('ArrowRight');
  const input = await editor.page.context().newCDPSession(editor.page);
  // Browsers report key code 229 for a key that an input method is handling.
  await input.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', windowsVirtualKeyCode: 229 });
  await composeWord(input, 'n');
  await input.send('Input.insertText', { text: '你' });
  await expect.poll(shape).toBe('p(ab) p(c你|d)');
});

test('a heading folds, stays folded in the host, and is saved whole', async () => {
  await open('<h1>One</h1><div>hidden</div><h1>Two</h1>');
  const { page } = editor;
  await page.getByText('One').hover();
  await page.locator('.heading-arrow').first().click();
  expect(await page.getByText('hidden').isVisible()).toBe(false);
  expect(await editor.notifications('headingStateChanged')).toHaveLength(1);
  const { folded } = JSON.parse(await editor.call('queryCommandValue', 'headingState'));
  const content = await editor.content();
  expect(content).toContain('hidden');

  // The folded state is handed back by the host beside the content, under another guid.
  await editor.setup(content, { headingConfig: { folded }, guid: 'n2' });
  expect(await page.getByText('hidden').isVisible()).toBe(false);
});

test.each([
  ['a line', '<div>a|b<b>c</b></div>'],
  ['a heading', '<h2>a|b<b>c</b></h2>'],
  ['an item', '<ul><li><div>a|b<b>c</b></div></li></ul>'],
  ['a cell', '<table><tr><td><div>a|b<b>c</b></div></td></tr></table>'],
])('several lines that an extension of the browser writes into %s part it', async (_, markup) => {
  await open(markup);
  await editor.page.evaluate(() => document.execCommand('insertText', false, 'X\nY'));
  await editor.page.keyboard.type('!');
  const saved = await editor.content();
  expect(saved).toMatch(/>aX<.*>Y!b<b>c<\/b></);
  // Both halves of a parted line must not carry the same other-props value. Where the saved note
  // has none, the two differing fallback words let the check pass.
  const [first, second] = saved.match(/(?<=other-props:)[^;]+/g) ?? ['one', 'other'];
  expect(first).not.toBe(second);
});

test('a word that an extension corrects leaves the lines that one has selected', async () => {
  await open('<div>|a teh</div><div>b</div>');
  await press('Shift+ArrowDown Shift+End');
  const selected = () =>
    editor.page.evaluate(() => {
      const { $from, $to } = (window as any).VQ.getEditor().view.state.selection;
      return !$from.sameParent($to);
    });
  await expect.poll(selected).toBe(true);
  await editor.page.getByText('a teh').evaluate(line => {
    const texts = document.createTreeWalker(line, NodeFilter.SHOW_TEXT);
    const text = texts.nextNode()!;
    // Selects "teh", offsets 2 to 5 of "a teh", and replaces it in the same task, before the
    // browser can report the new selection. If the editor went by its own range, line b would be
    // lost too.
    getSelection()!.setBaseAndExtent(text, 2, text, 5);
    document.execCommand('insertText', false, 'the');
  });
  await expect.poll(shape).toBe('p(a the|) p(b)');
});

// A lone break parts paragraphs in the first row, but beside a double break it stays a newline
// within one. The shape leaves out formats, so the bold X shows as plain text.
test.each([
  ['<div>a|</div>', 'X<br>Y', 'p(aX) p(Y|)'],
  ['<div>a|</div>', 'X<br><br>Y<br>Z', 'p(aX) p(Y\nZ|)'],
  ['<h2>a|</h2>', '<div>X</div><div>Y</div>', 'h(aX) p(Y|)'],
  ['<h2>|a</h2>', '<b>X</b>Y', 'p(XY|) h(a)'],
  ['<div>a|b</div>', '<ul><li>X</li><li>Y</li></ul>', 'p(a) ul(li(p(X)) li(p(Y|))) p(b)'],
  ['<div>|</div>', '<p>X</p><p>Y</p>', 'p(X\nY|)'],
])('what an extension writes into %s with formats comes whole: %s', async (markup, written, expected) => {
  await open(markup);
  await editor.page.evaluate(html => document.execCommand('insertHTML', false, html), written);
  await expect.poll(shape).toBe(expected);
});

// Each command works on the result of the one before, so the order counts: Greek capitals drop the
// accent, and "ΕΛΑ" could not give "Έλα" back. In Turkish, i pairs with İ and ı with I.
test.each([
  ['tr', 'ilk IŞIK', { uppercase: 'İLK IŞIK', lowercase: 'ilk ışık', capitalize: 'İlk Işık' }],
  ['el', 'έλα ΩΣ', { capitalize: 'Έλα Ως', uppercase: 'ΕΛΑ ΩΣ' }],
])('words get the letter cases of their writer’s language: %s', async (locale, words, cases) => {
  const own = await EditorPage.open(browser, 'web', { locale });
  await own.initialize();
  await own.setup(`<vq-note><div>${words}</div></vq-note>`);
  for (const [command, text] of Object.entries(cases)) {
    await own.page.locator('#vq-note .p').click();
    await own.page.keyboard.press('Control+a');
    await own.call('execCommand', command);
    expect(await own.content()).toContain(`>${text}<`);
  }
  await own.page.close();
});
