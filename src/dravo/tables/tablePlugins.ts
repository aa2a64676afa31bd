/*
 * Gathers the plugin classes for tables into two lists, listeners apart from commands; it holds
 * the classes themselves and creates no instance.
 */
import type { BasePlugin } from '../base/plugins/BasePlugin';
import {
  TableAlign,
  TableBorderColor,
  TableBorderWidth,
  TableCellColor,
  TableEqualCol,
  TableFitNote,
  TableVerticalAlign,
} from './commands/formatCommands';
import { InsertTable } from './commands/InsertTable';
import {
  DeleteTable,
  DeleteTableCol,
  DeleteTableRow,
  InsertTableCol,
  InsertTableRow,
  MergeCells,
  MigrateTable,
} from './commands/structureCommands';
import { TableKeys } from './TableKeys';
import { TableListener } from './TableListener';

/**
 * The constructor must take no arguments, so that code which walks a list can create a plugin
 * without knowing which class it has.
 */
type PluginClass = new () => BasePlugin;

/** They take only what happens on a table. */
export const tableListeners: PluginClass[] = [TableKeys, TableListener];

export const tableCommands: PluginClass[] = [
  InsertTable,
  InsertTableCol,
  InsertTableRow,
  DeleteTable,
  DeleteTableCol,
  DeleteTableRow,
  MergeCells,
  MigrateTable,
  TableAlign,
  TableBorderColor,
  TableBorderWidth,
  TableCellColor,
  TableEqualCol,
  TableFitNote,
  TableVerticalAlign,
];
