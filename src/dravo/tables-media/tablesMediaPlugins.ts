import type { BasePlugin } from '../base/plugins/BasePlugin';
import { Resources } from './resources/Resources';
import {
  TableAlign,
  TableBorderColor,
  TableBorderWidth,
  TableCellColor,
  TableEqualCol,
  TableFitNote,
  TableVerticalAlign,
} from './tables/commands/formatCommands';
import { InsertTable } from './tables/commands/InsertTable';
import {
  DeleteTable,
  DeleteTableCol,
  DeleteTableRow,
  InsertTableCol,
  InsertTableRow,
  MergeCells,
  MigrateTable,
} from './tables/commands/structureCommands';
import { TableListener } from './tables/TableListener';
import { AttachmentListener } from './tiles/AttachmentListener';
import { ForceRenderResource } from './tiles/ForceRenderResource';

type PluginClass = new () => BasePlugin;

/** They take only what happens on a table, a file or a picture. */
export const tablesMediaListeners: PluginClass[] = [TableListener, AttachmentListener];

export const tablesMediaCommands: PluginClass[] = [
  Resources,
  ForceRenderResource,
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
