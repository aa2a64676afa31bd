/*
 * Checks that two editors bound to copies of one shared smart table end up alike, with titles,
 * rows and words in their places, after changing it apart from each other, and that undo and redo
 * bring back what was there. A typical test opens two pages that hold the same table, changes each
 * without passing anything on, lets `settle` carry the updates to and fro, and compares the plain
 * texts that `textsOf` reads. `fill` starts a cell's text with the title of its column, so a word
 * that has strayed can be told from its text alone. The table stands at position 0, so an offset
 * from `TableMap` plus 1 is the position of the cell, and plus 3 is where its text begins.
 */
import fc from 'fast-check';
import { Fragment, type Node, Slice } from 'prosemirror-model';
import { TextSelection, type Transaction } from 'prosemirror-state';
import { CellSelection, TableMap } from 'prosemirror-tables';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { applyUpdate, type XmlElement } from 'yjs';
import { asUndoStep } from '../../base/commands/undoSteps';
import { platform } from '../../base/config/platform';
import { pluginsOf } from '../../base/editor/EditorFeature';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { kordoL10n } from '../../base/l10n/localizer';
import type { CellTypeInfo } from '../../base/tables/cellTypeInfo';
import { createSmartTable } from '../../base/tables/createSmartTable';
import { headInfosOf, newHeadInfo } from '../../base/tables/headInfos';
import { lendCells } from '../../base/tables/LentCells';
import { block, p, schema } from '../../base/testing/noteView';
import { standingNote } from '../../base/testing/standingNote';
import { typeText } from '../../base/writer/typeText';
import { noteFragment } from '../../collab/binding/sharedTypes';
import { type Client, closeAll, openShared, started, synchronize } from '../../collab/testing/testClients';
import { dateText, optionsIn } from '../cells/cellValues';
import { setColumnType } from '../cells/setColumnType';
import { smartTable } from '../commands/smartTableCommands';
import { endsOfLine } from '../shared/frame/tableHandles';
import { pasteIntoCells } from '../shared/moving/cellGrid';
import {
  columnSettings,
  deleteColumns,
  deleteRows,
  getColumnCellOffsets,
  insertColumn,
  insertRow,
  setColumnTypeInfo,
} from '../shared/tableStructure';
import { tablesFeature } from '../tablesFeature';
import { smartTableDropHandler } from './smartTableDragDrop';

beforeEach(() => {
  platform.init('web');
  kordoL10n.setLocale('en');
  standingNote();
});
afterEach(closeAll);

/**
 * Opens two pages on one table of three columns and the given number of rows, with the paragraph
 * "end" below it. They are already in step when this returns, so whatever a test does next starts
 * from the same state on both.
 */
async function pair(rows = 3): Promise<[Client, Client]> {
  const table = createSmartTable(schema, { rows, columns: 3 });
  // Only the first page is given content. The second starts from an empty list and gets the table
  // through `synchronize`; if both brought their own, the shared document would hold two.
  const clients = [[table, p('end')], []].map(blocks => openShared(blocks, pluginsOf(tablesFeature)));
  for (const { view } of clients) view.setProps({ nodeViews: tablesFeature.nodeViews });
  await started();
  synchronize(...clients);
  await started();
  // What the pages do once the content has reached them produces changes too, so a second exchange
  // follows the second wait.
  synchronize(...clients);
  return clients as [Client, Client];
}

/**
 * The number of cells in each row. A table whose rows and columns were joined well shows the same
 * number throughout; a row that lacks a cell or has one too many stands out.
 */
const widths = ({ view }: Client) => view.state.doc.firstChild!.content.content.map(row => row.childCount);

/** The cells of each page answer what they are shown, again and again. */
async function settle(...clients: Client[]): Promise<void> {
  // A change that a cell makes in answer to one from the other page leaves only with the next
  // `synchronize`, so a single round is not enough. The loop does not look whether anything is
  // still pending: what the sixth round brings forth stays on its own page.
  for (let round = 0; round < 6; round++) {
    synchronize(...clients);
    await started();
    await started();
  }
}

it.each(['text', 'degree'])(
  'a table of %s cells grows by one column when a row and a column are added at once',
  async type => {
    const [a, b] = await pair();
    const { tr } = a.view.state;
    // All three columns get their type in one transaction, and the pages settle before the test
    // proper, so the row and the column added later both start from typed cells.
    for (const column of [0, 1, 2]) setColumnTypeInfo(tr, 0, column, { type, data: {} } as never);
    a.view.dispatch(tr);
    await settle(a, b);
    // The new column knows nothing of the row and the new row nothing of the column, so the cell
    // where they cross is made by neither. If it stayed missing, one row would have 3 cells; if
    // both pages supplied it, that row would have 5.
    a.view.dispatch(insertColumn(a.view.state.tr, 0, 1));
    b.view.dispatch(insertRow(b.view.state.tr, 0, 1));
    await settle(a, b);
    expect([widths(a), widths(b)]).toEqual([
      [4, 4, 4, 4],
      [4, 4, 4, 4],
    ]);
  },
);

it('a row keeps its cells under their columns when others come and go at the same time', async () => {
  const [a, b] = await pair();
  const { tr } = a.view.state;
  deleteColumns(tr, 0, 2, 3);
  // The deletion and the insertion travel in one transaction, so the table has three columns
  // before and after. Counting cells alone would not show that they mean other columns now, which
  // is why the texts are compared as well.
  a.view.dispatch(insertColumn(tr, 0, 0));
  b.view.dispatch(insertRow(b.view.state.tr, 0, 1));
  let second = 0;
  // Finds the row that was just inserted. `offset` counts from the start of the table's content,
  // so adding 1 gives the position of the row in the document.
  b.view.state.doc.firstChild!.forEach((_row, offset, index) => {
    if (index === 1) second = offset + 1;
  });
  // From the row, 3 steps inwards pass the openings of row, cell and paragraph. The letter lands
  // in the first of the three columns that this page still has; on the other page that column is
  // now the second, hence the expected '', 'x', ''.
  b.view.dispatch(b.view.state.tr.insertText('x', second + 3));
  await settle(a, b);
  const texts = ({ view }: Client) =>
    view.state.doc.firstChild!.child(1).content.content.map(cell => cell.textContent);
  for (const client of [a, b]) {
    expect(widths(client)).toEqual([3, 3, 3, 3]);
    expect(texts(client)).toEqual(['', 'x', '']);
  }
});

it.each<[string, (a: Client, b: Client) => unknown]>([
  ['another adds a row', (_, { view }) => view.dispatch(insertRow(view.state.tr, 0, 0))],
  ['another adds a column', (_, { view }) => view.dispatch(insertColumn(view.state.tr, 0, 0))],
  [
    'one deletes them and takes that back',
    ({ view }) => {
      // Wrapping the transaction with `asUndoStep` lets the `undo` two lines below take back the
      // deletion without the text that was written before it.
      const dispatch = (tr: Transaction) => view.dispatch(asUndoStep(tr));
      smartTable.deleteColumn.execCommand!({ name: '', state: view.state, dispatch, view });
      pluginKeys.yUndo.getState(view.state)!.undoManager.undo();
    },
  ],
])('cells that a menu has selected keep their text when %s and one writes on', async (_, change) => {
  const [a, b] = await pair();
  a.view.dispatch(a.view.state.tr.insertText('ab', 4));
  await settle(a, b);
  const { tr, doc } = a.view.state;
  // The two ends of the first column, taken from the document that already contains "ab".
  const ends = endsOfLine(doc.firstChild!, 0, 'column', 0)!;
  // Position 4 is where the text of the first cell begins, so 6 is just behind "ab". This is where
  // writing has to go on, although the selection that is shown covers the whole column.
  const caret = TextSelection.create(doc, 6);
  a.view.dispatch(lendCells(tr.setSelection(CellSelection.create(doc, ...ends)), caret));
  change(a, b);
  await settle(a, b);
  typeText(a.view, 'x');
  // The text of the document is read in order, and the cells that were added are empty, so the
  // result is the same for all three changes. If the typed letter had replaced the selected cells,
  // "ab" would be gone; if the caret had been lost, "x" would stand elsewhere.
  expect(a.view.state.doc.textContent).toBe('abxend');
});

it('keeps the options that two add to a column at once, and their cells', async () => {
  const [a, b] = await pair();
  const typed = (title: string): CellTypeInfo => ({
    type: 'singleSelect',
    data: { options: [{ title, color: '', backgroundColor: '' }] },
  });
  // Page a adds option A and uses it in the first row, page b adds option B and uses it in the
  // second. The cells differ on purpose: only the list of options, which belongs to the whole
  // column, is changed by both.
  for (const [i, { view }] of [a, b].entries()) {
    const title = 'AB'[i];
    const { tr } = view.state;
    setColumnTypeInfo(tr, 0, 0, typed(title));
    // The offsets are read from `tr.doc`, after the type was set, because setting it may have
    // changed the cells that the offset has to point into.
    const offset = getColumnCellOffsets(tr.doc.firstChild!, 0)[i];
    view.dispatch(tr.insert(offset + 3, block('capsuletext', { title })));
  }
  await settle(a, b);
  const titles = ({ view }: Client) =>
    columnSettings(view.state.doc.firstChild!, 0).data.options!.map(({ title }) => title);
  // Sorted, since the order in which two simultaneous additions end up is not what is tested here.
  // That both pages hold both options is.
  expect([a, b].map(client => titles(client).sort())).toEqual([
    ['A', 'B'],
    ['A', 'B'],
  ]);
  // Another setting, chosen while only one option was shown, takes none away.
  setColumnType(a.view, 0, 0, { ...typed('A'), type: 'multipleSelect' }, typed('A'));
  // The new setting and the one it was based on both list A alone. B appears in neither, so it
  // must be taken as unknown to the one who chose, not as removed.
  expect(titles(a).sort()).toEqual(['A', 'B']);
  expect(optionsIn(a.view.state.doc).map(({ title }) => title)).toEqual(['A', 'B']);
});

/** The titles, and below them the texts of each row. */
function textsOf({ view }: Client): string[][] {
  // The titles come from the head infos of the table and not from cells, so index 0 of the result
  // is the title line and the row with index n of the table is found at n + 1.
  const table = view.state.doc.firstChild!;
  const rows = table.content.content.map(row => row.content.content.map(cell => cell.textContent));
  return [headInfosOf(table).map(({ text }) => text), ...rows];
}

/** Writes into all cells, or those of one row or column, what their column is called and `name` makes of the row. */
function fill({ view }: Client, name: (row: number) => string, only: { row?: number; column?: number } = {}) {
  const { tr } = view.state;
  const table = tr.doc.firstChild!;
  const { map, width } = TableMap.get(table);
  // Runs from the last cell to the first, because the offsets were computed before anything was
  // written. Text inserted in a later cell leaves the offsets of the earlier ones valid; the other
  // way round, each insertion would shift all that follow.
  for (const [i, offset] of [...map.entries()].reverse()) {
    const [row, column] = [Math.floor(i / width), i % width];
    // A missing `row` or `column` falls back to the one at hand and so lets it pass. The text goes
    // in front of what the cell already holds: with `String` as the name, an empty cell in column
    // B and row 2 becomes "B2".
    if ((only.row ?? row) === row && (only.column ?? column) === column)
      tr.insertText(headInfosOf(table)[column].text + name(row), offset + 3);
  }
  view.dispatch(tr);
}

/**
 * Moves one row or column as a drag would, by selecting it and handing its slice to the drop
 * handler. `tableDropIndex` counts the gaps between lines as they are before the move: 0 is in
 * front of the first, and in a table of three, 3 is behind the last.
 */
function drag({ view }: Client, tableDrag: 'row' | 'column', from: number, tableDropIndex: number): void {
  const { doc, tr } = view.state;
  const { map, width, height } = TableMap.get(doc.firstChild!);
  // Slots are numbered row by row. In a table of 3 by 3, row 2 runs from slot 6 to slot 8, and
  // column 1 from slot 1 to slot 7.
  const [first, last] =
    tableDrag === 'row' ? [from * width, from * width + width - 1] : [from, (height - 1) * width + from];
  const selection = CellSelection.create(doc, map[first] + 1, map[last] + 1);
  view.dispatch(tr.setSelection(selection));
  // Titles are not part of the cells, so a column that is dragged has to bring its head info
  // along. A row has none, and the key is left out of the drop's data altogether.
  const tableHeadInfos = headInfosOf(doc.firstChild!).slice(from, from + 1);
  const place = { tableDropPos: 0, tableDropIndex, ...(tableDrag === 'column' && { tableHeadInfos }) };
  const slice = selection.content();
  smartTableDropHandler(view, { left: 0, top: 0 }, slice, {
    move: true,
    tableType: 'smarttable',
    tableDrag,
    ...place,
  });
}

it('the words where a row and a column cross stay in their cell when one moves each at once', async () => {
  const pages = await pair();
  const { tr } = pages[0].view.state;
  deleteColumns(tr, 0, 2, 3);
  pages[0].view.dispatch(tr);
  fill(pages[0], row => ` in ${row}`);
  await settle(...pages);
  const [titles, first, second, third] = textsOf(pages[0]);
  drag(pages[0], 'column', 1, 0);
  drag(pages[1], 'row', 2, 0);
  await settle(...pages);
  // Both moves must show in the result: row 2 went to the top, so the order is third, first,
  // second, and with only two columns left, moving column 1 to the front reverses each line,
  // titles included.
  const moved = [titles, third, first, second].map(row => [...row].reverse());
  expect(pages.map(textsOf)).toEqual([moved, moved]);
});

it('a page shows the row that another has moved when it has added an empty column meanwhile', async () => {
  const pages = await pair();
  fill(pages[0], row => ` in ${row}`);
  await settle(...pages);
  const [titles, first, second, third] = textsOf(pages[0]);
  drag(pages[0], 'row', 2, 0);
  const [a, b] = pages;
  b.view.dispatch(insertColumn(b.view.state.tr, 0, 0, { head: { ...newHeadInfo(0), text: 'New' } }));
  await settle(...pages);
  // The moved row must get a cell under the new column as well, or its words would sit one column
  // too far left.
  const shown = [['New', ...titles], ...[third, first, second].map(row => ['', ...row])];
  expect([a, b].map(textsOf)).toEqual([shown, shown]);
});

function nameColumns({ view }: Client): void {
  // Has names for three columns only. It belongs before columns are added, as a fourth would get
  // `undefined` for its text.
  const heads = headInfosOf(view.state.doc.firstChild!).map((head, i) => ({ ...head, text: 'ABC'[i] }));
  view.dispatch(view.state.tr.setNodeAttribute(0, 'headInfos', heads));
}

it('all texts stay under their titles when two who are cut off move, add and delete rows and columns', async () => {
  for (let seed = 1; seed <= 10; seed++) {
    let state = seed * 2654435761;
    // A small generator that depends on nothing but the seed, so a failing seed can be run again
    // with the same steps. `>>> 0` makes the state non-negative, which keeps the remainder between
    // 0 and `below - 1`.
    const pick = (below: number) => {
      state = (Math.imul(state ^ (state >>> 15), 2246822519) + 374761393) >>> 0;
      return state % below;
    };
    const pages = await pair();
    nameColumns(pages[0]);
    if (seed % 2) {
      // None of the rows that it was made with is left.
      for (const row of [3, 3, 3]) pages[0].view.dispatch(insertRow(pages[0].view.state.tr, 0, row));
      const { tr } = pages[0].view.state;
      deleteRows(tr, 0, 0, 3);
      pages[0].view.dispatch(tr);
    }
    fill(pages[0], String);
    await settle(...pages);
    // Counters for the next new title and the next new row name, starting behind A to C and 0 to
    // 2. Both pages draw from them, so no two additions share a name and each text points to one
    // row and one column.
    let [letters, rows] = [3, 3];
    const gone = new Set<string>();
    const written = new Set<string>();
    const done: string[] = [];
    for (let step = 0; step < 5; step++) {
      // Four numbers are drawn for each step whether or not it needs them all, which keeps the
      // sequence of draws independent of what the step does. Nothing is synchronized inside this
      // loop: the pages drift apart for all five steps.
      const [page, what, x, y] = [pages[pick(2)], pick(5), pick(9), pick(9)];
      const { view } = page;
      const [titles, ...texts] = textsOf(page);
      const [column, row] = [x % titles.length, y % texts.length];
      done.push(`${pages.indexOf(page)}: ${what} ${column} ${row}`);
      // A table with n lines has n + 1 gaps to drop into, hence the `+ 1`, here and for columns.
      if (what === 0) drag(page, 'row', row, x % (texts.length + 1));
      else if (what === 1) drag(page, 'column', column, y % (titles.length + 1));
      else if (what === 2) {
        const name = String(rows++);
        view.dispatch(insertRow(view.state.tr, 0, row));
        fill(page, () => name, { row });
      } else if (what === 3) {
        const head = { ...newHeadInfo(0), text: String.fromCharCode(65 + letters++) };
        view.dispatch(insertColumn(view.state.tr, 0, column, { head }));
        // Names the cells of a new column after their rows. `texts` was read before the insertion,
        // and a row's name is its first text without the title letter: "B2" gives "2", so a new
        // column D gets "D2" there. This relies on the acting page having no empty cells.
        fill(page, i => texts[i][0].slice(1), { column });
      } else if (titles[column] !== 'A') {
        gone.add(titles[column]);
        const { tr } = view.state;
        deleteColumns(tr, 0, column, column + 1);
        view.dispatch(tr);
      }
      // Collects the texts the acting page shows after each step, as these are the words that must
      // not get lost later.
      for (const text of textsOf(page).slice(1).flat()) written.add(text);
    }
    await settle(...pages);
    const [titles, ...texts] = textsOf(pages[0]);
    const what = `seed ${seed}, ${done.join(', ')}: ${[titles, ...texts].map(row => row.join(' ')).join(' / ')}`;
    expect(textsOf(pages[1]), what).toEqual([titles, ...texts]);
    // Words in a column that somebody deleted may be gone or may have survived, so no claim is
    // made about them. The first letter of a text is the title of its column.
    const kept = [...written].filter(text => text && !gone.has(text[0]));
    expect(texts.flat(), what).toEqual(expect.arrayContaining(kept));
    const all = Array.from({ length: letters }, (_, i) => String.fromCharCode(65 + i));
    for (const title of all.filter(letter => !gone.has(letter))) {
      const column = titles.indexOf(title);
      expect(column, what).toBeGreaterThanOrEqual(0);
      // A cell may be empty where a row of one page crosses a column of the other, since neither
      // writer saw that cell. One with text must hold a single word of its own column.
      for (const row of texts)
        if (row[column]) expect(row[column], what).toMatch(new RegExp(`^${title}\\d+$`));
      const others = texts.flatMap(row => row.filter((text, i) => i !== column && text.includes(title)));
      expect(others, what).toEqual([]);
    }
    // Each seed opens a new pair, and `afterEach` runs only once the whole loop is done.
    closeAll();
  }
}, 120_000);

const tableSteps = fc.array(
  fc.tuple(
    fc.constantFrom(
      'insertColumn',
      'insertRow',
      'deleteColumn',
      'deleteRow',
      'merge',
      'split',
      'column',
      'row',
    ),
    fc.nat(99),
    fc.nat(99),
  ),
  { minLength: 1, maxLength: 4 },
);

// numbers
it(
  'who alone changes a table, merges cells and parts them takes each step back, and does it again',
  () =>
    fc.assert(
      fc.asyncProperty(tableSteps, async steps => {
        const [page] = await pair();
        const { view } = page;
        fill(page, row => ` in ${row}`);
        const history = pluginKeys.yUndo.getState(view.state)!.undoManager;
        // Ends the current undo step, so that the first change under test is not lumped together
        // with the filling and undone along with it.
        history.stopCapturing();
        const shown = () => {
          const cells: unknown[] = [];
          // Spans are compared along with the texts, as a split that fills in the wrong cells
          // could otherwise read the same. The titles are asked for only while the smart table is
          // there, because a step may remove it.
          view.state.doc.descendants(({ type, attrs: { colspan, rowspan }, textContent }) => {
            if (type.name === 'td') cells.push([textContent, colspan, rowspan]);
          });
          return [view.state.doc.firstChild!.type.name === 'smarttable' && textsOf(page)[0], cells];
        };
        const seen = [shown()];
        for (const [kind, x, y] of steps) {
          const { doc, tr } = view.state;
          // Once a step has removed the table, there are no cells left to pick from, but the steps
          // made so far are still undone and redone below.
          if (doc.firstChild!.type.name !== 'smarttable') break;
          const { map, width, height } = TableMap.get(doc.firstChild!);
          const { length } = history.undoStack;
          if (kind === 'column') drag(page, kind, x % width, y % (width + 1));
          else if (kind === 'row') drag(page, kind, x % height, y % (height + 1));
          else {
            // The remainder maps any number to a slot that exists. Merging selects from one slot
            // to another, while all other commands start from a single cell: in a table of 3 by 3,
            // x = 20 gives slot 2.
            const [first, last] = [x, kind === 'merge' ? y : x].map(slot => map[slot % map.length] + 1);
            view.dispatch(tr.setSelection(CellSelection.create(doc, first, last)));
            // Splitting is the merge command with the value false, and merging passes true. For
            // the others the parity of y picks the side: 7 gives "after".
            const value = kind === 'split' ? false : kind === 'merge' || ['before', 'after'][y % 2];
            const dispatch = (change: Transaction) => view.dispatch(asUndoStep(change));
            const command = smartTable[kind === 'split' ? 'merge' : kind];
            command.execCommand!({ name: '', value, state: view.state, dispatch, view });
          }
          await started();
          // A step that changed nothing, such as a drop in the same place, adds no entry to the
          // stack. Recording its state would make the list longer than the number of undos. The
          // comparison below therefore needs one entry for each recorded step.
          if (history.undoStack.length > length) seen.push(shown());
        }
        // With the states s0, s1 and s2, undoing must show s1 and then s0, and redoing s1 and then
        // s2.
        for (const [command, states] of [
          ['undo', seen.slice(0, -1).reverse()],
          ['redo', seen.slice(1)],
        ] as const)
          for (const expected of states) {
            history[command]();
            await started();
            expect(shown(), command).toEqual(expected);
          }
        closeAll();
      }),
      { numRuns: 25 },
    ),
  60_000,
);

const changes: Record<string, (page: Client, x: number, y: number) => void> = {
  'drags row': (page, x, y) => drag(page, 'row', x, y),
  'drags column': (page, x, y) => drag(page, 'column', x, y),
  'adds row': (page, x) => {
    page.view.dispatch(insertRow(page.view.state.tr, 0, x));
    fill(page, () => 'new', { row: x });
  },
  'deletes row': ({ view }, x) => {
    const { tr } = view.state;
    // When the pages settle after each change, an earlier deletion can leave fewer rows than the
    // index asks for: after two deletions only one row is left, and row 2 does not exist. The
    // transaction then goes out unchanged.
    if (x < tr.doc.firstChild!.childCount) deleteRows(tr, 0, x, x + 1);
    view.dispatch(tr);
  },
  'deletes column': ({ view }, x) => {
    const { tr } = view.state;
    deleteColumns(tr, 0, x, x + 1);
    view.dispatch(tr);
  },
  names: ({ view }, x) => {
    const heads = headInfosOf(view.state.doc.firstChild!);
    heads[x] = { ...heads[x], text: `${heads[x].text}!` };
    view.dispatch(view.state.tr.setNodeAttribute(0, 'headInfos', heads));
  },
};

type Step = [page: number, change: string, x: number, y?: number];
const turns: Step[][] = [
  [
    [1, 'deletes column', 1],
    [1, 'drags row', 1, 0],
    [0, 'deletes row', 1],
  ],
  [
    [1, 'deletes row', 2],
    [0, 'deletes column', 1],
  ],
  [
    [0, 'drags row', 2, 0],
    [0, 'drags column', 2, 0],
    [1, 'deletes column', 2],
  ],
  [
    [0, 'drags column', 0, 3],
    [1, 'drags row', 2, 0],
  ],
  [
    [0, 'deletes column', 2],
    [1, 'drags row', 2, 0],
  ],
  [
    [0, 'adds row', 2],
    [0, 'drags row', 2, 0],
    [1, 'deletes column', 2],
  ],
  [
    [0, 'drags column', 2, 1],
    [1, 'drags column', 2, 0],
  ],
  [
    [0, 'deletes row', 0],
    [0, 'deletes row', 0],
    [1, 'deletes row', 2],
  ],
  [
    [0, 'names', 0],
    [1, 'names', 2],
    [1, 'names', 1],
  ],
];

// Each in its own time: together they take long on a busy machine, and one that is given up runs on into the next.
it.each(turns.map(turn => [turn.join(', '), turn] as const))(
  'undo brings all cells back into their rows and columns, whatever another has done to those since: %s',
  async (done, turn) => {
    // Each turn runs four times: with the pages cut off until the end or in step after each
    // change, and with either page being the first to undo.
    for (const isCutOff of [true, false])
      for (const first of [0, 1]) {
        const pages = await filledPair();
        const managers = pages.map(({ view }) => pluginKeys.yUndo.getState(view.state)!.undoManager);
        // Forgets how the table was made and filled, so undoing everything stops at the filled
        // table.
        for (const manager of managers) manager.clear();
        for (const [page, change, x, y = 0] of turn) {
          managers[page].stopCapturing();
          changes[change](pages[page], x, y);
          if (!isCutOff) await settle(...pages);
        }
        await settle(...pages);
        for (const manager of [managers[first], managers[1 - first]]) {
          // `undo` returns null once nothing is left to take back, which ends the loop.
          while (manager.undo());
          await settle(...pages);
        }
        const what = `${done}, ${isCutOff ? 'at once' : 'in turn'}, ${first} first`;
        const [titles, ...texts] = textsOf(pages[0]);
        // The order of rows and columns may differ from the start, so both are compared sorted.
        // The words are built in the order of titles found: with B, A, C the row "0" must read B0,
        // A0, C0, which still catches a cell under the wrong title.
        const cells = (text: string) => titles.map(title => title + text);
        expect([...titles].sort(), what).toEqual(['A', 'B', 'C']);
        expect(texts.sort(), what).toEqual(['0', '1', '2'].map(cells));
        expect(textsOf(pages[1]).slice(1).sort(), what).toEqual(texts);
        closeAll();
      }
  },
);

it('what one writes in a column while another deletes it keeps its title, and its place when that comes back', async () => {
  const pages = await pair(9);
  const [a, b] = pages;
  nameColumns(a);
  fill(a, String);
  await settle(...pages);
  const manager = pluginKeys.yUndo.getState(a.view.state)!.undoManager;
  manager.clear();
  // The column and the row at index 2 are removed as two separate undo steps, while the other
  // page, which still has both, writes a new row.
  for (const remove of [deleteColumns, deleteRows]) {
    manager.stopCapturing();
    const { tr } = a.view.state;
    remove(tr, 0, 2, 3);
    a.view.dispatch(tr);
  }
  b.view.dispatch(insertRow(b.view.state.tr, 0, 7));
  fill(b, () => 'new', { row: 7 });
  await settle(...pages);
  for (const page of pages) {
    const [titles, ...texts] = textsOf(page);
    expect(titles).toEqual(['A', 'B', 'C']);
    // The column is back because of the word written in it, but only that word: the cells that
    // were deleted stay empty until the deletion itself is undone.
    expect(texts.map(row => row[2]).filter(Boolean)).toEqual(['Cnew']);
  }
  while (manager.undo());
  await settle(...pages);
  // The new row went in at index 7, when row 2 was still there, so it belongs between 6 and 7
  // again after the undo.
  const rows = [0, 1, 2, 3, 4, 5, 6, 'new', 7, 8].map(name => ['A', 'B', 'C'].map(title => title + name));
  for (const page of pages) expect(textsOf(page)).toEqual([['A', 'B', 'C'], ...rows]);
});

/** Hands over each change by itself, both ways at once, as a service does. */
async function exchange([a, b]: readonly Client[]): Promise<void> {
  // Both outboxes are emptied before anything is applied. Updates made in answer therefore wait
  // for the next call, and the two pages really do act on each other's older state.
  const sent = [a, b].map(({ outbox }) => outbox.splice(0));
  for (const update of sent[0]) applyUpdate(b.doc, update, 'REMOTE');
  for (const update of sent[1]) applyUpdate(a.doc, update, 'REMOTE');
  await started();
  await started();
}

it.each(['number', 'member'])(
  'rows that two have added follow their column when its type becomes %s, and come to rest',
  async type => {
    const pages = await pair();
    const [a, b] = pages;
    setColumnType(a.view, 0, 0, { type: 'degree', data: {} });
    await settle(...pages);
    a.view.dispatch(insertRow(a.view.state.tr, 0, 0));
    await settle(...pages);
    b.view.dispatch(insertRow(b.view.state.tr, 0, 0));
    fill(b, () => ' new', { row: 0, column: 1 });
    setColumnType(a.view, 0, 0, { type, data: {} });
    let rounds = 0;
    // Goes on until both outboxes are empty. Two pages that kept correcting each other would never
    // get there, so reaching 40 rounds counts as failure.
    do await exchange(pages);
    while (++rounds < 40 && pages.some(({ outbox }) => outbox.length));
    expect(rounds).toBeLessThan(40);
    for (const { view } of pages) {
      const rows = view.state.doc.firstChild!.content.content;
      // Three rows from the start and one from each page make five, and both late rows must have
      // taken on the new type.
      expect(rows.map(row => row.firstChild!.attrs.typeInfo.type)).toEqual(Array(5).fill(type));
    }
  },
);

it('a date that one has picked in a new row stays when another changes the type of its column', async () => {
  const pages = await pair();
  const [a, b] = pages;
  setColumnType(a.view, 0, 0, { type: 'date', data: {} });
  await settle(...pages);
  b.view.dispatch(insertRow(b.view.state.tr, 0, 0));
  const [cell, time] = [2, '1704456000000'];
  const text = dateText(time, b.view.state.doc.nodeAt(cell)!.attrs.typeInfo.data);
  // With the new row on top, its first cell stands at position 2 and its text begins at 4. The
  // text goes in behind the start of the cell, so the same position still serves for setting the
  // value.
  b.view.dispatch(b.view.state.tr.insertText(text, cell + 2).setNodeAttribute(cell, 'cellValue', time));
  setColumnType(a.view, 0, 0, { type: 'degree', data: {} });
  await settle(...pages);
  for (const { view } of pages) {
    const { attrs, textContent } = view.state.doc.nodeAt(cell)!;
    expect([attrs.cellValue, textContent]).toEqual([time, text]);
  }
});

it('a table to which rows are added on top again and again keeps few notes on its columns', async () => {
  const [{ doc, view }] = await pair();
  for (let i = 0; i < 60; i++) view.dispatch(insertRow(view.state.tr, 0, 0));
  const table = noteFragment(doc).get(0) as XmlElement;
  // If each of the 60 insertions left as few as two attributes behind on the shared element, there
  // would be 120.
  expect(Object.keys(table.getAttributes()).length).toBeLessThan(80);
});

it.each([
  ['whole rows', 0, 5],
  ['some cells of two rows', 1, 5],
  ['cells of one column', 0, 3],
  ['cells of one row', 0, 1],
])(
  '%s that one merges and splits leave all other rows of another as they are, and undo brings them back',
  async (_what, from, to) => {
    const pages = await pair(4);
    const [a, b] = pages;
    nameColumns(a);
    fill(a, String);
    await settle(...pages);
    drag(a, 'column', 1, 0);
    await settle(...pages);
    // Written by the page that will merge, in front of what the cell holds, so that one cell is
    // far longer than its neighbours.
    fill(b, () => ' is longer than all the others', { row: 1, column: 0 });
    await settle(...pages);
    const before = textsOf(b);
    const manager = pluginKeys.yUndo.getState(b.view.state)!.undoManager;
    const merge = (value: boolean) => {
      const { view } = b;
      const { map } = TableMap.get(view.state.doc.firstChild!);
      // To split, one cell is enough, so both ends are the same slot. The map is read anew for
      // each call because merging changes the offsets.
      const ends = [map[from], map[value ? to : from]].map(offset => offset + 1);
      view.dispatch(view.state.tr.setSelection(CellSelection.create(view.state.doc, ends[0], ends[1])));
      smartTable.merge.execCommand!({ name: '', value, state: view.state, dispatch: view.dispatch, view });
    };
    for (const value of [true, false]) {
      manager.stopCapturing();
      merge(value);
      const made = textsOf(b);
      // All selections lie within the first two rows. Behind the title line and these two, index 3
      // is where the untouched rows begin, in the order B, A, C that the drag has left.
      expect(made.slice(3)).toEqual(['2', '3'].map(row => ['B', 'A', 'C'].map(title => title + row)));
      await settle(...pages);
      expect(pages.map(textsOf)).toEqual([made, made]);
    }
    for (const _step of ['split', 'merged']) manager.undo();
    await settle(...pages);
    expect(pages.map(textsOf)).toEqual([before, before]);
  },
);

const everyWord = ['A', 'B', 'C'].flatMap(title => ['0', '1', '2'].map(name => title + name));

it.each([
  ['deletes their first column', 1, (page: Client) => deleteLines(page, deleteColumns, 0), ['B', 'C']],
  ['deletes their first row', 3, (page: Client) => deleteLines(page, deleteRows, 0), ['A', 'B', 'C']],
  ['drags their first row away', 5, (page: Client) => drag(page, 'row', 0, 3), everyWord],
  [
    'adds a row',
    7,
    ({ view }: Client) => view.dispatch(insertRow(view.state.tr, 0, 1)),
    ['A,B,C', ...everyWord],
  ],
] as const)('all titles and words stay when one merges cells while another %s', async (...row) => {
  const [, last, change, left] = row;
  const pages = await filledPair();
  const [{ view }, other] = pages;
  const { map } = TableMap.get(view.state.doc.firstChild!);
  const cells = CellSelection.create(view.state.doc, map[0] + 1, map[last] + 1);
  view.dispatch(view.state.tr.setSelection(cells));
  smartTable.merge.execCommand!({ name: '', state: view.state, dispatch: view.dispatch, view });
  // The merged cell begins where slot 0 did, so the offset from before the merge still holds.
  view.dispatch(view.state.tr.insertText('new', map[0] + 3));
  change(other);
  await settle(...pages);
  for (const page of pages) {
    // The titles are joined with commas, which is why "A,B,C" can be asked for as one string: it
    // shows that none is missing and that their order is unchanged.
    const shown = textsOf(page)[0].join() + page.view.state.doc.textContent;
    for (const text of ['new', ...left]) expect(shown).toContain(text);
  }
});

it('a new row keeps its words when its writer drags a column that another deletes at the same time', async () => {
  const pages = await pair();
  const [a, b] = pages;
  nameColumns(a);
  fill(a, String);
  await settle(...pages);
  a.view.dispatch(insertRow(a.view.state.tr, 0, 1));
  fill(a, () => 'new', { row: 1 });
  drag(a, 'column', 2, 0);
  const { tr } = b.view.state;
  deleteColumns(tr, 0, 2, 3);
  b.view.dispatch(tr);
  await settle(...pages);
  for (const page of pages) expect(textsOf(page).flat().join()).toContain('Cnew');
});

it('cells that one cuts and pastes beside leave the rows of another as they are', async () => {
  const pages = await pair();
  const [a, b] = pages;
  nameColumns(a);
  fill(a, String);
  await settle(...pages);
  const { view } = b;
  const cellAt = (slot: number) => TableMap.get(view.state.doc.firstChild!).map[slot] + 1;
  // Slots 1 and 2 hold B0 and C0. They are copied, emptied and then pasted from slot 0 on, so B0
  // replaces A0, C0 takes the second cell and the third stays empty.
  view.dispatch(view.state.tr.setSelection(CellSelection.create(view.state.doc, cellAt(1), cellAt(2))));
  const slice = view.state.selection.content();
  view.dispatch(view.state.tr.deleteSelection());
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, cellAt(0) + 2)));
  pasteIntoCells(view, slice);
  await settle(...pages);
  const rows = [['B0', 'C0', ''], ...['1', '2'].map(row => ['A', 'B', 'C'].map(title => title + row))];
  for (const page of pages) expect(textsOf(page)).toEqual([['A', 'B', 'C'], ...rows]);
});

it('a column that one has brought back keeps its words when another undoes a merge', async () => {
  const pages = await pair();
  const [a, b] = pages;
  nameColumns(a);
  fill(a, String);
  await settle(...pages);
  const managers = pages.map(({ view }) => pluginKeys.yUndo.getState(view.state)!.undoManager);
  for (const manager of managers) manager.clear();
  const { tr } = a.view.state;
  deleteColumns(tr, 0, 0, 1);
  a.view.dispatch(tr);
  await settle(...pages);
  const { view } = b;
  drag(b, 'row', 0, 2);
  await settle(...pages);
  const { map } = TableMap.get(view.state.doc.firstChild!);
  // Column A is gone here, so the table is two cells wide and slots 0 to 3 cover the first two
  // rows.
  view.dispatch(view.state.tr.setSelection(CellSelection.create(view.state.doc, map[0] + 1, map[3] + 1)));
  smartTable.merge.execCommand!({ name: '', state: view.state, dispatch: view.dispatch, view });
  await settle(...pages);
  for (const manager of managers) {
    // The first page undoes first and gets its column back while the merge still stands. Undoing
    // the merge afterwards must not put back rows that lack this column.
    while (manager.undo());
    await settle(...pages);
  }
  const all = ['A', 'B', 'C'].flatMap(title => ['0', '1', '2'].map(row => title + row));
  for (const page of pages) for (const text of all) expect(page.view.state.doc.textContent).toContain(text);
});

/** Each cell says where it is. */
async function filledPair(): Promise<Client[]> {
  const pages = await pair();
  nameColumns(pages[0]);
  fill(pages[0], String);
  await settle(...pages);
  return pages;
}

/**
 * Works for rows and columns alike, as both functions take the table's position, a first index and
 * an end that is not included.
 */
function deleteLines({ view }: Client, remove: typeof deleteColumns, index: number): void {
  const { tr } = view.state;
  remove(tr, 0, index, index + 1);
  view.dispatch(tr);
}

it.each([
  ['deletes their column', 1, 7, (page: Client) => deleteLines(page, deleteColumns, 1), []],
  ['deletes their row', 3, 5, (page: Client) => deleteLines(page, deleteRows, 1), []],
  ['deletes one of their columns', 1, 5, (page: Client) => deleteLines(page, deleteColumns, 1), ['C0', 'C1']],
  ['deletes one of their rows', 0, 4, (page: Client) => deleteLines(page, deleteRows, 1), ['A0', 'B0']],
  ['drags one of their columns away', 0, 4, (page: Client) => drag(page, 'column', 1, 3), ['B1']],
] as const)(
  'who has selected cells has no others selected when another %s',
  async (_what, from, to, change, left) => {
    const pages = await filledPair();
    const [{ view }, other] = pages;
    const { map } = TableMap.get(view.state.doc.firstChild!);
    view.dispatch(
      view.state.tr.setSelection(CellSelection.create(view.state.doc, map[from] + 1, map[to] + 1)),
    );
    change(other);
    await settle(...pages);
    const selected: string[] = [];
    const { selection } = view.state;
    // A selection of another kind leaves the list empty, which is what is expected when all
    // selected cells were deleted. The cursor then has to be in the paragraph below the table, not
    // in some neighbouring cell.
    if (selection instanceof CellSelection) selection.forEachCell(cell => selected.push(cell.textContent));
    expect(selected).toEqual(left);
    if (!left.length) expect(selection.$head.parent.textContent).toBe('end');
  },
);

it('who has opened the menu of a column that another deletes writes on in the cell where one was', async () => {
  const pages = await filledPair();
  const [{ view }, other] = pages;
  const { map } = TableMap.get(view.state.doc.firstChild!);
  // The text "A0" begins 3 behind the offset, so 5 is its end. The caret is lent to the selection
  // of column B, and when that column vanishes, writing goes on here and not below the table.
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, map[0] + 5)));
  const { doc, selection, tr } = view.state;
  view.dispatch(lendCells(tr.setSelection(CellSelection.create(doc, map[1] + 1, map[7] + 1)), selection));
  deleteLines(other, deleteColumns, 1);
  await settle(...pages);
  typeText(view, '!');
  expect(textsOf(pages[0])[1]).toEqual(['A0!', 'C0']);
});

const rowOf = (texts: readonly string[]): Node => block('tr', ...texts.map(text => block('td', p(text))));

/** Where the text of a cell begins. */
const textAt = ({ view: { state } }: Client, slot: number) =>
  TableMap.get(state.doc.firstChild!).map[slot] + 3;

const pasteAt =
  (slot: number, ...rows: string[][]) =>
  (page: Client): void => {
    // The slot is looked up when the step runs, not when the list of steps is made, because
    // earlier steps move the cells.
    const { view } = page;
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, textAt(page, slot))));
    pasteIntoCells(view, new Slice(Fragment.from(block('table', ...rows.map(rowOf))), 0, 0));
  };

const typeAt =
  (slot: number, text: string) =>
  (page: Client): void =>
    page.view.dispatch(page.view.state.tr.insertText(text, textAt(page, slot)));

// Slots count along rows of three. Pasting three cells from slot 1 needs a fourth column; pasting
// three rows from slot 3 fills the second row and adds two more, so slots 7 and 10 lie in the
// added rows, and the row with index 2 that is deleted is one of them.
it.each<[string, ((page: Client) => void)[]]>([
  ['a paste over cells that read alike', [pasteAt(0, ['10', '11', '12'])]],
  ['a paste that adds a column', [pasteAt(1, ['10', '11', '12'])]],
  [
    'the drag of a row above an empty one',
    [({ view }) => view.dispatch(insertRow(view.state.tr, 0, 2)), page => drag(page, 'row', 1, 0)],
  ],
  [
    'a paste that adds rows, of which one is deleted',
    [
      pasteAt(3, ['a'], ['b'], ['c']),
      typeAt(7, 'x'),
      typeAt(10, 'y'),
      page => deleteLines(page, deleteRows, 2),
    ],
  ],
])('undo and redo bring back each cell of a shared table in its place after %s', async (_what, steps) => {
  const table = block('smarttable', rowOf(['1', '2', '3']), rowOf(['4', '5', '6']));
  const page = openShared([table, p('end')], pluginsOf(tablesFeature));
  await started();
  const { undoManager } = pluginKeys.yUndo.getState(page.view.state)!;
  // The printed tree shows nodes and texts together, so a missing empty cell or a word in the
  // wrong cell makes a difference.
  const now = () => String(page.view.state.doc);
  const shown = [now()];
  for (const step of steps) {
    // Without this, steps made in quick succession could share one undo entry, and a single `undo`
    // would skip a recorded state.
    undoManager.stopCapturing();
    step(page);
    shown.push(now());
  }
  for (const before of shown.slice(0, -1).reverse()) {
    undoManager.undo();
    expect(now()).toBe(before);
  }
  for (const after of shown.slice(1)) {
    undoManager.redo();
    expect(now()).toBe(after);
  }
});
