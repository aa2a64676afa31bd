import type { Node } from 'prosemirror-model';
import { type Rect, TableMap } from 'prosemirror-tables';
import type { Decoration, EditorView } from 'prosemirror-view';
import { type AwarenessRecord, collectDecorationAwareness } from '../../../base/document/decorationAwareness';
import { getColumnWidths } from '../../../base/tables/columnWidths';
import type { SelectedCellInfo } from '../../../base/tables/tableSelection';

const none: ReadonlySet<number> = new Set();

export interface TableOptions {
  availableWidth: number;
  noteWidth: number;
  colWidths: number[];
  totalWidth: number;
  /** The map's slot of the cell with the selection's head, -1 when the selection is elsewhere. */
  headCell: number;
  headCellRect: Rect | null;
  resizingColumn?: number;
  /** Rows and columns that the selection touches, those that are selected whole, and those that can be dragged. */
  activedRows: ReadonlySet<number>;
  activedCols: ReadonlySet<number>;
  selectedRows: ReadonlySet<number>;
  selectedCols: ReadonlySet<number>;
  draggableRows: ReadonlySet<number>;
  draggableCols: ReadonlySet<number>;
  cellRectAwareness: AwarenessRecord[];
  headRectAwareness: AwarenessRecord[];
}

/** What the plugins tell a table by its decorations. */
interface TableMarks extends Partial<SelectedCellInfo> {
  actived?: SelectedCellInfo['selected'];
  resizing?: boolean;
  column?: number;
  width?: number;
  nextWidth?: number;
}

function rectAt(node: Node, slot: number): Rect | null {
  const map = TableMap.get(node);
  return slot < map.map.length ? map.findCell(map.map[slot]) : null;
}

/** How a table is drawn: its widths, and what its decorations say of the selection, a resizing and other people. */
export function readTableOptions(
  node: Node,
  view: EditorView,
  decorations: readonly Decoration[],
  before?: TableOptions,
): TableOptions {
  const { noteWidth = 0, fullWidth = 0 } = view.someProp('getNoteWidth', measure => measure()) ?? {};
  const spec: TableMarks = Object.assign({}, ...decorations.map(decoration => decoration.spec));
  const colWidths = getColumnWidths(node).map(({ width }) => width);
  const { resizing, column = -1, width = 0, nextWidth = 0, headCell = -1 } = spec;
  const isResizing = resizing && column > -1 && column < colWidths.length;
  if (isResizing) {
    if (width > 0) colWidths[column] = width;
    if (nextWidth > 0 && column + 1 < colWidths.length) colWidths[column + 1] = nextWidth;
  }
  const lines = { selected: spec.selected, draggable: spec.draggable, active: spec.actived };
  const presence = (isMine: (top: number) => boolean) =>
    collectDecorationAwareness(decorations, ({ localAwarenessInfo }) => {
      const top = localAwarenessInfo?.detail?.rect?.top;
      return typeof top === 'number' && isMine(top);
    });
  return {
    // Paper ends with the note.
    availableWidth: (node.attrs.printMode ? noteWidth : fullWidth) || before?.availableWidth || 0,
    noteWidth: noteWidth || before?.noteWidth || 0,
    colWidths,
    totalWidth: colWidths.reduce((sum, width) => sum + width, 0),
    headCell,
    headCellRect: headCell > -1 ? rectAt(node, headCell) : null,
    resizingColumn: isResizing ? column : undefined,
    activedRows: lines.active?.rows ?? none,
    activedCols: lines.active?.cols ?? none,
    selectedRows: lines.selected?.rows ?? none,
    selectedCols: lines.selected?.cols ?? none,
    draggableRows: lines.draggable?.rows ?? none,
    draggableCols: lines.draggable?.cols ?? none,
    cellRectAwareness: presence(top => top > -1),
    headRectAwareness: presence(top => top === -1),
  };
}
