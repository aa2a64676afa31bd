/*
 * Drives smart tables in a real editor view and compares what the document, the history, the cell
 * DOM and the popup store hold afterwards. A note is opened from nodes built by `smart` or
 * `block`, then changed through commands, pastes, drops or transactions, and read back as one
 * string by `each` and its variants. The current `view` is shared by the helpers, and they read
 * its state anew at each call, so positions have to be asked for again after a change that moves
 * them. Cells finish part of their work in timers, which is why many tests wait before they
 * compare. A few tests use random input to check that nothing picked or moved gets lost.
 */
import fc from 'fast-check';
import { history, undo } from 'prosemirror-history';
import { Fragment, type Node, Slice } from 'prosemirror-model';
import { TextSelection } from 'prosemirror-state';
import { CellSelection, deleteCellSelection, mergeCells } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { insertBlock } from '../../base/blocks/insertBlock';
import { editInPieces } from '../../base/commands/editInPieces';
import { platform } from '../../base/config/platform';
import { pluginKeys } from '../../base/editor/pluginKeys';
import type { DropAnswer } from '../../base/editor/viewHooks';
import { kordoL10n } from '../../base/l10n/localizer';
import { editorStore } from '../../base/store/editorStore';
import type { CellOption, CellTypeData, CellTypeInfo } from '../../base/tables/cellTypeInfo';
import { getColumnWidths } from '../../base/tables/columnWidths';
import { createSmartTable } from '../../base/tables/createSmartTable';
import type { HeadInfo } from '../../base/tables/headInfos';
import { tableKinds } from '../../base/tables/tableKinds';
import { block, openNote, p, schema } from '../../base/testing/noteView';
import { standingNote } from '../../base/testing/standingNote';
import { typeText } from '../../base/writer/typeText';
import type { SelectReport } from '../cells/behaviors/selectBehavior';
import { needsConfirm, setColumnType } from '../cells/setColumnType';
import { tableCommandsOf } from '../commands/tableCommands';
import { pasteIntoCells } from '../shared/moving/cellGrid';
import { insertColumn, insertRow, setColumnTypeInfo } from '../shared/tableStructure';
import { tablesFeature } from '../tablesFeature';
import { columnStatistics } from './columnStatistics';
import { smartTableDropHandler } from './smartTableDragDrop';

/**
 * Assigned by `open` or directly by a test. The helpers below look it up when they are called, so
 * they work on whichever note was opened last.
 */
let view: EditorView;
beforeEach(() => {
  // The expectations depend on this setup: names like `Column2` and figures grouped like `1,234.5`
  // are what the English locale gives.
  platform.init('web');
  kordoL10n.setLocale('en');
  standingNote();
});

/**
 * The cast lets tests name a type with no settings or with just those that matter to them, so a
 * cell may have an empty `data`.
 */
const type = (name: string, data: CellTypeData = {}) => ({ type: name, data }) as CellTypeInfo;
/**
 * Takes block nodes as its content, unlike the cells of `smart`, which get wrapped in one
 * paragraph. Tests that need several paragraphs, a picture or a file in a cell build it with this.
 */
const td = (typeInfo: CellTypeInfo, ...content: Node[]) => block('td', { typeInfo }, ...content);

/** A table whose columns have the types; cells are texts, or what stands in a paragraph. */
function smart(types: CellTypeInfo[], rows: (string | Node | Node[])[][], attrs: object = {}): Node {
  // The heads are called H0, H1 and so on by their first place. After a move or a deletion,
  // `heads()` therefore tells which original column stands where.
  const headInfos = types.map((_, i) => ({ style: {}, text: `H${i}`, cellStyle: {}, countType: 'count' }));
  const cols = types.map(() => ({ width: 190 }));
  // `flat` lets a cell be a text, a node or a list of nodes. An empty list gives a paragraph
  // without content. The type comes from the index in the row, so `smart` cannot build merged
  // cells; tests that need them merge afterwards or use `block`.
  const cells = (row: (string | Node | Node[])[]) => row.map((cell, i) => td(types[i], p(...[cell].flat())));
  // `attrs` is spread last and so can replace the heads or widths made here, as the test with
  // `headInfos: []` does.
  return block(
    'smarttable',
    { headInfos, cols, ...attrs },
    ...rows.map(row => block('tr', {}, ...cells(row))),
  );
}

/** Cells write what they have to in a timer without delay, which runs before this one. */
const settle = () => new Promise(resolve => setTimeout(resolve));

/**
 * Returns after the timers that the cells set on opening have run. Tests that want to see the
 * state before that call `openNote` themselves.
 */
async function open(...blocks: Node[]): Promise<void> {
  view = openNote([tablesFeature], blocks, [history()]);
  await settle();
}

/**
 * Document nodes are immutable, so this has to be a function: a node kept from before a dispatch
 * would still show the old content.
 */
const tableNode = () => view.state.doc.content.content.find(node => node.type.name === 'smarttable')!;
/**
 * Joins cells with a blank and rows with ` / `. Empty cells still leave their separators: a row of
 * `''` and `'2'` reads ` 2`, and a row of two empty cells reads as a single blank. The odd runs of
 * blanks in the expected strings come from this and have to stay.
 */
const each = (read: (cell: Node) => unknown, node = tableNode()) =>
  node.content.content.map(row => row.content.content.map(read).join(' ')).join(' / ');
const texts = () => each(cell => cell.textContent);
const types = () => each(cell => cell.attrs.typeInfo.type);
/**
 * An empty paragraph has no first child, so the optional chaining turns it into `false` instead of
 * an error.
 */
const hasTodo = () => each(cell => cell.firstChild!.firstChild?.type.name === 'todo');
const heads = () =>
  tableNode()
    .attrs.headInfos.map(({ text }: { text: string }) => text)
    .join(' ');

/** The position of a cell in the first smart table of the note, which begins it. */
function cellPos(row: number, column: number): number {
  // Position 0 is before the table, 1 before its first row and 2 before the first cell. `column`
  // counts the nodes in the row and not the columns of the grid: once the first two cells of a row
  // are merged, `cellPos(0, 1)` is the cell in the third grid column.
  let pos = 2;
  for (let i = 0; i < row; i++) pos += tableNode().child(i).nodeSize;
  for (let i = 0; i < column; i++) pos += tableNode().child(row).child(i).nodeSize;
  return pos;
}
/**
 * Selects whole cells, from one corner of a rectangle to the other, or a single cell if one corner
 * is given. Pastes and drags treat this differently from a caret inside a cell.
 */
const select = (from: [number, number], to = from) =>
  view.dispatch(
    view.state.tr.setSelection(CellSelection.create(view.state.doc, cellPos(...from), cellPos(...to))),
  );
/**
 * One step goes into the cell and one into its paragraph, so this is the place before the first
 * letter. The same `+ 2` is used throughout for the start of a cell's text.
 */
const caretIn = (cell: [number, number]) => TextSelection.create(view.state.doc, cellPos(...cell) + 2);
/**
 * The cast to one known name merely satisfies the type of the command table. A name that has no
 * command gives `undefined` without an error, so a misspelt one shows up first in a later
 * expectation.
 */
const run = (name: string, value?: unknown) =>
  tablesFeature.commands?.[name as 'mergecells']?.execCommand?.({
    name,
    value,
    state: view.state,
    dispatch: view.dispatch,
    view,
  });

describe('the structure', () => {
  it('has a head for each column, and rows with the types of the columns', async () => {
    await open(smart([type('text'), type('number')], [['a', '1']]));
    const { tr } = view.state;
    // The inner call runs first: the column goes in at index 1, and the row then goes in at index
    // 0 of a table that already has three columns. Both use the same transaction.
    insertRow(insertColumn(tr, 0, 1), 0, 0);
    view.dispatch(tr);
    await settle();
    // The new head is numbered by its place, so index 1 gives `Column2`, and the old second head
    // moves on to third place.
    expect(heads()).toBe('H0 Column2 H1');
    expect(types()).toBe('text text number / text text number');
    // Three columns of 190 pixels each make 570.
    expect(tableNode().attrs.width).toBe('570px');
    expect(each(cell => cell.attrs.changeType)).not.toContain('true');
  });

  it('has its heads in their places though none were stored', async () => {
    await open(smart([type('text'), type('text')], [['a', 'b']], { headInfos: [] }));
    view.dispatch(insertColumn(view.state.tr, 0, 2));
    run('columnheadername', { pos: 1, column: 1, name: 'Second' });
    // The blank in front is the head of column 0, which has no text but must still take its place.
    // Without it, `Second` would stand over the wrong column.
    expect(heads()).toBe(' Second Column3');
  });

  // No waiting for timers here, and 250 rows, so that many cells are far out of sight. What such
  // cells fill in by themselves must not become a step of its own in the history.
  it('is undone step by step, also where cells that nobody has seen yet fill themselves', () => {
    const rows = Array.from({ length: 250 }, () => ['a', '', '']);
    const columns = [type('text'), type('checkBox'), type('degree', { icons: 'bulb', maxDegree: 5 })];
    view = openNote([tablesFeature], [smart(columns, rows)], [history()]);
    // The history plugin joins neighbouring changes that follow each other quickly. A time of 1
    // lies far before that of the next command, so the inserted column starts a new group and the
    // first undo takes back the column alone.
    view.dispatch(view.state.tr.insertText('typed ', cellPos(200, 0) + 2).setTime(1));
    run('insertsmarttablecol', 'after');
    undo(view.state, view.dispatch);
    expect(texts()).toContain('typed a');
    undo(view.state, view.dispatch);
    expect(texts()).not.toContain('typed');
  });

  it('grows in one step for all rows that are pasted, which get the types of its columns', async () => {
    // The table starts with one row and 200 are pasted from its first cell on, so 199 have to be
    // added. The pasted cells bring no type.
    await open(smart([type('text'), type('number'), type('percent')], [['a', '1', '2']]));
    const row = block('tr', ...['b', '3', '4'].map(text => block('td', p(text))));
    const rows = Array<Node>(200).fill(row);
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, cellPos(0, 0) + 2)));
    const dispatch = vi.spyOn(view, 'dispatch');
    pasteIntoCells(view, new Slice(Fragment.from(block('table', ...rows)), 0, 0));
    // The first transaction is the one that pastes. With 200 rows of three cells, a step for each
    // cell would make 600, so the bound allows about one for each row.
    expect(dispatch.mock.calls[0][0].steps.length).toBeLessThan(210);
    expect(types()).toBe(Array(200).fill('text number percent').join(' / '));
  });

  it('gives the cells of all rows that a paste adds names of their own, by which their files find them', async () => {
    await open(smart([type('text'), type('attachment')], [['', '']]));
    view.dispatch(view.state.tr.setSelection(caretIn([0, 0])));
    // The pasted rows are one cell wide and do not reach the attachment column. Its cells in the
    // two added rows are therefore made by the table, and their `blockId` is what is compared.
    const rows = ['a', 'b', 'c'].map(text => block('tr', block('td', p(text))));
    pasteIntoCells(view, new Slice(Fragment.from(block('table', ...rows)), 0, 0));
    expect(new Set(tableNode().children.map(row => row.lastChild!.attrs.blockId)).size).toBe(3);
  });

  it('takes in all rows that are pasted over a single selected cell, and keeps the width of its columns', async () => {
    const columns = [type('text'), type('text')];
    await open(
      smart(columns, [
        ['a', 'b'],
        ['c', 'd'],
      ]),
    );
    // Reads the widths of the columns from the node as it is now. The pasted cells carry a
    // `colwidth` of 64, which would show up here if the paste took it over.
    const widths = () => getColumnWidths(view.state.doc.firstChild!).map(({ width }) => width);
    const before = widths();
    const row = (...cells: string[]) =>
      block('tr', ...cells.map(text => block('td', { colwidth: [64] }, p(text))));
    view.dispatch(view.state.tr.setSelection(CellSelection.create(view.state.doc, cellPos(0, 0))));
    pasteIntoCells(view, new Slice(Fragment.from(block('table', row('1', '2'), row('3', '4'))), 0, 0));
    expect(texts()).toBe('1 2 / 3 4');
    expect(widths()).toEqual(before);
  });

  // In the first case the merged cell covers the upper row and keeps its span. In the second it
  // covers the left column over two rows and is broken up: `1` and `2` fill the upper row, the
  // lower left cell becomes empty and `d` stays. The two blanks in `/  d` stand for that empty
  // cell.
  it.each<[what: string, last: [number, number], row: string[], expected: string]>([
    ['a value leaves it as one', [0, 1], ['1'], '1 / c d'],
    ['a row leaves alone what is beside its lower part', [1, 0], ['1', '2'], '1 2 /  d'],
  ])('pasted over a merged cell, %s', async (_, last, row, expected) => {
    await open(
      smart(
        [type('text'), type('text')],
        [
          ['a', 'b'],
          ['c', 'd'],
        ],
      ),
    );
    select([0, 0], last);
    // `mergeCells` leaves the merged cell selected, which is what the paste below replaces.
    mergeCells(view.state, view.dispatch);
    const cells = row.map(text => block('td', {}, p(text)));
    pasteIntoCells(view, new Slice(Fragment.from(block('table', block('tr', {}, ...cells))), 0, 0));
    expect(texts()).toBe(expected);
  });

  it.each([
    ['selected', () => select([0, 1])],
    ['with the caret', () => view.dispatch(view.state.tr.setSelection(caretIn([0, 1])))],
  ])('takes in a copied merged cell as one value of a cell, %s', async (_, go) => {
    const columns = [type('text'), type('text'), type('number'), type('text')];
    await open(
      smart(columns, [
        ['1', '', '2', 'd'],
        ['', '', '3', 'e'],
      ]),
    );
    // Merges a square of two by two, of which one cell has text. Each row keeps its number and its
    // last cell as separate nodes.
    select([0, 0], [1, 1]);
    mergeCells(view.state, view.dispatch);
    const copied = view.state.selection.content();
    // After the merge, `[0, 1]` is the cell with `2` in the number column. The copied cell spans
    // two rows and two columns, but must change just this one: `3`, `d` and `e` stay as they were.
    go();
    pasteIntoCells(view, copied);
    expect(texts()).toBe('1 1 d / 3 e');
  });

  it('has room for other tables in its cells, where one can write and select', async () => {
    // Builds an ordinary table with a single cell. It serves as the outer table in one round and
    // as the inner one in the other.
    const plain = (...content: Node[]) => block('table', block('tr', td(type('text'), ...content)));
    const inner = smart([type('text')], [['in']]);
    for (const outer of [plain(p('out'), inner), smart([type('text')], [['out']])]) {
      const row = outer.firstChild!;
      const cell = row.firstChild!;
      const isPlain = outer.type.name === 'table';
      // The ordinary table already holds the smart one. The smart table gets its inner table here,
      // because `smart` can only put inline content into its cells.
      const filled = isPlain ? cell : cell.copy(cell.content.append(Fragment.from(plain(p('in')))));
      await open(outer.copy(Fragment.from(row.copy(Fragment.from(filled)))));
      // Filled in document order, so the first is the start of `out` and the second the start of
      // `in`, in both rounds.
      const places: number[] = [];
      view.state.doc.descendants((node, pos) => {
        if (node.isText && ['in', 'out'].includes(node.text!)) places.push(pos);
      });
      expect(places).toHaveLength(2);
      // Goes through each pair in both directions, also across the edge of the inner table, where
      // a selection has to be brought into a form that both tables accept.
      for (const from of places)
        for (const to of places) {
          const selection = TextSelection.create(view.state.doc, from, to);
          expect(() => view.dispatch(view.state.tr.setSelection(selection))).not.toThrow();
        }
      view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, places[1])));
      view.dispatch(view.state.tr.insertText('with'));
      expect(view.state.doc.textContent).toContain('outwithin');
      // Names the command by the kind of the outer table, though the caret is in the inner one.
      // The row is therefore expected in the outer table.
      const addRow = () => run(isPlain ? 'inserttablerow' : 'insertsmarttablerow', 'after');
      addRow();
      // Two levels above the text is not needed: the paragraph is the innermost node, and
      // `before(-1)` is the place before the cell around it. The stored place still holds, since
      // the letters and the new row went in at or after it.
      const cells = CellSelection.create(view.state.doc, view.state.doc.resolve(places[1]).before(-1));
      view.dispatch(view.state.tr.setSelection(cells));
      addRow();
      // One row to begin with, one added with a caret and one with a selected cell.
      expect(view.state.doc.firstChild!.childCount).toBe(3);
    }
  });

  it('loses the heads of deleted columns', async () => {
    await open(smart([type('text'), type('number'), type('date')], [['a', '1', '']]));
    select([0, 0], [0, 1]);
    run('deletesmarttablecol');
    expect(heads()).toBe('H2');
    // A single undo has to bring back heads and cells together. Were they changed in separate
    // steps of the history, one of the two would be missing here.
    undo(view.state, view.dispatch);
    expect([heads(), texts()]).toEqual(['H0 H1 H2', 'a 1 ']);
  });

  it('is inserted with numbered columns', () => {
    expect(createSmartTable(schema).attrs.headInfos.map((head: HeadInfo) => head.text)).toEqual([
      'Column1',
      'Column2',
    ]);
  });
});

describe('a column that gets another type', () => {
  const capsule = (title: string) => block('capsuletext', { title, color: '#1', backgroundColor: '#2' });
  const options = [{ title: 'A', color: '#1', backgroundColor: '#2' }];
  // Values go over by meaning and not by letters: 0.07 is 7 percent, and 50% is 0.5. What already
  // has a percent sign is kept. Text gives its first number, with signs, groups and a decimal
  // comma understood, while text without one stays in a number column. Twenty digits are more than
  // a double holds exactly, so they stay as text, and 0.00001 percent must not turn into `1e-7`.
  it.each([
    ['number', 'percent', '0.07', '7'],
    ['text', 'percent', '50%', '50%'],
    ['number', 'percent', '12.5%', '12.5%'],
    ['percent', 'number', '50%', '0.5'],
    ['percent', 'currency', '50%', '0.5'],
    ['text', 'number', '12abc', '12'],
    ['text', 'number', '−12 °C', '-12'],
    ['text', 'number', '$1,234,200.50', '1234200.5'],
    ['text', 'number', '12,50 €', '12.5'],
    ['text', 'number', '12\u202f345 €', '12345'],
    ['text', 'number', '1,200\u00a02,400', '1200'],
    ['text', 'number', 'abc', 'abc'],
    ['text', 'number', '123456789012345', '123456789012345'],
    ['text', 'number', '12345678901234567890', '12345678901234567890'],
    ['percent', 'number', '0.00001', '0.0000001'],
    ['number', 'text', '12', '12'],
    ['text', 'date', 'soon', ''],
    ['text', 'member', 'Ann', ''],
    ['number', 'degree', '7.6', '5'],
    ['number', 'degree', '-3', '0'],
    ['percent', 'progressBar', '45%', '0.45'],
    ['text', 'progressBar', 'x', '10'],
  ])('from %s to %s carries %j over as %j', async (from, to, text, expected) => {
    await open(smart([type(from)], [[text]]));
    // The lower bound is 10 just for text that becomes a progress bar. There `x` has no number and
    // falls back to the minimum, which would look like a plain zero otherwise. The highest degree
    // of 5 is what turns 7.6 into 5.
    const settings = { maxDegree: 5, min: to === 'progressBar' && from === 'text' ? 10 : 0, max: 100 };
    setColumnType(view, 0, 0, type(to, settings));
    expect([texts(), types()]).toEqual([expected, to]);
    // The mark `changeType` is taken away later, so this waits for it. The undo after it must
    // still go back to the old text and type in one step.
    await vi.waitFor(() => expect(each(cell => cell.attrs.changeType)).toBe('false'));
    undo(view.state, view.dispatch);
    expect([texts(), types()]).toEqual([text, from]);
  });

  // The new column knows just option `A`. Going to a single choice takes the first capsule and
  // then looks whether it is an option: `B, A` therefore ends up empty and does not fall back to
  // `A`.
  it.each([
    ['singleSelect', 'multipleSelect', ['A'], 'A'],
    ['multipleSelect', 'singleSelect', ['A', 'B'], 'A'],
    ['multipleSelect', 'singleSelect', ['B', 'A'], ''],
    ['multipleSelect', 'multipleSelect', ['A', 'B'], 'A'],
  ])('from %s to %s keeps of %j what still is an option', async (from, to, titles, expected) => {
    await open(
      smart(
        [type(from, { options: titles.map(title => ({ ...options[0], title })) })],
        [[titles.map(capsule)]],
      ),
    );
    setColumnType(view, 0, 0, type(to, { options }));
    await settle();
    // Capsules have no text of their own, so their titles are read from the attributes.
    const picked = each(cell => cell.firstChild!.content.content.map(({ attrs }) => attrs.title).join());
    expect(picked).toBe(expected);
  });

  const [picture, video] = [block('image', { url: 'x' }), block('video', { url: 'x' })];
  const both = p(capsule('A'), capsule('B'));
  // The last value tells whether the user has to be asked because something would get lost. A word
  // may become a number cell without asking, since it stays as text, but `1,200.50 paid to Bob`
  // would shrink to its number. A hundred times 123456789012345 is about 1.2e16, beyond the whole
  // numbers that a double holds exactly.
  it.each<[string, string, string, Node[], boolean]>([
    ['text', 'date', 'nothing', [p(), p()], false],
    ['text', 'number', 'a word', [p('word')], false],
    ['text', 'number', 'a number', [p('12.5')], false],
    ['text', 'number', 'a number among words', [p('1,200.50 paid to Bob')], true],
    ['text', 'number', 'two lines', [p('1'), p('2')], true],
    ['text', 'number', 'two lines of words', [p('a'), p('b')], true],
    ['text', 'number', 'a picture', [p('1'), picture], true],
    ['text', 'member', 'a word', [p('word')], true],
    ['text', 'date', 'a picture', [picture], true],
    ['attachment', 'number', 'a video', [video], true],
    ['attachment', 'text', 'a video', [video], false],
    ['number', 'percent', 'a fraction', [p('0.07')], false],
    ['number', 'percent', 'many digits', [p('123456789012345')], true],
    ['currency', 'number', 'a sign', [p('$12')], false],
    ['number', 'degree', 'a level', [p('1')], false],
    ['number', 'degree', 'too much', [p('7.6')], true],
    ['number', 'degree', 'a picture', [p('1'), picture], true],
    ['number', 'progressBar', 'two lines', [p('1'), p('2')], true],
    ['number', 'date', 'a number', [p('1')], true],
    ['multipleSelect', 'singleSelect', 'two options', [both], true],
    ['multipleSelect', 'text', 'two options', [both], false],
  ])('from %s to %s with %s: whether it asks', (from, to, _what, content, asks) => {
    // `needsConfirm` judges a bare table node, so no editor is opened here.
    const table = block('smarttable', block('tr', td(type(from), ...content)));
    expect(needsConfirm(table, 0, type(to, { options }))).toBe(asks);
  });

  it('keeps videos as text, and no date as a number', async () => {
    // Its stored time is a long row of digits that must not be taken for the number of the cell.
    // The expected `p:` shows that the value is gone after the change.
    const date = block('td', { typeInfo: type('date'), cellValue: '1700000000000' }, p('then'));
    await open(block('smarttable', block('tr', td(type('attachment'), video), date)));
    setColumnType(view, 0, 0, type('text'));
    setColumnType(view, 0, 1, type('number'));
    // Prints the kind of the first block and the stored value of each cell. The video is still a
    // node of its own in the text column.
    expect(each(cell => `${cell.firstChild!.type.name}:${cell.attrs.cellValue}`)).toBe('video: p:');
  });

  it('has it in a row that comes back after a collaborator changed it', async () => {
    await open(smart([type('number')], [['1']]));
    const tr = view.state.tr.insert(1, block('tr', td(type('text'), p('two'))));
    // Marks the change as one that comes from the shared document by undo or redo. The row arrives
    // with the old type `text` and must take on the type of its column, while its word stays
    // although it is no number.
    view.dispatch(tr.setMeta(pluginKeys.ySync, { isChangeOrigin: true, isUndoRedoOperation: true }));
    await vi.waitFor(() => expect([texts(), types()]).toEqual(['two / 1', 'number / number']));
  });

  it('has check boxes in place of what it held', async () => {
    await open(smart([type('text')], [['a'], ['b']]));
    setColumnType(view, 0, 0, type('checkBox'));
    await vi.waitFor(() => expect(each(cell => cell.firstChild!.firstChild?.type.name)).toBe('todo / todo'));
  });
});

describe('cells', () => {
  // Tells what a reader sees in a cell: the text of the formatted layer if it is shown, or `typed`
  // if the cell shows its own text. The word `wrong` is added when the hint about an invalid value
  // is up.
  const shown = (row: number, column: number) => {
    const cell = view.nodeDOM(cellPos(row, column)) as HTMLElement;
    const isWrong = cell.querySelector('.verifyTip')?.classList.contains('show') ?? false;
    return `${cell.querySelector('.viewContainer.show')?.textContent ?? 'typed'}${isWrong ? ' wrong' : ''}`;
  };
  // Formatting must not cost digits: eighteen of them are grouped without rounding, and 0.00000015
  // is not written with an exponent. A comma typed into the cell makes its value wrong, as does a
  // negative percentage. Another currency changes the sign and not the amount.
  it.each([
    ['number', { decimal: 'none' }, '1234.50', '1,234.5'],
    ['number', { decimal: 'none' }, '0.00000015', '0.00000015'],
    ['number', { decimal: '2' }, '1', '1.00'],
    ['number', { decimal: 'none' }, '110105199003072316', '110,105,199,003,072,316'],
    ['number', {}, '1,000', '1,000 wrong'],
    ['percent', { decimal: '2' }, '12.5%', '12.50%'],
    ['percent', {}, '-5', '-5 wrong'],
    ['currency', { currencyType: 'RMB', decimal: 'none' }, '$12', '¥12'],
  ])('of type %s %j show %s as %s', async (name, data, text, expected) => {
    await open(smart([type(name, data)], [[text]]), p('after'));
    // Puts the caret into the paragraph below the table, since a cell with the caret shows its
    // typed text instead of the formatted layer. The second half of the test moves it back to see
    // that.
    view.dispatch(view.state.tr.setSelection(TextSelection.atEnd(view.state.doc)));
    expect(shown(0, 0)).toBe(expected);
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, cellPos(0, 0) + 2)));
    expect(shown(0, 0)).toBe(`typed${expected.endsWith('wrong') ? ' wrong' : ''}`);
  });

  it('learn when they were made, all in one change that nobody has to save', async () => {
    const changes = vi.fn();
    const plain = smart(
      [type('text'), type('text')],
      [
        ['a', 'b'],
        ['c', 'd'],
      ],
    );
    // Opened without `open`, which would wait for the timers. The dispatch function has to be
    // replaced before they run, or the change they make would go unseen.
    view = openNote([tablesFeature], [plain], [history()]);
    view.setProps({
      dispatchTransaction(tr) {
        // Counts transactions that change the document and records what they tell the rest of the
        // app. One call with `ignoreChanged` means that all four cells were stamped together.
        if (tr.docChanged) changes(tr.getMeta(pluginKeys.changes));
        view.updateState(view.state.apply(tr));
      },
    });
    await settle();
    expect(changes.mock.calls).toEqual([[{ ignoreChanged: true }]]);
    expect(each(cell => Number(cell.attrs.createTime) > 0)).toBe('true true / true true');
    // Without a dispatch function, `undo` merely tells whether there is something to undo. The
    // stamping must not be in the history.
    expect(undo(view.state)).toBe(false);
  });

  it('lose a picked date with its text, and get both back', async () => {
    const data = { dateFormat: 'YYYY', showTime: false };
    const time = String(new Date(2020, 5, 5).getTime());
    const table = smart([type('date', data), type('checkBox')], [['2020', '']]);
    // `smart` sets no stored value, so the first cell is replaced by one that has both the text
    // and the time.
    const dated = schema.nodes.td.create({ typeInfo: type('date', data), cellValue: time }, p('2020'));
    await open(
      table.copy(Fragment.from(table.firstChild!.copy(table.firstChild!.content.replaceChild(0, dated)))),
    );
    await vi.waitFor(() => expect(hasTodo()).toBe('false true'));
    const values = () => [texts(), each(cell => cell.attrs.cellValue)];
    select([0, 0], [0, 1]);
    deleteCellSelection(view.state, view.dispatch);
    expect(values()).toEqual([' ', ' ']);
    // The emptied check box column gets its box again by itself. This happens between the deletion
    // and the undo, and one undo still has to bring back text and time.
    await vi.waitFor(() => expect(hasTodo()).toBe('false true'));
    undo(view.state, view.dispatch);
    expect(values()).toEqual(['2020 ', `${time} `]);
  });

  it('that always show something do so again when they are emptied', async () => {
    await open(
      smart([type('degree'), type('createTime', { dateFormat: 'Y', showTime: false })], [['3', 'x']]),
    );
    select([0, 0], [0, 1]);
    deleteCellSelection(view.state, view.dispatch);
    // Read directly after the deletion, without waiting: the level is back at 0 and the time of
    // creation shows a year.
    expect(texts()).toMatch(/^0 \d{4}$/);
  });

  it('bring their options along into another select column', async () => {
    const option = (title: string) => ({ title, color: '#1', backgroundColor: '#2' });
    const columns = ['Red', 'Blue'].map(title => type('singleSelect', { options: [option(title)] }));
    await open(
      smart(columns, [
        [block('capsuletext', option('Red')), ''],
        ['', ''],
      ]),
    );
    select([0, 0]);
    const slice = view.state.selection.content();
    select([0, 1]);
    pasteIntoCells(view, slice);
    const options = (cell: Node) => cell.attrs.typeInfo.data.options.map(({ title }: CellOption) => title);
    // The option comes along to the whole column, so the second row knows `Red` as well, although
    // nothing was pasted there. It goes behind those the column had.
    expect(each(options)).toBe('Red Blue,Red / Red Blue,Red');
  });

  it.each([
    ['date', 'smarttable image p'],
    ['checkBox', 'smarttable image p'],
    ['attachment', 'smarttable p'],
    ['text', 'smarttable p'],
  ])(
    'of type %s have a picture that the app inserts there in them, or below the table',
    async (name, expected) => {
      await open(smart([type(name), type('text')], [['', 'b']]), p('after'));
      view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, cellPos(0, 0) + 2)));
      const { tr } = view.state;
      // Works on a transaction that is never dispatched, so just its document is looked at.
      // `smarttable image p` means that the picture went below the table, `smarttable p` that the
      // cell took it in.
      insertBlock(tr, view.state, block('image', { url: 'x' }));
      expect(tr.doc.content.content.map(node => node.type.name).join(' ')).toBe(expected);
    },
  );

  it('that a double tap has selected for their sheet keep their text when the browser tells of the press later', async () => {
    await open(smart([type('text')], [['a']]), p('after'));
    const target = view.nodeDOM(cellPos(0, 0) + 1) as HTMLElement;
    const { x, y } = target.getBoundingClientRect();
    const press = { clientX: x + 2, clientY: y + 2, detail: 2, bubbles: true };
    const srcEvent = new PointerEvent('pointerup', press);
    // Calls the handlers for a double tap directly, with an event made by hand, because the order
    // of the events is what matters here: the mouse press follows once the cells are already
    // selected.
    view.someProp('doubleTap', handle => handle(view, { target, srcEvent, center: { x, y } }));
    await vi.waitFor(() => expect(view.state.selection).toBeInstanceOf(CellSelection));
    target.dispatchEvent(new MouseEvent('mousedown', press));
    typeText(view, 'x');
    // With the cell still selected, typing would replace `a`. Whether the caret ends up before or
    // behind the letter does not matter, so both orders are accepted.
    expect(texts()).toMatch(/^(ax|xa)$/);
  });

  it('with an attachment leave the caret where it is when one presses beside the file', async () => {
    const file = td(type('attachment'), block('file', { url: 'x' }));
    // The bar sets the caret and is not part of the text. The `x` typed below has to appear behind
    // `after`, which gives `aafterx` with the `a` of the text cell in front.
    await open(block('smarttable', block('tr', file, td(type('text'), p('a')))), p('after|'));
    const cell = view.nodeDOM(cellPos(0, 0)) as HTMLElement;
    const { width, height } = cell.getBoundingClientRect();
    // Four pixels from the lower right corner is inside the cell but beside the file.
    await userEvent.click(cell, { position: { x: width - 4, y: height - 4 } });
    await userEvent.keyboard('x');
    expect(view.state.doc.textContent).toBe('aafterx');
  });

  it.each([
    ['nothing else', '', 'image'],
    ['what was pasted there', 'a.pdf', 'p,image'],
  ])('with an attachment hold %s', async (_what, text, expected) => {
    await open(smart([type('attachment')], [[text]]));
    const image = block('image', { url: 'x' });
    // Three steps plus the length of the text lead to the place right behind the paragraph. An
    // empty paragraph is then dropped in favour of the picture, while one with a pasted name stays
    // before it.
    view.dispatch(view.state.tr.insert(cellPos(0, 0) + 3 + text.length, image));
    expect(each(cell => cell.content.content.map(child => child.type.name))).toBe(expected);
  });
});

// The last string tells for each row whether the cell holds a real value or just kept the text. A
// month of 25 is impossible, so `12/25/2026` is read month first, and dates with dots are read day
// first. What cannot be read stays as it was written. A box that is not ticked counts as `false`
// too, though it was understood.
it.each<[string, string, string[], string, string]>([
  [
    'date',
    'dates',
    ['2026/12/24', '12/25/2026', 'soon'],
    '2026/12/24 / 2026/12/25 / soon',
    'true / true / false',
  ],
  [
    'date',
    'German dates',
    ['24.12.2026', '01.02.2026 08:30', '1.2.3'],
    '2026/12/24 / 2026/02/01 / 1.2.3',
    'true / true / false',
  ],
  ['singleSelect', 'options', ['A', 'new', 'new'], 'A / new / new', 'true / true / true'],
  ['member', 'names', ['Ann', 'Bob', ''], 'Ann / Bob / ', 'false / false / false'],
  ['checkBox', 'ticks', ['TRUE', 'FALSE', 'maybe'], ' /  / maybe', 'true / false / false'],
  ['attachment', 'names', ['a.pdf', '', 'b'], 'a.pdf /  / b', 'false / false / false'],
])(
  'keeps what is pasted from a spreadsheet into a %s column, as %s',
  async (to, _what, lines, text, isRead) => {
    const data = {
      dateFormat: 'YYYY/MM/DD',
      showTime: false,
      options: [{ title: 'A', color: '', backgroundColor: '' }],
    };
    await open(smart([type(to, data)], [[''], [''], ['']]));
    const rows = lines.map(line => block('tr', block('td', p(line))));
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, cellPos(0, 0) + 2)));
    pasteIntoCells(view, new Slice(Fragment.from(block('table', ...rows)), 0, 0));
    await settle();
    // Capsules have no text, so their title stands in for it. An empty paragraph gives an empty
    // string.
    expect(each(cell => cell.textContent || (cell.firstChild!.firstChild?.attrs.title ?? ''))).toBe(text);
    // A value can sit in three places: the time on the cell, the title on a capsule or the tick on
    // a box. That is why both the cell and its first inline node are looked at below, the latter
    // of which may be missing.
    const isValue = ({ attrs }: Node) => !!(attrs.cellValue || attrs.title || attrs.checked);
    expect(each(cell => [cell, cell.firstChild!.firstChild!].some(node => node && isValue(node)))).toBe(
      isRead,
    );
  },
);

it.each([
  ['YYYY/MM/DD', new Date(2026, 3, 5, 12)],
  ['MM/DD/YYYY', new Date(2026, 4, 4, 12)],
])('where days come before months a pasted date is read so, but not in one of %s', async (format, day) => {
  // Pretends that the user's language writes the day first. The spy sits on a prototype shared
  // with other tests, so it has to be taken off again when this one ends.
  const parts = vi.spyOn(Intl.DateTimeFormat.prototype, 'formatToParts');
  onTestFinished(() => parts.mockRestore());
  parts.mockReturnValue([{ type: 'day', value: '5' }]);
  await open(smart([type('date', { dateFormat: format, showTime: false })], [[''], ['']]));
  select([0, 0]);
  const rows = ['05/04/2026', '05-04-2026'].map(text => block('tr', block('td', p(text))));
  pasteIntoCells(view, new Slice(Fragment.from(block('table', ...rows)), 0, 0));
  // `05/04/2026` is 5 April by the user's habit, but 4 May in a column whose own format puts
  // months first. Both are stored as noon of that day, in local time.
  expect(each(cell => cell.attrs.cellValue)).toBe(`${day.getTime()} / ${day.getTime()}`);
});

it.each(['2024/01/02', ''])(
  'a date pasted among choices becomes one, also where its text is “%s”',
  async text => {
    await open(smart([type('singleSelect')], [['']]));
    select([0, 0]);
    const typeInfo = type('date', { dateFormat: 'YYYY/MM/DD', showTime: false });
    const copied = block('td', { typeInfo, cellValue: String(new Date(2024, 0, 1).getTime()) }, p(text));
    pasteIntoCells(view, new Slice(Fragment.from(block('table', block('tr', copied))), 0, 0));
    // The stored time is 1 January, while one of the texts says 2 January and the other nothing.
    // The title comes from the time and the format, not from the text.
    expect(each(cell => cell.firstChild!.firstChild!.attrs.title)).toBe('2024/01/01');
    expect(each(cell => cell.attrs.typeInfo.data.options.length)).toBe('1');
  },
);

it('a number that is stored beside its text is no date where it is pasted among dates', async () => {
  await open(smart([type('date')], [['']]));
  select([0, 0]);
  // The stored value here is the number 5. Read as a time it would be a moment in 1970, so the
  // type of the copied cell has to decide what its value means.
  const copied = block('td', { typeInfo: type('number'), cellValue: 5 }, p('5'));
  pasteIntoCells(view, new Slice(Fragment.from(block('table', block('tr', copied))), 0, 0));
  expect(texts()).toBe('5');
});

it('a number that is stored beside its text comes along where it is pasted over another', async () => {
  await open(smart([type('number')], [['7']]));
  view.dispatch(view.state.tr.setSelection(caretIn([0, 0])));
  const copied = block('td', { typeInfo: type('number'), cellValue: 12.25 }, p('12'));
  pasteIntoCells(view, new Slice(Fragment.from(block('table', block('tr', copied))), 0, 0));
  // The text shows a rounded 12, so the exact 12.25 has to travel with it. The old text `7` is
  // replaced as well.
  expect(each(cell => `${cell.textContent}:${cell.attrs.cellValue}`)).toBe('12:12.25');
});

it.each(['pasted', 'dragged'])('a row is as old as it was, whatever is %s into it', async how => {
  const made = type('createTime', { dateFormat: 'YYYY/MM/DD', showTime: false });
  // Each row gets its own year, both as the stored time of its cells and as the text in the second
  // column, so that a time taken over from the other row would show.
  const row = (year: number, word: string) => {
    const createTime = String(new Date(year, 0, 1).getTime());
    const cell = (typeInfo: object, text: string) => block('td', { typeInfo, createTime }, p(text));
    return block('tr', cell(type('text'), word), cell(made, `${year}/01/01`));
  };
  await open(block('smarttable', row(2020, 'a'), row(2021, 'b')));
  select([0, 0], [0, 1]);
  const copied = view.state.selection.content();
  if (how === 'dragged') {
    const tableDropPos = cellPos(1, 0) - 2;
    const drag = { move: false, slice: copied, tableType: 'smarttable', tableDropPos } as const;
    smartTableDropHandler(view, { left: 0, top: 0 }, copied, { ...drag });
  } else {
    select([1, 0], [1, 1]);
    pasteIntoCells(view, copied);
  }
  await settle();
  // The word is copied, but the second row goes on showing 2021 and keeps that year in both of its
  // cells.
  expect(texts()).toBe('a 2020/01/01 / a 2021/01/01');
  expect(each(cell => new Date(Number(cell.attrs.createTime)).getFullYear())).toBe('2020 2020 / 2021 2021');
});

it('words that were merged into the time of a row go along when they are dragged', async () => {
  const made = type('createTime', { dateFormat: 'YYYY/MM/DD', showTime: false });
  // One cell over both columns, of the type `createTime`, whose first line is a time and whose
  // second is ordinary text. A row keeps its own time, but the word belongs to nobody else and
  // must arrive.
  const merged = block('td', { typeInfo: made, colspan: 2 }, p('2020/01/01'), p('word'));
  const cells = [td(made, p('2021/01/01')), td(type('text'), p('b'))];
  await open(block('smarttable', block('tr', merged), block('tr', ...cells)));
  select([0, 0]);
  const slice = view.state.selection.content();
  const drag = { move: true, slice, tableType: 'smarttable', tableDropPos: cellPos(1, 0) - 2 } as const;
  smartTableDropHandler(view, { left: 0, top: 0 }, slice, { ...drag });
  expect(texts()).toMatch(/ \/ .*word$/);
});

it.each(['degree', 'progressBar'])('a tick pasted into a column of the type %s is a level', async name => {
  await open(smart([type(name)], [['3']]));
  select([0, 0]);
  const copied = td(type('checkBox'), p(block('todo', { checked: true })));
  pasteIntoCells(view, new Slice(Fragment.from(block('table', block('tr', copied))), 0, 0));
  // A tick is no number, so the level is 0. The box itself must not get into the column either.
  expect([texts(), hasTodo()]).toEqual(['0', 'false']);
});

it('a date that is corrected in a plain table is the corrected one when it is copied back', async () => {
  const typeInfo = type('date', { dateFormat: 'YYYY/MM/DD', showTime: false });
  const cellValue = String(new Date(2024, 0, 1, 9).getTime());
  const dated = block('td', { typeInfo, cellValue }, p('2024/01/01'));
  await open(block('smarttable', block('tr', dated)), block('table', block('tr', block('td', p('x')))));
  // The second table starts where the first one ends, and its first cell lies two steps further
  // in. This stays valid during the test because the first table keeps its size until the last
  // copy.
  const plain = tableNode().nodeSize + 2;
  const copyTo = (from: number, to: number) => {
    // Selects the target first and then takes the source from the same document, so the slice is
    // what a copy of that cell would give, with its attributes.
    const { doc, tr } = view.state;
    view.dispatch(tr.setSelection(CellSelection.create(doc, to)));
    pasteIntoCells(view, CellSelection.create(doc, from).content());
  };
  copyTo(cellPos(0, 0), plain);
  const end = plain + 2 + '2024/01/01'.length;
  // Replaces the last digit, so the text becomes `2024/01/05`, while a value brought along would
  // still say 1 January at nine. The text wins, and a date read from text is set to noon.
  view.dispatch(view.state.tr.insertText('5', end - 1, end));
  copyTo(plain, cellPos(0, 0));
  await settle();
  const corrected = String(new Date(2024, 0, 5, 12).getTime());
  expect([texts(), each(cell => cell.attrs.cellValue)]).toEqual(['2024/01/05', corrected]);
});

it('a cell answers a click that comes before the browser has told of it in sight', () => {
  // Does not wait after opening, so the click comes before the cell has done its delayed work.
  view = openNote([tablesFeature], [smart([type('date')], [['']])], [history()]);
  const pickers = () => Object.keys(editorStore.getState().timepicker.popups).length;
  // The store is shared by the tests and may still hold popups of earlier ones, so the number is
  // compared with the one before the click.
  const before = pickers();
  view.dom.querySelector<HTMLElement>('td .contentDOM')!.click();
  expect(pickers()).toBe(before + 1);
});

it('the calendar opens at the date that a cell says, though the older editor has left only its text', () => {
  view = openNote([tablesFeature], [smart([type('date')], [['2024/01/05']])], [history()]);
  view.dom.querySelector<HTMLElement>('td .contentDOM')!.click();
  // The newest popup is the last entry, since the store may hold older ones. The same way of
  // finding it is used in the tests below.
  const picker = Object.values(editorStore.getState().timepicker.popups).at(-1);
  expect(picker).toMatchObject({ timestamp: new Date(2024, 0, 5, 12).getTime() });
});

it('keeps the options that others add to a column while one picks from it', async () => {
  const option = (title: string) => ({ title, color: '', backgroundColor: '' });
  await open(smart([type('singleSelect', { options: [option('Red')] })], [['']]));
  view.dom.querySelector<HTMLElement>('td .contentDOM')!.click();
  const picker = Object.values(editorStore.getState().tableSelect.popups).at(-1) as unknown as {
    onChange(report: SelectReport): void;
  };
  // Changes the column while the picker is open, as a collaborator would. The picker still has the
  // old list, and what it reports afterwards does not know of `Blue`.
  const { tr } = view.state;
  setColumnTypeInfo(tr, 0, 0, type('singleSelect', { options: [option('Red'), option('Blue')] }));
  view.dispatch(tr);
  const allOptions = [option('Red'), option('Green')];
  picker.onChange({ allOptions, selectedOptions: [option('Green')], isAddOption: true });
  await settle();
  // The reported list adds `Green` but must not be taken as the whole: `Blue` is missing from it
  // and still stays.
  expect(each(cell => cell.attrs.typeInfo.data.options.map(({ title }: CellOption) => title))).toBe(
    'Red,Blue,Green',
  );
});

it.each(['member', 'multipleSelect'])(
  'of a %s column a cell holds what one has picked and not taken back, beside what others put there',
  async kind => {
    const names = ['Ann', 'Bob', 'Cid'];
    const { membercapsule, capsuletext } = schema.nodes;
    const capsule = (name: string) =>
      kind === 'member' ? membercapsule.create({ name, uuid: name }) : capsuletext.create({ title: name });
    // Sorted, since the order in which picks and foreign capsules end up is not part of the rule.
    const held = () =>
      tableNode()
        .child(0)
        .child(0)
        .firstChild!.children.map(({ attrs }) => attrs.name ?? attrs.title)
        .sort();
    const options = names.map(title => ({ title, color: '', backgroundColor: '' }));
    // A name means that the user clicks it, which picks it or takes it back. `other` means that
    // somebody else puts a capsule into the cell meanwhile.
    const steps = fc.array(fc.constantFrom(...names, 'other'), { maxLength: 6 });
    await fc.assert(
      fc.asyncProperty(fc.subarray(names), steps, async (stored, row) => {
        await open(smart([type(kind, { options })], [[stored.map(capsule)]]));
        view.dom.querySelector<HTMLElement>('td .contentDOM')!.click();
        const { contact, tableSelect } = editorStore.getState();
        const popups = kind === 'member' ? contact.popups : tableSelect.popups;
        const picker = Object.values(popups).at(-1) as unknown as { onChange(report: object): void };
        // What the open picker believes to be chosen. It starts with the stored names and never
        // learns of the capsules that others add.
        let picked = stored;
        let others = 0;
        for (const step of row) {
          if (step === 'other') {
            // Inserted at the start of the paragraph, each with a number of its own so that none
            // can be taken for another.
            view.dispatch(view.state.tr.insert(cellPos(0, 0) + 2, capsule(`other ${others++}`)));
            continue;
          }
          picked = picked.includes(step) ? picked.filter(name => name !== step) : [...picked, step];
          const selectedOptions = picked.map(name => ({ name, uuid: name, title: name }));
          // Reports the picker's own picks alone. If the cell simply took over this list, the
          // capsules of others would vanish with the next click.
          picker.onChange({ selectedOptions, allOptions: options, isAddOption: false });
          await settle();
          expect(held()).toEqual(
            [...picked, ...Array.from({ length: others }, (_, i) => `other ${i}`)].sort(),
          );
        }
        // Each run opens a new editor, and ten runs keep that affordable. The old view is taken
        // down so that the next click goes to a single one.
        view.destroy();
      }),
      { numRuns: 10 },
    );
  },
);

it('a person without a name can be picked like others', async () => {
  await open(smart([type('member')], [[[schema.nodes.membercapsule.create({ uuid: 'a' })]]]));
  view.dom.querySelector<HTMLElement>('td .contentDOM')!.click();
  const picker = Object.values(editorStore.getState().contact.popups).at(-1);
  expect(picker).toMatchObject({ defaultSelected: [{ uuid: 'a', name: '' }] });
});

// Figures that are written with groups lose their commas. A group cannot begin with a lone zero,
// so `0,125` is a decimal comma and becomes 0.125, and a word in front keeps `May 3,000` as text.
it('counts pasted figures that have commas, as spreadsheets show them, and leaves other text as it is', async () => {
  const lines = ['-1,200.50', '1,300', 'May 3,000', '0,125'];
  await open(smart([type('number')], [[''], [''], [''], [''], ['']]));
  const paste = (content: Node) => pasteIntoCells(view, new Slice(Fragment.from(content), 0, 0));
  view.dispatch(view.state.tr.setSelection(caretIn([0, 0])));
  paste(block('table', ...lines.map(line => block('tr', block('td', p(line))))));
  // A single cell comes as mere words from some. They also replace a number that is selected.
  for (const figure of ['1,000,000', '2,000,000']) {
    const start = cellPos(4, 0) + 2;
    // Covers all that the paragraph holds: nothing in the first round, the million in the second,
    // which two millions then replace.
    const end = start + view.state.doc.resolve(start).parent.content.size;
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, start, end)));
    paste(p(figure));
  }
  expect(texts()).toBe('-1200.50 / 1300 / May 3,000 / 0.125 / 2000000');
  // -1200.5, 1300, 0.125 and 2000000 make 2000099.625. The line with the word is not counted, so
  // there are four.
  expect(columnStatistics(tableNode())[0]).toMatchObject({ count: 4, sum: '2,000,099.625' });
});

it('counts pasted amounts that a spreadsheet has set apart from their currency and the edges', async () => {
  await open(smart([type('currency', { decimal: 'none' })], [[''], [''], [''], [''], ['']]));
  view.dispatch(view.state.tr.setSelection(caretIn([0, 0])));
  // The amounts come with no-break spaces between the sign and the number and at the edges, and
  // one with a fullwidth sign, which becomes the usual one.
  const lines = ['\u00a0$\u00a0\u00a0 1,200.00', '\u00a0$\u00a0 300.50\u00a0', '\u00a0￥500.00'];
  // From a German and a French one.
  lines.push('1.234,50 €', '1\u202f234\u00a0€');
  const rows = lines.map(line => block('tr', block('td', p(line))));
  pasteIntoCells(view, new Slice(Fragment.from(block('table', ...rows)), 0, 0));
  expect(texts()).toBe('$1200.00 / $300.50 / ¥500.00 / €1234.50 / €1234');
  // 1200, 300.5, 500, 1234.5 and 1234 make 4469. The column counts the figures as numbers,
  // whatever sign each has.
  expect(columnStatistics(tableNode())[0]).toMatchObject({ count: 5, sum: '4,469' });
});

it('counts pasted figures as the user’s spreadsheet has them, and leaves a number that is cut and pasted back', async () => {
  const parts = vi.spyOn(Intl.NumberFormat.prototype, 'formatToParts');
  onTestFinished(() => parts.mockRestore());
  // Pretends that the user's language groups digits with a dot. The real one must be restored,
  // since the spy sits on a shared prototype.
  parts.mockReturnValue([{ type: 'group', value: '.' }]);
  await open(smart([type('number')], [['']]));
  view.dispatch(view.state.tr.setSelection(caretIn([0, 0])));
  // With dots as groups, `500.000` is half a million, but `1.50` is no group, since two digits
  // follow, and stays a decimal. Groups with commas in the Indian manner, apostrophes and the
  // typographic minus are understood as well.
  const lines = ['500.000 €', '1.234.567', '1.50', '1,23,456.00', '1’234.50', '−5'];
  const rows = lines.map(line => block('tr', block('td', p(line))));
  pasteIntoCells(view, new Slice(Fragment.from(block('table', ...rows)), 0, 0));
  expect(texts()).toBe('€500000 / 1234567 / 1.50 / 123456.00 / 1234.50 / -5');
  select([2, 0]);
  // A mere paragraph, not a table: it may be a number cut from this very cell, so `1.250` is left
  // alone. With a currency sign, as in the next paste, the dot is read as a group and 2500 comes
  // out.
  pasteIntoCells(view, new Slice(Fragment.from(p('1.250')), 0, 0));
  expect(texts()).toContain(' / 1.250 / ');
  select([2, 0]);
  pasteIntoCells(view, new Slice(Fragment.from(p('2.500 €')), 0, 0));
  expect(texts()).toContain(' / €2500 / ');
});

// A pasted 45% is 45 on this slider, unlike a percent column that is turned into one, where it
// becomes 0.45. Larger figures stop at the maximum, so 1200 gives 100.
it.each([
  ['45%', '45'],
  ['7.0', '7'],
  ['1,200', '100'],
])('moves a slider to %s that is pasted over it', async (figure, expected) => {
  await open(smart([type('progressBar', { min: 0, max: 100 })], [['20']]));
  select([0, 0]);
  pasteIntoCells(view, new Slice(Fragment.from(block('table', block('tr', block('td', p(figure))))), 0, 0));
  expect(texts()).toBe(expected);
});

it('picks each option that pasted text names between commas, where a cell holds several', async () => {
  // Some were named with a blank behind them.
  const options = ['Red ', 'Red', 'Green '].map(title => ({ title, color: '', backgroundColor: '' }));
  await open(smart([type('multipleSelect', { options }), type('singleSelect', { options })], [['', '']]));
  const row = block('tr', block('td', p('Red, Green, Blue')), block('td', p('Green')));
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, cellPos(0, 0) + 2)));
  pasteIntoCells(view, new Slice(Fragment.from(block('table', row)), 0, 0));
  await settle();
  const titles = (cell: Node) => cell.firstChild!.content.content.map(({ attrs }) => attrs.title).join('+');
  expect(each(titles)).toBe('Red+Green +Blue Green ');
});

it('leaves a merged cell its type when a column that it only reaches into gets another', async () => {
  await open(
    smart(
      [type('text'), type('text')],
      [
        ['a', 'b'],
        ['c', 'd'],
      ],
    ),
  );
  // The merged cell has its left edge in column 0 and belongs to that column. Changing column 1
  // therefore converts the cell below alone.
  select([0, 0], [0, 1]);
  const { merge } = tableCommandsOf(tableKinds.smarttable);
  merge.execCommand!({ view, state: view.state, dispatch: view.dispatch.bind(view) } as never);
  setColumnType(view, view.state.doc.resolve(0).pos, 1, type('singleSelect'));
  expect([types(), texts()]).toEqual(['text / text singleSelect', 'ab / c ']);
});

it('gives the parts of a split cell the types of their columns', async () => {
  await open(
    smart(
      [type('text'), type('number')],
      [
        ['a', '1'],
        ['b', '2'],
      ],
    ),
  );
  select([0, 0], [0, 1]);
  const { merge } = tableCommandsOf(tableKinds.smarttable);
  // Hides the outer `run`: here `true` merges and `false` splits the same selection again.
  const run = (value: boolean) =>
    merge.execCommand!({ view, value, state: view.state, dispatch: view.dispatch.bind(view) } as never);
  run(true);
  expect(types()).toBe('text / text number');
  run(false);
  // The right half comes out of a cell of type `text`, but has to be a number cell again, like the
  // one below it.
  expect(types()).toBe('text number / text number');
});

/**
 * Two columns made with this differ in their options but not in the name of their type, which is
 * what the second case below needs.
 */
const oneOption = (title: string) =>
  type('singleSelect', { options: [{ title, color: '', backgroundColor: '' }] });

it.each([
  ['type', type('singleSelect'), type('text')],
  ['options', oneOption('Red'), oneOption('Blue')],
])('gives new rows the %s of their column below a cell merged with a deleted one', async (_what, was, is) => {
  const rows = [
    [[], 'title'],
    [[], 'below'],
  ];
  await open(smart([was, is], rows));
  // The merged cell takes the type of the first column, which is then deleted from the row below.
  // What is left of it stands over the second column alone.
  select([0, 0], [0, 1]);
  run('mergesmarttablecells');
  view.dispatch(view.state.tr.setSelection(caretIn([1, 0])));
  run('deletesmarttablecol');
  run('insertsmarttablerow');
  expect(texts()).toBe('title / below / ');
  // The merged row comes first, so a new row that copied its type from there would get that of the
  // deleted column. The title cell itself has to take on the type of its remaining column too.
  for (const row of tableNode().children) expect(row.firstChild!.attrs.typeInfo).toEqual(is);
});

it('parts no line where a whole table is dropped', async () => {
  await open(smart([type('text')], [['a'], ['b']]), p('oneword'));
  select([0, 0], [1, 0]);
  const slice = view.state.selection.content();
  // Four positions before the end lies between the `w` and the `o` of `oneword`, so the pointer is
  // in the middle of the word. Two pixels are added below to get inside the line.
  const { left, top } = view.coordsAtPos(view.state.doc.content.size - 4);
  const drag = { move: true, slice, tableType: 'smarttable', tableDrag: 'table' } as const;
  const answer = smartTableDropHandler(view, { left, top: top + 2 }, slice, { ...drag }) as DropAnswer;
  const { size } = view.state.doc.content;
  // The paragraph has seven letters and two edges, so it takes nine positions. The table may go
  // behind it or before it, but not between.
  expect([size, size - 9]).toContain(answer.insertPos);
  // A slice that is closed at its start goes in as a block and does not merge with the text around
  // it.
  expect(answer.slice!.openStart).toBe(0);
});

it('pastes cells by the types of the columns, and grows', async () => {
  await open(
    smart(
      [type('text'), type('number')],
      [
        ['a', '1'],
        ['b', '2'],
      ],
    ),
  );
  select([0, 0], [1, 1]);
  const slice = view.state.selection.content();
  // The caret is in the last cell, so a block of two by two needs one more row and one more
  // column.
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, cellPos(1, 1) + 2)));
  expect(pasteIntoCells(view, slice)).toBe(true);
  // `a 1` lands in the second row from its second cell on and `b 2` below it. The cells that
  // nothing was pasted into are empty, which gives the blank at the end of the first row and the
  // one before `b`.
  expect(texts()).toBe('a 1  / b a 1 /  b 2');
  // The words `a` and `b` land in a number column and keep their text, while the type of the
  // column stays.
  expect(types()).toBe('text number number / text number number / text number number');
  expect(heads()).toBe('H0 H1 Column3');
  // Checks the whole document against the schema, since a text comparison would not show a
  // malformed table.
  view.state.doc.check();
});

it.each(['column', 'row'] as const)(
  'leaves a time of creation as it is when its %s is moved',
  async tableDrag => {
    await open(
      smart(
        [type('createTime'), type('text')],
        [
          [[], 'a'],
          [[], 'b'],
        ],
      ),
    );
    // Cells out of sight would say something else until somebody sees them.
    view.dispatch(view.state.tr.insertText('then ', cellPos(0, 0) + 2));
    select([0, 0], tableDrag === 'column' ? [1, 0] : [0, 1]);
    const slice = view.state.selection.content();
    const drag = {
      tableType: 'smarttable',
      move: true,
      tableDropPos: 0,
      tableDropIndex: 2,
      tableDrag,
    } as const;
    expect(smartTableDropHandler(view, { left: 0, top: 0 }, slice, { ...drag })).toBe(true);
    expect(texts()).toContain('then ');
  },
);

// The drop index counts gaps between rows or columns, so 2 is behind the last of two. Moving a
// column takes its head and type along, and moving a row leaves both as they were.
it.each([
  ['column', [0, 0], [1, 0], 2, '1 a / 2 b', 'H1 H0'],
  ['row', [0, 0], [0, 1], 2, 'b 2 / a 1', 'H0 H1'],
] as const)(
  'moves a %s with its types and heads',
  async (tableDrag, from, to, tableDropIndex, expected, titles) => {
    await open(
      smart(
        [type('text'), type('number')],
        [
          ['a', '1'],
          ['b', '2'],
        ],
      ),
    );
    select([...from], [...to]);
    const slice = view.state.selection.content();
    // The drag carries a copy of the head, since the column it came from is removed from the table
    // during the move.
    const tableHeadInfos = [structuredClone(tableNode().attrs.headInfos[0])];
    const drag = {
      tableType: 'smarttable',
      move: true,
      tableDropPos: 0,
      tableDropIndex,
      tableDrag,
      tableHeadInfos,
    } as const;
    expect(smartTableDropHandler(view, { left: 0, top: 0 }, slice, { ...drag })).toBe(true);
    await settle();
    expect([texts(), heads()]).toEqual([expected, titles]);
    expect(types()).toBe(tableDrag === 'column' ? 'number text / number text' : 'text number / text number');
  },
);

// A word is no date, so it stays in the old table: as a single cell nothing changes, and as a row
// an empty one arrives instead. A number column does accept text, so there the row really moves
// and leaves `stays` behind.
it.each([
  ['a block', 'date', undefined, ['word / stays', 'x']],
  ['a row', 'date', 'row', ['word / stays', ' / x']],
  ['a row', 'number', 'row', ['stays', 'word / x']],
] as const)('loses no text when %s is moved into a %s column', async (_what, to, tableDrag, expected) => {
  await open(smart([type('text')], [['word'], ['stays']]), smart([type(to)], [['x']]));
  select([0, 0]);
  const slice = view.state.selection.content();
  // The second table starts where the first ends, so its position is the size of the first one.
  const place = { tableDropPos: tableNode().nodeSize, tableDropIndex: 0 };
  const drag = { move: true, slice, tableType: 'smarttable', tableDrag, ...place } as const;
  expect(smartTableDropHandler(view, { left: 0, top: 0 }, slice, { ...drag })).toBe(true);
  const tables = view.state.doc.content.content.filter(node => node.type.name === 'smarttable');
  // Compares both tables, since a word may be kept in either of them.
  expect(tables.map(table => each(cell => cell.textContent, table))).toEqual(expected);
});

it('loses no letter of a block of cells that is moved, whatever its columns hold', () => {
  const column = fc.constantFrom('text', 'number', 'date', 'checkBox', 'singleSelect', 'progressBar');
  const place = fc.tuple(fc.nat(1), fc.nat(2));
  const check = (columns: string[], from: [number, number], to: [number, number], at: [number, number]) => {
    // Each letter occurs once in the table, so a lost one can be told by name. Columns of the
    // other types stay empty, because their cells would not keep plain letters.
    const rows = ['abc', 'def'].map(letters =>
      columns.map((name, i) => (name === 'text' || name === 'number' ? letters[i] : [])),
    );
    const table = smart(
      columns.map(name => type(name)),
      rows,
    );
    view = openNote([tablesFeature], [table, p('after')]);
    select(from, to);
    const slice = view.state.selection.content();
    // Notes just the letters of the block that is moved. Those that it covers at its target are
    // not part of the rule checked here.
    const moved = [...slice.content.textBetween(0, slice.content.size)];
    const drag = { move: true, slice, tableType: 'smarttable', tableDropPos: cellPos(...at) - 2 } as const;
    // The target may overlap the block itself or lie at the edge, where the table has to grow. The
    // table is looked at right after this, without waiting for timers.
    smartTableDropHandler(view, { left: 0, top: 0 }, slice, { ...drag });
    const left = view.state.doc.firstChild!.textContent;
    expect(moved.filter(letter => !left.includes(letter))).toEqual([]);
    view.destroy();
  };
  fc.assert(fc.property(fc.tuple(column, column, column), place, place, place, check), { numRuns: 40 });
});

it.each([
  ['the columns', { tableDrag: 'column', tableDropIndex: 3 }],
  ['the cells, to the last column,', {}],
] as const)('loses no text below a merged cell when %s are moved', async (_what, more) => {
  const rows = [
    [[], 'title', 'x'],
    ['word', 'below', 'y'],
  ];
  await open(smart([type('singleSelect'), type('text'), type('text')], rows));
  // One has written it while another gave the column its type.
  view.dispatch(view.state.tr.setNodeAttribute(cellPos(1, 0), 'typeInfo', type('text')));
  select([0, 0], [0, 1]);
  run('mergesmarttablecells');
  // Asked after the merge, so `cellPos(0, 1)` is the cell with `x`, in the last grid column. A
  // block of two columns dropped there has to widen the table. For whole columns, the position is
  // that of the table.
  const tableDropPos = 'tableDrag' in more ? 0 : cellPos(0, 1) - 2;
  select([0, 0], [1, 1]);
  const slice = view.state.selection.content();
  const tableHeadInfos = structuredClone(tableNode().attrs.headInfos.slice(0, 2));
  const drag = { tableType: 'smarttable', move: true, slice, tableDropPos, tableHeadInfos, ...more } as const;
  expect(smartTableDropHandler(view, { left: 0, top: 0 }, slice, { ...drag })).toBe(true);
  expect(texts()).toMatch(/title \/ .*word below$/);
  expect(types()).toMatch(/text$/);
});

it('keeps what a row holds that is moved above a merged one, which has the type of its first column', async () => {
  const date = type('date', { dateFormat: 'YYYY/MM/DD', showTime: false });
  const merged = block('td', { typeInfo: date, colspan: 2 }, p('2024/01/01'));
  const cells = [td(date, p('2024/01/02')), td(type('text'), p('word'))];
  await open(block('smarttable', block('tr', merged), block('tr', ...cells)));
  select([1, 0], [1, 1]);
  const slice = view.state.selection.content();
  const place = { tableDropPos: 0, tableDropIndex: 0 };
  const drag = { tableType: 'smarttable', move: true, tableDrag: 'row', ...place } as const;
  // The merged cell covers both columns, but its type speaks just for the first. If the second
  // cell of the moved row were made a date as well, `word` would be lost.
  expect(smartTableDropHandler(view, { left: 0, top: 0 }, slice, { ...drag })).toBe(true);
  expect([types(), texts()]).toEqual(['date text / date', '2024/01/02 word / 2024/01/01']);
});

it('leaves the dates below a title what they are when their column is moved', async () => {
  const date = type('date', { dateFormat: 'YYYY/MM/DD', showTime: false });
  const rows = [
    ['title', 'a'],
    ['2024/01/01', 'b'],
  ];
  await open(smart([date, type('text')], rows));
  const { tr } = view.state;
  // The top cell of the date column is a text, so the type of the column cannot be read off its
  // first row. A move that did so would turn the date below into text.
  tr.setNodeAttribute(cellPos(0, 0), 'typeInfo', type('text'));
  view.dispatch(tr.setNodeAttribute(cellPos(1, 0), 'cellValue', '1704110400000'));
  select([0, 0], [1, 0]);
  const slice = view.state.selection.content();
  const place = { tableDropPos: 0, tableDropIndex: 2 };
  const drag = { tableType: 'smarttable', move: true, tableDrag: 'column', ...place } as const;
  expect(smartTableDropHandler(view, { left: 0, top: 0 }, slice, { ...drag })).toBe(true);
  expect([types(), texts()]).toEqual(['text text / text date', 'a title / b 2024/01/01']);
  // The stored time has to survive too, not merely the text that looks like it.
  expect(each(cell => cell.attrs.cellValue)).toContain('1704110400000');
});

it('keeps and shows the dates of merged cells when the note is opened, and when their format changes', async () => {
  const both = [p('2024/01/01'), p('2024/01/02')];
  const typeInfo = type('date', { dateFormat: 'YYYY/MM/DD', showTime: false });
  // One stored time for two lines of dates. Writing the cell anew from that time would leave just
  // the first of them.
  const cell = block('td', { typeInfo, cellValue: '1704110400000' }, ...both);
  await open(block('smarttable', block('tr', cell)), p('after'));
  const element = view.nodeDOM(cellPos(0, 0)) as HTMLElement;
  await vi.waitFor(() =>
    expect(element.querySelector('.viewContainer')?.textContent).toBe('2024/01/01 2024/01/02'),
  );
  await settle();
  setColumnType(view, 0, 0, type('date', { dateFormat: 'M/D/YYYY', showTime: false }));
  await settle();
  // Both paragraphs have to be there after the opening and after the new format, each of which
  // would normally rewrite the text of a date.
  expect(tableNode().firstChild!.firstChild!.childCount).toBe(2);
});

it.each(['number', 'date', 'createTime', 'degree', 'progressBar'])(
  'shows and keeps the words that were merged into a cell of the type %s',
  async name => {
    const cell = block('td', { typeInfo: type(name) }, p('3'), p('word'));
    await open(block('smarttable', block('tr', cell)), p('after'));
    const element = view.nodeDOM(cellPos(0, 0)) as HTMLElement;
    const layer = () => element.querySelector('.viewContainer');
    await vi.waitFor(() => expect(layer()).not.toBeNull());
    await settle();
    // The formatted layer exists but is hidden, so the reader sees the real text with both lines.
    // Waiting beforehand gives the cell the chance to rewrite itself, which it must not do here.
    expect([texts(), getComputedStyle(layer()!).display]).toEqual(['3word', 'none']);
  },
);

it('a number that is stored beside its text goes when one writes another, and comes back with that', async () => {
  // Four rows of one cell each, with a different type in each row, so that one column shows how
  // all of them treat a stored number.
  const cells = ['text', 'number', 'percent', 'currency'].map(name =>
    block('td', { typeInfo: type(name), cellValue: 5 }, p('5')),
  );
  await open(block('smarttable', ...cells.map(cell => block('tr', cell))));
  const sum = () => columnStatistics(tableNode())[0].sum;
  expect(sum()).toContain('20');
  const { tr } = view.state;
  // Goes from the last row to the first, because `cellPos` reads the old state while the
  // transaction already changes: an insertion above would shift the places below. The zero goes
  // behind the 5 and makes 50.
  for (const row of [3, 2, 1, 0]) tr.insertText('0', cellPos(row, 0) + 3);
  view.dispatch(tr);
  // Four times 50 is 200. With the stored 5 still in force, the sum would have stayed at 20.
  expect(sum()).toContain('200');
  undo(view.state, view.dispatch);
  expect(each(cell => `${cell.textContent}:${cell.attrs.cellValue}`)).toBe('5:5 / 5:5 / 5:5 / 5:5');
});

it.each([
  ['2024/03/01', new Date(2024, 2, 1, 12).getTime()],
  ['soon/01/01', ''],
])('a date whose text is replaced in all of the note is what that says: %s', async (text, time) => {
  const typeInfo = type('date', { dateFormat: 'YYYY/MM/DD', showTime: false });
  const cellValue = String(new Date(2024, 0, 1, 9).getTime());
  await open(
    block('smarttable', block('tr', block('td', { typeInfo, cellValue }, p('2024/01/01')))),
    // So many blocks are changed together, and put there anew.
    ...Array.from({ length: 70 }, () => p('after')),
  );
  const at = cellPos(0, 0) + 2;
  // Either the month is replaced, which gives another date, or the year by a word, which leaves
  // none. Noon of the new day or an empty value is expected.
  const [from, to] = text.startsWith('soon') ? [0, 4] : [5, 7];
  const { tr, doc } = view.state;
  editInPieces(tr, { from: 0, to: doc.content.size }, (piece, _range, offset) => {
    // The callback runs once for each piece. Just the piece without an offset is edited, since
    // there the places of the document hold unchanged.
    if (!offset) piece.insertText(text.slice(from, to), at + from, at + to);
  });
  view.dispatch(tr);
  await settle();
  expect([texts(), each(cell => cell.attrs.cellValue)]).toEqual([text, String(time)]);
  const element = view.nodeDOM(cellPos(0, 0)) as HTMLElement;
  await vi.waitFor(() => expect(element.querySelector('.viewContainer')?.textContent).toBe(text));
});

it('takes no number out of two lines', async () => {
  await open(smart([type('number', { decimal: 'none' })], [['7']]), p('after'));
  const at = cellPos(0, 0) + 1;
  // The old paragraph with its one digit takes three positions. Two paragraphs come in its place.
  view.dispatch(view.state.tr.replaceWith(at, at + 3, [p('12'), p('5')]));
  const layer = (view.nodeDOM(cellPos(0, 0)) as HTMLElement).querySelector('.viewContainer');
  expect(layer?.textContent).toBe('12 5');
  expect(columnStatistics(tableNode())).toEqual([{ count: 0 }]);
  setColumnType(view, 0, 0, type('progressBar', { min: 0, max: 999 }));
  // The two lines run together would read 125, which a maximum of 999 lets through, so such a
  // mistake would show. The first line alone gives 12.
  expect(texts()).toBe('12');
});

it('counts numbers only, whatever stands beside them', () => {
  const table = smart(
    [type('number', { decimal: 'none' }), type('member')],
    [
      ['3', ''],
      ['4', ''],
      ['x', ''],
      ['', ''],
    ],
  );
  // The word and the empty cell count neither in the number nor in the average: 7 divided by 2 is
  // 3.5. A column without figures gives just a count of zero.
  expect(columnStatistics(table)).toEqual([
    { count: 2, sum: '7', avg: '3.5', max: '4', min: '3' },
    { count: 0 },
  ]);
});

it('sums have all digits of what they count, and none that nobody wrote', () => {
  const figures = (...texts: string[]) =>
    columnStatistics(
      smart(
        [type('number', { decimal: 'none' })],
        texts.map(text => [text]),
      ),
    )[0];
  // The fraction of the large sum must not be rounded away, while 0.1 and 0.2, which as doubles
  // add up to 0.30000000000000004, must come out as 0.3.
  expect(figures('12345678901.25', '0.5')).toMatchObject({
    sum: '12,345,678,901.75',
    max: '12,345,678,901.25',
  });
  expect(figures('8613812345678')).toMatchObject({ avg: '8,613,812,345,678', min: '8,613,812,345,678' });
  expect(figures('0.1', '0.2')).toMatchObject({ sum: '0.3', avg: '0.15' });
});

it.each([
  ['date', '2024/01/05', { cellValue: '1704456000000' }],
  ['text', 'Total', {}],
])('a merged %s that reaches into a column of amounts leaves its figures as they are', (name, text, more) => {
  // The amounts stand in the second column, into which the merged cell reaches from the first. Its
  // date has a stored number that must not be added to the sum.
  const amount = type('currency', { currencyType: 'RMB', decimal: '2' });
  const merged = block('tr', block('td', { typeInfo: type(name), colspan: 2, ...more }, p(text)));
  const row = block('tr', td(type(name), p()), td(amount, p('10')));
  // Both orders are tried, because the merged cell in the first row could also be mistaken for
  // what tells the type and format of the second column.
  for (const rows of [
    [merged, row],
    [row, merged],
  ])
    expect(columnStatistics(block('smarttable', ...rows))[1]).toMatchObject({ count: 1, sum: '¥10.00' });
});

describe('commands on column heads', () => {
  const head = () => tableNode().attrs.headInfos[0];
  // Each command switches its part on and off again. Underline and strikethrough share one
  // property, so taking back the first must leave the other in it.
  it.each([
    [['columnheaderbold'], { fontWeight: ' 800' }],
    [['columnheaderbold', 'columnheaderbold'], { fontWeight: '' }],
    [
      ['columnheaderunderline', 'columnheaderstrikethrough', 'columnheaderunderline'],
      { textDecoration: 'line-through' },
    ],
  ])('%j', async (names, style) => {
    await open(smart([type('text')], [['a']]));
    // Position 1 is inside the table, right before its first row, which is enough for the command
    // to find it.
    for (const name of names) expect(run(name, { pos: 1, column: 0 })).toBe(true);
    expect(head().style).toEqual(style);
  });

  it('rename, colour all, and refuse a column that there is not', async () => {
    await open(smart([type('text'), type('text')], [['a', 'b']]));
    run('columnheadername', { pos: 1, column: 0, name: 'Total' });
    // The index names one head, but `applyAll` extends the colour to each of them.
    run('smarttablecellheaderbackground', { color: '#123456', info: { index: 0, applyAll: true } });
    expect(heads()).toBe('Total H1');
    expect(tableNode().attrs.headInfos.map((info: HeadInfo) => info.cellStyle.background)).toEqual([
      '#123456',
      '#123456',
    ]);
    // A column beyond the last and a missing one both have to give `false`, so that the caller
    // learns that nothing was done.
    expect(run('columnheadername', { pos: 1, column: 5, name: 'x' })).toBe(false);
    expect(run('columnheadername', { pos: 1, name: 'x' })).toBe(false);
  });
});
