import fc from 'fast-check';
import { afterEach, expect, test, vi } from 'vitest';
import type { Editor } from '../base/editor/Editor';
import { Axis, type AxisValue } from '../base/structure/tableDefs';
import { startEditor } from '../shell/testing/startEditor';
import { moveLines } from './gestures/moveLines';
import { createTable } from './model/createTable';
import { deleteColumns, deleteRows, insertColumns, insertRows } from './model/editStructure';
import { cellsForNode, tableFor } from './model/findTables';
import { matrix } from './model/matrix';
import { mergeCells, splitCell } from './model/mergeCells';

vi.setConfig({ testTimeout: 120_000 });

let editor: Editor;
afterEach(() => editor?.cleanup());

/** What is written at each place, rows first. A merged cell is written at all of its places. */
type Grid = string[][];
const gridOf = (table: Element): Grid =>
  matrix(table)!.map(row => Array.from(row, slot => slot?.info?.node.textContent?.replace(/\s/g, '') ?? '?'));
const turned = (grid: Grid): Grid => grid[0].map((_, column) => grid.map(row => row[column]));
const cellAt = (table: Element, row: number, column: number) => matrix(table)![row][column]!.info!.node;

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
      for (const [number, cell] of [...cellsForNode(table), ...cellsForNode(other)].entries())
        cell.firstElementChild!.textContent = String.fromCodePoint(0x4e00 + number);
      for (const { act, isColumn, at, to, lines } of steps) {
        // Seen with the lines that change as rows.
        const seen = (element: Element = table) => (isColumn ? turned(gridOf(element)) : gridOf(element));
        const before = seen();
        const { length } = before;
        const axis: AxisValue = isColumn ? Axis.VERTICAL : Axis.HORIZONTAL;
        const indexes = lines.filter(index => index < length).sort();
        const moves = indexes
          .flatMap(index => [index, index + 1])
          .every(each => isUncut(table, isColumn, each));
        const stay = before.filter((_, index) => !indexes.includes(index));
        const moved = indexes.map(index => before[index]);
        if (act === 'insert') {
          const place = at % (length + 1);
          (isColumn ? insertColumns : insertRows)(table, place, 2);
          const after = seen();
          const added = after.splice(place, 2);
          expect(after).toEqual(before);
          const around = before[place - 1] && before[place] ? before[place - 1] : [];
          for (const line of added)
            expect(line).toEqual(
              before[0].map((_, i) => (around[i] && around[i] === before[place][i] ? around[i] : '')),
            );
        } else if (act === 'delete' && stay.length) {
          (isColumn ? deleteColumns : deleteRows)(table, indexes);
          expect(seen()).toEqual(stay);
        } else if (act === 'move' && moves && indexes.length) {
          const place = to % (length + 1);
          if (!isUncut(table, isColumn, place)) continue;
          moveLines(table, table, axis, indexes, place, multirange);
          const start = place - indexes.filter(index => index < place).length;
          expect(seen()).toEqual(stay.toSpliced(start, 0, ...moved));
        } else if (act === 'give away' && moves && indexes.length && stay.length) {
          const there = seen(other);
          const place = to % (there.length + 1);
          moveLines(table, other, axis, indexes, place, multirange);
          expect(seen()).toEqual(stay);
          const width = Math.max(moved[0].length, there[0].length);
          const wide = (line: string[]) => [...line, ...Array(width - line.length).fill('')];
          expect(seen(other)).toEqual(there.toSpliced(place, 0, ...moved).map(wide));
        } else if (act === 'merge') {
          const now = gridOf(table);
          const [row, column] = [at % now.length, to % now[0].length];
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
          let isFirst = true;
          const parted = (each: string) => {
            if (!text || each !== text) return each;
            const kept = isFirst ? text : '';
            isFirst = false;
            return kept;
          };
          expect(gridOf(table)).toEqual(now.map(line => line.map(parted)));
        }
        for (const each of [table, other])
          expect(tableFor(each)!.querySelectorAll('col')).toHaveLength(gridOf(each)[0].length);
      }
    }),
    { numRuns: 150 },
  );
});
