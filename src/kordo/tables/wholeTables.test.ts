/*
 * Checks that tables survive editing, saving and reopening. Two tests drive random steps through
 * the real commands and handlers, one from seeded numbers and one from fast-check, and after each
 * step compare the document with what the step should have left. The others cover looks, cell
 * colour, simultaneous writes and the height after printing. All of them share one view variable,
 * which a test must fill before the helpers read it, and which is destroyed after each test.
 */
import fc from 'fast-check';
import { history, redo, undo } from 'prosemirror-history';
import type { Node } from 'prosemirror-model';
import { EditorState, TextSelection } from 'prosemirror-state';
import { CellSelection, TableMap } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { platform } from '../base/config/platform';
import { applyColumnWidths, getColumnWidths } from '../base/tables/columnWidths';
import { createSmartTable } from '../base/tables/createSmartTable';
import { headInfosOf } from '../base/tables/headInfos';
import { openNote, p, schema } from '../base/testing/noteView';
import { standingNote } from '../base/testing/standingNote';
import { generateNoteDoc } from '../base/vqml/generateNoteDoc';
import { getVQML } from '../base/vqml/vqmlWriter';
import { replaceText, textFragment, writeSoon } from './cells/behaviors/cellWrites';
import { createTable } from './commands/insertTableCommand';
import { tableDropHandler } from './plain/plainTableDragDrop';
import { pasteIntoCells } from './shared/moving/cellGrid';
import {
  deleteColumns,
  deleteRows,
  insertColumn,
  insertRow,
  setColumnTypeInfo,
  typeOfColumn,
} from './shared/tableStructure';
import { smartTableDropHandler } from './smart/smartTableDragDrop';
import { tablesFeature } from './tablesFeature';

// Two minutes for each test, since the random ones build and edit many notes.
vi.setConfig({ testTimeout: 120_000 });

let view: EditorView;
beforeEach(() => {
  platform.init('web');
  standingNote();
});
// A test may already have destroyed its last view; ProseMirror ignores a second destroy.
afterEach(() => view.destroy());

/** The same numbers for the same seed. */
function numbers(seed: number) {
  // The state lives in the closure, so a seed replays the same choices as long as the calls come
  // in the same order. The shift by >>> 0 keeps the state unsigned, so that the remainder is never
  // negative: pick(3) gives 0, 1 or 2.
  let state = seed * 2654435761;
  return (below: number) => {
    state = (Math.imul(state ^ (state >>> 15), 2246822519) + 374761393) >>> 0;
    return state % below;
  };
}

/**
 * Both kinds have the tableRole 'table'. Only the top level of the document is searched.
 */
const tableIn = (doc: Node) => doc.content.content.find(({ type }) => type.spec.tableRole === 'table');

function expectWhole(): void {
  const { doc } = view.state;
  doc.check();
  const table = tableIn(doc);
  // A note whose table was deleted counts as whole.
  if (!table) return;
  const map = TableMap.get(table);
  // TableMap lists overlapping cells, gaps in rows and the like as problems, and has null if it
  // met none. The attributes beside the cells must then have one entry for each column of the
  // grid.
  expect(map.problems).toBeNull();
  expect(table.attrs.cols).toHaveLength(map.width);
  if (table.type.name === 'smarttable') expect(table.attrs.headInfos).toHaveLength(map.width);
}

/**
 * Sorting makes the order of the words irrelevant, while repeated words still count, so a lost or
 * doubled text shows up even when cells have moved.
 */
const words = (doc: Node) =>
  doc.textBetween(0, doc.content.size, ' ').split(/\s+/).filter(Boolean).sort().join(' ');

const shapeOf = (doc: Node) => {
  const cells: unknown[] = [];
  doc.descendants(({ type, attrs, textContent }) => {
    if (type.name === 'td') cells.push([attrs.colspan, attrs.rowspan, attrs.typeInfo.type, textContent]);
  });
  return cells;
};

/**
 * An unknown command name gives undefined without an error. dispatch can be passed on by itself
 * because EditorView binds it to the view.
 */
const run = (name: string, value?: unknown) =>
  tablesFeature.commands?.[name as 'mergecells']?.execCommand?.({
    name,
    value,
    state: view.state,
    dispatch: view.dispatch,
    view,
  });

it.each([
  ['table', 'inserttablecol inserttablerow deletetablecol deletetablerow mergecells'],
  [
    'smarttable',
    'insertsmarttablecol insertsmarttablerow deletesmarttablecol deletesmarttablerow mergesmarttablecells',
  ],
])('a %s stays whole, and is saved as it is, whatever is done to it', (kind, commands) => {
  const [insertColumn, insertRow, deleteColumn, deleteRow, merge] = commands.split(' ');
  for (let seed = 1; seed <= 25; seed++) {
    const pick = numbers(seed);
    const create = kind === 'table' ? createTable : createSmartTable;
    const table = create(schema, { rows: 2 + pick(3), columns: 2 + pick(3) });
    // With a delay of 0, a change made at a later moment is not joined to the one before it, so
    // undo goes back in small steps.
    view = openNote([tablesFeature], [table, p('after')], [history({ newGroupDelay: 0 })]);
    let word = 0;
    const cells = () => {
      const found: number[] = [];
      view.state.doc.descendants((node, pos) => {
        if (node.type.name === 'td') found.push(pos);
      });
      return found;
    };
    const done: string[] = [];
    // The loop has to end with the table: with no cells left, pick(0) would give NaN and no
    // position.
    for (let step = 0; step < 14 && tableIn(view.state.doc); step++) {
      const all = cells();
      // Both picks may hit the same cell, and the second may lie before the first; CellSelection
      // takes either order.
      const [from, to] = [all[pick(all.length)], all[pick(all.length)]];
      const select = () =>
        view.dispatch(view.state.tr.setSelection(CellSelection.create(view.state.doc, from, to)));
      const before = words(view.state.doc);
      const action = pick(8);
      done.push(`${action}:${from}-${to}`);
      // Actions 0 to 4 work on selected cells. For action 3 a second pick decides whether anything
      // is deleted; if it gives 0, the chain runs on to its last branch and types a word instead.
      if (action < 5) select();
      if (action === 0) run(insertColumn, pick(2) ? 'before' : 'after');
      else if (action === 1) run(insertRow, pick(2) ? 'before' : 'after');
      else if (action === 2) run(merge, pick(3) > 0);
      else if (action === 3 && pick(2)) run(pick(2) ? deleteColumn : deleteRow);
      else if (action === 4) {
        const slice = view.state.selection.content();
        const target = cells()[pick(all.length)];
        // From the position of a td, one step leads into the cell and a second into its first
        // block, where text can stand.
        view.dispatch(view.state.tr.setSelection(TextSelection.near(view.state.doc.resolve(target + 2))));
        pasteIntoCells(view, slice);
      } else if (action === 5) undo(view.state, view.dispatch);
      else if (action === 6) redo(view.state, view.dispatch);
      else view.dispatch(view.state.tr.insertText(`w${++word} `, from + 2));
      try {
        expectWhole();
        // Inserting lines and merging must keep every word. Deleting, pasting, undo, redo and
        // typing may change them.
        if (action < 3) expect(words(view.state.doc)).toBe(before);
      } catch (error) {
        // The message lists each step as action:from-to, so that a failure can be followed from
        // its seed.
        throw new Error(`seed ${seed} after ${done.join(' ')}: ${(error as Error).message}`);
      }
    }
    const { doc } = view.state;
    // Writes the note out and reads it in again. Spans, cell types and texts must come back in the
    // same order.
    expect(shapeOf(generateNoteDoc(getVQML(doc, schema), schema))).toEqual(shapeOf(doc));
    view.destroy();
  }
});

it.each([
  ['table', createTable, ''],
  ['smarttable', createSmartTable, 'smart'],
])('a %s that is opened again looks as the host has made it', (_kind, create, prefix) => {
  view = openNote([tablesFeature], [create(schema, { rows: 1, columns: 1 }), p('after')]);
  // Position 4 is inside the first paragraph: table, row, cell and paragraph each open one
  // position.
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 4)));
  const looks = { bordercolor: 'rgb(255, 0, 0)', borderwidth: '3', align: 'center' };
  // The prefix makes the command name, so bordercolor runs tablebordercolor or
  // smarttablebordercolor. The width goes in as '3' and is kept as '3px'.
  for (const [name, value] of Object.entries(looks)) run(`${prefix}table${name}`, value);
  const expected = { borderColor: 'rgb(255, 0, 0)', borderWidth: '3px', align: 'center' };
  expect(tableIn(view.state.doc)!.attrs).toMatchObject(expected);
  const { attrs } = tableIn(generateNoteDoc(getVQML(view.state.doc, schema), schema))!;
  expect(attrs).toMatchObject(expected);
});

it('a cell that the older editor has coloured keeps no light text when its colour goes', () => {
  // White is set twice, on the cell and on the span within it, and the search through the whole
  // output covers both.
  const cell = '<td style="background-color: navy; color: white;"><span style="color: white;">a</span></td>';
  const { content } = generateNoteDoc(`<table><tr>${cell}</tr></table><div>after</div>`, schema);
  view = openNote([tablesFeature], [...content.content]);
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 4)));
  run('tablecellcolor', '#FFFFFF');
  expect(getVQML(view.state.doc, schema)).not.toContain('white');
});

/** What is written at each place, by rows or by columns. A merged cell is written at all of its places. */
function gridOf(isColumn: boolean): string[][] {
  const table = tableIn(view.state.doc)!;
  const { map, width, height } = TableMap.get(table);
  const textAt = (row: number, column: number) => table.nodeAt(map[row * width + column])!.textContent;
  // The outer list holds the lines that are being edited, columns or rows, so the same splices
  // describe a change in either direction.
  return Array.from({ length: isColumn ? width : height }, (_, line) =>
    Array.from({ length: isColumn ? height : width }, (_, at) =>
      isColumn ? textAt(at, line) : textAt(line, at),
    ),
  );
}

/** Whether no merged cell reaches over the boundary. */
const isUncut = (grid: string[][], boundary: number) =>
  !grid[boundary - 1] ||
  !grid[boundary] ||
  grid[boundary].every((text, i) => !text || text !== grid[boundary - 1][i]);

/** What belongs to a column beside its cells. */
function columnsNow(): string[] {
  // Plain tables have no heads, so their strings begin with 'undefined' both before and after a
  // step, which leaves comparisons intact.
  const table = tableIn(view.state.doc)!;
  const heads = table.type.name === 'smarttable' ? headInfosOf(table) : [];
  return getColumnWidths(table).map(
    ({ width }, column) => `${heads[column]?.text} ${width} ${typeOfColumn(table, column).type}`,
  );
}

/**
 * Moves are listed twice to come up twice as often. The numbers are drawn without knowing the
 * table, which grows and shrinks, so each step has to be fitted to its present size.
 */
const lineStep = fc.record({
  act: fc.constantFrom('insert', 'delete', 'move', 'move', 'merge'),
  isColumn: fc.boolean(),
  first: fc.nat(3),
  count: fc.integer({ min: 1, max: 2 }),
  to: fc.nat(5),
});
type LineStep = typeof lineStep extends fc.Arbitrary<infer Step> ? Step : never;

it.each([
  ['table', []],
  ['smarttable', []],
  // Merged cells would have one type for several columns.
  ['smarttable', ['text', 'number', 'percent', 'currency'] as const],
])(
  'rows and columns of a %s that come, go and move leave each other cell where it belongs: %j',
  (kind, types) => {
    const drop = kind === 'table' ? tableDropHandler : smartTableDropHandler;
    const check = (steps: LineStep[]) => {
      const table = (kind === 'table' ? createTable : createSmartTable)(schema, { rows: 4, columns: 4 });
      view = openNote([tablesFeature], [table, p('after')]);
      const filled = view.state.tr;
      // Each cell gets a character of its own. Filling from the last cell to the first keeps the
      // earlier offsets valid, since an insertion shifts only what follows it. Offsets count from
      // inside the table, so 3 more leads past the openings of table, cell and paragraph.
      for (const [number, offset] of [...TableMap.get(table).map.entries()].reverse())
        filled.insertText(String.fromCodePoint(0x4e00 + number), offset + 3);
      // Widths from 200 to 203 make each column recognisable after it has moved.
      const widths = [0, 1, 2, 3].map(col => ({ col, width: 200 + col }));
      for (const [column, type] of types.entries()) setColumnTypeInfo(filled, 0, column, { type, data: {} });
      view.dispatch(applyColumnWidths(filled, filled.doc.resolve(0), widths));
      for (const { act, isColumn, first, count, to } of steps) {
        const before = gridOf(isColumn);
        const columns = columnsNow();
        // With four lines, first 3 and count 2, last is 4 and one line is taken. If only three
        // lines are left, first equals last and the step is skipped.
        const last = Math.min(first + count, before.length);
        if (first >= last) continue;
        const index = Math.min(to, before.length);
        const lines = before.slice(first, last);
        const rest = before.toSpliced(first, lines.length);
        // isUncut compares the texts on both sides of a boundary, which works because the cells
        // were given different characters. The outer edges of the table count as uncut.
        const isWhole = isUncut(before, first) && isUncut(before, last);
        const { tr, doc } = view.state;
        const { map, width, height } = TableMap.get(doc.firstChild!);
        // The table stands at position 0, so its content starts at 1. In a grid 4 wide, column 2
        // at row 1 is map[6], while row 2 at column 1 is map[9].
        const cellAt = (line: number, at: number) =>
          1 + map[isColumn ? at * width + line : line * width + at];
        const across = isColumn ? height : width;
        const select = (end: number) =>
          view.dispatch(
            view.state.tr.setSelection(CellSelection.create(doc, cellAt(first, 0), cellAt(last - 1, end))),
          );
        if (act === 'insert') {
          (isColumn ? insertColumn : insertRow)(tr, 0, index);
          view.dispatch(tr);
          // Taking the new line out again must give the old grid, even where a merged cell reaches
          // over the place and has grown by one.
          expect(gridOf(isColumn).toSpliced(index, 1)).toEqual(before);
          expect(isColumn ? columnsNow().toSpliced(index, 1) : columnsNow()).toEqual(columns);
        } else if (act === 'delete' && rest.length) {
          (isColumn ? deleteColumns : deleteRows)(tr, 0, first, last);
          view.dispatch(tr);
          expect(gridOf(isColumn)).toEqual(rest);
          expect(columnsNow()).toEqual(isColumn ? columns.toSpliced(first, lines.length) : columns);
        } else if (act === 'merge' && !types.length) {
          const all = words(doc);
          // The number drawn as a target serves here as the far end of the selection, so merges
          // vary in both directions.
          select(Math.min(to, across - 1));
          run(kind === 'table' ? 'mergecells' : 'mergesmarttablecells');
          expect(words(view.state.doc)).toBe(all);
          expect(columnsNow()).toEqual(columns);
        } else if (act === 'move' && isWhole) {
          const all = words(doc);
          select(across - 1);
          const tableDrag = isColumn ? 'column' : 'row';
          const tableHeadInfos = isColumn ? headInfosOf(doc.firstChild!).slice(first, last) : undefined;
          const drag = {
            tableType: kind,
            move: true,
            tableDrag,
            tableDropPos: 0,
            tableDropIndex: index,
            tableHeadInfos,
          };
          // ProseMirror sets dragging when a drag starts in the browser. The handler is called
          // directly here, so the test sets it.
          Object.assign(view, { dragging: drag });
          drop(view, { left: 0, top: 0 }, view.state.selection.content(), drag as never);
          expect(words(view.state.doc)).toBe(all);
          const start = index > first ? Math.max(first, index - lines.length) : index;
          const moved = columns
            .toSpliced(first, lines.length)
            .toSpliced(start, 0, ...columns.slice(first, last));
          expect(columnsNow()).toEqual(isColumn ? moved : columns);
          // When the target boundary runs through a merged cell, the exact grid is not compared;
          // words, columns and wholeness still are.
          if (isUncut(before, index)) expect(gridOf(isColumn)).toEqual(rest.toSpliced(start, 0, ...lines));
        }
        expectWhole();
      }
      view.destroy();
    };
    // Forty sequences of one to five steps are tried, and fast-check shortens a failing one before
    // reporting it.
    fc.assert(fc.property(fc.array(lineStep, { minLength: 1, maxLength: 5 }), check), { numRuns: 40 });
  },
);

it('writes into all cells that answer at once, however their texts grow', async () => {
  const table = createSmartTable(schema, { rows: 3, columns: 2 });
  view = openNote([tablesFeature], [table, p('after')]);
  const { map } = TableMap.get(view.state.doc.firstChild!);
  for (const [number, offset] of map.entries())
    writeSoon(view, {
      kind: 'silent',
      // These positions come from the table as it was before any write. Cell number n receives n
      // letters, from none to five, so each write that takes effect shifts the cells after it.
      getPos: () => 1 + offset,
      apply: (tr, pos, cell) => replaceText(tr, pos, cell, textFragment(view.state, 'x'.repeat(number))),
    });
  // The writes are awaited for one timer turn before the cells are read.
  await new Promise(resolve => setTimeout(resolve));
  expect(shapeOf(view.state.doc).map(cell => (cell as string[])[3])).toEqual(
    map.map((_, number) => 'x'.repeat(number)),
  );
});

it('a wide table that is out of sight is as high after the note was printed as before, or nearly', async () => {
  // The paragraph with one letter takes up positions 0 to 3, so the table stands at 3, the
  // position used further down.
  const doc = schema.node('doc', null, [p('x'), createTable(schema, { rows: 20, columns: 9 })]);
  const { tr } = EditorState.create({ doc });
  const widths = Array.from({ length: 9 }, (_, col) => ({ col, width: 400 }));
  view = openNote([tablesFeature], applyColumnWidths(tr, tr.doc.resolve(3), widths).doc.content.content);
  // The margin pushes the table far below the visible part of the page.
  view.dom.style.marginTop = '9000px';
  const table = view.dom.querySelector<HTMLElement>('vq-table')!;
  const heightOnceDrawn = async () => {
    // Two frames are awaited so that layout and drawing that follow a change can finish before the
    // height is read.
    for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame);
    return table.offsetHeight;
  };
  const before = await heightOnceDrawn();
  // Print mode is switched on and off again, with time to draw in between.
  for (const isPrinted of [true, false]) {
    view.dispatch(view.state.tr.setNodeAttribute(3, 'printMode', isPrinted));
    await heightOnceDrawn();
  }
  // A height of 1000 that comes back as 950 differs by 0.05 and passes.
  expect(Math.abs((await heightOnceDrawn()) / before - 1)).toBeLessThan(0.1);
});
