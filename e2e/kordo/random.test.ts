/*
 * Drives the editor with 150 pseudo-random steps per seed: typing, keys, commands and clicks. No
 * step may raise an error in the page, and afterwards the document must fit its schema and keep
 * its text when its saved markup is opened again. All choices come from one number sequence, so a
 * seed repeats the same steps and a failure can be replayed.
 */
import type { Browser } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { EditorPage, launch } from './editorPage.ts';

let browser: Browser;

beforeAll(async () => {
  browser = await launch();
});
afterAll(() => browser.close());

const note =
  `<vq-note><h1>Heading</h1><div>Some <b>bold</b> text with a <a href="http://a.test/">link</a></div>
<ul><li><div>One</div></li><li><div>Two</div></li><ul><li><div>Nested</div></li></ul></ul>
<div><vq-todo checked="false"/>Task</div><div style="--vq-codeblock:true;"><div>code</div></div>
<div style="--vq-callout:true;"><div>Callout</div></div><div style="--vq-blockquote:true;"><div>Quote</div></div>
<hr/><div>Last 中文 line</div></vq-note>`.replaceAll('\n', '');

const typed = ['word ', '中文', '- ', '# ', '1. ', '[] ', '> ', '/', '`x` ', '**b** ', '@', '``` '];
const keys = [
  ...['Enter', 'Enter', 'Backspace', 'Backspace', 'Delete', 'Tab', 'Shift+Tab', 'Shift+Enter', 'Escape'],
  ...['ArrowUp', 'ArrowDown', 'ArrowLeft', 'Shift+ArrowRight', 'Shift+ArrowDown', 'Shift+ArrowUp'],
  ...['Home', 'End', 'Control+z', 'Control+y', 'Control+a'],
];
const commands: [name: string, value?: string][] = [
  ...['bold', 'code', 'insertunorderedlist', 'insertorderedlist', 'inserttodolist', 'indent', 'outdent'],
  ...['justifycenter', 'callout', 'blockquote', 'codeblock', 'inserthorizontalrule', 'removeformat'],
  ...['undo', 'redo'],
].map(name => [name]);
commands.push(['heading', 'h1'], ['heading', 'p'], ['forecolor', '#FF0000'], ['fontsize', '24']);

const textOf = (markup: string) => markup.replace(/<[^>]*>/g, '');

test.each([2, 7, 11, 19])('whatever is done to a note, it stays whole: %i', async seed => {
  let state = seed;
  const below = (limit: number) => {
    // For seed 2 the first state is 59559187, about 0.028 of 2 ** 31, so below(3) gives 0 and the
    // client is "mac". Large products are rounded, but alike on each run.
    state = (state * 1103515245 + 12345) % 2 ** 31;
    return Math.floor((state / 2 ** 31) * limit);
  };
  const one = <T>(list: readonly T[]): T => list[below(list.length)];

  // This takes the first draw; an added draw or a changed list gives each seed other steps.
  const editor = await EditorPage.open(browser, one(['mac', 'win', 'android']));
  const { page } = editor;
  const done: string[] = [];
  const problems: string[] = [];
  page.on('pageerror', error => problems.push(`${error.message} after ${done.slice(-8).join(', ')}`));
  await editor.initialize();
  await editor.setup(note);
  await page.locator('#vq-note .p').first().click();
  for (let i = 0; i < 150; i++) {
    // Of ten draws, three type, four press keys, two run commands and one clicks.
    const action = below(10);
    if (action < 3) {
      done.push(one(typed));
      await page.keyboard.type(done.at(-1)!);
    } else if (action < 7) {
      done.push(one(keys));
      await page.keyboard.press(done.at(-1)!);
    } else if (action < 9) {
      const command = one(commands);
      done.push(command.join(' '));
      await editor.call('execCommand', ...command);
    } else {
      const [x, y] = [150 + below(500), 60 + below(500)];
      done.push(`${x}, ${y}`);
      await page.mouse.click(x, y);
    }
  }
  expect(problems).toEqual([]);
  // check throws when the document breaks its schema, which fails the test.
  await page.evaluate(() => (window as any).VQ.getEditor().view.state.doc.check());
  const saved = await editor.content();
  // The new guid makes it another note. Tags are left out of the comparison, so markup may be
  // written differently but text may not be lost.
  await editor.setup(saved, { guid: 'again' });
  expect(textOf(await editor.content())).toBe(textOf(saved));
});
