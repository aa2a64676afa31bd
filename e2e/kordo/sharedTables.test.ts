/*
 * Drives several editors on one shared table, smart or plain, and checks that what they do at the
 * same time loses no words, titles, columns or files. Each test opens its pages through share,
 * lets one act while another is offline or halfway through something, and then compares what the
 * pages hold. The words of cells are read off the screen, while titles and cell types come from
 * the content that the editor hands out, which saved parses. Cells are counted row by row through
 * the whole note, so an inserted row or column shifts the numbers of those behind it.
 */
import { expect, test, vi } from 'vitest';
import type { EditorPage } from './editorPage.ts';
import { resources } from './kordoMedia.ts';
import { cutOff, inEditor, reconnect, sharedRooms } from './sharedRooms.ts';

const { share } = sharedRooms();

vi.setConfig({ testTimeout: 150_000 });

/**
 * The JSON ends up inside a double-quoted style attribute, so a bare quote would end that
 * attribute early. The HTML parser turns the entities back into quotes.
 */
const json = (value: unknown) => JSON.stringify(value).replaceAll('"', '&quot;');
const heads = ['First', 'Second'].map(text => ({ style: {}, text, cellStyle: {}, countType: 'count' }));
const row = (...texts: string[]) => `<tr>${texts.map(text => `<td><p>${text}</p></td>`).join('')}</tr>`;
/**
 * Two columns and two rows: cells 0 to 3 hold a, 1, b and 2. Some tests cut off the style
 * attribute to get the same table as a plain one.
 */
const table = `<table style="--vq-headInfos:${json(heads)};--vq-type:smarttable;"><tbody>${row('a', '1')}${row('b', '2')}</tbody></table>`;

/** The titles and, of each row, the types of its cells, as the host would save them. */
const saved = async (editor: EditorPage) =>
  editor.page.evaluate(
    vqml => {
      const shown = new DOMParser().parseFromString(vqml, 'text/html').querySelector('table')!;
      const read = ({ style }: HTMLElement, name: string) =>
        JSON.parse(style.getPropertyValue(`--vq-${name}`) || '{}');
      const types = Array.from(shown.tBodies[0].rows, ({ cells }) =>
        Array.from(cells, cell => read(cell, 'typeInfo').type ?? 'text').join(' '),
      );
      // The untouched table reads "First,Second / text text / text text": the titles are joined by
      // commas as the array becomes a string, and a cell without type info counts as text.
      return [read(shown, 'headInfos').map(({ text }: { text: string }) => text), ...types].join(' / ');
    },
    await editor.content(),
  );

const cell = ({ page }: EditorPage, index: number) => page.locator('vq-note td').nth(index);

/**
 * Leaves the text box open, so a caller has to finish with pressOutside. The first test uses that
 * gap to let somebody else insert a column.
 */
async function rename(editor: EditorPage, column: number, title: string) {
  await cell(editor, column).hover();
  await editor.page.locator(`[data-column="${column}"]`).dblclick();
  await editor.page.getByRole('textbox', { name: 'Rename' }).fill(title);
}

const pressOutside = ({ page }: EditorPage) => page.mouse.click(900, 40);

async function insertColumnBefore(editor: EditorPage) {
  await cell(editor, 0).click();
  await editor.call('execCommand', 'insertsmarttablecol', 'before');
}

test('a title goes to the column that it was written for, wherever others have moved that', async () => {
  const { pages, settled } = await share(table, 'web', 'web', 'android');
  const [writer, other, phone] = pages;
  await settled();
  await cell(phone, 1).click();
  await phone.page.locator('[data-column="0"]').evaluate((head: HTMLElement) => {
    head.click();
    head.click();
  });
  // This place is from before the new column. The phone sends it back unchanged below, as a host
  // would that knows nothing of the insertion.
  const [{ pos, column }] = await phone.notifications('editTableColumnTitle');
  await rename(writer, 1, 'Price');
  await insertColumnBefore(other);
  await settled();
  await pressOutside(writer);
  await phone.call('execCommand', 'columnheadername', { pos, column, name: 'Item' });
  await settled();
  // The new column comes first, so Price, written for column 1, must now stand at index 2, and
  // Item, meant for column 0, at index 1.
  for (const page of pages) expect(await saved(page)).toMatch(/^Column1,Item,Price /);
});

test('titles, new columns, new rows and types that come at once all stay', async () => {
  const { pages, settled } = await share(table, 'web', 'web', 'web');
  const [a, b, c] = pages;
  await settled();
  // All three are cut off before the first change, so none can see what the others do and
  // everything has to merge on reconnecting.
  for (const page of pages) await cutOff(page);
  await rename(a, 0, 'Item');
  await pressOutside(a);
  await cell(a, 1).click();
  await a.page.locator('[data-column="1"] button').click();
  await a.page.getByRole('combobox', { name: 'Column Datatype' }).click();
  await a.page.getByRole('option', { name: 'Number' }).click();
  await pressOutside(a);
  await a.page.getByRole('dialog').waitFor({ state: 'detached' });
  await rename(b, 1, 'Price');
  await pressOutside(b);
  await cell(b, 0).click();
  await b.call('execCommand', 'insertsmarttablerow', 'after');
  await insertColumnBefore(c);
  for (const page of pages) await reconnect(page);
  // The row that b adds has never seen a's Number type or c's column, yet it must have three cells
  // too, the last of them a number.
  for (const page of pages)
    await expect
      .poll(() => saved(page))
      .toBe('Column1,Item,Price / text text number / text text number / text text number');
});

test('a row whose writer has left stays under its columns when another, who was offline, has added one', async () => {
  const { pages, settled } = await share(table, 'web', 'web', 'web');
  const [a, b, c] = pages;
  await settled();
  await inEditor(a, editor => editor.websocketProvider.disconnect());
  await insertColumnBefore(a);
  await cell(b, 2).click();
  await b.call('execCommand', 'insertsmarttablerow', 'after');
  // For b, the table still has two columns, so its new third row holds cells 4 and 5. The column
  // that a added offline is not there yet.
  for (const [index, text] of ['left', 'right'].entries()) {
    await cell(b, 4 + index).click();
    await b.page.keyboard.type(text);
  }
  // Only b and c are waited for, as a is still disconnected. The row has to reach c before b
  // leaves, since b is not there any more to mend it when a's column arrives.
  await settled([b, c]);
  await b.call('cleanup');
  await inEditor(a, editor => editor.websocketProvider.connect());
  for (const page of [a, c])
    await expect
      .poll(() => page.page.locator('vq-note tbody tr').last().locator('td').allTextContents())
      .toEqual(['', 'left', 'right']);
});

test('a file comes to the cell that it was asked for, whatever others do until the host brings it', async () => {
  // The lookahead picks the cells whose text starts with a digit, which is the second column, and
  // makes them attachment cells. The digits themselves are taken out when the note is shared, so
  // these cells start empty.
  const files = table.replaceAll(
    /<td>(?=<p>\d)/g,
    `<td style="--vq-typeInfo:${json({ type: 'attachment', data: {} })};">`,
  );
  const { pages, settled } = await share(files.replaceAll(/\d(?=<\/p>)/g, ''), 'web', 'web');
  const [writer, other] = pages;
  // The button only asks for a file; the resources command brings it later. What meanwhile does
  // falls between the two, when the cell may have moved or gone.
  const addFile = async (filename: string, meanwhile = async () => {}) => {
    await cell(writer, 1).locator('.attachment-add').click();
    await meanwhile();
    await settled();
    // Padding the name makes a hash of 32 characters that differs for each file.
    const hash = filename.padEnd(32, '0');
    await writer.call('execCommand', 'resources', [{ ...resources.pdf, hash, filename, action: 'insert' }]);
  };
  await addFile('one.pdf');
  await addFile('two.pdf', async () => {
    await cell(other, 2).click();
    await other.page.keyboard.type('x');
  });
  await expect.poll(() => cell(writer, 1).textContent()).toMatch(/one\.pdf.*two\.pdf/);
  // This deletes the row of the very cell that asked, along with the first two files. The third
  // must still arrive in the note, but in no cell of the remaining row.
  await addFile('three.pdf', async () => {
    await cell(other, 0).click();
    await other.call('execCommand', 'deletesmarttablerow');
  });
  await expect.poll(() => writer.page.locator('vq-note').textContent()).toContain('three.pdf');
  expect(await writer.page.locator('vq-note td', { hasText: '.pdf' }).count()).toBe(0);
});

test.each([
  ['a plain', table.replace(/ style="[^"]*"/, ''), 'inserttablerow'],
  ['a smart', table, 'insertsmarttablerow'],
])(
  'a row of %s table is held and dropped as one sees it, though another writes above',
  async (_kind, body, insert) => {
    const { pages, settled } = await share(`<p>above</p>${body}<p>below</p>`, 'web', 'web');
    const [holder, other] = pages;
    const { mouse } = holder.page;
    await settled();
    await cell(holder, 2).hover();
    // Measured once and used for both presses. It stays the place of the second row on screen,
    // whichever row has moved there since.
    const handle = (await holder.page.getByRole('button', { name: 'Edit row 2' }).boundingBox())!;
    const press = async () => {
      await mouse.move(handle.x + handle.width / 2, handle.y + handle.height / 2);
      await mouse.down();
    };
    await press();
    await cell(other, 0).click();
    await other.call('execCommand', insert, 'before');
    await settled();
    await mouse.up();
    await expect.poll(() => holder.page.locator('.selectedCell').allTextContents()).toEqual(['b', '2']);

    // After the insertion above, cell 2 is the one with a. Pressing 2 pixels inside its right edge
    // takes hold of the column border.
    const { x, y, width } = (await cell(holder, 2).boundingBox())!;
    await mouse.move(x + width - 2, y + 10);
    await mouse.down();
    await cell(other, 2).click();
    await other.call('execCommand', insert.replace('row', 'col'), 'before');
    await settled();
    // From width - 2 to width + 38 is a drag of 40 pixels. The column held has become the second
    // by now, so the widths less the first must be 0, 40 and 0.
    await mouse.move(x + width + 38, y + 10, { steps: 4 });
    await mouse.up();
    const widths = async () => (await holder.content()).match(/(?<=<col style="width: )\d+/g)!.map(Number);
    await expect
      .poll(async () => (await widths()).map((size, _, [first]) => size - first))
      .toEqual([0, 40, 0]);
    await other.call('execCommand', 'undo');
    await settled();

    // The undo has taken back the other's column but not the empty row on top. The second row is
    // therefore a and 1, and dropping it above cell 0 puts it before the empty one.
    await press();
    await mouse.move(handle.x + 5, (await cell(holder, 0).boundingBox())!.y + 3, { steps: 10 });
    // The browser tells only now and then that the pointer rests: this comes in between.
    await inEditor(holder, ({ view }) =>
      addEventListener('drop', () => view.dispatch(view.state.tr.insertText('something else ', 1)), true),
    );
    await mouse.up();
    await expect
      .poll(() => wordsIn(holder))
      .toEqual([
        ['a', '1'],
        ['', ''],
        ['b', '2'],
      ]);
    expect(await holder.page.locator('vq-note table').count()).toBe(1);
  },
);

test('the app’s menu for a phone’s cell deletes no other row once somebody else has deleted that of the cell', async () => {
  const { pages, settled } = await share(
    `${table.replace(/ style="[^"]*"/, '')}<p>below</p>`,
    'android',
    'web',
  );
  const [phone, other] = pages;
  await settled();
  await cell(phone, 0).click();
  await phone.page.getByRole('button', { name: 'Edit cell' }).click();
  await expect.poll(() => phone.notifications('editTableCellStyle')).toHaveLength(1);
  await cell(other, 0).click();
  await other.call('execCommand', 'deletetablerow');
  await settled();
  // The command must refuse with the string 'false' rather than fall back on the row that has
  // taken the place of the deleted one.
  expect(await phone.call('execCommand', 'deletetablerow')).toBe('false');
  expect(await wordsIn(phone)).toEqual([['b', '2']]);
});

/**
 * Puts the caret at the end of a cell, chosen by a share from 0 up to but not including 1: with
 * four cells, 0.5 gives the third. Two back from the end of a cell is the end of its last
 * paragraph. A share of 1 would point past the list.
 */
const placeCaret = ({ page }: EditorPage, share: number) =>
  page.evaluate(`{
    const { view } = VQ.getEditor();
    const { doc, tr, selection } = view.state;
    const ends = [];
    doc.descendants((node, pos) => {
      if (node.type.name === 'td') ends.push(pos + node.nodeSize - 2);
    });
    view.dispatch(tr.setSelection(selection.constructor.near(doc.resolve(ends[Math.floor(${share} * ends.length)]), -1)));
    view.focus();
  }`);

const wordsIn = async (editor: EditorPage) => {
  const rows = await editor.page.locator('vq-note table tbody tr').all();
  return Promise.all(rows.map(row => row.locator('td').allTextContents()));
};

test.each([
  ['a plain', 'table', 6],
  ['a smart', 'smarttable', 5],
])(
  'two who write in %s table and make it larger lose no word, and each stays in its column',
  async (_what, kind, seed) => {
    let state = seed;
    // Gives a whole number from 0 to limit - 1 and moves the state on, so a seed repeats the same
    // run. From seed 6 the state becomes 1023891373, about 0.238 of the range, and below(2) gives
    // 0. An extra call anywhere changes all later steps.
    const below = (limit: number) => {
      state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
      return Math.floor((state / 2 ** 32) * limit);
    };
    const body = kind === 'table' ? table.replace(/ style="[^"]*"/, '') : table;
    const { pages, settled } = await share(body, 'web', 'web');
    await settled();
    const written = ['a', 'b', '1', '2'];
    const away = new Set<EditorPage>();
    for (let step = 0; step < 30; step++) {
      const editor = pages[below(2)];
      await placeCaret(editor, below(1000) / 1000);
      const what = below(8);
      // Out of eight, three write a word, two add a row, one adds a column, and two switch the
      // connection of this editor off or back on. An editor that is away goes on editing.
      if (what < 3) {
        written.push(`w${step}`);
        // The leading space keeps the word apart from what the cell already holds, and the step
        // number makes it unique.
        await editor.page.keyboard.insertText(` w${step}`);
      } else if (what < 6)
        await editor.call(
          'execCommand',
          `insert${kind}${what < 5 ? 'row' : 'col'}`,
          below(2) ? 'before' : 'after',
        );
      else if (away.delete(editor)) await reconnect(editor);
      else {
        away.add(editor);
        await cutOff(editor);
      }
    }
    for (const editor of away) await reconnect(editor);
    await settled();
    const [rows, others] = await Promise.all(pages.map(wordsIn));
    expect(others).toEqual(rows);
    expect(new Set(rows.map(({ length }) => length)).size).toBe(1);
    const words = rows.flat().flatMap(text => text.split(/\s+/).filter(Boolean));
    // Comparing sorted lists finds a word that was doubled as well as one that was lost.
    expect(words.sort()).toEqual(written.sort());
    // Rows without the word give -1, so the maximum is the column of the row that has it.
    const columnOf = (word: string) =>
      Math.max(...rows.map(row => row.findIndex(text => text.split(/\s+/).includes(word))));
    expect([columnOf('b'), columnOf('2')]).toEqual([columnOf('a'), columnOf('1')]);
  },
);
