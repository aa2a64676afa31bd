/*
 * Checks table editing against a plain model: a grid of texts is read before an operation, the
 * expected grid is worked out with array methods, and the table is read again and compared. The
 * first test runs random chains of structural edits on two tables, the second runs one command on
 * a random cell selection and then undoes it, and the third moves a coloured row. Cells start with
 * texts of their own, so a text tells which cell covers a place. The tests share `editor`, which
 * each one starts anew and `afterEach` cleans up.
 */
import fc from 'fast-check';
import { afterEach, expect, test, vi } from 'vitest';
import type { Editor } from '../base/editor/Editor';
import { Axis, type AxisValue } from '../base/structure/tableDefs';
import type { ClipboardPayload } from '../content/clipboard/copy';
import { placeCaret, savedContent, startEditor } from '../shell/testing/startEditor';
import { moveLines } from './gestures/moveLines';
import { createTable } from './model/createTable';
import { deleteColumns, deleteRows, insertColumns, insertRows } from './model/editStructure';
import { cellsForNode, tableFor } from './model/findTables';
import { matrix } from './model/matrix';
import { mergeCells, splitCell } from './model/mergeCells';
import { create } from './selection/cellSelection';

// The property tests start a whole editor and go through 100 or more random cases each, so they
// are given two minutes.
vi.setConfig({ testTimeout: 120_000 });

let editor: Editor;
afterEach(() => editor?.cleanup());

/** What is written at each place, rows first. A merged cell is written at all of its places. */
type Grid = string[][];
/**
 * `Array.from` also visits the holes of a sparse row, which `map` would skip; a place without a
 * cell thus shows as '?' and fails the comparison.
 */
const gridOf = (table: Element): Grid =>
  matrix(table)!.map(row => Array.from(row, slot => slot?.info?.node.textContent?.replace(/\s/g, '') ?? '?'));
/**
 * Swaps rows and columns, so that one set of expectations serves both directions. The grid must
 * have a first row, and its length is taken for all rows.
 */
const turned = (grid: Grid): Grid => grid[0].map((_, column) => grid.map(row => row[column]));
const cellAt = (table: Element, row: number, column: number) => matrix(table)![row][column]!.info!.node;

const widthsOf = (table: Element) =>
  Array.from(tableFor(table)!.querySelectorAll('col'), col => col.style.width);

/**
 * Doubled names are drawn twice as often. `at` and `to` go beyond the table on purpose: the test
 * brings them into range by a remainder, since the table's size changes from step to step.
 */
const step = fc.record({
  act: fc.constantFrom('insert', 'delete', 'move', 'move', 'give away', 'merge', 'merge', 'split'),
  isColumn: fc.boolean(),
  at: fc.nat(20),
  to: fc.nat(20),
  lines: fc.uniqueArray(fc.nat(4), { minLength: 1, maxLength: 3 }),
});

/** No merged cell reaches from one line into the next there. */
function isUncut(table: Element, isColumn: boolean, boundary: number): boolean {
  const grid = matrix(table)!;
  const lines = isColumn ? turned(grid as never) : grid;
  const [before, after] = [lines[boundary - 1], lines[boundary]] as (typeof grid)[number][];
  return !before || !after || before.every((slot, i) => slot?.info?.node !== after[i]?.info?.node);
}

test('rows and columns that come, go and move leave each other cell where it belongs', async () => {
  editor = await startEditor('<vq-note><div>x</div></vq-note>');
  const { multirange } = editor;
  fc.assert(
    fc.property(fc.array(step, { minLength: 1, maxLength: 6 }), steps => {
      const [table, other] = [createTable({ rows: 4, columns: 4 }), createTable({ rows: 2, columns: 5 })];
      editor.field.replaceChildren(table, other);
      // The numbering runs on from the first table into the second, so a cell that is given away
      // is still recognised there. The column widths below are numbered in the same way.
      for (const [number, cell] of [...cellsForNode(table), ...cellsForNode(other)].entries())
        cell.firstElementChild!.textContent = String.fromCodePoint(0x4e00 + number);
      for (const [number, col] of editor.field.querySelectorAll('col').entries())
        col.style.width = `${60 + number}px`;
      for (const { act, isColumn, at, to, lines } of steps) {
        // Seen with the lines that change as rows.
        const seen = (element: Element = table) => (isColumn ? turned(gridOf(element)) : gridOf(element));
        const before = seen();
        const { length } = before;
        const axis: AxisValue = isColumn ? Axis.VERTICAL : Axis.HORIZONTAL;
        // Without a comparer `sort` compares as text, which is right here because the indexes have
        // one digit.
        const indexes = lines.filter(index => index < length).sort();
        // Both boundaries of each chosen line must be free of merged cells, even between two
        // chosen neighbours; otherwise the step is passed over.
        const moves = indexes
          .flatMap(index => [index, index + 1])
          .every(each => isUncut(table, isColumn, each));
        const stay = before.filter((_, index) => !indexes.includes(index));
        const moved = indexes.map(index => before[index]);
        const widths = widthsOf(table);
        // For columns this parts the widths into those that stay and those that move. For rows
        // both lists hold all the widths, because the columns must not change.
        const [stayWide, movedWide] = [false, true].map(moves =>
          widths.filter((_, index) => !isColumn || indexes.includes(index) === moves),
        );
        if (act === 'insert') {
          const place = at % (length + 1);
          (isColumn ? insertColumns : insertRows)(table, place, 2);
          const after = seen();
          const added = after.splice(place, 2);
          expect(after).toEqual(before);
          // A merged cell that reaches across the place grows through the new lines, so they show
          // its text; elsewhere they are empty. With the same text above and below the place in
          // column 0, both new rows carry it in column 0. At the table's edge there is nothing to
          // grow.
          const around = before[place - 1] && before[place] ? before[place - 1] : [];
          for (const line of added)
            expect(line).toEqual(
              before[0].map((_, i) => (around[i] && around[i] === before[place][i] ? around[i] : '')),
            );
        } else if (act === 'delete' && stay.length) {
          (isColumn ? deleteColumns : deleteRows)(table, indexes);
          expect(seen()).toEqual(stay);
          expect(widthsOf(table)).toEqual(stayWide);
        } else if (act === 'move' && moves && indexes.length) {
          const place = to % (length + 1);
          if (!isUncut(table, isColumn, place)) continue;
          moveLines(table, table, axis, indexes, place, multirange);
          const start = place - indexes.filter(index => index < place).length;
          expect(seen()).toEqual(stay.toSpliced(start, 0, ...moved));
          expect(widthsOf(table)).toEqual(isColumn ? stayWide.toSpliced(start, 0, ...movedWide) : widths);
        } else if (act === 'give away' && moves && indexes.length && stay.length) {
          const there = seen(other);
          const place = to % (there.length + 1);
          moveLines(table, other, axis, indexes, place, multirange);
          expect(seen()).toEqual(stay);
          // The receiving table is filled up to the longer of the two line lengths: a row of four
          // that comes into a table of five columns gets one empty place at its end.
          const width = Math.max(moved[0].length, there[0].length);
          const wide = (line: string[]) => [...line, ...Array(width - line.length).fill('')];
          expect(seen(other)).toEqual(there.toSpliced(place, 0, ...moved).map(wide));
        } else if (act === 'merge') {
          const now = gridOf(table);
          const [row, column] = [at % now.length, to % now[0].length];
          // The area is two rows by one column, or two by two when `isColumn` is drawn, and is
          // clamped at the table's edge. Its corners may lie in one merged cell, hence the set
          // below.
          const ends = [
            Math.min(row + 1, now.length - 1),
            Math.min(column + Number(isColumn), now[0].length - 1),
          ];
          const cells = [
            ...new Set([
              cellAt(table, row, column),
              cellAt(table, row, ends[1]),
              cellAt(table, ends[0], column),
              cellAt(table, ends[0], ends[1]),
            ]),
          ];
          // Noted before the merge, while the table still shows which places belong to the cells.
          // If `mergeCells` returns nothing, the grid is expected to be unchanged.
          const isMerged = matrix(table)!.map(line => line.map(slot => cells.includes(slot!.info!.node)));
          const merged = mergeCells(cells);
          const text = merged?.textContent?.replace(/\s/g, '') ?? '';
          expect(gridOf(table)).toEqual(
            now.map((line, i) => line.map((each, j) => (merged && isMerged[i][j] ? text : each))),
          );
          if (merged)
            for (const [i, line] of now.entries())
              for (const [j, each] of line.entries()) if (isMerged[i][j]) expect(text).toContain(each);
        } else if (act === 'split') {
          const now = gridOf(table);
          const cell = cellAt(table, at % now.length, to % now[0].length);
          const text = cell.textContent!.replace(/\s/g, '');
          splitCell(cell);
          // The text stays at the first place of the split cell, rows first, and its other places
          // become empty. The flag works because `map` visits the places in that order.
          let isFirst = true;
          const parted = (each: string) => {
            if (!text || each !== text) return each;
            const kept = isFirst ? text : '';
            isFirst = false;
            return kept;
          };
          expect(gridOf(table)).toEqual(now.map(line => line.map(parted)));
        }
        // Whatever the step was, the list of columns must keep pace with the grid in both tables.
        for (const each of [table, other])
          expect(tableFor(each)!.querySelectorAll('col')).toHaveLength(gridOf(each)[0].length);
      }
    }),
    { numRuns: 150 },
  );
});

/** Grows the rectangle until it cuts no cell: of its rows and columns, the first and the last. */
function around(grid: Grid, [top, bottom, left, right]: number[]): [number, number, number, number] {
  // Texts stand for cells here, so they must differ from cell to cell. If one cell covers columns
  // 0 and 1, a rectangle over column 0 alone grows to both. The wider rectangle may cut yet
  // another cell, hence the recursion; it ends because the rectangle can only grow, and no further
  // than the grid.
  const within = new Set(grid.slice(top, bottom + 1).flatMap(line => line.slice(left, right + 1)));
  const rows = grid.flatMap((line, row) => (line.some(each => within.has(each)) ? [row] : []));
  const columns = grid[0].flatMap((_, column) =>
    grid.some(line => within.has(line[column])) ? [column] : [],
  );
  const found = [rows[0], rows.at(-1)!, columns[0], columns.at(-1)!] as const;
  return String(found) === String([top, bottom, left, right]) ? [...found] : around(grid, [...found]);
}

/**
 * A row and a column; two of these are opposite corners of a rectangle, in either order.
 */
const edge = fc.tuple(fc.nat(3), fc.nat(3));
const onSelected = fc.record({
  merged: fc.tuple(edge, edge),
  selected: fc.tuple(edge, edge),
  act: fc.constantFrom(
    ...['delete', 'cut', 'copy', 'inserttext', 'bold', 'tablecellcolor', 'mergecells'],
    ...['deletetablerow', 'deletetablecol', 'inserttablerow', 'inserttablecol'],
  ),
  side: fc.constantFrom('before', 'after'),
});

/** In whatever order a cell says its spans. */
const saved = () => savedContent(editor).replace(/(rowspan="\d+") (colspan="\d+")/g, '$2 $1');

test('what is done with selected cells is done to them, and to no other', async () => {
  editor = await startEditor();
  fc.assert(
    fc.property(onSelected, ({ merged, selected, act, side }) => {
      const cells = (row: number) =>
        Array.from({ length: 4 }, (_, i) => `<td>${String.fromCodePoint(0x4e00 + 4 * row + i)}</td>`);
      const rows = [0, 1, 2, 3].map(row => `<tr>${cells(row).join('')}</tr>`);
      const content = `<vq-note><div>x</div><table>${rows.join('')}</table><div>y</div></vq-note>`;
      // The editor is started once for all runs, so each run begins by replacing the whole
      // content.
      editor.execCommand('content', { type: 'vqml', content });
      editor.field.focus();
      const table = editor.field.querySelector<HTMLElement>('vq-table')!;
      const rectangle = ([[a, b], [c, d]]: typeof selected) =>
        around(gridOf(table), [Math.min(a, c), Math.max(a, c), Math.min(b, d), Math.max(b, d)]);
      const cellsIn = ([top, bottom, left, right]: number[]) => [
        ...new Set(
          matrix(table)!
            .slice(top, bottom + 1)
            .flatMap(line => line.slice(left, right + 1).map(slot => slot.info!.node)),
        ),
      ];
      mergeCells(cellsIn(rectangle(merged)));
      // The merge is made directly on the table and not by a command, so the editor's current
      // state is refreshed before `stored` is read. The undoing at the end must lead back to the
      // merged table.
      editor.undoRedo!.refreshCurrentState();
      const before = gridOf(table);
      const stored = saved();
      const [from, to] = selected.map(([row, column]) => cellAt(table, row, column));
      const [top, bottom, left, right] = rectangle(selected);
      const chosen = cellsIn([top, bottom, left, right]);
      const isChosen = (row: number, column: number) =>
        row >= top && row <= bottom && column >= left && column <= right;
      const changed = (change: (text: string, row: number, column: number) => string) =>
        before.map((line, row) =>
          line.map((text, column) => (isChosen(row, column) ? change(text, row, column) : text)),
        );
      const part = before.slice(top, bottom + 1).map(line => line.slice(left, right + 1));
      // Each chosen cell counts once, rows first, however many places it covers. That is also the
      // order in which merged text is expected.
      const all = [...new Set(part.flat())].join('');
      create(table, editor.multirange, from, to);
      const run = (value?: unknown) => editor.execCommand(act, value, undefined, true);
      if (act === 'cut' || act === 'copy') {
        const { html, plain } = editor.queryCommandValue(act) as ClipboardPayload;
        // Sorting leaves order and separators out of the comparison, but a merged cell's text that
        // is written twice would still fail.
        expect([...plain.replace(/\s/g, '')].sort().join('')).toBe([...all].sort().join(''));
        expect(gridOf(table)).toEqual(act === 'cut' ? changed(() => '') : before);
        // The caret goes to the line below the table, so what is pasted is expected as the second
        // table in the note. It may be missing only if a single cell was chosen.
        editor.multirange.clear();
        placeCaret(editor, 'y');
        editor.execCommand('paste', html, undefined, true);
        const copy = [...editor.field.querySelectorAll('vq-table')].at(1);
        if (copy) expect(gridOf(copy)).toEqual(part);
        else expect(chosen).toHaveLength(1);
        expect(gridOf(table)).toEqual(act === 'cut' ? changed(() => '') : before);
      } else if (act === 'delete') {
        run('selection');
        expect(gridOf(table)).toEqual(changed(() => ''));
      } else if (act === 'inserttext') {
        run('Z');
        // The typed text replaces the first chosen cell, which may cover several places, so its
        // places are found by their text. The other chosen cells become empty.
        const first = before[top][left];
        expect(gridOf(table)).toEqual(changed(text => (text === first ? 'Z' : text)));
      } else if (act === 'bold' || act === 'tablecellcolor') {
        run(act === 'bold' ? undefined : '#ff0000');
        // `querySelector` returns descendants of the cell but matches the selector against the
        // whole document. The colour may therefore stand on the cell itself and still be found
        // through any element inside it.
        const mark = act === 'bold' ? 'b, [style*=bold]' : '[style*="background-color"] *';
        expect(cellsForNode(table).filter(cell => cell.querySelector(mark))).toEqual(chosen);
        expect(gridOf(table)).toEqual(before);
      } else if (act === 'mergecells') {
        run();
        // With a single chosen cell the command is expected to split it: the text stays at the top
        // left and the other places become empty. For a cell that was not merged this changes
        // nothing.
        const isSplit = chosen.length === 1;
        expect(gridOf(table)).toEqual(
          changed((_, row, column) => (isSplit && (row !== top || column !== left) ? '' : all)),
        );
      } else {
        const isColumn = act.endsWith('col');
        const lines = isColumn ? turned(before) : before;
        const [first, last] = isColumn ? [left, right] : [top, bottom];
        const seen = () => (isColumn ? turned(gridOf(table)) : gridOf(table));
        if (act.startsWith('delete')) {
          run();
          const stay = lines.filter((_, at) => at < first || at > last);
          // Once no line is left, the table itself must be gone from the document.
          if (stay.length) expect(seen()).toEqual(stay);
          else expect(table.isConnected).toBe(false);
        } else {
          // The place depends on the cell in which the selection ends, not on the whole rectangle.
          // If that cell covers rows 1 and 2, 'after' gives place 3 and 'before' gives place 1.
          const ends = lines.flatMap((line, at) =>
            line.includes(to.textContent!.replace(/\s/g, '')) ? [at] : [],
          );
          const place = side === 'after' ? ends.at(-1)! + 1 : ends[0];
          run(side);
          const after = seen();
          after.splice(place, 1);
          expect(after).toEqual(lines);
        }
      }
      // The loop has no body: it undoes until the command reports that there is nothing left, and
      // the saved content must then be what it was before the command.
      while (editor.execCommand('undo'));
      expect(saved()).toBe(stored);
    }),
    { numRuns: 100 },
  );
});

test('a row that is moved takes its colour along', async () => {
  editor = await startEditor(
    '<vq-note><table><tr style="background-color: red;"><td>a</td></tr><tr><td>b</td></tr></table></vq-note>',
  );
  const table = editor.field.querySelector<HTMLElement>('vq-table')!;
  // Place 2 is behind the last of the two rows. The colour stands on the row and not in its cells,
  // so the text grid used above would not show its loss.
  moveLines(table, table, Axis.HORIZONTAL, [0], 2, editor.multirange);
  const rows = Array.from(tableFor(table)!.rows, row => [row.textContent, row.style.backgroundColor]);
  expect(rows).toEqual([
    ['b', ''],
    ['a', 'red'],
  ]);
});
