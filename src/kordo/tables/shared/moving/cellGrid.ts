import { Fragment, type Node, type Schema, type Slice } from 'prosemirror-model';
import { NodeSelection, type Transaction } from 'prosemirror-state';
import { CellSelection, type Rect, TableMap } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { asUndoStep } from '../../../base/commands/undoSteps';
import { isAtEnd, isAtStart } from '../../../base/document/places';
import { asPaste } from '../../../base/editor/sharedMetas';
import { type CellTypeInfo, typeInfoOf } from '../../../base/tables/cellTypeInfo';
import { leaveLentCells, lendCells } from '../../../base/tables/LentCells';
import { findAnyCell, findAnyTable, isTableCell } from '../../../base/tables/tableFinders';
import { cellRectAt, selectedRect } from '../../../base/tables/tableSelection';
import { SetAttrsStep } from '../../../base/views/SetAttrsStep';
import { type ColourPair, nextColours } from '../../../base/widgets/forms/capsulePalette';
import { acceptsDrops, mostOptions } from '../../cells/cellTypes';
import { isPlain, isSelect, isTyped, optionsIn, recordOf, titlesIn, typedText } from '../../cells/cellValues';
import { asSeen, convertCell, pastedCell } from '../../cells/convertCell';
import { columnSettings, insertColumn, insertRow, setColumnTypeInfo, typeOfColumn } from '../tableStructure';
import { canDropSlice } from './dropRules';
import { type CellGrid, columnsOf, repeatGrid, sliceToCellGrid } from './sliceToCellGrid';
import type { VirtualView } from './VirtualView';

/** A select column gets the options that cells bring along, as far as it has room. */
function adoptOptions(
  tr: Transaction,
  pos: number,
  column: number,
  cells: readonly Node[],
  takesText: boolean,
): void {
  const { type, data } = columnSettings(tr.doc.nodeAt(pos)!, column);
  if (!isSelect(type)) return;
  const known = data.options ?? [];
  const options = [...known];
  const offer = (title: string, colours: () => ColourPair) => {
    if (options.length < mostOptions && !options.some(option => option.title === title))
      options.push({ title, ...colours() });
  };
  for (const cell of cells) {
    const text = isSelect(typeInfoOf(cell).type) ? '' : typedText(asSeen(cell, { type, data }));
    if (text && takesText)
      for (const title of titlesIn(text, { type, data })) offer(title, () => nextColours(options));
    for (const option of isSelect(typeInfoOf(cell).type) ? optionsIn(cell) : []) {
      offer(option.title, () => option);
      if (type === 'singleSelect') break;
    }
  }
  if (options.length > known.length) setColumnTypeInfo(tr, pos, column, { type, data: { ...data, options } });
}

/** The part of a cell that is cut off it: without content, for that stays in the first part. */
export const emptyPart = ({ type, attrs }: Node, spans: object): Node =>
  type.create({ ...attrs, ...spans, blockId: null, cellValue: '' }, type.schema.nodes.p.create());

/** Cells that reach over the line above a row end there. */
function isolateRowBoundary(tr: Transaction, pos: number, row: number, left: number, right: number): void {
  for (let column = left; column < right; column++) {
    const table = tr.doc.nodeAt(pos)!;
    const map = TableMap.get(table);
    if (row <= 0 || row >= map.height) return;
    const offset = map.map[row * map.width + column];
    if (offset !== map.map[(row - 1) * map.width + column]) continue;
    const cell = table.nodeAt(offset)!;
    const rect = map.findCell(offset);
    const place = pos + 1 + map.positionAt(row, rect.left, table);
    tr.step(new SetAttrsStep(pos + 1 + offset, { ...cell.attrs, rowspan: row - rect.top }));
    tr.insert(place, emptyPart(cell, { rowspan: rect.bottom - row }));
    column = rect.right - 1;
  }
}

/** Cells that reach over the line before a column end there. */
function isolateColumnBoundary(
  tr: Transaction,
  pos: number,
  column: number,
  top: number,
  bottom: number,
): void {
  for (let row = top; row < bottom; row++) {
    const table = tr.doc.nodeAt(pos)!;
    const map = TableMap.get(table);
    if (column <= 0 || column >= map.width) return;
    const offset = map.map[row * map.width + column];
    if (offset !== map.map[row * map.width + column - 1]) continue;
    const cell = table.nodeAt(offset)!;
    const rect = map.findCell(offset);
    const kept = column - rect.left;
    const widths = (list: number[] | undefined) => (list?.some(Boolean) ? list : null);
    const { colwidth } = cell.attrs;
    const first = { ...cell.attrs, colspan: kept, colwidth: widths(colwidth?.slice(0, kept)) };
    tr.step(new SetAttrsStep(pos + 1 + offset, first));
    const rest = {
      colspan: rect.right - column,
      colwidth: widths(colwidth?.slice(kept)),
      typeInfo: typeOfColumn(table, column),
    };
    tr.insert(pos + 1 + offset + cell.nodeSize, emptyPart(cell, rest));
    row = rect.bottom - 1;
  }
}

/** The cells of the note by their names. */
function cellNames(doc: Node): Set<string> {
  const names = new Set<string>();
  doc.descendants(node => {
    if (isTableCell(node)) names.add(node.attrs.blockId);
    return !node.isTextblock;
  });
  return names;
}

/**
 * Writes cells over those of a table, which grows for them, and selects them. The columns of a smart table keep
 * their types. Rows and columns that are moved as a whole bring their own age and names.
 */
export function pasteCellGrid(
  { state, dispatch }: Pick<VirtualView, 'state' | 'dispatch'>,
  tableStart: number,
  { top, left }: Pick<Rect, 'top' | 'left'>,
  grid: CellGrid,
  adapt: (cell: Node, typeInfo: CellTypeInfo) => Node,
  areLines = false,
): void {
  const pos = tableStart - 1;
  const { tr } = state;
  const [right, bottom] = [left + grid.width, top + grid.height];
  const isSmart = tr.doc.nodeAt(pos)!.type.name === 'smarttable';
  const columns = columnsOf(grid.rows);
  const { width, height } = TableMap.get(tr.doc.nodeAt(pos)!);
  for (let column = width; column < right; column++) {
    // Where a merged cell reaches into the column from its left, the first one that begins there tells the type.
    const y = Math.max(
      0,
      columns.findIndex(starts => starts.includes(column - left)),
    );
    const over = grid.rows[y].content[columns[y].filter(start => start <= column - left).length - 1];
    insertColumn(tr, pos, column, isSmart ? { typeInfo: over?.attrs.typeInfo } : {});
  }
  if (bottom > height) insertRow(tr, pos, height, bottom - height);
  isolateRowBoundary(tr, pos, top, left, right);
  isolateRowBoundary(tr, pos, bottom, left, right);
  isolateColumnBoundary(tr, pos, left, top, bottom);
  isolateColumnBoundary(tr, pos, right, top, bottom);
  for (let x = 0; isSmart && x < grid.width; x++) {
    const cells = grid.rows.flatMap((row, y) => row.content.filter((_cell, i) => columns[y][i] === x));
    adoptOptions(tr, pos, left + x, cells, adapt === pastedCell);
  }

  const table = tr.doc.nodeAt(pos)!;
  const map = TableMap.get(table);
  // A cell that was moved keeps its name: who writes in its column's head finds it by that.
  const names = cellNames(tr.doc);
  // From below, so that the places above still hold.
  for (let row = bottom - 1; row >= top; row--) {
    const cells = grid.rows[row - top].content.map((cell, i) => {
      const column = left + columns[row - top][i];
      // A row is as old as it was, whatever is pasted or dragged into it.
      const slot = row * map.width + column;
      const there = areLines ? null : table.nodeAt(map.map[slot]);
      const { createTime, createMember } = (there ?? cell).attrs;
      // Its place keeps its name, too: in a shared note the cells beside it would count as moved.
      const isFirstSlot = [1, map.width].every(step => map.map[slot - step] !== map.map[slot]);
      const brought = names.has(cell.attrs.blockId) ? null : cell.attrs.blockId;
      const blockId = there && isFirstSlot ? there.attrs.blockId : brought;
      // Its column stays as wide as it is.
      const own = { colwidth: null, blockId, createTime, createMember };
      if (!isSmart) {
        // A date is its text there, which one corrects: nothing keeps the stored one in step.
        const isDate = typeInfoOf(cell).type === 'date';
        const { attrs, content } = isDate ? convertCell(cell, { type: 'text', data: {} }) : cell;
        return cell.type.create({ ...attrs, ...own }, content);
      }
      const typeInfo = typeOfColumn(table, column);
      const next = adapt(cell, typeInfo);
      // A merged cell holds more than the time.
      const { content } = there && typeInfo.type === 'createTime' && isPlain(next) ? there : next;
      return cell.type.schema.nodes.td.create({ ...next.attrs, ...own }, content);
    });
    const [from, to] = [left, right].map(column => tableStart + map.positionAt(row, column, table));
    tr.replaceWith(from, to, cells);
  }
  const written = TableMap.get(tr.doc.nodeAt(pos)!);
  const cellAt = (row: number, column: number) => tableStart + written.map[row * written.width + column];
  const cells = CellSelection.create(tr.doc, cellAt(top, left), cellAt(bottom - 1, right - 1));
  // Who has dragged a row and writes on doesn't mean to replace it.
  dispatch(lendCells(tr.setSelection(cells)));
}

function takesSlice(cell: Node, slice: Slice): boolean {
  const record = recordOf(cell);
  return record.canInput || (acceptsDrops(record) && canDropSlice(slice, record));
}

/** The slice as what one cell holds. */
function asCell({ content }: Slice, { nodes }: Schema, attrs: object | null): Node | null {
  const blocks = content.firstChild?.isInline ? Fragment.from(nodes.p.create(null, content)) : content;
  return nodes.td.validContent(blocks) ? nodes.td.create(attrs, blocks) : null;
}

/** The grid's only cell, merged to the size. */
function oneCell({ rows }: CellGrid, colspan: number, rowspan: number): CellGrid {
  const { type, attrs, content } = rows[0].firstChild!;
  const cell = type.create({ ...attrs, colspan, rowspan, colwidth: null }, content);
  const below = Array.from({ length: rowspan - 1 }, () => Fragment.empty);
  return { width: colspan, height: rowspan, rows: [Fragment.from(cell), ...below] };
}

/** Pastes cells into a table, or any content into its selected cells. False: there is neither. */
export function pasteIntoCells(view: EditorView, slice: Slice): boolean {
  let grid = sliceToCellGrid(slice);
  // Only cells go over cells that nobody has chosen.
  if (!grid) leaveLentCells(view);
  const { selection, schema } = view.state;
  const table = findAnyTable(selection.$from);
  const cell = findAnyCell(selection.$from);
  if (!table) return false;
  const { $from, $to } = selection;
  const isAll = cell?.node.childCount === 1 && isAtStart($from) && isAtEnd($to);
  const isNumber = !!cell && isTyped(recordOf(cell.node).type);
  // Mere words may be the number that was cut from there.
  const attrs = isNumber ? { typeInfo: cell.node.attrs.typeInfo } : null;
  const isChosen = selection instanceof CellSelection || (isNumber && isAll);
  const single = !grid && isChosen && asCell(slice, schema, attrs);
  if (single) grid = { width: 1, height: 1, rows: [Fragment.from(single)] };
  let place: Rect;
  if (selection instanceof CellSelection) place = selectedRect(selection);
  else if (grid && cell) place = cellRectAt(table, cell.pos);
  else {
    if (!cell || table.node.type.name !== 'smarttable') return false;
    // A cell whose value is picked takes no text.
    if (!takesSlice(cell.node, slice)) return true;
    if (recordOf(cell.node).type !== 'attachment' || !(selection instanceof NodeSelection)) return false;
    // A file joins the one that is selected there.
    view.dispatch(asUndoStep(asPaste(view.state.tr.insert(selection.to, slice.content))));
    return true;
  }
  if (!grid) return false;
  const [width, height] = [place.right - place.left, place.bottom - place.top];
  const whole = TableMap.get(table.node);
  const across = place.right < whole.width ? width : Math.max(width, grid.width);
  const down = place.bottom < whole.height ? height : Math.max(height, grid.height);
  // In several cells it is repeated, as far as they go. Behind the last column and row there is room for all of it.
  if (selection.ranges.length > 1) grid = repeatGrid(grid, across, down);
  // One value fills a single cell, which may be a merged one. Anything larger has all the room from there on.
  else if (grid.rows.flatMap(({ content }) => content).length === 1) grid = oneCell(grid, width, height);
  const dispatch = (tr: Transaction) => view.dispatch(asUndoStep(asPaste(tr)).scrollIntoView());
  pasteCellGrid({ state: view.state, dispatch }, table.pos + 1, place, grid, pastedCell);
  return true;
}
