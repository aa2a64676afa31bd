/*
 * Drives browser pages that share one note, parts them, lets them edit on their own and checks
 * that the merged note holds what they wrote. A test gets its pages from share, changes them with
 * keys or execCommand, and compares them by the text of their lines, often against a page that
 * joins last and brings no edits of its own. Waiting sets the order: pages settle together before
 * they are parted, and while one is away or deaf only the others are waited for. The first test
 * takes random steps; the later ones each play through one fixed meeting of edits.
 */
import { expect, test } from 'vitest';
import type { EditorPage } from './editorPage.ts';
import { cutOff, goBehind, inEditor, linesOf, reconnect, sharedRooms } from './sharedRooms.ts';

const { share, join } = sharedRooms();

/**
 * An empty text still gives a cell with an empty paragraph, so cells('w0n3x', '') makes a row of
 * two cells whose second has no word but can take the caret.
 */
const cells = (...texts: string[]) => `<tr>${texts.map(text => `<td><p>${text}</p></td>`).join('')}</tr>`;
const table = `<table><tbody>${cells('w0n1x', 'w0n2x')}${cells('w0n3x', '')}</tbody></table>`;
/**
 * The words carry writer number 0, which no page uses, so the text that was there from the start
 * can be told from what the pages type.
 */
const passage = `<p>w0n4x w0n5x</p><p></p><ul><li>w0n6x</li><li>w0n7x</li><li>w0n8x</li></ul>${table}<p>w0n9x</p>`;

/**
 * Each entry is a whole argument list that is spread into execCommand, which is why even the
 * commands without a value are arrays.
 */
const commands = [
  ['heading', 'h2'],
  ['heading', 'p'],
  ['insertunorderedlist'],
  ['insertorderedlist'],
  ['indent'],
  ['outdent'],
  ['blockquote'],
  ['inserttablerow'],
  ['inserttablecol'],
];

/**
 * Lines are joined with a space, so a word that got torn over two lines matches nowhere and counts
 * as lost. Without any match the result is an empty list, not null.
 */
const wordsOf = async (editor: EditorPage): Promise<string[]> =>
  (await linesOf(editor)).join(' ').match(/w\d+n\d+x/g) ?? [];

/** Puts the caret at one of the places where a word ends or a line begins. */
const placeCaret = ({ page }: EditorPage, share: number) =>
  page.evaluate(`{
    const { view } = VQ.getEditor();
    const { doc, tr, selection } = view.state;
    const places = [];
    doc.descendants((node, pos) => {
      if (node.isTextblock) places.push(pos + 1);
      for (const { index } of (node.text ?? '').matchAll(/x/g)) places.push(pos + index + 1);
    });
    view.dispatch(tr.setSelection(selection.constructor.near(doc.resolve(places[Math.floor(${share} * places.length)]))));
    view.focus();
  }`);

test.each([
  [2, 1, 90],
  [5, 2, 130],
])(
  '%i pages that type, reshape and undo over lines that break keep every word once',
  async (count, seed, steps) => {
    // The steps come from a seeded generator, so a run draws the same choices each time. The
    // product is cut to 32 bits and made unsigned, which keeps the quotient below 1 and the result
    // between 0 and limit - 1. With seed 2 the first state is 1017233273, about 0.237 of the
    // range, so below(5) gives 1.
    let state = seed;
    const below = (limit: number) => {
      state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
      return Math.floor((state / 2 ** 32) * limit);
    };
    // Kinds of client alternate: five pages are web, android, web, android, web.
    const clients = Array.from({ length: count }, (_, i) => (i % 2 ? 'android' : 'web'));
    const { guid, pages, settled } = await share(passage, ...clients);
    const written = new Set(await wordsOf(pages[0]));
    // Words that an undo took away are left out on both sides of the last comparison, so they may
    // be there or not.
    const undone = new Set<string>();
    const away = new Set<EditorPage>();
    for (let step = 0; step < steps; step++) {
      const writer = below(count);
      const editor = pages[writer];
      const { keyboard } = editor.page;
      // Out of 20 values, 8 write a word, 2 press Enter, 5 run a command, 2 undo and 3 change
      // whether the page is connected.
      const what = below(20);
      // The share stays between 0 and 0.999, so the index that placeCaret makes of it never passes
      // the last place.
      await placeCaret(editor, below(1000) / 1000);
      if (what < 8) {
        // The step makes the word unique and writer + 1 names its page. Since it ends in x, the
        // caret is later put behind it but not into it, and two words that touch, as in
        // w1n3xw0n4x, are still found as two.
        const word = `w${writer + 1}n${step}x`;
        written.add(word);
        // In one piece, so that an undo takes all of it or nothing, however slow the keys are.
        await keyboard.insertText(` ${word}`);
      } else if (what < 10) await keyboard.press('Enter');
      else if (what < 15) await editor.call('execCommand', ...commands[below(commands.length)]);
      else if (what < 17) {
        // The words are read on both sides of the undo, as only the difference shows what it took.
        // The n in the prefix belongs to the check: w1n can't match a word of a writer 10.
        const before = await wordsOf(editor);
        await editor.call('execCommand', 'undo');
        const after = await wordsOf(editor);
        const gone = before.filter(word => !after.includes(word));
        expect(gone.filter(word => !word.startsWith(`w${writer + 1}n`))).toEqual([]);
        for (const word of gone) undone.add(word);
      } else if (away.delete(editor)) await reconnect(editor);
      else {
        // The page wasn't in the set, since delete gave false above, so the same range of values
        // cuts a page off and later brings it back.
        away.add(editor);
        await cutOff(editor);
      }
      // A page that is away can't catch up with the others, so waiting for it here would not end
      // well.
      await settled(pages.filter(page => !away.has(page)));
    }
    // Whoever is still away has edits that no other page has seen, so all must be back before the
    // final wait.
    for (const editor of away) await reconnect(editor);
    await settled();

    const late = await join(guid, '9');
    const words = await wordsOf(late);
    // Sorting takes the order out of it: lines were moved and split by several pages, and only the
    // presence of the words counts.
    expect(words.filter(word => !undone.has(word)).sort()).toEqual(
      [...written].filter(word => !undone.has(word)).sort(),
    );
    // A set drops repeats, so a word that the merging doubled makes it smaller than the list.
    expect(new Set(words).size).toBe(words.length);
    for (const editor of pages) expect(await linesOf(editor)).toEqual(await linesOf(late));
  },
  240_000,
);

/**
 * Clicks the first line that holds the text and goes to that line's end before typing. With an
 * empty string it only places the caret, which is how the tests choose the line that a command
 * works on.
 */
async function typeBehind({ page }: EditorPage, text: string, typed: string) {
  await page.locator('#vq-note').getByText(text).first().click();
  await page.keyboard.press('End');
  await page.keyboard.type(typed);
}

test('what somebody has written who left the note stays, though another has reshaped its line offline', async () => {
  const { guid, pages, settled } = await share('<p>one</p><p>two</p><p>three</p>', 'web', 'web');
  const [a, b] = pages;
  // Both pages must hold the same note before one is cut off, or the first edits would meet a half
  // loaded copy.
  await settled();
  await inEditor(a, editor => editor.websocketProvider.disconnect());
  await typeBehind(b, 'two', ' more');
  // Only b is waited for, since a has no connection. Then b leaves, so a can get its words from
  // the room alone.
  await settled([b]);
  await b.call('cleanup');
  // The copy in a still reads two, without the addition, when its line becomes a heading. The
  // reshaping therefore happens in ignorance of what b wrote.
  await typeBehind(a, 'two', '');
  expect(await a.call('execCommand', 'heading', 'h2')).toBe('true');
  await inEditor(a, editor => editor.websocketProvider.connect());
  await expect.poll(() => linesOf(a)).toEqual(['one', 'two more', 'three']);
  const late = await join(guid, '9');
  await expect.poll(() => linesOf(late)).toEqual(['one', 'two more', 'three']);
});

test('what somebody writes who leaves the note stays, though another reshapes its line in that moment', async () => {
  const { guid, pages, settled } = await share('<p>one</p><p>two</p><p>three</p>', 'web', 'web');
  const [a, b] = pages;
  await settled();
  await inEditor(b, editor => {
    // The socket stays open and b can still send, but it takes in nothing, so it writes into a
    // line that it doesn't know to be a heading by now.
    editor.websocketProvider.ws.onmessage = null;
  });
  await typeBehind(a, 'two', '');
  expect(await a.call('execCommand', 'heading', 'h2')).toBe('true');
  await settled([a]);
  await typeBehind(b, 'two', ' more');
  // It closes straight after the last key, with no wait between, so the words have to go out with
  // the leaving itself.
  await b.call('cleanup');
  await expect.poll(() => linesOf(a)).toEqual(['one', 'two more', 'three']);
  const late = await join(guid, '9');
  await expect.poll(() => linesOf(late)).toEqual(['one', 'two more', 'three']);
});

test.each([true, false])(
  'what one wrote before closing the note is where others have put its line and its columns since: open for writing %s',
  async editable => {
    const body = `<p>one</p><p>two</p><table><tbody>${cells('c1', 'c2')}${cells('c3', 'c4')}</tbody></table>`;
    const { guid, pages, settled } = await share(body, 'web', 'web');
    const [a, b] = pages;
    await settled();
    const copyOf = async (editor: EditorPage) =>
      JSON.parse(await editor.call('queryCommandValue', 'content')).yDoc;
    // From here on b changes its copy alone: a longer second line, a new last row and a word in
    // that row.
    await inEditor(b, editor => editor.websocketProvider.disconnect());
    await typeBehind(b, 'two', ' more');
    await typeBehind(b, 'c4', '');
    expect(await b.call('execCommand', 'inserttablerow')).toBe('true');
    await inEditor(b, ({ view }) => {
      const { tr } = view.state;
      // Four closing tokens end the document, those of paragraph, cell, row and table, so size - 4
      // is the end of the text in the last cell.
      view.dispatch(tr.insertText('c6', tr.doc.content.size - 4));
    });
    // The copy has to be taken before cleanup, while the editor still holds the note.
    const yDocLocalBase64 = await copyOf(b);
    await b.call('cleanup');
    await typeBehind(a, 'two', '');
    expect(await a.call('execCommand', 'heading', 'h2')).toBe('true');
    await typeBehind(a, 'c1', '');
    expect(await a.call('execCommand', 'inserttablecol', 'before')).toBe('true');

    const yDocRemoteBase64 = await copyOf(a);
    await b.call('setup', {
      guid,
      title: '',
      contentClass: '',
      source: '',
      vqml: '',
      realtime: {},
      editable,
    });
    // Both copies go in together: the one b kept when it closed, and the one a has after turning
    // the line into a heading and adding a column in front.
    await b.call('execCommand', 'rtecontent', { yDocRemoteBase64, yDocLocalBase64 });
    // Two lines and a table of three by three: the new column gives the empty text at the head of
    // each row, and c6 stands in the last cell of the row that b added.
    const expected = ['one', 'two more', '', 'c1', 'c2', '', 'c3', 'c4', '', '', 'c6'];
    for (const editor of pages) await expect.poll(() => linesOf(editor)).toEqual(expected);
  },
);

test('what one wrote offline comes into a note that the service has opened for reading, and stays when one writes on', async () => {
  const { guid, pages, settled } = await share('<p>one</p><p>two</p>', 'web', 'web');
  const [, b] = pages;
  await settled();
  await inEditor(b, editor => editor.websocketProvider.disconnect());
  await typeBehind(b, 'two', ' more');
  const { yDoc } = JSON.parse(await b.call('queryCommandValue', 'content'));
  await b.call('cleanup');
  await b.setup('', { guid, realtime: {}, editable: false });
  // Only the local copy is handed over here. The note is closed for writing, yet what the copy
  // holds must still reach the other page.
  await b.call('execCommand', 'rtecontent', { yDocLocalBase64: yDoc });
  for (const editor of pages) await expect.poll(() => linesOf(editor)).toEqual(['one', 'two more']);

  await b.call('execCommand', 'active', true);
  await typeBehind(b, 'two', '!');
  await settled();
  await b.call('execCommand', 'active', false);
  // Undo is refused once writing is off, so the exclamation mark typed before stays on both pages.
  expect(await b.call('execCommand', 'undo')).toBe('false');
  await settled();
  for (const editor of pages) expect(await linesOf(editor)).toEqual(['one', 'two more!']);
});

test('a table whose row and column crossed stays as wide as it is', async () => {
  const { pages, settled } = await share(`${table}<p>end</p>`, 'web', 'web');
  // One page adds a row of two cells while the other adds a column to two rows, both cut off. The
  // cell where the two cross is therefore made by neither.
  for (const [i, command] of ['inserttablerow', 'inserttablecol'].entries()) {
    await cutOff(pages[i]);
    await typeBehind(pages[i], 'w0n1x', '');
    expect(await pages[i].call('execCommand', command)).toBe('true');
  }
  // Three rounds let both pages join, part again and type in the same line, so each edits the
  // merged table on its own. A count of 3 in every row then rules out a missing cell as well as
  // one that both have added.
  for (const text of ['end', 'w0n3x', 'w0n1x']) {
    for (const editor of pages) await reconnect(editor);
    await settled();
    for (const editor of pages) {
      await cutOff(editor);
      await typeBehind(editor, text, 'k');
    }
  }
  for (const editor of pages) await reconnect(editor);
  await settled();
  for (const editor of pages)
    expect(
      await inEditor(editor, ({ view }) =>
        view.state.doc.firstChild.children.map((row: { childCount: number }) => row.childCount),
      ),
    ).toEqual([3, 3, 3]);
});

test('a dragged block keeps its thread, and the lines that it passes what is typed in them', async () => {
  const { guid, pages, settled } = await share(
    '<div style="--vq-blockquote:true;"><div>quoted</div></div><p>two</p><p>three</p>',
    'web',
    'web',
  );
  const [a, b] = pages;
  const { page } = a;
  const comment = async () => {
    await page.locator('#vq-note').getByText('quoted').hover();
    await page.locator('vq-blockquote .block-drag-handle').hover();
    await page.mouse.down();
    await page.mouse.up();
    await page.keyboard.press('Escape');
    const selected = JSON.parse(await a.call('queryCommandValue', 'ySelection'));
    return a.call('execCommand', 'addThread', JSON.stringify({ ...selected, text: 'Why?' }));
  };
  // A handle that moves as the page settles takes no press.
  await expect.poll(comment, { timeout: 20_000 }).toBe('true');
  const list = JSON.parse(await a.call('queryCommandValue', 'getThreadList', '{"type":["all"]}'));
  const asked = JSON.stringify({ threadId: list.all[0].guid });
  const hasThread = async (editor: EditorPage) =>
    JSON.parse(await editor.call('queryCommandValue', 'threadState', asked)).quoteInNote;
  await expect.poll(() => hasThread(b)).toBe(true);

  await cutOff(b);
  await typeBehind(b, 'three', ' word');
  const drag = async (whileHeld?: () => Promise<void>) => {
    await page.locator('#vq-note').getByText('quoted').hover();
    // The text is hovered first because the handle belongs to the block under the pointer.
    await page.locator('vq-blockquote .block-drag-handle').hover();
    await page.mouse.down();
    const target = (await page.getByText('three').boundingBox())!;
    await page.mouse.move(target.x + 30, target.y, { steps: 10 });
    await whileHeld?.();
    // The last stretch ends 3 pixels above the lower edge of the line, so that the block is
    // dropped below it and not before it.
    await page.mouse.move(target.x + 30, target.y + target.height - 3, { steps: 10 });
    await page.mouse.up();
    return linesOf(a);
  };
  // A drag that didn't take leaves the lines as they were, so the poll can simply try again.
  await expect.poll(() => drag(), { timeout: 20_000 }).toEqual(['two', 'three', 'quoted']);
  await reconnect(b);
  await settled();
  // The word that b typed while it was cut off is in a line which the block was moved past, and
  // must be there after the merge.
  expect(await linesOf(a)).toEqual(['two', 'three word', 'quoted']);
  await expect.poll(() => hasThread(b)).toBe(true);

  await a.call('execCommand', 'undo');
  await settled();
  expect(await linesOf(b)).toEqual(['quoted', 'two', 'three word']);
  const late = await join(guid, '9');
  await expect.poll(() => hasThread(late)).toBe(true);

  // What another writes in it while it is held goes along.
  let writes: (() => Promise<void>) | undefined = async () => {
    // Cleared before the first wait, so that a repeated drag finds nothing to call and the
    // addition is typed only once.
    writes = undefined;
    await typeBehind(b, 'quoted', ' too');
    await settled([a, b]);
  };
  await expect.poll(() => drag(writes), { timeout: 20_000 }).toEqual(['two', 'three word', 'quoted too']);
});

test('undo steps through code and text in the order in which they were written', async () => {
  const { pages } = await share(
    '<p>one</p><div style="--vq-codeblock:true;"><div>code</div></div><p>two</p>',
    'web',
  );
  const [editor] = pages;
  await editor.page.locator('.cm-content').waitFor();
  for (const text of ['one', 'code', 'two']) {
    await editor.page
      .locator(text === 'code' ? '.cm-line' : '#vq-note')
      .getByText(text)
      .click();
    await editor.page.keyboard.press('End');
    // Put in as one piece, each addition is one step of the history.
    await editor.page.keyboard.insertText(' more');
  }
  const seen: string[] = [];
  for (const command of ['undo', 'undo', 'undo', 'redo', 'redo']) {
    await editor.call('execCommand', command);
    seen.push((await linesOf(editor)).filter(Boolean).join());
  }
  // Three undos take back two, code and one in turn, though code has an editor of its own. Two
  // redos bring back one and code, so the last state still lacks the addition to two.
  expect(seen).toEqual([
    'one more,code more,two',
    'one more,code,two',
    'one,code,two',
    'one more,code,two',
    'one more,code more,two',
  ]);
});

test('a word that is written over the end of code stays whole when another deletes that code', async () => {
  const { pages, settled } = await share(
    '<div style="--vq-codeblock:true;"><div>one two</div></div><div>end</div>',
    'web',
    'web',
  );
  const [a, b] = pages;
  await settled();
  await cutOff(a);
  const select = (editor: EditorPage, from: number, to: number) =>
    editor.page.evaluate(`{
      const { view } = VQ.getEditor();
      const { tr, doc, selection } = view.state;
      view.dispatch(tr.setSelection(selection.constructor.create(doc, ${from}, ${to})));
      view.focus();
    }`);
  await goBehind(a, 'end');
  // Position 4 is behind one and 8 is the end of the code, so this selection reaches past the
  // code, and the new word replaces its end.
  await select(a, 4, 10);
  await a.page.keyboard.insertText(' three');
  await expect.poll(() => linesOf(a)).toEqual(['one three', 'end']);
  await goBehind(b, 'end');
  // From 1 to 8 are the seven characters that b knows. It hasn't heard of the new word, so its
  // deletion must leave that whole while the rest goes.
  await select(b, 1, 8);
  await b.page.keyboard.press('Delete');
  await settled([b]);
  await reconnect(a);
  await settled();
  for (const editor of pages) expect(await linesOf(editor)).toEqual([' three', 'end']);
});
