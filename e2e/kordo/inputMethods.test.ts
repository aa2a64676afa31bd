import type { CDPSession, Page } from 'playwright';
import { afterAll, expect, test } from 'vitest';
import { type EditorPage, launch } from './editorPage.ts';
import { bookLine, codeBlock, formula, thoughtLine } from './kordoBlocks.ts';
import { media, openClient, resources } from './kordoMedia.ts';

const browser = await launch();
afterAll(() => browser.close());

const table = '<table><tr><td><div>cell</div></td></tr></table>';
const date = '<span style="--vq-timestamp:1700000000000;--vq-type:date;">day</span>';
const picture = media('picture');

const open = (editor: EditorPage, blocks: string, guid: string) =>
  editor.setup(`<vq-note>${blocks}</vq-note>`, { guid, editable: true, resources: [resources.picture] });

const select = (page: Page, selection: object) =>
  page.evaluate(selection => {
    const { view } = (window as any).VQ.getEditor();
    const Selection = Object.getPrototypeOf(view.state.selection.constructor);
    view.focus();
    view.dispatch(view.state.tr.setSelection(Selection.fromJSON(view.state.doc, selection)));
  }, selection);

/** The saved text, with a sign for each picture or formula. */
const textOf = async (editor: EditorPage) =>
  (await editor.content()).replace(/<(?:img|vq-media)\b/g, '*<').replace(/<[^>]*>|\s/g, '');

const commit = (keyboard: CDPSession) => keyboard.send('Input.insertText', { text: '你' });

async function compose(keyboard: CDPSession): Promise<void> {
  await keyboard.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', windowsVirtualKeyCode: 229 });
  for (const text of ['n', 'ni'])
    await keyboard.send('Input.imeSetComposition', {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    });
  await commit(keyboard);
}

const text = (anchor: number, head: number) => ({ type: 'text', anchor, head });
const block = { type: 'node', anchor: 5 };

const selections: [name: string, between: string, selection: object, expected: string][] = [
  ['whole lines', '<div>a</div><div>b</div>', text(6, 10), 'top你end'],
  ['two formats', '<div><b>a</b>bc</div>', text(6, 8), 'top你cend'],
  ['a date', `<div>a${date}b</div>`, text(7, 8), 'topa你bend'],
  ['a link', '<div>a<a href="https://a.test/">b</a>c</div>', text(7, 8), 'topa你cend'],
  ['a picture', picture, block, 'top你end'],
  ['a formula', formula('x'), block, 'top你end'],
  ['into a table', table, text(2, 10), 't你end'],
  ['out of a table', table, text(10, 19), 'top你nd'],
  ['into code', codeBlock('code'), text(2, 8), 't你deend'],
  ['passages of a book', bookLine('g', 'a') + thoughtLine('g', 'b'), text(1, 10), '你end'],
];

test.each(['win', 'android'])('text that comes without a key replaces selected blocks: %s', async client => {
  const editor = await openClient(browser, client);
  const keyboard = await editor.page.context().newCDPSession(editor.page);
  for (const [name, between, selection, expected] of selections) {
    for (const write of [compose, commit]) {
      await open(editor, `<div>top</div>${between}<div>end</div>`, name + write.name);
      await select(editor.page, selection);
      await write(keyboard);
      await expect.poll(() => textOf(editor), { message: `${write.name}: ${name}` }).toBe(expected);
    }
  }
});

test('a selection that ends in a table outlasts a format', async () => {
  const editor = await openClient(browser, 'win');
  await open(editor, `<div>top</div>${table}<div>end</div>`, 'format');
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
  await select(page, text(2, 2));
  const { y } = (await page.locator('vq-note > :last-child').boundingBox())!;
  await page.touchscreen.tap(340, y - 2);
  await commit(await page.context().newCDPSession(page));
  await expect.poll(() => textOf(editor)).toBe('topline你*');
});
