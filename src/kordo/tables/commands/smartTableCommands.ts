/*
 * Maps the host's command names for smart tables to what carries them out. Most come from the
 * shared set in `smartTable`, the head commands are merged in, and insertion gets
 * `createSmartTable` as its maker. Built here are the alignment of a whole table and the switch
 * for `showCount`, which can also reach a table by a position from the host.
 */
import type { Node } from 'prosemirror-model';
import type { CommandModule, CommandModules } from '../../base/commands/commandModule';
import { createSmartTable } from '../../base/tables/createSmartTable';
import { findSmartTable, type TableInfo } from '../../base/tables/tableFinders';
import { tableKinds } from '../../base/tables/tableKinds';
import { columnHeadCommands } from './columnHeadCommands';
import { insertTableCommand } from './insertTableCommand';
import { tableAround, tableCommand } from './tableCommand';
import { alignment, horizontals, tableCommandsOf, verticals } from './tableCommands';

const kind = tableKinds.smarttable;

export const smartTable = tableCommandsOf(kind);

/** Aligns what all cells hold that have no alignment of their own. */
const alignAll = (attribute: string, allowed: readonly string[], axis: string) =>
  tableCommand(kind, ({ tr, pos, value }) => {
    // Only the table's own attribute is set; cells aren't touched. A value that isn't allowed
    // clears it, as `alignment` then gives null.
    tr.setNodeAttribute(pos, attribute, alignment(value, allowed, axis));
    return true;
  });

/** The smart table right after a position that the host names. */
export function tableAfter(doc: Node, pos: unknown): TableInfo | null {
  // The position comes from outside and may be anything, while `resolve` throws beyond the
  // document. Zero is fine here, as a table may be the first thing in a note.
  const isInside = typeof pos === 'number' && pos >= 0 && pos <= doc.content.size;
  return isInside ? findSmartTable(doc.resolve(pos), true) : null;
}

const statisticsCommand: CommandModule<{ pos?: number }> = {
  execCommand({ value, state, dispatch }) {
    // The table around the selection wins; the position counts only when there is none.
    const table = tableAround(state, kind) ?? tableAfter(state.doc, value?.pos);
    if (!dispatch || !table) return false;
    dispatch(state.tr.setNodeAttribute(table.pos, 'showCount', !table.node.attrs.showCount));
    return true;
  },
  // Enabled wherever the caret is, since the table may be named by position instead.
  queryCommandEnabled: () => true,
};

export const smartTableCommands: CommandModules = {
  ...columnHeadCommands,
  insertsmarttable: insertTableCommand(createSmartTable),
  insertsmarttablecol: smartTable.insertColumn,
  insertsmarttablerow: smartTable.insertRow,
  deletesmarttable: smartTable.deleteTable,
  deletesmarttablecol: smartTable.deleteColumn,
  deletesmarttablerow: smartTable.deleteRow,
  mergesmarttablecells: smartTable.merge,
  smarttablealign: smartTable.align,
  smarttablebordercolor: smartTable.borderColour,
  smarttableborderwidth: smartTable.borderWidth,
  smarttablecellcolor: smartTable.colour,
  smarttableequalcol: smartTable.equalColumns,
  smarttablefitnote: smartTable.fitNote,
  smarttableverticalalign: smartTable.verticalAlign,
  smarttablehorizontalalign: smartTable.horizontalAlign,
  smarttablehorizontalalignall: alignAll('textAlign', horizontals, 'horizontal'),
  smarttableverticalalignall: alignAll('verticalAlign', verticals, 'vertical'),
  selectsmarttablecelltext: smartTable.selectText,
  smarttablestatistics: statisticsCommand,
};
