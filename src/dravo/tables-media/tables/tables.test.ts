/*
 * Tests tables in a real browser, at two levels. The tests of structure build a bare table from
 * short strings, change it through the model functions and read it back as one string for each
 * row. The others start an editor with a stored note, send keys or commands, and compare the grid
 * or the saved content. Where an outcome depends on the selection, they wait before they go on, as
 * the table follows it with a delay.
 */
import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { Editor } from '../../base/editor/Editor';
import { Axis } from '../../base/structure/tableDefs';
import { placeCaret, savedContent, startEditor } from '../../shell/testing/startEditor';
import { getActive, setActive } from './adornments/activeTable';
import { moveLines } from './gestures/moveLines';
import { createTable } from './model/createTable';
import { deleteColumns, deleteRows, insertColumns, insertRows } from './model/editStructure';
import { type Cell, cellsForNode } from './model/findTables';
import { expandIntoRectIndexes, matrix } from './model/matrix';
import { mergeCells, splitCell } from './model/mergeCells';
import { flatten } from './normalizing/flattenTables';
import { normalizeColgroup } from './normalizing/normalizeColgroup';
import { create, getCells, isActive } from './selection/cellSelection';

/**
 * Tests on bare tables leave this undefined, so the cleanup after each test has to cope with no
 * editor.
 */
let editor: Editor | undefined;
afterEach(() => {
  editor?.cleanup();
  editor = undefined;
});

/** A table from rows of cells such as "a", or "a 2x1" for one over two rows and one column. */
function tableOf(...rows: string[]): HTMLTableElement {
  const table = document.createElement('table');
  const colgroup = table.appendChild(document.createElement('colgroup'));
  const body = table.createTBody();
  for (const row of rows) {
    const element = body.insertRow();
    for (const text of row.split('|')) {
      // "a 2x1" gives the content "a" and a cell 2 rows high and 1 column wide; without a second
      // part it is 1x1. A "-" stands for an empty cell, the same sign that `grid` writes for one.
      const [content, spans] = text.trim().split(' ');
      const cell = element.insertCell();
      cell.textContent = content === '-' ? '' : content;
      const [down, across] = (spans ?? '1x1').split('x').map(Number);
      if (down > 1) cell.rowSpan = down;
      if (across > 1) cell.colSpan = across;
    }
  }
  // The first row of the matrix has an entry for each column of the grid, so "a 1x2" alone gets
  // two cols although it is one cell.
  for (const _ of matrix(table)![0]) colgroup.append(document.createElement('col'));
  return table;
}

/** The text that covers each place of the grid. */
const grid = (table: Element) =>
  matrix(table)!.map(row => Array.from(row, slot => slot?.info?.node.textContent || '-').join(''));

// Each case has a name, the rows to start from, the change, and the grid expected after it. A cell
// that spans repeats its letter: "a 1x2" over "b|c" reads "aa", "bc". A column put in at 1 falls
// inside the wide cell, which grows to "aaa", while the row below gets an empty place: "b-c".
test.each<[string, string[], (table: HTMLTableElement) => unknown, string[]]>([
  ['a column before the first widens no cell', ['a 1x2', 'b|c'], t => insertColumns(t, 0), ['-aa', '-bc']],
  ['a column within a wide cell', ['a 1x2', 'b|c'], t => insertColumns(t, 1), ['aaa', 'b-c']],
  ['a column at the end', ['a|b', 'c|d'], t => insertColumns(t, 2, 2), ['ab--', 'cd--']],
  ['rows within a high cell', ['a 2x1|b', 'c'], t => insertRows(t, 1, 2), ['ab', 'a-', 'a-', 'ac']],
  ['a row at the end', ['a|b'], t => insertRows(t, 1), ['ab', '--']],
  ['only columns that exist go', ['a|b|c'], t => deleteColumns(t, [1, 1, 5]), ['ac']],
  ['a wide cell loses a column', ['a 1x2|x', 'b|c|y'], t => deleteColumns(t, [0]), ['ax', 'cy']],
  ['a high cell lives on below', ['a 2x1|b', 'c'], t => deleteRows(t, [0]), ['ac']],
  ['a high cell lives on in its place', ['a|b 2x1|c', 'd|e'], t => deleteRows(t, [0]), ['dbe']],
  ['cells in an L stay', ['a|b', 'c|d'], t => mergeCells(cellsForNode(t).slice(0, 3)), ['ab', 'cd']],
  [
    'a wide and high cell parts into four',
    ['a 2x2|x', 'y'],
    t => splitCell(cellsForNode(t)[0]),
    ['a-x', '--y'],
  ],
  ['a cell parts between others', ['x|a 2x1|y', 'b|c'], t => splitCell(cellsForNode(t)[1]), ['xay', 'b-c']],
])('%s', (_, rows, change, expected) => {
  const table = tableOf(...rows);
  document.body.append(table);
  change(table);
  expect(grid(table)).toEqual(expected);
  // The colgroup has to keep step with the grid: a change that adds or drops a column must do so
  // for its col too.
  const { length } = matrix(table)![0];
  expect(table.querySelectorAll('col')).toHaveLength(length);
  table.remove();
});

test('merged cells keep the content of all', () => {
  const table = tableOf('-|x|y');
  document.body.append(table);
  // The empty first cell adds nothing, not even a space before the x.
  expect(mergeCells(cellsForNode(table))?.textContent).toBe('x y');
  expect(table.rows[0].cells).toHaveLength(1);
  table.remove();
});

test('a rectangle grows until it cuts no cell', () => {
  // The grid is "abc", "ade", "fde". The start is row 0 with columns 0 to 1. There "a" reaches
  // down to row 1, which brings in "d", and that reaches down to row 2. The result is rows 0 to 2
  // and columns 0 to 1; one pass over the first rectangle would stop too early.
  const found = expandIntoRectIndexes(matrix(tableOf('a 2x1|b|c', 'd 2x1|e 2x1', 'f'))!, 0, 0, 0, 1);
  expect(Object.values(found)).toEqual([0, 2, 0, 1]);
});

test('a new table takes its borders from its colour', () => {
  // Without rows and columns given, the table has four cells. The border is a darker shade of the
  // fill: 204 is 80 per cent of 255.
  const [cell, ...others] = cellsForNode(createTable({ cellColor: '#ff0000' }));
  expect(others).toHaveLength(3);
  expect(cell.getAttribute('style')).toBe('border-color: rgb(204, 0, 0); background-color: #ff0000');
  expect(cellsForNode(createTable({ borderColor: '#d3d3d3' }))[0].hasAttribute('style')).toBe(false);
});

// Each case gives the width of the table, those of the cells with an optional span after a slash,
// those of the cols, the flag for pixels, and the widths expected. A cell of 300px over 2 columns
// gives 150px to each. In a table of 500px with two cols of 100px, the "*" gets the remaining
// 300px. With 600px and nothing else said, three columns get 200px each.
test.each([
  [
    'from cells, wide ones last',
    '',
    ['100px', '100px', '300px/2'],
    '',
    false,
    ['100px', '100px', '150px', '150px'],
  ],
  ['with a share of the rest', '500px', ['', '', ''], '100px * 100px', false, ['100px', '300px', '100px']],
  ['in per cent', '', ['', ''], '25% 75%', false, ['25%', '75%']],
  ['even in a table of a width', '600px', ['', '', ''], '', false, ['200px', '200px', '200px']],
  ['none, where nothing says any', '', ['', ''], '', false, ['', '']],
])('widths of columns: %s', (_, width, cells, cols, toPixel, expected) => {
  const table = document.createElement('table');
  table.style.width = width;
  if (cols)
    table.innerHTML = `<colgroup>${cols
      .split(' ')
      .map(each => `<col width="${each}">`)
      .join('')}</colgroup>`;
  const row = table.createTBody().insertRow();
  for (const text of cells) {
    // "300px/2" parts into a width and a span. Without the slash the span is 1, and an empty text
    // sets no width.
    const [cellWidth, span] = text.split('/');
    const cell = row.insertCell();
    cell.colSpan = Number(span ?? 1);
    cell.style.width = cellWidth;
  }
  normalizeColgroup(table, toPixel);
  expect(Array.from(table.querySelectorAll('col'), col => col.style.width)).toEqual(expected);
});

test('nested tables get places of their own', () => {
  const table = tableOf('o|z');
  const [outer] = cellsForNode(table);
  // The cell holds "a", a table of two by two, and "b". It becomes four rows and two columns: "a"
  // and "b" each span both columns, the digits keep their order between them, and the places below
  // "z" are new and empty.
  outer.replaceChildren('a', tableOf('1|2', '3|4'), 'b');
  document.body.append(table);
  flatten(table);
  expect(grid(table)).toEqual(['aaz', '12-', '34-', 'bb-']);
  table.remove();
});

/**
 * The content of a note with one table between the lines x and y. Each letter of a row string
 * becomes a cell of its own, with its text in a div as the editor's cells have it.
 */
const stored = (...rows: string[]) =>
  `<vq-note><div>x</div><table><tbody>${rows
    .map(row => `<tr>${[...row].map(text => `<td><div>${text}</div></td>`).join('')}</tr>`)
    .join('')}</tbody></table><div>y</div></vq-note>`;

/**
 * Sets the shared editor, so the cleanup after the test can reach it. The stored table is found in
 * the field as a `vq-table`, and that element is what the tests work on.
 */
const open = async (...rows: string[]) => {
  editor = await startEditor(stored(...rows));
  editor.field.focus();
  return editor.field.querySelector<HTMLElement>('vq-table')!;
};
/**
 * Gives the work that follows a change of selection 60 ms to finish. Without it a key could come
 * before the table knows its active cell.
 */
const settle = () => new Promise(resolve => setTimeout(resolve, 60));

test('Tab goes from cell to cell, and on into a new row', async () => {
  const table = await open('ab', 'cd');
  placeCaret(editor!, 'c');
  await settle();
  expect(getActive()).toBe(table);
  // From "c", Tab goes to "d", which 1 replaces. The next Tab adds a row, where 2 and 3 go. Two
  // steps back with Shift lead to the second cell of the second row, where 4 replaces the 1. So
  // Tab also selects what the cell holds.
  await userEvent.keyboard('{Tab}1{Tab}2{Tab}3{Shift>}{Tab}{Tab}{/Shift}4');
  expect(grid(table)).toEqual(['ab', 'c4', '23']);
});

test('a key replaces the active one of several selected cells', async () => {
  const table = await open('ab', 'cd');
  const cells = cellsForNode(table);
  const text = (cell: Cell) => cell.querySelector('div')!.firstChild!;
  // A plain selection of text from the first cell to the last has to turn into a selection of
  // cells. That happens later, hence the poll.
  document.getSelection()!.setBaseAndExtent(text(cells[0]), 0, text(cells[3]), 1);
  await expect.poll(() => isActive(table)).toBe(true);
  expect(getCells()).toEqual(cells);
  await userEvent.keyboard('z');
  // Only "d", where the selection ended, is replaced. The other cells keep their text and the
  // selection of cells ends.
  expect(grid(table)).toEqual(['ab', 'cz']);
  expect(isActive()).toBe(false);
  expect(editor!.execCommand('undo')).toBe(true);
  // The marks of selected cells and the cursor proxy belong to the display and must not get into
  // the saved note, not even by way of undo.
  expect(savedContent(editor!)).not.toMatch(/selected|cursor-proxy/);
});

test.each(['{Backspace}', '{Delete}'])('%s empties all selected cells', async key => {
  const table = await open('abc', 'def');
  const cells = cellsForNode(table);
  setActive(table, cells[0]);
  // In a grid three columns wide, cell 4 is "e". The rectangle from "a" to "e" holds a, b, d and
  // e, so "c" and "f" stay.
  create(table, editor!.multirange, cells[0], cells[4]);
  await settle();
  await userEvent.keyboard(key);
  await settle();
  expect(grid(table)).toEqual(['--c', '--f']);
  editor!.execCommand('undo');
  // The table is looked up again, so the check doesn't depend on undo keeping the same element.
  expect(grid(editor!.field.querySelector('vq-table')!)).toEqual(['abc', 'def']);
});

test('arrow keys keep to the column', async () => {
  const table = await open('ab', 'cd');
  placeCaret(editor!, 'b');
  await settle();
  await userEvent.keyboard('{ArrowDown}1');
  // The caret lands at the start of "d", below "b", so the second row reads "c" and then "1d".
  expect(grid(table)).toEqual(['ab', 'c1d']);
});

test('the commands of a table', async () => {
  const table = await open('ab', 'cd');
  const run = (name: string, value?: unknown) => editor!.execCommand(name, value, undefined, true);
  placeCaret(editor!, 'b');
  await settle();
  // The caret is in a cell, and a table can't come into a table.
  expect(run('inserttable')).toBe(false);
  // Without a value the column comes before that of the caret, while "after" puts the row below.
  // The caret stays in "b", so the row deleted next is the first one.
  run('inserttablecol');
  run('inserttablerow', 'after');
  expect(grid(table)).toEqual(['a-b', '---', 'c-d']);
  run('deletetablerow');
  expect(grid(table)).toEqual(['---', 'c-d']);
  setActive(table, cellsForNode(table)[0]);
  // Cells 0 and 4 span the first two columns of both rows. That is why the third cell of each row
  // has no colour below.
  create(table, editor!.multirange, cellsForNode(table)[0], cellsForNode(table)[4]);
  await settle();
  expect(run('tablecellcolor', '#1f3a93')).toBe(true);
  expect(cellsForNode(table).map(cell => Boolean(cell.style.backgroundColor))).toEqual([
    true,
    true,
    false,
    true,
    true,
    false,
  ]);
  expect(run('mergecells')).toBe(true);
  expect(table.querySelectorAll('td')).toHaveLength(3);
  await settle();
  // The same command parts the merged cell again: four cells into one leaves 3 of 6, and the
  // second call brings back 6.
  expect(run('mergecells')).toBe(true);
  expect(table.querySelectorAll('td')).toHaveLength(6);
  run('tablealign', 'center');
  expect(savedContent(editor!)).toContain('margin-left: auto; margin-right: auto');
  expect(run('deletetable')).toBe(true);
  expect(savedContent(editor!)).toBe('<div>x</div><div>y</div>');
});

test('a table parts the line that it comes into', async () => {
  editor = await startEditor('<vq-note><div>abcdef</div></vq-note>');
  editor.field.focus();
  placeCaret(editor, 'abc');
  expect(editor.execCommand('inserttable', { rows: 1, columns: 2 }, undefined, true)).toBe(true);
  // The key goes into the first cell without a click, so the command has to leave the caret there.
  await userEvent.keyboard('1');
  expect(Array.from(editor.field.children, child => child.textContent)).toEqual(['abc', '1', 'def']);
  expect(getActive()).toBe(editor.field.querySelector('vq-table'));
});

test('columns move within a table, and to another', async () => {
  const table = await open('abcd', 'efgh');
  // The target 4 counts places in the grid before the move, so b and c end up behind "d". The
  // moved cells are selected afterwards.
  moveLines(table, table, Axis.VERTICAL, [1, 2], 4, editor!.multirange);
  expect(grid(table)).toEqual(['adbc', 'ehfg']);
  await settle();
  expect(getCells().map(cell => cell.textContent)).toEqual(['b', 'c', 'f', 'g']);
  const other = createTable({ rows: 1, columns: 1 });
  table.after(other);
  moveLines(table, other, Axis.VERTICAL, [0], 1, editor!.multirange);
  expect(grid(table)).toEqual(['dbc', 'hfg']);
  // The other table had one row and gets a second for "e". The column comes in at 1, behind its
  // own empty one.
  expect(grid(other)).toEqual(['-a', '-e']);
});
