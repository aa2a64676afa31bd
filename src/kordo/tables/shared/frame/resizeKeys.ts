import { PluginKey } from 'prosemirror-state';
import type { WidthChange } from '../../../base/tables/columnWidths';

export interface ColumnDrag {
  startX: number;
  startWidth: number;
  /** Set when another row's cell crosses the border: the next column then takes up what this one gives up. */
  nextStartWidth: number | null;
  minWidth: number;
}

export interface ResizeMeta {
  setHandle?: number;
  setDragging?: ColumnDrag | null;
  resizingWidth?: number;
  resizingNextWidth?: number | null;
  /** Widths to be written into the table at `pos`. */
  setColumnSizeChanges?: WidthChange[];
  pos?: number;
}

/** The plugins that resize columns, by the kind of table. */
export const resizeKeys = {
  table: new PluginKey('tableColumnResizing'),
  smarttable: new PluginKey('smartTableColumnResizing'),
} as const;
