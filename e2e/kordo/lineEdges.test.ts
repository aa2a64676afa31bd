import { afterAll, expect, test } from 'vitest';
import { EditorPage, launch } from './editorPage.ts';
import { codeBlock } from './kordoBlocks.ts';

const browser = await launch();
afterAll(() => browser.close());

const lines = {
  paragraph: '<div>two</div>',
  heading: '<h2>two</h2>',
  item: '<ul><li><div>two</div></li></ul>',
  quote: '<div style="--vq-blockquote:true;"><div>two</div></div>',
  cell: '<table><tr><td><div>two</div></td></tr></table>',
};

test.each(['win', 'android'])('the left arrow leaves the start of every kind of line on %s', async client => {
  const editor = await EditorPage.open(browser, client);
  const { keyboard } = editor.page;
  await editor.initialize();
  for (const [kind, line] of Object.entries(lines)) {
    await editor.setup(`<vq-note><div>one</div>${line}<div>end</div></vq-note>`, {
      guid: kind,
      editable: true,
    });
    await editor.page.getByText('two').click();
    for (const key of ['Home', 'ArrowRight', 'ArrowLeft', 'ArrowLeft', 'ArrowLeft', '1'])
      await keyboard.press(key);
    expect(await editor.content(), kind).toContain('>on1e<');
    if (kind === 'cell') continue;
    await editor.page.getByText('two').click();
    for (const key of ['Home', 'Shift+ArrowLeft', 'Shift+ArrowLeft', '2']) await keyboard.press(key);
    expect(await editor.content(), kind).toContain('on12two');
  }
});

const box = '<vq-todo checked="false"/>';
const date = '<span style="--vq-timestamp:1700000000000;--vq-type:date;">day</span>';
const code = codeBlock('code');
const table = '<table><tr><td><div>cell</div></td></tr></table>';

/** Beside the first line's text, between the lines, beside the last one's; the keys; the text after an X. */
const ways: [after: string, between: string, before: string, from: string, keys: string, text: RegExp][] = [
  [box, '', '', 'one', 'End ArrowRight', /^oneXtwo$/],
  [date, '', '', 'one', 'End ArrowRight', /\dXtwo$/],
  [box, '', '', 'one', 'End Control+ArrowRight ArrowRight', /^onetXwo$/],
  [box, '', '', 'one', 'End Shift+ArrowRight Shift+ArrowRight', /^oneXwo$/],
  ['', '', box, 'two', 'Home Control+ArrowLeft ArrowLeft', /^onXetwo$/],
  ['', '<hr/>', '', 'one', 'End Shift+ArrowRight Shift+ArrowRight', /^oneXwo$/],
  ['', table, '', 'one', 'End Shift+ArrowRight', /^oneXtwo$/],
  ['', table, '', 'one', 'End Shift+ArrowRight Shift+ArrowLeft', /^oneXcelltwo$/],
  ['', table, '', 'two', 'Home Shift+ArrowLeft Shift+ArrowRight', /^onecellXtwo$/],
  ['', code, '', 'one', 'End Shift+ArrowRight Shift+ArrowRight', /^oneXwo$/],
  ['', code, '', 'one', 'End Shift+ArrowDown', /^oneXtwo$/],
  ['', code, '', 'two', 'Home Shift+ArrowUp', /^oneXtwo$/],
];

test.each(['win', 'android'])('no check box, date or block holds the arrow keys up: %s', async client => {
  const editor = await EditorPage.open(browser, client);
  await editor.initialize();
  for (const [index, [after, between, before, from, keys, text]] of ways.entries()) {
    const note = `<vq-note><div>one${after}</div>${between}<div>${before}two</div></vq-note>`;
    await editor.setup(note, { guid: `way${index}`, editable: true });
    await editor.page.locator('vq-note .p', { hasText: from }).click();
    for (const key of keys.split(' ')) {
      await editor.page.keyboard.press(key);
      // The editor learns of a caret that the web view has moved by an event.
      await editor.page.evaluate(() => new Promise(done => requestAnimationFrame(() => setTimeout(done))));
    }
    await editor.page.keyboard.press('X');
    expect((await editor.content()).replace(/<[^>]*>/g, '').trim(), `${index}: ${keys}`).toMatch(text);
  }
});
