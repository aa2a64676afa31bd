/*
 * Browser tests of what happens when two people edit one shared document and the second changes
 * the very spot the first is working on. Each test shares the same starting content between two
 * pages, lets `a` open a dialog, search bar or menu, then has `b` alter the content beneath it.
 * Awaiting `settled()` between the steps matters: without it `a` could finish its action before
 * the change from `b` arrives, and nothing would be tested.
 */
import { expect, test } from 'vitest';
import type { EditorPage } from './editorPage.ts';
import { goBehind, inEditor, linesOf, sharedRooms } from './sharedRooms.ts';

const { share } = sharedRooms();

/**
 * Drops empty lines, so the expectations compare only lines that hold text, not blank paragraphs
 * or blocks without text.
 */
const written = async (editor: EditorPage) => (await linesOf(editor)).filter(Boolean);

test('a formula that somebody else replaces by a callout while one writes it stands below that', async () => {
  const { pages, settled } = await share('<p>one</p><p>two</p>', 'web', 'web');
  const [a, b] = pages;
  await goBehind(a, 'one');
  await a.call('execCommand', 'mathblock', { type: 'insert', latex: 'a' });
  await settled();
  await a.page.locator('vq-mathblock').first().click();
  await a.call('execCommand', 'mathblock', { type: 'edit' });
  const field = a.page.getByRole('dialog').getByRole('textbox');
  await field.fill('a+b');
  await inEditor(b, ({ view }) => {
    const { doc, tr, schema } = view.state;
    doc.forEach((node: any, pos: number) => {
      const { callout, p } = schema.nodes;
      const box = callout.create(null, p.create(null, schema.text('other')));
      // `pos` comes from the unchanged `doc`, which fits `tr` only as long as nothing before it
      // was replaced; with a single formula here that holds.
      if (node.type.name === 'mathblock') tr.replaceWith(pos, pos + node.nodeSize, box);
    });
    view.dispatch(tr);
  });
  await settled();
  await a.page.getByRole('dialog').locator('[type=submit]').click();
  await expect.poll(() => a.page.getByRole('dialog').count()).toBe(0);
  await settled();
  // The exact one-element list also proves that the old formula `a` is gone and the new one was
  // inserted just once.
  expect((await b.content()).match(/vq-latex:[^;]*/g)).toEqual([`vq-latex:${btoa('a+b')}`]);
  expect(await written(b)).toEqual(['one', 'other', 'two']);
});

test('who replaces a match that somebody else has deleted is shown the next one first', async () => {
  const { pages, settled } = await share('<p>cat one</p><p>cat two</p><p>cat three</p>', 'web', 'web');
  const [a, b] = pages;
  const { page } = a;
  await page.setViewportSize({ width: 1400, height: 800 });
  await page.locator('[data-cmd=searchAndReplace]').click();
  const search = page.getByRole('search');
  await search.getByRole('textbox').fill('cat');
  await expect.poll(() => search.locator('output').innerText()).toBe('1/3');
  await search.getByRole('button', { name: 'Replace' }).click();
  await search.getByRole('textbox').last().fill('dog');
  await settled();
  await goBehind(b, 'cat one');
  await b.page.keyboard.press('Home');
  // Four deletions take away "cat " with its space, leaving "one", so the match that `a` has
  // selected no longer exists.
  for (let i = 0; i < 4; i++) await b.page.keyboard.press('Delete');
  await settled();
  await page.keyboard.press('Enter');
  // The first Enter replaces nothing and only moves on to "cat two"; the second one then replaces
  // it.
  expect(await written(a)).toEqual(['one', 'cat two', 'cat three']);
  await page.keyboard.press('Enter');
  expect(await written(a)).toEqual(['one', 'dog two', 'cat three']);
});

test('the menu of a callout that somebody else parts meanwhile takes neither half', async () => {
  const { pages, settled } = await share('<p>one</p><p>two</p>', 'web', 'web');
  const [a, b] = pages;
  await inEditor(a, ({ view }) => {
    const { tr, schema } = view.state;
    const { callout, p } = schema.nodes;
    const lines = ['first', 'middle', 'last'].map(text => p.create(null, schema.text(text)));
    // Position 5 lies between the paragraphs: "one" takes three characters plus an opening and a
    // closing token.
    view.dispatch(tr.insert(5, callout.create(null, lines)));
  });
  await settled();
  await a.page.getByText('first').click({ button: 'right' });
  await inEditor(b, ({ view }) => {
    const { doc, tr } = view.state;
    let at = 0;
    doc.descendants((node: any, pos: number) => {
      if (node.text === 'middle') at = pos;
    });
    // Lifting the middle paragraph to depth 0 splits the callout around it, leaving one with
    // "first" and another with "last".
    view.dispatch(tr.lift(doc.resolve(at).blockRange(), 0));
  });
  await settled();
  await a.page.getByText('Delete', { exact: true }).click();
  await settled();
  expect(await written(b)).toEqual(['one', 'first', 'middle', 'last', 'two']);
});

test('the menu of blocks goes on when somebody else joins its line to the one above', async () => {
  const { pages, settled } = await share('<p>one</p><p>two</p>', 'web', 'web');
  const [a, b] = pages;
  await goBehind(a, 'one');
  await a.page.keyboard.press('Enter');
  await a.page.keyboard.type('/horiz');
  await a.page.getByRole('option').first().waitFor();
  await settled();
  await goBehind(b, '/horiz');
  await b.page.keyboard.press('Home');
  // Backspace at the line start merges the paragraphs into "one/horiz", so the typed command no
  // longer begins its line.
  await b.page.keyboard.press('Backspace');
  await settled();
  await a.page.keyboard.press('Enter');
  await settled();
  expect(await written(b)).toEqual(['one', 'two']);
  expect(await b.content()).toMatch(/<hr/);
});
