/*
 * Gathers the plugins for tables, files and pictures in two lists: those that listen to what
 * happens in the editor, and those that bring commands. The lists hold classes and not instances,
 * so nothing is created when this module loads, and each editor can have plugins of its own. A
 * plugin that is in neither list isn't offered from here.
 */
import type { BasePlugin } from '../base/plugins/BasePlugin';
import { AccentuateListener } from './images/AccentuateListener';
import { Annotate } from './images/Annotate';
import { FullSize } from './images/FullSize';
import { ImgListener } from './images/ImgListener';
import { Contextmenudom } from './menus/Contextmenudom';
import { InsertDrawing } from './menus/InsertDrawing';
import { Locateresources } from './menus/Locateresources';
import { Setrangeincurrmouse } from './menus/Setrangeincurrmouse';
import { Resources } from './resources/Resources';
import { RichlinkListener } from './richlinks/RichlinkListener';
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
import { TableKeys } from './tables/TableKeys';
import { TableListener } from './tables/TableListener';
import { AttachmentListener } from './tiles/AttachmentListener';
import { FindBlock } from './tiles/FindBlock';
import { ForceRenderResource } from './tiles/ForceRenderResource';

/**
 * A class that can be created without arguments. A plugin that needed some in its constructor
 * wouldn't fit into the lists.
 */
type PluginClass = new () => BasePlugin;

/** They take only what happens on a table, a file or a picture. */
export const tablesMediaListeners: PluginClass[] = [
  TableKeys,
  TableListener,
  AttachmentListener,
  RichlinkListener,
  ImgListener,
  AccentuateListener,
];

/**
 * The lists carry no names of commands. `FindBlock` and `ForceRenderResource`, for example, pass
 * theirs to `SingleCommand` in their constructors, so renaming a command is done there.
 */
export const tablesMediaCommands: PluginClass[] = [
  Resources,
  ForceRenderResource,
  FindBlock,
  Locateresources,
  FullSize,
  Annotate,
  InsertDrawing,
  Contextmenudom,
  Setrangeincurrmouse,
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
