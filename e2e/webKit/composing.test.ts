/** Words that an input method composes in Safari's engine, which deletes and writes in an order of its own. */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WebKitWindow } from '../../scripts/webKit.mjs';
import { builtPage } from '../browser.ts';

let browser: WebKitWindow;
beforeAll(async () => {
  browser = await WebKitWindow.open();
});
afterAll(() => browser?.close());

type Host = { VQ: Record<string, (...args: unknown[]) => string>; sent: string[]; uncaught: string[] };

/**
 * Keeps what stands between the note's tags and turns no-break spaces into plain ones, so
 * expectations can be written as they read. While there is no value the result is undefined, which
 * a poll simply tries again.
 */
const saved = () =>
  browser.run(() =>
    JSON.parse((window as unknown as Host).VQ.queryCommandValue('content'))
      .value?.replace(/^.*?<vq-note[^>]*>|<\/vq-note>$/g, '')
      .replaceAll('\u00a0', ' '),
  );

/**
 * The result is dropped inside the page, so it needn't be carried across to the test.
 */
const exec = (...call: [name: string, value?: string]) =>
  browser.run(given => void (window as unknown as Host).VQ.execCommand(...given), call);

/** Opens the line with its selection between the bars. */
async function show(line: string): Promise<void> {
  await browser.goto(builtPage('dravo-mac'));
  await browser.run(vqml => {
    const sent: string[] = [];
    const uncaught: string[] = [];
    addEventListener('error', ({ message, error }) => uncaught.push(`${message}\n${error?.stack ?? ''}`));
    // The host's object has to exist before setup, because the editor reports through it that the
    // content is loaded, and the next step waits for that.
    Object.assign(window, {
      sent,
      uncaught,
      noteEditor: { handlePageEvent: (name: string) => sent.push(name) },
    });
    (window as unknown as Host).VQ.setup({ env: { client: 'mac' }, rte: { locale: 'en', vqml } });
  }, `<vq-note>${line}</vq-note>`);
  const isLoaded = () => browser.run(() => (window as unknown as Host).sent.includes('contentLoaded'));
  await expect.poll(isLoaded).toBe(true);
  await browser.run(() => {
    const field = document.querySelector('vq-note') as HTMLElement;
    // Each bar is removed before the next is looked for, so offsets fit the text without bars: in
    // "|ab|" the first is found at 0, and the second in "ab|" at 2.
    const points: [Node, number][] = [];
    const texts = document.createTreeWalker(field, NodeFilter.SHOW_TEXT);
    while (texts.nextNode()) {
      const text = texts.currentNode as Text;
      for (let at = text.data.indexOf('|'); at >= 0; at = text.data.indexOf('|')) {
        text.deleteData(at, 1);
        points.push([text, at]);
      }
    }
    field.focus();
    // With one bar the end equals the start, which makes a caret. Focus comes first because it can
    // move the selection.
    const [start, end = start] = points;
    getSelection()!.setBaseAndExtent(...start, ...end);
  });
}

/**
 * The keys open the input of a code point, 4f60 is that of 你, and Enter commits it. Until then the
 * digits stand in the note as composed text.
 */
const word = ['Control+Shift+u', '"4f60"', 'Enter'];
const givenUp = ['Control+Shift+u', '"4f"', 'Escape'];
const red = (text: string) => `<span style="color: rgb(200, 0, 0);">${text}</span>`;

test.each([
  ['<div>|ab|</div>', '<div>你</div>'],
  // Behind a list that ends the note a line comes a moment later.
  ['<ul><li><div>|ab|</div></li></ul><div>c</div>', '<ul><li><div>你</div></li></ul><div>c</div>'],
  ['<div>ab|</div>', '<div>ab你</div>'],
  [`<div>a ${red('|bc|')}</div>`, `<div>a ${red('你')}</div>`],
  ['<div>|ab</div><hr/><div>cd|</div>', '<div>你</div>'],
  [`<div>${red('|bc|')}</div>`, `<div>${red('你')}</div>`],
])(
  'in %s a word is composed, after one that was given up too, and taken back at once',
  async (line, expected) => {
    await show(line);
    const before = await saved();
    await browser.press(...word);
    await expect.poll(saved).toBe(expected);
    // One step back must restore the line exactly, though composing touched it several times.
    await exec('undo');
    expect(await saved()).toBe(before);

    await show(line);
    await browser.press(...givenUp);
    // After Escape neither an empty span nor a zero-width space nor the digits may be left in the
    // note.
    expect(await saved()).not.toMatch(/<span><|\u200b|4f/);
    await browser.press(...word);
    await expect.poll(saved).toBe(expected);
  },
);

test.each([
  ['task', '<div><vq-todo checked="true"/>ab|</div>', '<div><vq-todo checked="true" />你</div>'],
  ['cell', '<table><tr><td><div>ab|</div></td></tr></table><div>c</div>', '<div>你</div></td>'],
])('a %s whose whole text gives way to a composed word stays as it was', async (_, line, expected) => {
  await show(line);
  const before = await saved();
  // The selection runs from the caret to the beginning of the line, so the whole text is replaced
  // while the checkbox or the cell around it has to survive.
  await browser.press('Shift+Home', ...word);
  await expect.poll(saved).toContain(expected);
  await exec('undo');
  expect(await saved()).toBe(before);
});

test('what is left of a word that undo has taken back leaves the letters behind it, and so do further steps', async () => {
  await show('<div>ab| cd</div>');
  await browser.press('Control+Shift+u', '"4f"');
  // Undo comes while the word is open. The remaining digits and Enter still complete 你, and it
  // must not swallow the " cd" behind it.
  await exec('undo');
  await browser.press('"60"', 'Enter');
  await expect.poll(saved).toBe('<div>ab你 cd</div>');
  for (const [step, text] of Object.entries({ undo: 'ab cd', redo: 'ab你 cd' })) {
    await exec(step);
    expect(await saved()).toBe(`<div>${text}</div>`);
  }
});

test('a Korean syllable, which an iPhone writes anew for each of its letters, is taken back at once', async () => {
  await show('<div>ab|</div>');
  await browser.run(() => {
    // The first letter is only inserted. For 하 and 한 the previous form is deleted first, which
    // makes three insertions and two deletions that a single undo has to take back together.
    for (const written of 'ㅎ하한') {
      if (written !== 'ㅎ') document.execCommand('delete');
      document.execCommand('insertText', false, written);
    }
  });
  expect(await saved()).toBe('<div>ab한</div>');
  await exec('undo');
  expect(await saved()).toBe('<div>ab</div>');
});

test('a word that is composed right after some were linked stands behind them', async () => {
  await show('<div>|ab|</div>');
  await exec('createlink', 'https://a.example/');
  await browser.press(...word);
  await expect.poll(saved).toBe('<div><a href="https://a.example/">ab</a>你</div>');
});

test('what is written over a linked word is no link from its first letter on', async () => {
  await show('<div>a |<a href="https://a.example/">bc</a></div>');
  // The selection covers the whole link, so its element has to go with the first letter, not once
  // typing has ended.
  await browser.press('Shift+End', '"xyz"');
  await expect.poll(saved).toBe('<div>a xyz</div>');
});

test('after Enter behind the bold word that begins an item one writes in the next item', async () => {
  await show('<ul><li><div><b>ab|</b> cd</div></li></ul><div>e</div>');
  await browser.press('Enter', '"x"');
  await expect.poll(saved).toContain('</li><li><div>x cd</div></li>');
});

test('what a phone’s tools write in place of selected lines stands there', async () => {
  await show('<div>o|ne</div><div>tw|o</div>');
  await browser.run(() => {
    const event = new InputEvent('beforeinput', {
      inputType: 'insertReplacementText',
      bubbles: true,
      cancelable: true,
    });
    // The event's own dataTransfer is read-only, so a stand-alone property covers it and gives the
    // same text for every type asked. "o" before the selection and "o" behind it remain: "o better
    // o".
    Object.defineProperty(event, 'dataTransfer', { value: { getData: () => ' better ' } });
    document.querySelector('vq-note')!.dispatchEvent(event);
  });
  await expect.poll(saved).toBe('<div>o better o</div>');
});
