/*
 * Checks tables on two levels. The first tests build bare tables with tableOf, change them through
 * the model or normalizing functions and compare the text picture that grid gives. The later ones
 * start a real editor on a stored note, drive it with keys, events and commands, and read the grid
 * or the saved content. Those share one editor variable, which open or the test itself must fill
 * before caretIn can run. Selection news reaches the editor late, so many tests poll until it has
 * arrived, while some leave out the wait on purpose to test that gap.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { endContent, startContent } from '../base/dom/walkNodes';
import type { Editor } from '../base/editor/Editor';
import { setDarkmode } from '../base/store/actions';
import { dispatch } from '../base/store/pageStore';
import { Axis } from '../base/structure/tableDefs';
import { placeCaret, savedContent, startEditor } from '../shell/testing/startEditor';
import { getActive, getActiveCell, setActive } from './adornments/activeTable';
import { moveLines } from './gestures/moveLines';
import { createTable } from './model/createTable';
import { deleteColumns, deleteRows, insertColumns, insertRows } from './model/editStructure';
import { type Cell, cellsForNode } from './model/findTables';
import { expandIntoRectIndexes, matrix } from './model/matrix';
import { mergeCells, splitCell } from './model/mergeCells';
import { flatten } from './normalizing/flattenTables';
import { normalizeColgroup } from './normalizing/normalizeColgroup';
import { create, getCells, isActive, toggleAt } from './selection/cellSelection';

/**
 * Shared by the helpers below and emptied after each test, so that tests which start no editor
 * have nothing to clean up and none sees the editor of the test before.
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
      // "a 2x1" gives the content "a" and the spans "2x1"; plain "a" leaves spans undefined, which
      // falls back to 1x1 below. A "-" makes an empty cell.
      const [content, spans] = text.trim().split(' ');
      const cell = element.insertCell();
      cell.textContent = content === '-' ? '' : content;
      const [down, across] = (spans ?? '1x1').split('x').map(Number);
      if (down > 1) cell.rowSpan = down;
      if (across > 1) cell.colSpan = across;
    }
  }
  // The columns are counted on the finished grid and not by the cells of the first row, since "a
  // 1x2" is one cell but needs two col elements.
  for (const _ of matrix(table)![0]) colgroup.append(document.createElement('col'));
  return table;
}

/** The text that covers each place of the grid. */
const grid = (table: Element) =>
  matrix(table)!.map(row => Array.from(row, slot => slot?.info?.node.textContent || '-').join(''));

// A case holds a name, the rows for tableOf, the change and the expected grid. A spanning cell
// repeats its text in the places it covers, so "a 1x2" over "b|c" reads "aa", "bc". A column put
// in at 0 stands before it and gives "-aa", "-bc"; at 1 it falls inside the wide cell, which grows
// to "aaa", while the row below gets an empty cell: "b-c". A "-" is a place without text.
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
  // The col elements have to follow the change as well: deleting [1, 1, 5] from three columns
  // takes away one, as the 1 counts once and 5 does not exist, and two cols must be left.
  const { length } = matrix(table)![0];
  expect(table.querySelectorAll('col')).toHaveLength(length);
  table.remove();
});

test('merged cells keep the content of all', () => {
  const table = tableOf('-|x|y');
  document.body.append(table);
  // The empty first cell adds no space of its own, so the text is "x y" without a leading gap.
  expect(mergeCells(cellsForNode(table))?.textContent).toBe('x y');
  expect(table.rows[0].cells).toHaveLength(1);
  table.remove();
});

test('a rectangle grows until it cuts no cell', () => {
  // The grid reads "abc", "ade", "fde". The start covers a and b in row 0; a reaches down to row
  // 1, where column 1 holds d, and d reaches down to row 2. The result is therefore rows 0 to 2
  // and columns 0 to 1.
  const found = expandIntoRectIndexes(matrix(tableOf('a 2x1|b|c', 'd 2x1|e 2x1', 'f'))!, 0, 0, 0, 1);
  expect(Object.values(found)).toEqual([0, 2, 0, 1]);
});

test('a new table takes its borders from its colour', () => {
  // Without a given size the table has four cells, of which the first is looked at closely.
  const [cell, ...others] = cellsForNode(createTable({ cellColor: '#ff0000' }));
  expect(others).toHaveLength(3);
  // The border is a darker shade of the cell colour: red falls from 255 to 204, which is four
  // fifths. A border colour of #d3d3d3 with no cell colour, in contrast, leaves no style on the
  // cell.
  expect(cell.getAttribute('style')).toBe('border-color: rgb(204, 0, 0); background-color: #ff0000');
  expect(cellsForNode(createTable({ borderColor: '#d3d3d3' }))[0].hasAttribute('style')).toBe(false);
});

// A case holds a name, the width of the table, the cells as width/span, the widths of existing
// cols, the toPixel flag and the expected widths. "300px/2" is one cell over two columns and gives
// 150px to each. In a table of 500px, "100px * 100px" leaves 300px for the star. With toPixel,
// 72pt and 1in both become 96px.
test.each([
  [
    'from cells, wide ones last',
    '',
    ['100px', '100px', '300px/2'],
    '',
    false,
    ['100px', '100px', '150px', '150px'],
  ],
  ['from cells of an office program', '', ['72pt', '1in'], '', true, ['96px', '96px']],
  ['with a share of the rest', '500px', ['', '', ''], '100px * 100px', false, ['100px', '300px', '100px']],
  ['in per cent', '', ['', ''], '25% 75%', false, ['25%', '75%']],
  ['even in a table of a width', '600px', ['', '', ''], '', false, ['200px', '200px', '200px']],
  ['none, where nothing says any', '', ['', ''], '', false, ['', '']],
])('widths of columns: %s', (_, width, cells, cols, toPixel, expected) => {
  const table = document.createElement('table');
  table.style.width = width;
  // A colgroup is built just for the cases that name cols; in the others the widths have to come
  // from the cells or from the table.
  if (cols)
    table.innerHTML = `<colgroup>${cols
      .split(' ')
      .map(each => `<col width="${each}">`)
      .join('')}</colgroup>`;
  const row = table.createTBody().insertRow();
  for (const text of cells) {
    const [cellWidth, span] = text.split('/');
    const cell = row.insertCell();
    cell.colSpan = Number(span ?? 1);
    cell.style.width = cellWidth;
  }
  normalizeColgroup(table, toPixel);
  expect(Array.from(table.querySelectorAll('col'), col => col.style.width)).toEqual(expected);
});

/** A row that begins with a table. */
function tableAround(inner: HTMLTableElement, ...texts: string[]): HTMLTableElement {
  const table = tableOf(['-', ...texts].join('|'));
  // The "-" made the first cell empty, so the inner table is all that it holds.
  table.rows[0].cells[0].append(inner);
  return table;
}

/**
 * A picture has no text and is invisible to grid, which is why the test below counts the img
 * elements separately.
 */
const picture = () => Object.assign(document.createElement('img'), { className: 'vq-media' });

// The numbers are positions in cellsForNode, and the functions build fresh nodes when the test
// runs. In the first case the cell "o" comes to hold "a", a table of two by two and "b". It turns
// into four rows and two columns: the texts span the full width as "aa" and "bb", the inner cells
// lie between them, and "z" stays beside the first row. In a high cell of two rows, an inner table
// of three rows adds a third one, "56-".
test.each<[string, string[], Record<number, () => (Node | string)[]>, string[]]>([
  ['between texts', ['o|z'], { 0: () => ['a', tableOf('1|2', '3|4'), 'b'] }, ['aaz', '12-', '34-', 'bb-']],
  ['in a wide cell', ['o 1x2|k', 'p|q|r'], { 0: () => [tableOf('1|2')] }, ['12k', 'pqr']],
  ['in a high cell', ['o 2x1|k', 'r'], { 0: () => [tableOf('1|2', '3|4', '5|6')] }, ['12k', '34r', '56-']],
  ['with a short first row', ['o|k'], { 0: () => [tableOf('1', '2|3')] }, ['1-k', '23-']],
  ['with merged cells', ['o|k'], { 0: () => [tableOf('1 1x2', '2|3')] }, ['11k', '23-']],
  ['side by side', ['o|p'], { 0: () => [tableOf('1', '2')], 1: () => [tableOf('3', '4')] }, ['13', '24']],
  ['one after the other', ['o|k'], { 0: () => [tableOf('1|2'), tableOf('3|4')] }, ['12k', '34-']],
  ['one in the other', ['o|k'], { 0: () => [tableAround(tableOf('1|2'), '3')] }, ['123k']],
  ['between pictures', ['o|k'], { 0: () => [picture(), tableOf('1'), picture()] }, ['-k', '1-', '--']],
])('nested tables get places of their own: %s', (_, rows, contents, expected) => {
  const table = tableOf(...rows);
  for (const [at, cell] of cellsForNode(table).entries())
    if (contents[at]) cell.replaceChildren(...contents[at]());
  // Counted before flattening, so that a picture lost or doubled on the way shows up.
  const pictures = table.querySelectorAll('img').length;
  document.body.append(table);
  flatten(table);
  expect(grid(table)).toEqual(expected);
  expect(table.querySelectorAll('img')).toHaveLength(pictures);
  table.remove();
});

test.each(['td', 'tr', 'table'])('cells of a nested table keep the colours that its %s has', selector => {
  const inner = tableOf('1');
  // querySelector looks at descendants only, so "table" finds nothing within the inner table and
  // the table itself is coloured.
  const coloured = inner.querySelector<HTMLElement>(selector) ?? inner;
  coloured.setAttribute('bgcolor', '#333333');
  coloured.style.color = 'white';
  const table = tableAround(inner, 'k');
  flatten(table);
  // The cell that came from the inner table carries the colours itself now, as the row or table
  // that had them is gone; #333333 reads as rgb(51, 51, 51). The neighbour "k" must not pick them
  // up.
  expect(cellsForNode(table).map(({ style }) => [style.backgroundColor, style.color])).toEqual([
    ['rgb(51, 51, 51)', 'white'],
    ['', ''],
  ]);
});

/**
 * Here a string is a row and each character a cell, unlike in tableOf, where "|" parts them. The
 * lines x and y give the tests a place before and after the table.
 */
const stored = (...rows: string[]) =>
  `<vq-note><div>x</div><table><tbody>${rows
    .map(row => `<tr>${[...row].map(text => `<td><div>${text}</div></td>`).join('')}</tr>`)
    .join('')}</tbody></table><div>y</div></vq-note>`;

/**
 * Fills the shared editor and focuses the field, without which keys from userEvent would go
 * elsewhere. The stored table is found as a vq-table in the field.
 */
const open = async (...rows: string[]) => {
  editor = await startEditor(stored(...rows));
  editor.field.focus();
  return editor.field.querySelector<HTMLElement>('vq-table')!;
};
/**
 * Moving the caret is not enough: the active cell is updated later, so a key sent without this
 * wait could still meet the old state.
 */
const caretIn = async (text: string) => {
  placeCaret(editor!, text);
  await expect.poll(() => getActiveCell()?.textContent).toBe(text);
};

test('Tab, and Shift and Tab, go from cell to cell, and on into a new row', async () => {
  const table = await open('ab', 'cd');
  await caretIn('c');
  expect(getActive()).toBe(table);
  // Tab from c goes to d, where 1 replaces the text. The next Tab adds a row for 2, and another
  // leads to 3. Two steps back end in the cell with 1, which 4 replaces.
  await userEvent.keyboard('{Tab}1{Tab}2{Tab}3{Shift>}{Tab}{Tab}{/Shift}4');
  expect(grid(table)).toEqual(['ab', 'c4', '23']);
  // One Tab key held down for nine repeats stops in the last cell and adds no rows; 5 then
  // replaces the 3.
  await userEvent.keyboard('{Tab>9/}5');
  expect(grid(table)).toEqual(['ab', 'c4', '25']);
});

test.each([
  ['{Tab}z', ['ab', 'cd', 'zf']],
  ['{Shift>}{Tab}{/Shift}z', ['ab', 'zd', 'ef']],
])('%s leaves a selection of cells, and no cell is emptied', async (keys, expected) => {
  const table = await open('ab', 'cd', 'ef');
  const cells = cellsForNode(table);
  const text = (cell: Cell) => cell.querySelector('div')!.firstChild!;
  // The selection covers a to d and makes d the active cell. Tab therefore goes on to e and Shift
  // with Tab back to c, and z replaces just the text found there.
  document.getSelection()!.setBaseAndExtent(text(cells[0]), 0, text(cells[3]), 1);
  await expect.poll(() => isActive(table)).toBe(true);
  await userEvent.keyboard(keys);
  expect(grid(table)).toEqual(expected);
  expect(isActive()).toBe(false);
});

test('what the page draws around a table is no step to undo', async () => {
  const table = await open('ab', 'cd');
  const [first, ...others] = cellsForNode(table);
  // The drawing happens between the two change calls, where a real edit would be recorded for
  // undo.
  editor!.dispatchBeforeChange();
  setActive(table, first);
  create(table, editor!.multirange, first, others[0]);
  await expect.poll(() => isActive(table)).toBe(true);
  editor!.dispatchChange();
  // Makes sure that something was drawn at all; otherwise the failed undo below would prove
  // nothing.
  expect(table.querySelector('.handle')).not.toBeNull();
  expect(editor!.execCommand('undo')).toBe(false);
});

test('a key that comes before the news of a press beside the table leaves the cells that were selected', async () => {
  const table = await open('ab', 'cd');
  const [first, , , last] = cellsForNode(table);
  document.getSelection()!.setBaseAndExtent(startContent(first), 0, startContent(last), 1);
  await expect.poll(() => isActive(table)).toBe(true);
  // No wait follows on purpose: the browser's caret is already at y while the editor still holds
  // the four cells as selected.
  placeCaret(editor!, 'y');
  const key = new KeyboardEvent('keydown', { key: 'z', keyCode: 90, bubbles: true, cancelable: true });
  // dispatchEvent returns true when no listener prevented the default, so the key was left to the
  // browser and not used to replace a cell.
  expect(editor!.field.dispatchEvent(key)).toBe(true);
  expect(grid(table)).toEqual(['ab', 'cd']);
});

test('a key right after an undo finds the cells selected that were so before', async () => {
  const table = await open('ab', 'cd');
  const [first, , , last] = cellsForNode(table);
  document.getSelection()!.setBaseAndExtent(startContent(first), 0, startContent(last), 1);
  await expect.poll(() => isActive(table)).toBe(true);
  await userEvent.keyboard('z');
  await expect.poll(() => isActive()).toBe(false);
  editor!.execCommand('undo');
  // Sent in the same turn as the undo, before the selection news can arrive. Shift changes no
  // text, so the test sees just whether the cells are selected again.
  editor!.field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Shift', bubbles: true }));
  expect(getCells()).toHaveLength(4);
});

test.each(['selected', 'brought back by an undo', 'left by an arrow key'])(
  'a press that comes right after cells were %s leaves them, and one writes there',
  async how => {
    const table = await open('ab', 'cd');
    const [first, , , last] = cellsForNode(table);
    // Returns false if a listener prevented the default. The browser types nothing for a
    // dispatched event, so the grid can be compared unchanged afterwards.
    const press = (key: string) =>
      editor!.field.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
    // In this case no cells are selected: the arrow key leaves b, and the press then goes into d.
    // The other two cases press in the line after the table.
    if (how.startsWith('left')) {
      await caretIn('b');
      press('ArrowRight');
    } else create(table, editor!.multirange, first, last);
    if (how.startsWith('brought')) {
      await expect.poll(() => isActive(table)).toBe(true);
      await userEvent.keyboard('z');
      await expect.poll(() => isActive()).toBe(false);
      editor!.execCommand('undo');
    }
    const place = startContent(how.startsWith('left') ? last : editor!.field.lastElementChild!);
    // The press, the new caret and the key follow each other without a wait, so the editor has to
    // learn of the new place from the press or the key itself.
    place.parentElement!.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, cancelable: true }));
    document.getSelection()!.collapse(place, 1);
    expect(press('z')).toBe(true);
    expect(editor!.getRange()!.startContainer).toBe(place);
    expect(grid(table)).toEqual(['ab', 'cd']);
  },
);

test('a key replaces the active one of several selected cells', async () => {
  const table = await open('ab', 'cd');
  const cells = cellsForNode(table);
  const text = (cell: Cell) => cell.querySelector('div')!.firstChild!;
  document.getSelection()!.setBaseAndExtent(text(cells[0]), 0, text(cells[3]), 1);
  await expect.poll(() => isActive(table)).toBe(true);
  expect(getCells()).toEqual(cells);
  await userEvent.keyboard('z');
  // The active cell is the last one, d; the other three keep their text although they were
  // selected too.
  expect(grid(table)).toEqual(['ab', 'cz']);
  expect(isActive()).toBe(false);
  expect(editor!.execCommand('undo')).toBe(true);
  // Undo brings the selection back, but its marks belong to the page and must not get into the
  // saved note.
  expect(savedContent(editor!)).not.toMatch(/selected|cursor-proxy/);
});

test.each(['x', '{Control>}{Backspace}{/Control}x'])(
  'who types %s when the app has locked the note for a moment writes in the cell that was active',
  async keys => {
    const table = await open('ab', 'cd');
    const [, , first, last] = cellsForNode(table);
    document.getSelection()!.setBaseAndExtent(startContent(first), 0, startContent(last), 1);
    await expect.poll(() => isActive(table)).toBe(true);
    // Locking and unlocking drops the selection of cells but leaves the caret at the end of d. So
    // x is added as "dx" instead of replacing the text, and Control with Backspace first removes
    // the d, which leaves "x".
    editor!.execCommand('active', false);
    editor!.execCommand('active', true);
    await userEvent.keyboard(keys);
    expect(grid(table)).toEqual(['ab', keys === 'x' ? 'cdx' : 'cx']);
  },
);

test.each<[string, () => unknown]>([
  ['types', () => userEvent.keyboard('z')],
  ['pastes', () => editor!.execCommand('paste', 'z', undefined, true)],
])('who takes the first of the selected cells out again and %s keeps what it holds', async (_, write) => {
  const table = await open('ab', 'cd');
  const cells = cellsForNode(table);
  create(table, editor!.multirange, cells[0], cells[3]);
  // With a taken out, the caret is in a cell that is no longer selected, so writing adds to its
  // text and gives "az".
  toggleAt(cells[0]);
  await write();
  expect(grid(table)).toEqual(['az', 'cd']);
});

test.each(['{Backspace}', '{Delete}'])('%s empties all selected cells', async key => {
  const table = await open('abc', 'def');
  const cells = cellsForNode(table);
  setActive(table, cells[0]);
  // In a grid three wide, cells 0 and 4 are the corners a and e. The rectangle holds a, b, d and
  // e, so c and f keep their text.
  create(table, editor!.multirange, cells[0], cells[4]);
  await userEvent.keyboard(key);
  expect(grid(table)).toEqual(['--c', '--f']);
  editor!.execCommand('undo');
  // The table is looked up again, so the check does not rely on the old element outliving the
  // undo.
  expect(grid(editor!.field.querySelector('vq-table')!)).toEqual(['abc', 'def']);
});

test('arrow keys keep to the column', async () => {
  const table = await open('ab', 'cd');
  await caretIn('b');
  // From b the caret goes down into d, not into c, and lands before its text.
  await userEvent.keyboard('{ArrowDown}1');
  expect(grid(table)).toEqual(['ab', 'c1d']);
});

test('the commands of a table', async () => {
  const table = await open('ab', 'cd');
  const run = (name: string, value?: unknown) => editor!.execCommand(name, value, undefined, true);
  await caretIn('b');
  // Within a table the command refuses, so no table gets into another by this way.
  expect(run('inserttable')).toBe(false);
  // Without a value the column goes before the caret's cell; "after" puts the row below it. The
  // caret stays in b, which is why deletetablerow then removes the first row.
  run('inserttablecol');
  run('inserttablerow', 'after');
  expect(grid(table)).toEqual(['a-b', '---', 'c-d']);
  run('deletetablerow');
  expect(grid(table)).toEqual(['---', 'c-d']);
  setActive(table, cellsForNode(table)[0]);
  // Cells 0 and 4 span the first two columns of both rows, so the third column stays without
  // colour in the list below.
  create(table, editor!.multirange, cellsForNode(table)[0], cellsForNode(table)[4]);
  expect(run('tablecellcolor', '#1f3a93')).toBe(true);
  expect(cellsForNode(table).map(cell => Boolean(cell.style.backgroundColor))).toEqual([
    true,
    true,
    false,
    true,
    true,
    false,
  ]);
  // Four of the six cells become one, which leaves three. The same command on a merged cell parts
  // it again into the original six.
  expect(run('mergecells')).toBe(true);
  expect(table.querySelectorAll('td')).toHaveLength(3);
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
  // Typing without placing the caret shows that it is already in the first cell of the new table,
  // with the line parted around it.
  await userEvent.keyboard('1');
  expect(Array.from(editor.field.children, child => child.textContent)).toEqual(['abc', '1', 'def']);
  expect(getActive()).toBe(editor.field.querySelector('vq-table'));
});

test('columns move within a table, and to another', async () => {
  const table = await open('abcd', 'efgh');
  // The target is counted before the lines are taken out: 4 is the end of four columns, so b and c
  // go behind d. The moved cells are selected afterwards.
  moveLines(table, table, Axis.VERTICAL, [1, 2], 4, editor!.multirange);
  expect(grid(table)).toEqual(['adbc', 'ehfg']);
  expect(getCells().map(cell => cell.textContent)).toEqual(['b', 'c', 'f', 'g']);
  const other = createTable({ rows: 1, columns: 1 });
  table.after(other);
  // The other table has one row and the column brings two cells, so a row is added there; the
  // place above is empty in neither column that was moved.
  moveLines(table, other, Axis.VERTICAL, [0], 1, editor!.multirange);
  expect(grid(table)).toEqual(['dbc', 'hfg']);
  expect(grid(other)).toEqual(['-a', '-e']);
});

test('rows move within a table, and to another', async () => {
  const table = await open('ab', 'cd', 'ef', 'gh');
  // Target 3 means before gh in the old count, although two rows above it are taken out first.
  moveLines(table, table, Axis.HORIZONTAL, [0, 1], 3, editor!.multirange);
  expect(grid(table)).toEqual(['ef', 'ab', 'cd', 'gh']);
  const other = createTable({ rows: 1, columns: 1 });
  table.after(other);
  // Here the target is too narrow for rows of two cells and gains a column, so its own row reads
  // "--".
  moveLines(table, other, Axis.HORIZONTAL, [1, 2], 1, editor!.multirange);
  expect(grid(table)).toEqual(['ef', 'gh']);
  expect(grid(other)).toEqual(['--', 'ab', 'cd']);
});

test.each([
  ['deletetablerow', 'e', ['abc', 'g!hi']],
  ['deletetablerow', 'i', ['abc', 'de!f']],
  ['deletetablecol', 'e', ['ac', 'd!f', 'gi']],
  ['deletetablecol', 'i', ['ab', 'de', 'g!h']],
])('after %s at %s the caret is in the neighbouring cell', async (command, text, expected) => {
  const table = await open('abc', 'def', 'ghi');
  await caretIn(text);
  editor!.execCommand(command);
  // The typed mark shows where the caret went: into the cell below or to the right, or, when the
  // last row or column was deleted, the one above or to the left.
  await userEvent.keyboard('!');
  expect(grid(table)).toEqual(expected);
});

test.each([
  ['td', 'rgba(0, 0, 0, 0)'],
  ['tr', 'rgb(255, 255, 255)'],
])('a cell whose %s an old note has coloured can be white again', async (selector, expected) => {
  const table = await open('a');
  const [cell] = cellsForNode(table);
  // For td, closest gives the cell itself. Its colour can simply go, leaving it transparent; a
  // coloured row would shine through, so there the cell needs a white of its own.
  cell.closest(selector)!.setAttribute('bgcolor', '#ffcccc');
  await caretIn('a');
  editor!.execCommand('tablecellcolor', '#ffffff');
  expect(getComputedStyle(cell).backgroundColor).toBe(expected);
});

test('a dark cell has light text, also what is written there later, and marked words can be read', async () => {
  const table = await open('ab');
  const [filled, empty] = cellsForNode(table);
  filled.innerHTML = '<div>a <span style="background-color: rgb(255, 250, 165);">b</span></div>';
  empty.innerHTML = '<div><br></div>';
  create(table, editor!.multirange, filled, empty);
  const changed = vi.fn();
  editor!.on('change', changed);
  editor!.execCommand('tablecellcolor', '#1f3a93', undefined, true);
  // The listener was added after the selection was made, and colouring two cells has to count as
  // one change.
  expect(changed).toHaveBeenCalledOnce();
  await userEvent.keyboard('x');
  for (const cell of [filled, empty])
    expect(getComputedStyle(startContent(cell).parentElement!).color).toBe('rgb(255, 255, 255)');
  // The marked word has a light background of its own, so it needs dark text even in a dark cell.
  expect(getComputedStyle(endContent(filled).parentElement!).color).toBe('rgb(0, 0, 0)');
  const [first, last] = [startContent(filled), endContent(filled)];
  editor!.selection.select(first, 0, last, 1);
  // The first highlight leaves both texts black and the second leaves both white. They are looked
  // up anew each time, since the command may replace the nodes.
  for (const colour of ['rgb(0, 0, 0)', 'rgb(255, 255, 255)']) {
    editor!.execCommand('highlight');
    for (const text of [startContent(filled), endContent(filled)])
      expect(getComputedStyle(text.parentElement!).color).toBe(colour);
  }
  empty.innerHTML = '<div><a href="https://a.example">a link</a></div>';
  expect(getComputedStyle(empty.querySelector('a')!).color).toBe('rgb(255, 255, 255)');
});

test.each([
  ['{Backspace}', 'ab'],
  ['x', 'abx'],
])('%s takes all of a selection that reaches from a text into a table', async (key, expected) => {
  editor = await startEditor(stored('12').replace('>x<', '>abcd<'));
  editor.field.focus();
  const [text, cell] = [editor.field, editor.field.querySelector('td')!].map(startContent);
  // Reaches from behind "ab" into the first cell. The table is then selected whole, so a key
  // removes "cd" and the table together, not just the first cell's text.
  document.getSelection()!.setBaseAndExtent(text, 2, cell, 1);
  await expect.poll(() => editor!.field.querySelector('vq-table.selected')).not.toBeNull();
  await userEvent.keyboard(key);
  expect(savedContent(editor).replaceAll('<br />', '')).toBe(`<div>${expected}</div><div>y</div>`);
});

test('a new table on a dark page is saved in the colour that was asked for', async () => {
  editor = await startEditor('<vq-note><div>x</div></vq-note>');
  dispatch(setDarkmode(true));
  // Dark mode lives in the page's store and not in the editor, so cleanup of the editor would not
  // reset it for later tests.
  onTestFinished(() => void dispatch(setDarkmode(false)));
  placeCaret(editor, 'x');
  editor.execCommand('inserttable', { rows: 1, columns: 1, cellColor: '#ffeeaa' });
  // On the dark page the cell shows an adapted colour; the saved note must still hold #ffeeaa,
  // which is rgb(255, 238, 170).
  expect(editor.field.querySelector('td')!.style.backgroundColor).not.toBe('rgb(255, 238, 170)');
  expect(savedContent(editor)).toContain('background-color: rgb(255, 238, 170)');
});

test.each([
  ['a line that begins with a break', '<div><br/>hello</div>', {}],
  ['a line in view mode', '<div>hello</div>', { stayInEditMode: false }],
])('a new table leaves %s', async (_, line, payload) => {
  editor = await startEditor(`<vq-note>${line}</vq-note>`, { noNormalize: true, ...payload });
  placeCaret(editor, 'hello');
  expect(editor.execCommand('inserttable')).toBe(true);
  // The line's text must still be there, in front of the table.
  expect(savedContent(editor)).toMatch(/hello.*<table/);
});

test('a table with a table in it becomes one that is edited, also after the next load', async () => {
  const nested = '<table><tr><td>1</td><td>2</td></tr></table>';
  editor = await startEditor(
    `<vq-note><table><tr><td colspan="2">${nested}</td><td>keep</td></tr></table></vq-note>`,
  );
  placeCaret(editor, 'keep');
  expect(editor.execCommand('migratetable')).toBe(true);
  // savedContent comes without the vq-note element, so it is wrapped again before loading. The
  // inner cells 1 and 2 take the two columns that the wide cell covered.
  editor.execCommand('content', `<vq-note>${savedContent(editor)}</vq-note>`);
  expect(grid(editor.field.querySelector('vq-table')!)).toEqual(['12keep']);
});
