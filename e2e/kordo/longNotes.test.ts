/** In a very long note the browser is shown only the blocks near the window and the caret. Nobody may notice. */
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { composeWord } from '../browser.ts';
import { EditorPage, launch } from './editorPage.ts';
import { thoughtLine } from './kordoBlocks.ts';

/**
 * Tests below share one editor and page and run in order: the place scrolled to, the window's size
 * and the text written by one are what the next one finds.
 */
const length = 2400;
/**
 * Lines differ in height, from no filling sentence to six, and some are headings (3, 53) or lists
 * of two items (7, 17), so heights can't be guessed from the count. The dot ends the number: a
 * search for “line150.” doesn't stop at “line1500.”.
 */
const blockOf = (i: number) => {
  const text = `line${i}. ${'Some words to fill it. '.repeat(i % 7)}`;
  if (i % 50 === 3) return `<h2>${text}</h2>`;
  return i % 10 === 7 ? `<ul><li><div>${text}</div></li><li><div>item</div></li></ul>` : `<div>${text}</div>`;
};
const noteOf = (blocks: number) =>
  `<vq-note>${Array.from({ length: blocks }, (_, i) => blockOf(i)).join('')}</vq-note>`;

const browser = await launch();
let editor: EditorPage;
let page: Page;
const farBlocks = () => page.locator('[data-far]').count();
/**
 * Putting blocks away takes a while after a change, so tests wait until more than 2000 of the 2400
 * are marked as far.
 */
const atRest = () =>
  page.waitForFunction(most => document.querySelectorAll('[data-far]').length > most, length - 400, {
    polling: 200,
  });
const pageHeight = () => page.evaluate(() => document.documentElement.scrollHeight);

/** Whether a user sees it: in the window, and in no block that is passed over. */
const isSeen = (text: string) =>
  page.evaluate(wanted => {
    // A block keeps its box even when its content is not drawn, so the box alone proves nothing;
    // its last child has client rectangles just when it is laid out.
    const block = [...document.querySelectorAll('vq-note > *')].find(each =>
      each.textContent!.includes(wanted),
    )!;
    const { top, bottom } = block.getBoundingClientRect();
    return bottom > 0 && top < innerHeight && block.lastElementChild!.getClientRects().length > 0;
  }, text);

beforeAll(async () => {
  editor = await EditorPage.open(browser, 'win');
  page = editor.page;
  await editor.initialize();
  await editor.setup(noteOf(length), { editable: true });
  await atRest();
});
afterAll(() => browser.close());

test('the page is as high as with every block shown, which print and pictures get', async () => {
  const height = await pageHeight();
  // True when each far block has at least one child that is laid out.
  const shownWhole = () =>
    page.evaluate(() =>
      [...document.querySelectorAll('[data-far]')].every(far =>
        [...far.children].some(part => part.getClientRects().length),
      ),
    );
  await page.emulateMedia({ media: 'print' });
  expect(await shownWhole()).toBe(true);
  await page.emulateMedia({ media: 'screen' });
  await page.evaluate(() => document.body.classList.add('screen-shot-mode'));
  expect(await shownWhole()).toBe(true);
  // The height measured with far blocks put away may differ from the real one by less than five
  // pixels.
  expect(Math.abs((await pageHeight()) - height)).toBeLessThan(5);
  await page.evaluate(() => document.body.classList.remove('screen-shot-mode'));
});

test('no frame after a leap shows an empty box, and the place does not move', async () => {
  const frames = await page.evaluate(async () => {
    const seen = [];
    // The leaps go both down and up, to places far from one another, so the blocks there were not
    // shown just before.
    for (const top of [30_000, 9_000, 60_000, 45_000]) {
      scrollTo(0, top);
      await new Promise(requestAnimationFrame);
      // This is asked within the first frame after the leap, before it is painted: a far block
      // that overlaps the window now would be seen empty.
      const empty = [...document.querySelectorAll('[data-far]')].filter(far => {
        const box = far.getBoundingClientRect();
        return box.bottom > 0 && box.top < innerHeight;
      });
      // Idle time is when late layout may still change heights above the window; after three turns
      // of it the place is measured.
      for (let i = 0; i < 3; i++)
        await new Promise(resolve => requestIdleCallback(resolve, { timeout: 1000 }));
      // Two zeros are wanted for each leap: no empty block in the window, and no pixel between the
      // place asked for and the place reached.
      seen.push([empty.length, Math.round(scrollY - top)]);
    }
    return seen;
  });
  expect(frames).toEqual(Array(4).fill([0, 0]));
});

test('keys reach its end and its start, and an input method writes there', async () => {
  await page.mouse.click(500, 400);
  await page.keyboard.press('Control+End');
  await page.keyboard.type('END');
  await expect.poll(() => isSeen('END')).toBe(true);
  await page.keyboard.press('Control+Home');
  const session = await page.context().newCDPSession(page);
  // The word is composed as “kai” and committed as one character, which must replace the composed
  // letters.
  await composeWord(session, 'kai');
  await session.send('Input.insertText', { text: '开' });
  // This relies on the last block being a plain div: 2399 leaves 49 when divided by 50 and 9 by
  // 10, so it is neither heading nor list.
  await expect
    .poll(() => editor.content())
    .toMatch(new RegExp(`>开line0.*line${length - 1}[^<]*END</div></vq-note>`));
});

test('a search tells where a far word is', async () => {
  await atRest();
  const { items } = JSON.parse(await editor.call('queryCommandValue', 'search', { value: 'line1500.' }));
  // The answer's top is taken as a place on the page; if the heights of far blocks were wrong, the
  // word would lie outside the window.
  await page.evaluate(top => scrollTo(0, top - 100), items[0][0].top);
  await expect.poll(() => isSeen('line1500.')).toBe(true);
  await editor.call('queryCommandValue', 'search', { value: '' });
});

test('who asks for a place in a far block is told where it is', async () => {
  await atRest();
  const [told, box] = await page.evaluate(() => {
    const { view } = (window as any).VQ.getEditor();
    const block = [...document.querySelectorAll('.p[data-far]')].at(-300)!;
    const { top, bottom } = block.getBoundingClientRect();
    // Two positions past the start of the block are inside its text, which is not drawn. The
    // answer must still lie within the block's box.
    return [view.coordsAtPos(view.posAtDOM(block, 0) + 2).top, { top, bottom }];
  });
  expect(told).toBeGreaterThanOrEqual(box.top);
  expect(told).toBeLessThan(box.bottom);
});

test('the search dialog goes to a far word', async () => {
  // The wider window stays for the tests that follow.
  await page.setViewportSize({ width: 1400, height: 800 });
  await page.locator('[data-cmd=searchAndReplace]').click();
  await page.getByRole('search').getByRole('textbox').fill('line700.');
  await expect.poll(() => isSeen('line700.')).toBe(true);
  await page.keyboard.press('Escape');
});

test('far blocks are put away again when a selection of all of them ends', async () => {
  await page.mouse.click(500, 400);
  await editor.call('execCommand', 'selectall');
  // A selection of everything shows every block.
  await expect.poll(farBlocks).toBe(0);
  // The search for far ones, which finds none, comes to its end.
  await page.evaluate(async () => {
    await new Promise(requestAnimationFrame);
    for (let i = 0; i < 6; i++) await new Promise(resolve => requestIdleCallback(resolve, { timeout: 1000 }));
  });
  // The arrow ends the selection, and waiting for rest proves that the blocks are put away anew.
  await page.keyboard.press('ArrowLeft');
  await atRest();
});

test('far blocks are put away again when the note becomes a shared one, with other plugins', async () => {
  const left = await page.evaluate(() => {
    const { view } = (window as any).VQ.getEditor();
    // The plugins are the same, but the new state has an array of its own, at which ProseMirror
    // destroys the plugins' views and creates them again. The marks are counted at once, before
    // new ones can come.
    view.updateState(view.state.reconfigure({ plugins: [...view.state.plugins] }));
    return document.querySelectorAll('[data-far]').length;
  });
  expect(left).toBe(0);
  await atRest();
});

test('all of it is selected, replaced and brought back', async () => {
  const before = await editor.content();
  await page.mouse.click(500, 400);
  await editor.call('execCommand', 'selectall');
  // The plain text must name each of the 2400 lines, though few were on display before.
  expect(JSON.parse(await editor.call('execCommand', 'copy')).plain.match(/line\d+/g)).toHaveLength(length);
  await page.keyboard.type('x');
  await expect.poll(() => editor.content()).not.toContain('line');
  await editor.call('execCommand', 'undo');
  expect(await editor.content()).toBe(before);
});

test('arrow keys pass over no line and no letter, and leave the handle where the pointer put it', async () => {
  const lines = Array.from({ length }, (_, i) => `<div>line${i}.</div>`);
  await editor.setup(`<vq-note>${lines.join('')}</vq-note>`, { guid: 'short lines', editable: true });
  await atRest();
  await page.getByText('line0.').click();
  const down = Array.from({ length: 70 }, () => ['End', 'ArrowRight']).flat();
  for (const key of [...down, 'A', 'ArrowLeft', 'ArrowLeft', 'ArrowDown', 'Home', 'B'])
    await page.keyboard.press(key);
  expect((await editor.content()).match(/\w*line\d+/g)?.[70]).toBe('BAline70');
  const withHandle = page.locator('vq-note > *', { has: page.locator('.block-hover-button-warp') });
  expect(await withHandle.textContent()).toContain('line0.');
});

test('the bar of a far thought is not drawn beside other lines', async () => {
  const note = noteOf(length).replace('<div>line1200.', `${thoughtLine('g', 'thought')}$&`);
  await editor.setup(note, { guid: 'thought', editable: true });
  const thought = page.locator('.userExperienceWrap[data-far]');
  // The locator waits for a thought that is marked as far, so the style is not read too early.
  const isDrawn = await thought.evaluate(block => getComputedStyle(block, '::before').display !== 'none');
  expect(isDrawn).toBe(false);
});

test('the right arrow steps over a long folded section', async () => {
  const folded = `<h1 style="--vq-opened:0;">Fold</h1>${'<div>hidden</div>'.repeat(length)}`;
  await editor.setup(`<vq-note>${folded}<h1>Next</h1></vq-note>`, { guid: 'folded', editable: true });
  await page.getByText('Fold', { exact: true }).click();
  await page.keyboard.press('End');
  // The editor learns of the caret's move by an event. No node after the head means that its
  // state, too, has the caret at the end of the heading.
  await page.waitForFunction(() => !(window as any).VQ.getEditor().view.state.selection.$head.nodeAfter);
  for (const key of ['ArrowRight', 'A']) await page.keyboard.press(key);
  await expect.poll(() => editor.content()).toContain('>ANext<');
});

test('a note of ordinary length stays laid out whole', async () => {
  // With 1000 blocks instead of 2400, none may be put away.
  await editor.setup(noteOf(1000), { guid: 'n2' });
  await expect.poll(() => page.locator('.laid-out-later').count()).toBe(0);
  expect(await farBlocks()).toBe(0);
});

test('a caret that goes along plain lines changes nothing in the page, which would cost a frame', async () => {
  const lines = Array.from({ length: 14 }, (_, i) => `<div>line ${i} <b>bold</b></div>`).join('');
  await editor.setup(`<vq-note>${lines}</vq-note>`, { guid: 'plain lines', editable: true });
  await page.locator('vq-note b').first().click();
  for (const key of ['ArrowDown', 'ArrowRight']) await page.keyboard.press(key);
  // What the click and the first keys set off has to be over before the watch begins.
  await page.waitForTimeout(1000);
  await page.evaluate(() => {
    const seen: string[] = [];
    (window as any).seen = seen;
    // Any change of nodes, attributes or text in the document is noted with its kind and place, so
    // a failure tells what was touched.
    new MutationObserver(changes => {
      for (const { type, target } of changes) seen.push(`${type} ${target.nodeName}`);
    }).observe(document, { subtree: true, childList: true, attributes: true, characterData: true });
  });
  for (let i = 0; i < 10; i++) await page.keyboard.press('ArrowDown');
  await page.waitForTimeout(300);
  expect(await page.evaluate(() => (window as any).seen)).toEqual([]);
});
