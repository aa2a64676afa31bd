/*
 * Gives a table drag its outline, finds the table that the pointer means, and works out the
 * boundary where columns or rows would land. The drag record ties these steps together:
 * dragImageOf reads from it what is dragged, and lineCursor writes the table's position and the
 * line index into it. For columns and rows, dropCells takes both from there instead of measuring
 * again, so the cursor has to be worked out before the drop.
 */
import type { ResolvedPos, Slice } from 'prosemirror-model';
import type { Selection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { dragOf } from '../../../base/editor/frameworkInternals';
import type {
  DragImage,
  DragRecord,
  DropAnswer,
  DropCursorAnswer,
  DropCursorRect,
} from '../../../base/editor/viewHooks';
import { noteZoom, rectInWindow } from '../../../base/geometry/domGeometry';
import { getColumnWidths } from '../../../base/tables/columnWidths';
import { findAnyTable, type TableInfo } from '../../../base/tables/tableFinders';
import type { TableKind } from '../../../base/tables/tableKinds';
import { domCellUnderMouse } from '../domCells';
import './dragGhosts.css';

/**
 * Each field may be absent, so readers bring their own defaults: dropCells takes an absent
 * tableDropIndex as 0 and an absent tableType as its own kind.
 */
export type TableDrag = Partial<DragRecord>;

const ghost = (name: string, ...children: HTMLElement[]): HTMLElement => {
  const element = document.createElement('div');
  element.className = `ghost_VqTable${name}`;
  element.append(...children);
  return element;
};

/** The outline of what is dragged: columns, rows, a block of cells or the table. */
export const dragImageOf =
  ({ tag }: TableKind) =>
  (view: EditorView, event: DragEvent, selection: Selection): DragImage | undefined => {
    const drag = dragOf(view);
    const table = (event.target as Element).closest?.(tag.toLowerCase());
    if (!drag || !table || !(selection instanceof CellSelection)) return undefined;
    const { left, top } = rectInWindow(table);
    const [x, y] = [Math.max(0, event.clientX - left), Math.max(0, event.clientY - top)];
    const element = document.createElement(tag.toLowerCase());
    element.className = 'ghost__VqTable';
    const { tableDrag, tableDragCount = 0 } = drag;
    if (tableDrag === 'column') element.append(ghost('Column'));
    else if (tableDrag === 'row') element.append(ghost('Row'));
    else if (tableDrag === 'table')
      element.append(ghost('Full', ghost('Sides'), ghost('Handle'), ghost('Cells')));
    else element.append(ghost('Cells'));
    if (tableDragCount > 0) {
      const count = ghost('Count');
      count.textContent = String(tableDragCount);
      element.append(count);
    }
    return { element, ...(tableDrag !== 'column' && { x }), ...(tableDrag !== 'row' && { y }) };
  };

export function posAt(view: EditorView, left: number, top: number): ResolvedPos | null {
  const at = view.posAtCoords({ left, top });
  return at && view.state.doc.resolve(at.pos);
}

export const tableAt = ($pos: ResolvedPos | null, { type }: TableKind): TableInfo | null => {
  const table = findAnyTable($pos, true);
  return table?.node.type.name === type ? table : null;
};

/** Whether the pointer is beside a table that lies in a cell, and still in that cell. */
function isBesideInCell(view: EditorView, { pos }: TableInfo, x: number, y: number): boolean {
  const element = view.nodeDOM(pos) as HTMLElement;
  const { top, bottom } = rectInWindow(element);
  const cell = domCellUnderMouse(view, { clientX: x, clientY: y });
  // Only the height is compared with the table; sideways it is enough that the cell under the
  // pointer contains it. A cell of the table itself doesn't contain the table, so a pointer right
  // over it gives false.
  return top <= y && y <= bottom && !!cell?.contains(element);
}

/** The table that a drag is over, or beside. */
export function tableUnder(
  view: EditorView,
  kind: TableKind,
  pos: number | null,
  x: number,
  y: number,
): TableInfo | null {
  // This goes before the given position, which beside a nested table can lie in the table around
  // it.
  const source = tableAt(view.state.selection.$from, kind);
  if (source && isBesideInCell(view, source, x, y)) return source;
  const given = pos === null ? null : tableAt(view.state.doc.resolve(pos), kind);
  if (given) return given;
  // Looking 80 pixels to either side still finds a table when the pointer is in the margin next to
  // it.
  for (const left of [x + 80, x - 80, x]) {
    const found = tableAt(posAt(view, left, y), kind);
    if (found) return found;
  }
  return null;
}

/** Between which columns or rows the dragged ones would go, and the line that shows it. */
export function lineCursor(
  view: EditorView,
  { pos, node }: TableInfo,
  drag: TableDrag,
  { x, y, thickness }: { x: number; y: number; thickness: number },
): DropCursorAnswer | undefined {
  const element = view.nodeDOM(pos) as HTMLElement | null;
  const rows = Array.from(element?.querySelector('tbody')?.children ?? [], rectInWindow);
  if (!rows.length) return undefined;
  const { left, right, top } = rows[0];
  const { bottom } = rows[rows.length - 1];
  const isColumn = drag.tableDrag === 'column';
  const scale = noteZoom();
  // Column widths come from the document and need the zoom to match window coordinates; row
  // heights are measured on the screen as they are.
  const sizes = isColumn
    ? getColumnWidths(node).map(({ width }) => width * scale)
    : rows.map(({ height }) => height);
  let line = isColumn ? left : top;
  let index = 0;
  // A column or row is passed once the pointer reaches its middle. With three columns of 100 from
  // 0 and x at 160, the middles 50 and 150 are passed and 250 is not: index 2, line at 200. The
  // index can equal the number of lines, which means after the last.
  for (; index < sizes.length && line + sizes[index] / 2 <= (isColumn ? x : y); index++) line += sizes[index];
  drag.tableDropPos = pos;
  drag.tableDropIndex = index;
  const half = thickness / 2;
  const rect: DropCursorRect = isColumn
    ? { left: line - half, right: line + half, top, bottom }
    : { left, right, top: line - half, bottom: line + half };
  return { target: `table ${pos} ${isColumn ? 'col' : 'row'} ${index}`, getRect: () => rect };
}

/**
 * In a slice that begins with a table, an open depth of 3 reaches into the content of a cell, so
 * that counts as text and not as cells.
 */
export const isTablePart = (slice: Slice | null | undefined): slice is Slice =>
  !!slice && slice.openStart < 3 && !!slice.content.firstChild?.type.spec.tableRole;

export function isBesideRow($pos: ResolvedPos): boolean {
  return [$pos.nodeBefore, $pos.nodeAfter].some(node => node?.type.name === 'tr');
}

export type DropHandler = (
  view: EditorView,
  coords: { left: number; top: number },
  slice: Slice,
  drag: TableDrag,
) => boolean | DropAnswer;
