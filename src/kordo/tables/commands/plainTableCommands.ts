/*
 * Maps the host's command names for plain tables to the shared table commands, with insertion as
 * the one that is built here from `createTable`.
 */
import type { CommandModules } from '../../base/commands/commandModule';
import { tableKinds } from '../../base/tables/tableKinds';
import { createTable, insertTableCommand } from './insertTableCommand';
import { tableCommandsOf } from './tableCommands';

/**
 * Exported whole because it holds more than the map below: `horizontalAlign` and
 * `matchTableWindowWidth` have no command name there.
 */
export const plainTable = tableCommandsOf(tableKinds.table);

export const plainTableCommands: CommandModules = {
  inserttable: insertTableCommand(createTable),
  inserttablecol: plainTable.insertColumn,
  inserttablerow: plainTable.insertRow,
  deletetable: plainTable.deleteTable,
  deletetablecol: plainTable.deleteColumn,
  deletetablerow: plainTable.deleteRow,
  mergecells: plainTable.merge,
  tablealign: plainTable.align,
  tablebordercolor: plainTable.borderColour,
  tableborderwidth: plainTable.borderWidth,
  tablecellcolor: plainTable.colour,
  tableequalcol: plainTable.equalColumns,
  tablefitnote: plainTable.fitNote,
  tableverticalalign: plainTable.verticalAlign,
  selecttablecelltext: plainTable.selectText,
};
