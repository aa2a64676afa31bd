/*
 * Builds the commands that work on one kind of table, chosen by the `kind` given to
 * `tableCommandsOf`. Most of them are a small change wrapped by `tableCommand`, which finds the
 * table, hands over one transaction and dispatches it unless the change returns false. Merging and
 * colouring bring their own `execCommand`, as they make their transactions themselves. Commands
 * that reshape the table also pass theirs through `lendCells` before it is dispatched.
 */
import type { EditorState, Transaction } from 'prosemirror-state';
import { type Command, Selection, TextSelection } from 'prosemirror-state';
import { CellSelection, mergeCells, type Rect, splitCell, TableMap } from 'prosemirror-tables';
import { isRecord } from '../../../common/data/isRecord';
import { getLogger } from '../../../common/log/loggers';
import { addAnalyticsMeta } from '../../base/analytics/analyticsPlugin';
import type { CommandModule, Dispatch } from '../../base/commands/commandModule';
import { hasRole } from '../../base/schema/nodeRoles';
import { cellPalette } from '../../base/tables/cellPalette';
import {
  clearCellWidths,
  distributeColumns,
  fitColumnsToNote,
  fitColumnsToWindow,
  setFitWindow,
  setTableColumns,
} from '../../base/tables/columnWidths';
import { lendCells } from '../../base/tables/LentCells';
import { findAnyCell, findAnyTable, isTableCell } from '../../base/tables/tableFinders';
import type { TableKind } from '../../base/tables/tableKinds';
import {
  forEachSelectedCell,
  getSelectedCellInfo,
  selectAfterDelete,
} from '../../base/tables/tableSelection';
import { SetAttrsStep } from '../../base/views/SetAttrsStep';
import { deleteColumns, deleteRows, insertColumn, insertRow, typeOfColumn } from '../shared/tableStructure';
import { selectedArea, type TableTask, tableAround, tableCommand } from './tableCommand';

const log = getLogger('tables');
const category = 'note-table';

export const deleteTableAt = ({ tr, pos, table }: Pick<TableTask, 'tr' | 'pos' | 'table'>): Transaction =>
  addAnalyticsMeta(tr.delete(pos, pos + table.nodeSize).scrollIntoView(), category, 'remove-table');

/** Who writes in a row or column, and deletes it, writes on in the one that takes its place, or else in the last. */
function keepCaretIn(tr: Transaction, pos: number, { top, left }: Rect): Transaction {
  // Cells that `selectAfterDelete` has selected stay selected; only a caret is placed anew.
  if (tr.selection instanceof CellSelection) return tr;
  const table = tr.doc.nodeAt(pos)!;
  const { map, width, height } = TableMap.get(table);
  // `map` lists cell offsets row by row. After the last of three columns is deleted, `left` is 2
  // and the width 2, so the caret goes to column 1.
  const cell = map[Math.min(top, height - 1) * width + Math.min(left, width - 1)];
  // Just inside the end of the cell. Searching backwards from there finds the end of its text.
  const end = pos + 1 + cell + table.nodeAt(cell)!.nodeSize - 1;
  return tr.setSelection(Selection.near(tr.doc.resolve(end), -1));
}

function deleteLines(task: TableTask, kind: 'col' | 'row'): boolean {
  const { tr, pos, state, table } = task;
  const area = selectedArea(state.selection, { pos, node: table });
  if (!area) return false;
  // `right` and `bottom` are one past the last selected line.
  const isDone =
    kind === 'col'
      ? deleteColumns(tr, pos, area.left, area.right)
      : deleteRows(tr, pos, area.top, area.bottom);
  // When the lines can't be taken out alone, the whole table goes. `deleteTableAt` uses the old
  // position and size, so this relies on `tr` being unchanged until here.
  if (!isDone) deleteTableAt(task);
  else
    addAnalyticsMeta(
      keepCaretIn(selectAfterDelete(state, tr, kind), pos, area),
      category,
      kind === 'col' ? 'remove-column' : 'remove-row',
    );
  return true;
}

function insertLine({ tr, pos, table, value, state }: TableTask, kind: 'col' | 'row'): boolean {
  const area = selectedArea(state.selection, { pos, node: table });
  if (!area) return false;
  // Any other value, even none, means after.
  const isBefore = value === 'before';
  // With the caret in column 1 the area runs from 1 to 2: before inserts at 1, after at 2.
  if (kind === 'col') insertColumn(tr, pos, isBefore ? area.left : area.right);
  else insertRow(tr, pos, isBefore ? area.top : area.bottom);
  addAnalyticsMeta(tr, category, kind === 'col' ? 'add-column' : 'add-row');
  return true;
}

/** What one of the table library's commands does; null when it refuses. */
function resultOf(command: Command, state: EditorState): Transaction | null {
  // The library's command calls back with its transaction instead of the view's dispatch, so more
  // steps can be added before it is sent. If it refuses, it doesn't call back and null remains.
  let result: Transaction | null = null;
  command(state, tr => {
    result = tr;
  });
  return result;
}

/** The text stays in the first cell of a split one: the others are new, and have no value yet. */
function splitCells(state: EditorState): Transaction | null {
  const tr = resultOf(splitCell, state);
  const { selection } = state;
  const split = selection instanceof CellSelection ? selection.$anchorCell : findAnyCell(selection.$from);
  // The new cells come behind the first one, so its position is the same before and after the
  // split.
  const table = split && findAnyTable(tr?.doc.resolve(split.pos));
  const before = split && findAnyTable(state.doc.resolve(split.pos));
  if (!tr || !table || !before) return null;
  // The library copies the attributes of the split cell to the new ones, which are therefore known
  // by its `blockId`. They must give it up, as it belongs to the first cell.
  const { blockId } = tr.doc.nodeAt(split.pos)!.attrs;
  table.node.descendants((cell, offset) => {
    // Goes into rows but not into cells, so a cell's content is not searched.
    if (!isTableCell(cell)) return cell.type.name === 'tr';
    const pos = table.pos + 1 + offset;
    if (pos !== split.pos && cell.attrs.blockId === blockId) {
      // The type is taken from the table as it was before, by the column in which the new cell now
      // stands.
      const typeInfo = typeOfColumn(before.node, TableMap.get(table.node).findCell(offset).left);
      tr.step(new SetAttrsStep(pos, { ...cell.attrs, typeInfo, cellValue: '', blockId: null }));
    }
    return false;
  });
  return tr;
}

/** Sets a look of the whole table: rows and cells that had their own follow it. */
function setTableWide({ tr, pos, table }: TableTask, attribute: string, value: unknown): void {
  // Attributes don't change sizes, so offsets from the old table stay right throughout the walk.
  tr.setNodeAttribute(pos, attribute, value);
  table.descendants((node, offset) => {
    const isOwn = hasRole(node, 'row', 'cell');
    if (isOwn && node.attrs[attribute]) tr.setNodeAttribute(pos + 1 + offset, attribute, null);
    return node.type.name === 'tr';
  });
}

/** The value when it is allowed; a wrong one is logged, and clears the alignment. */
export function alignment(value: unknown, allowed: readonly string[], axis: string): string | null {
  // The empty string is allowed and comes back as it is; only a wrong value gives null.
  if (allowed.includes(value as string)) return value as string;
  log.warn(`Saw unexpected ${axis}-align value`, value);
  return null;
}

export const horizontals = ['', 'left', 'right', 'center'];
export const verticals = ['', 'top', 'middle', 'bottom'];

function setCells({ tr, state }: TableTask, attribute: string, value: unknown): boolean {
  forEachSelectedCell(state.selection, (_cell, pos) => tr.setNodeAttribute(pos, attribute, value));
  return true;
}

function colourCells({ tr, selection, schema }: EditorState, value: unknown, none: string): Transaction {
  // The host sends either the colour itself or an object with a `color`. Anything else becomes the
  // empty string, which clears the cell's background.
  const given = isRecord(value) ? value.color : value;
  const colour = typeof given === 'string' ? given : '';
  // The text has to stay readable: white on the deep colours, dark on the light ones. The match is
  // by exact spelling; on any other background the text loses its colour mark.
  const text = cellPalette.deep.includes(colour)
    ? '#FFFFFF'
    : cellPalette.light.includes(colour)
      ? '#3C3C40'
      : null;
  const { forecolor } = schema.marks;
  forEachSelectedCell(selection, (cell, pos) => {
    // The content without the cell's own opening and closing.
    const [from, to] = [pos + 1, pos + cell.nodeSize - 1];
    if (text) tr.addMark(from, to, forecolor.create({ color: text }));
    else tr.removeMark(from, to, forecolor);
    // The older editor gives the lines of a dark cell light text, for what is written there later.
    cell.descendants(({ isTextblock, attrs }, offset) => {
      if (isTextblock && attrs.color) tr.setNodeAttribute(from + offset, 'color', null);
    });
    // The colour that stands for none is stored as empty. Its spelling differs between the two
    // kinds of table, so it comes from the caller.
    tr.setNodeAttribute(pos, 'backgroundColor', colour === none ? '' : colour);
  });
  return addAnalyticsMeta(tr, category, 'cell-color');
}

/** Fits the columns of a table, or shares the room of those that are chosen. */
export function changeWidths(
  { tr, pos, table, view }: Pick<TableTask, 'tr' | 'pos' | 'table' | 'view'>,
  mode: 'note' | 'window' | readonly number[],
): boolean {
  const widths =
    mode === 'note'
      ? fitColumnsToNote(view, table)
      : mode === 'window'
        ? fitColumnsToWindow(view, table)
        : distributeColumns(table, mode);
  // Nothing has been changed yet, so a refusal here leaves no half-done transaction.
  if (!widths) return false;
  // Widths of single cells are cleared before the columns get their new ones.
  clearCellWidths(tr, tr.doc.resolve(pos));
  setTableColumns(tr, pos, widths);
  // Sharing room between columns leaves the window setting as it is.
  if (typeof mode === 'string') setFitWindow(tr, pos, mode === 'window');
  // A list of columns turns into a key such as '0,1', which has no label, and so counts as
  // 'distribute'.
  const label = { note: 'match-note-width', window: 'match-window-width' }[mode as string] ?? 'distribute';
  addAnalyticsMeta(tr, category, 'column-width', label);
  return true;
}

const selectedColumns = ({ selection }: EditorState): number[] =>
  selection instanceof CellSelection ? [...(getSelectedCellInfo(selection)?.selected.cols ?? [])] : [];

/** The commands that plain and smart tables share. */
export function tableCommandsOf(kind: TableKind) {
  const command = (change: (task: TableTask) => boolean | undefined) => tableCommand(kind, change);
  const attrOf = (state: EditorState, name: string) => tableAround(state, kind)?.node.attrs[name];
  const isPlain = kind.type === 'table';
  /** Leaves other cells selected than the writer has chosen, or all that was in several. */
  const reshaping = (module: CommandModule): CommandModule => ({
    ...module,
    execCommand({ dispatch, ...call }) {
      // `lendCells` gets the selection from before the change. Without a `dispatch` none is passed
      // on either, so the command can still be merely asked.
      const lend: Dispatch = tr => dispatch!(lendCells(tr, call.state.selection));
      return module.execCommand!({ ...call, dispatch: dispatch && lend });
    },
  });

  // The spread supplies `queryCommandEnabled`; its `execCommand` is replaced below.
  const merge: CommandModule = {
    ...command(() => undefined),
    execCommand({ value, state, dispatch }) {
      if (!tableAround(state, kind)) return false;
      // No value at all means merge; a given one that is falsy, such as false or 0, means split.
      const isMerge = value === undefined || !!value;
      const tr = dispatch && (isMerge ? resultOf(mergeCells, state) : splitCells(state));
      // If the library refuses, nothing is dispatched, yet the command still counts as handled.
      if (tr) dispatch(addAnalyticsMeta(tr, category, isMerge ? 'cell-merge' : 'cell-unmerge'));
      return true;
    },
    queryCommandValue({ state: { selection } }) {
      if (!(selection instanceof CellSelection)) return false;
      const { colspan, rowspan } = selection.$anchorCell.nodeAfter?.attrs ?? {};
      // True for a single selected cell that spans several columns or rows, which is one that can
      // be split.
      return selection.ranges.length === 1 && (colspan > 1 || rowspan > 1);
    },
  };

  const colour: CommandModule = {
    ...command(() => undefined),
    execCommand({ value, state, dispatch }) {
      // Selected cells are meant whatever their table is.
      if (state.selection instanceof CellSelection || tableAround(state, kind))
        dispatch?.(colourCells(state, value, isPlain ? '#FFFFFF' : '#ffffff'));
      // True even where there was nothing to colour.
      return true;
    },
    queryCommandValue: () => '',
  };

  return {
    insertColumn: reshaping(command(task => insertLine(task, 'col'))),
    insertRow: reshaping(command(task => insertLine(task, 'row'))),
    deleteTable: command(task => {
      deleteTableAt(task);
      return true;
    }),
    deleteColumn: reshaping(command(task => deleteLines(task, 'col'))),
    deleteRow: reshaping(command(task => deleteLines(task, 'row'))),
    merge: reshaping(merge),
    colour,
    align: {
      ...command(({ tr, pos, value }) => {
        // Only the plain table warns. For both kinds, everything except 'center' and 'right' is
        // stored as null, which is read back as 'left'.
        if (isPlain && !['left', 'center', 'right'].includes(String(value)))
          log.warn('Saw unexpected alignment value', value);
        tr.setNodeAttribute(pos, 'align', value === 'center' || value === 'right' ? value : null);
        return true;
      }),
      // Outside a table the plain command still answers 'left', the smart one an empty string.
      queryCommandValue: ({ state }) =>
        isPlain || tableAround(state, kind) ? attrOf(state, 'align') || 'left' : '',
    } satisfies CommandModule,
    borderColour: {
      ...command(task => {
        setTableWide(task, 'borderColor', task.value);
        return true;
      }),
      queryCommandValue: ({ state }) => attrOf(state, 'borderColor') ?? '',
    } satisfies CommandModule,
    borderWidth: {
      ...command(task => {
        const width = Number.parseInt(String(task.value), 10);
        // Written this way round so that NaN is refused along with negative numbers: '2px' gives
        // 2, while 'x' and '-1' are turned away.
        if (!(width >= 0)) {
          log.warn(`Invalid value given to tableborderwidth: ${task.value}`);
          return false;
        }
        setTableWide(task, 'borderWidth', `${width}px`);
        return true;
      }),
      // Undoes the unit: '2px' is reported as 2, and no table or no width as 0.
      queryCommandValue: ({ state }) => Number.parseInt(attrOf(state, 'borderWidth'), 10) || 0,
    } satisfies CommandModule,
    verticalAlign: command(task => {
      const value = alignment(task.value, verticals, 'vertical');
      // A plain table stores 'top' as null, while a smart one keeps the word.
      return setCells(task, 'verticalAlign', isPlain && value === 'top' ? null : value);
    }),
    horizontalAlign: command(task =>
      setCells(task, 'textAlign', alignment(task.value, horizontals, 'horizontal')),
    ),
    selectText: command(({ tr, state: { selection, doc } }) => {
      // Turns selected cells into a text selection from the first range's start to its end. A
      // caret or text selection stays as it is.
      if (selection instanceof CellSelection)
        tr.setSelection(TextSelection.between(doc.resolve(selection.from), doc.resolve(selection.to)));
      return true;
    }),
    fitNote: command(task => changeWidths(task, 'note')),
    matchTableWindowWidth: command(task => changeWidths(task, 'window')),
    equalColumns: command(task => changeWidths(task, selectedColumns(task.state))),
  };
}
