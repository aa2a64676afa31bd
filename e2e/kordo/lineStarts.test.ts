/*
 * Checks that the left arrow goes from the start of a line to the end of the one before, whether
 * that line is a paragraph, heading, list item, quote or table cell.
 */
import { afterAll, expect, test } from 'vitest';
import { EditorPage, launch } from './editorPage.ts';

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
    // The fourth key crosses into “one” and the fifth passes its e, so the 1 gives “on1e”.
    for (const key of ['Home', 'ArrowRight', 'ArrowLeft', 'ArrowLeft', 'ArrowLeft', '1'])
      await keyboard.press(key);
    expect(await editor.content(), kind).toContain('>on1e<');
    if (kind === 'cell') continue;
    await editor.page.getByText('two').click();
    // Here the border and the e are selected, and the 2 replaces both: “on12two”. Table cells are
    // left out above.
    for (const key of ['Home', 'Shift+ArrowLeft', 'Shift+ArrowLeft', '2']) await keyboard.press(key);
    expect(await editor.content(), kind).toContain('on12two');
  }
});
