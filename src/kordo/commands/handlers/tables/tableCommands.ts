/*
 * Commands that change the table around the selection, built by two factories. For attribute
 * changes, tableCommand finds the table, lets a callback fill one transaction and dispatches it
 * unless the callback answers false. For rows, columns and cells, structureCommand picks a command
 * of prosemirror-tables, captures its transaction and adds analytics data before dispatching. Both
 * refuse outside a table and answer a call without dispatch by the table's presence alone. The
 * attribute queries read from the same surrounding table.
 */
import type { ResolvedPos } from 'prosemirror-model';
import { type Command, type EditorState, TextSelection, type Transaction } from 'prosemirror-state';
import {
  addColumnAfter,
  addColumnBefore,
  addRowAfter,
  addRowBefore,
  CellSelection,
  deleteColumn,
  deleteRow,
  deleteTable,
  mergeCells,
  splitCell,
} from 'prosemirror-tables';
import { addAnalyticsMeta } from '../../../base/analytics/analyticsPlugin';
import type { CommandModule } from '../../../base/commands/commandModule';
import { getLogger } from '../../../base/log/logging';
import { findAncestorPos } from '../../../base/utils/docUtils';

const log = getLogger('tables');

const tableAround = ({ selection }: EditorState): ResolvedPos | null =>
  findAncestorPos(selection.$anchor, node => node.type.name === 'table');

/** A command on the table that holds the selection's anchor; refused elsewhere. */
function tableCommand(
  change: (tr: Transaction, $table: ResolvedPos, value: any, state: EditorState) => boolean | undefined,
): CommandModule {
  return {
    execCommand(_name, value, state, dispatch) {
      const $table = tableAround(state);
      if (!$table) return false;
      const { tr } = state;
      // The change runs only when there is a dispatch, so a dry run answers true inside a table
      // even for a value that the real call would refuse.
      if (dispatch && change(tr, $table, value, state) === false) return false;
      dispatch?.(tr);
      return true;
    },
  };
}

/** What one of the table library's commands does, as part of ours; false when it refuses. */
function apply(command: Command, state: EditorState): Transaction | false {
  let result: Transaction | false = false;
  // The library calls this dispatch synchronously, so the transaction is caught before the
  // function returns; a command that refuses doesn't call it, and false remains.
  command(state, tr => {
    result = tr;
  });
  return result;
}

function structureCommand(pick: (value: any) => { command: Command; action: string }): CommandModule {
  return {
    execCommand(_name, value, state, dispatch) {
      if (!tableAround(state)) return false;
      if (!dispatch) return true;
      const { command, action } = pick(value);
      const tr = apply(command, state);
      // A refusal by the library dispatches nothing, yet the command still answers true because
      // the selection is in a table.
      if (tr) dispatch(addAnalyticsMeta(tr, 'note-table', action));
      return true;
    },
  };
}

export const insertColumnCommand = structureCommand(value => ({
  command: value === 'before' ? addColumnBefore : addColumnAfter,
  action: 'add-column',
}));

export const insertRowCommand = structureCommand(value => ({
  command: value === 'before' ? addRowBefore : addRowAfter,
  action: 'add-row',
}));

/** With all columns, or rows, selected the table goes. */
const orTable =
  (command: Command): Command =>
  (state, dispatch) =>
    command(state, dispatch) || deleteTable(state, dispatch);

export const deleteTableCommand = structureCommand(() => ({ command: deleteTable, action: 'remove-table' }));
/**
 * Given a dispatch, deleteColumn answers false when the selection spans the full width, and `||`
 * then moves on to deleteTable. In a table of one column a caret is enough for that; the analytics
 * action stays 'remove-column'.
 */
export const deleteColumnCommand = structureCommand(() => ({
  command: orTable(deleteColumn),
  action: 'remove-column',
}));
export const deleteRowCommand = structureCommand(() => ({
  command: orTable(deleteRow),
  action: 'remove-row',
}));

/**
 * Called without a value it merges; false, null, 0 or an empty string splits.
 */
export const mergeCellsCommand: CommandModule = {
  ...structureCommand(value =>
    value === undefined || value
      ? { command: mergeCells, action: 'cell-merge' }
      : { command: splitCell, action: 'cell-unmerge' },
  ),
  queryCommandValue(_name, _value, { selection }) {
    if (!(selection instanceof CellSelection)) return false;
    const { colspan, rowspan } = selection.$anchorCell.nodeAfter?.attrs ?? {};
    // One range means one selected cell. A cell with colspan 2 and rowspan 1 counts as merged; a
    // caret inside the same cell has already answered false above.
    return selection.ranges.length === 1 && (colspan > 1 || rowspan > 1);
  },
};

export const tableAlignCommand: CommandModule = {
  ...tableCommand((tr, $table, value) => {
    if (!['left', 'center', 'right'].includes(value)) log.warn('Saw unexpected alignment value', value);
    // Left is stored as null, which the query reads back as 'left'. An unexpected value is logged
    // and then handled the same way.
    tr.setNodeAttribute($table.pos, 'align', value === 'center' || value === 'right' ? value : null);
    return true;
  }),
  queryCommandValue: (_name, _value, state) => tableAround(state)?.nodeAfter?.attrs.align || 'left',
};

/** Sets a look of the whole table: rows and cells that had their own follow it. */
function setTableWide(tr: Transaction, $table: ResolvedPos, attribute: string, value: unknown): void {
  tr.setNodeAttribute($table.pos, attribute, value);
  // Offsets count from the start of the table's content, hence the + 1: for a table at 10 the
  // first row is at 11 and its first cell at 12. Setting attributes doesn't move positions, so
  // none needs mapping.
  $table.nodeAfter?.descendants((node, offset) => {
    const isOwn = ['tr', 'td', 'th'].includes(node.type.name);
    if (isOwn && node.attrs[attribute]) tr.setNodeAttribute($table.pos + 1 + offset, attribute, null);
    // Goes down into rows but not into cells, so a table nested in a cell keeps its own look.
    return node.type.name === 'tr';
  });
}

export const tableBorderColourCommand: CommandModule = {
  ...tableCommand((tr, $table, value) => {
    setTableWide(tr, $table, 'borderColor', value);
    return true;
  }),
  queryCommandValue: (_name, _value, state) => tableAround(state)?.nodeAfter?.attrs.borderColor ?? '',
};

export const tableBorderWidthCommand: CommandModule = {
  ...tableCommand((tr, $table, value) => {
    const width = Number.parseInt(value, 10);
    // Written as a negation so that NaN is refused along with negative numbers. '2.5px' parses to
    // 2 and is stored as '2px'.
    if (!(width >= 0)) {
      log.warn(`Invalid value given to tableborderwidth: ${value}`);
      return false;
    }
    setTableWide(tr, $table, 'borderWidth', `${width}px`);
    return true;
  }),
  queryCommandValue: (_name, _value, state) =>
    Number.parseInt(tableAround(state)?.nodeAfter?.attrs.borderWidth, 10) || 0,
};

const verticalAlignments = ['', 'top', 'middle', 'bottom'];

export const tableVerticalAlignCommand = tableCommand((tr, _$table, value, { selection }) => {
  if (!verticalAlignments.includes(value)) log.warn('Saw unexpected vertical-align value', value);
  // 'top' is stored as null, and so is an unexpected value after the warning.
  const stored = value === 'middle' || value === 'bottom' || value === '' ? value : null;
  const set = (pos: number) => tr.setNodeAttribute(pos, 'verticalAlign', stored);
  if (selection instanceof CellSelection) selection.forEachCell((_cell, pos) => set(pos));
  else {
    // Without a cell selection the change goes to the cell around the anchor, even if the
    // selection reaches further.
    const $cell = findAncestorPos(selection.$anchor, node => ['td', 'th'].includes(node.type.name));
    if ($cell) set($cell.pos);
  }
  return true;
});

export const selectCellTextCommand = tableCommand((tr, _$table, _value, { selection, doc }) => {
  if (selection instanceof CellSelection) {
    // For a cell selection, from and to belong to its first range, the head cell, so the result is
    // a text selection within that one cell.
    tr.setSelection(TextSelection.between(doc.resolve(selection.from), doc.resolve(selection.to)));
  }
  return true;
});
