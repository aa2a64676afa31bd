/*
 * Keeps, per kind of table, which cell border is under the pointer and whether it is being
 * dragged, and writes column widths into the document. The mouse handlers find a border and pass
 * it through hold(), begin(), move() and finish() of a resizer, which speaks to the plugin state
 * by transaction metadata alone. While a drag lasts, the new width exists just in a decoration on
 * the table; finish() writes it as one undoable change. Widths measured by the table view come in
 * as metadata too and are written by appendTransaction().
 */
import { type EditorState, Plugin, Selection, type Transaction } from 'prosemirror-state';
import { cellAround, pointsAtCell, TableMap } from 'prosemirror-tables';
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view';
import { getLogger } from '../../../../common/log/loggers';
import { addAnalyticsMeta } from '../../../base/analytics/analyticsPlugin';
import { asUndoStep } from '../../../base/commands/undoSteps';
import { platform } from '../../../base/config/platform';
import { followNode } from '../../../base/document/keptRanges';
import { asUpkeep } from '../../../base/editor/sharedMetas';
import { boxInWindow, noteZoom } from '../../../base/geometry/domGeometry';
import { applyColumnWidths } from '../../../base/tables/columnWidths';
import type { TableKind } from '../../../base/tables/tableKinds';
import { cellUnderMouse, isInside } from '../domCells';
import { type ColumnDrag, type ResizeMeta, resizeKeys } from './resizeKeys';

const log = getLogger('tables');

interface ResizeState {
  /**
   * Empty, or a single node decoration on the table of the active handle, whose spec carries the
   * column and the widths of the drag.
   */
  decos: DecorationSet;
  /** The cell whose right border is under the pointer, or -1. */
  activeHandle: number;
  /**
   * The figures taken when the drag began; null or false when there is none.
   */
  dragging: ColumnDrag | false | null;
}

/** How near to a border the pointer takes hold of it. */
const reach = 5;

/**
 * The position must be the one directly before a cell, so that its parent is the row and one level
 * up is the table. The offsets in map count from start, the inside of the table, while pos lies
 * before the table itself.
 */
function tableOfCell(state: EditorState, cell: number) {
  const $cell = state.doc.resolve(cell);
  const table = $cell.node(-1);
  const rect = TableMap.get(table).findCell(cell - $cell.start(-1));
  return { table, start: $cell.start(-1), pos: $cell.before(-1), map: TableMap.get(table), rect };
}

function handleAt(view: EditorView, { clientX, clientY, target }: MouseEvent): number {
  // The handles of a table in a cell lie over that cell's border.
  const cell = (target as Element).closest('td, th, ui-table, ui-smarttable');
  // If the nearest match is a table element and not a cell, the pointer is on something between
  // the cells or on controls of an inner table, and no border is meant.
  if (!cell?.matches('td, th') || !view.dom.contains(cell)) return -1;
  const { left, right } = boxInWindow(view, cell.getBoundingClientRect());
  // In a cell from 100 to 200, 104 takes the left border, 196 the right one and 150 none. Where a
  // cell is so narrow that both are within reach, the left one wins.
  const isLeft = clientX - left <= reach;
  if (!isLeft && right - clientX > reach) return -1;
  try {
    const $cell = cellAround(view.state.doc.resolve(view.posAtDOM(cell, 0)));
    if (!$cell) return -1;
    if (!isLeft) return $cell.pos;
    const { map, start, rect } = tableOfCell(view.state, $cell.pos);
    // A left border is the right border of the cell before it. In a grid of 4 columns, a cell at
    // row 1 and column 2 looks into slot 1 * 4 + 2 - 1 = 5. The outer left edge of the table
    // belongs to no column and can't be dragged.
    return rect.left === 0 ? -1 : start + map.map[rect.top * map.width + rect.left - 1];
  } catch (error) {
    log.warn('xxx---cellIndexFromMouseEvent--error', error, { clientX, clientY });
    return -1;
  }
}

/** What the last column of a cell takes now. */
function currentWidth(view: EditorView, pos: number): number {
  const { colspan, colwidth } = view.state.doc.nodeAt(pos)!.attrs;
  const last = colwidth?.at(-1);
  // A width of 0 counts as not set, like a missing one.
  if (last) return last;
  const known: number[] = (colwidth ?? []).filter(Boolean);
  const whole = (view.nodeDOM(pos) as HTMLElement).offsetWidth;
  // Columns without a width share evenly what the others leave: a cell over 3 columns with [100,
  // 0, 0], 340 pixels wide on the screen, gives (340 - 100) / 2 = 120.
  return (whole - known.reduce((sum, width) => sum + width, 0)) / (colspan - known.length);
}

/** The narrowest that the contents of a column allow, tried out off the screen. */
function measureLeastWidth(view: EditorView, kind: TableKind, handle: number) {
  const { table, start, map, rect } = tableOfCell(view.state, handle);
  const column = rect.right - 1;
  const note = document.createElement('vq-note');
  note.className = 'kordo';
  // In a box one pixel wide the contents are squeezed as far as they go, so the cell's scrollWidth
  // tells the least they need. The elements around it have the tags and class of a real note, for
  // the same style rules to apply.
  const styles = 'position:absolute;width:1px;height:1px;top:0;left:-9999px;word-break: break-word';
  const holder = note.appendChild(document.createElement(kind.tag.toLowerCase()));
  const element = holder.appendChild(document.createElement('table'));
  element.style.cssText = styles;
  const cell = element.insertRow().insertCell();
  document.body.append(note);
  let least: number = kind.leastWidth;
  let isCrossed = false;
  const seen = new Set<number>();
  for (let row = 0; row < map.height; row++) {
    const offset = map.map[row * map.width + column];
    // A cell that spans rows shows up in each of them under the same offset, and is measured once.
    if (seen.has(offset)) continue;
    seen.add(offset);
    // A merged cell that runs on past this column has its right border elsewhere. It sets no least
    // width here, but begin() needs to know of it.
    if (map.findCell(offset).right - 1 !== column) {
      isCrossed = true;
      continue;
    }
    const node = table.nodeAt(offset)!;
    const shown = view.nodeDOM(start + offset);
    // Text takes any width; the rest is measured.
    if (
      !(shown instanceof HTMLElement) ||
      !shown.querySelector('img, video, audio, canvas, svg, [contenteditable="false"]')
    )
      continue;
    cell.innerHTML = '';
    cell.append(...Array.from(shown.childNodes, child => child.cloneNode(true)));
    const others: number[] = (node.attrs.colwidth ?? []).slice(0, -1);
    const taken = others.reduce((sum, width) => sum + (width || kind.columnWidth), 0);
    // A cell over several columns needs only the rest from its last one: 300 pixels of contents
    // with 120 in the column before leave 180.
    least = Math.max(least, cell.scrollWidth - taken);
  }
  note.remove();
  return { minWidth: least + 1, isCrossed };
}

function draggedWidths({ startX, startWidth, nextStartWidth, minWidth }: ColumnDrag, x: number) {
  const zoom = noteZoom();
  // The pointer moves in window pixels, widths are kept without zoom: from 120, a move of 60 at a
  // zoom of 1.5 gives 160. The result doesn't go below minWidth.
  const width = Math.max(minWidth, startWidth + (x - startX) / zoom);
  // The next column takes over what this one gives up: from 120 to 90, a neighbour of 200 grows to
  // 230. When this column gets wider, the neighbour keeps its starting width.
  const next = nextStartWidth ? Math.max(nextStartWidth, nextStartWidth + (startWidth - width)) : null;
  return { width: Math.round(width), next: next && Math.round(next) };
}

/** The steps of one drag of a border, by mouse or by finger. */
export function columnResizer(view: EditorView, kind: TableKind) {
  const key = resizeKeys[kind.type];
  const send = (meta: ResizeMeta) => view.dispatch(view.state.tr.setMeta(key, meta));
  // Read from the view on every call. The resizer holds no state of its own, so each event may
  // make a new one in the middle of a drag.
  const current = (): Partial<ResizeState> => key.getState(view.state) ?? {};
  return {
    /** The cell whose right border is meant, or -1. */
    hold(handle: number): void {
      // Without this check every move of the mouse would dispatch a transaction.
      if (handle !== current().activeHandle) send({ setHandle: handle });
    },
    begin(x: number): boolean {
      const { activeHandle = -1, dragging } = current();
      if (activeHandle === -1 || dragging) return false;
      // Everything is measured once, before the drag starts, and move() and finish() reckon from
      // these figures; so rounding doesn't add up from one move to the next.
      const startWidth = currentWidth(view, activeHandle);
      const { minWidth, isCrossed } = measureLeastWidth(view, kind, activeHandle);
      const { map, start, rect } = tableOfCell(view.state, activeHandle);
      // The neighbour changes too only where a merged cell lies across the border, and only if
      // there is a column to the right.
      const hasNext = isCrossed && rect.right < map.width;
      const nextStartWidth = hasNext
        ? currentWidth(view, start + map.map[rect.top * map.width + rect.right])
        : null;
      send({ setDragging: { startX: x, startWidth, nextStartWidth, minWidth } });
      return true;
    },
    move(x: number, target: EventTarget | null): void {
      const { dragging } = current();
      if (!dragging) return;
      const { width, next } = draggedWidths(dragging, x);
      const detail = { type: kind.type, resizingWidth: width };
      target?.dispatchEvent(new CustomEvent('tablecellresize', { bubbles: true, detail }));
      // Changes the decoration and not the document, so nothing gets into the undo history during
      // the drag.
      send({ resizingWidth: width, resizingNextWidth: next });
    },
    // True means that a drag was under way and has been dealt with here; on false the event is
    // still open to other handling.
    finish(x: number): boolean {
      const { activeHandle = -1, dragging } = current();
      if (!dragging) return false;
      // The column was deleted meanwhile, or the note locked.
      if (activeHandle === -1 || !view.editable) {
        send({ setHandle: -1 });
        return false;
      }
      // A press that moves nothing is no change, which undo would then take back.
      if (x === dragging.startX) {
        send({ setDragging: null });
        return true;
      }
      const { pos, rect } = tableOfCell(view.state, activeHandle);
      // Reckoned anew from the final position, as the pointer may have moved on since the last
      // move().
      const { width, next } = draggedWidths(dragging, x);
      const col = rect.right - 1;
      const changes = [{ col, width }, ...(next ? [{ col: col + 1, width: next }] : [])];
      const tr = asUndoStep(applyColumnWidths(view.state.tr, view.state.doc.resolve(pos), changes));
      // The widths and the end of the drag go in one transaction, so there is no moment at which
      // the decoration is gone and the old width shows.
      view.dispatch(
        addAnalyticsMeta(tr.setMeta(key, { setDragging: null }), 'note-table', 'column-width', 'drag'),
      );
      if (kind.type === 'smarttable') {
        view.endDragSmartTableColumn = true;
        setTimeout(() => {
          view.endDragSmartTableColumn = false;
        }, 1000);
      }
      return true;
    },
  };
}

/** A press that has moved no border is one in its cell: there one writes on. */
function writeInPressed(view: EditorView, press: MouseEvent): void {
  const $cell = cellUnderMouse(view, press);
  if (!$cell) return;
  const { doc, tr } = view.state;
  // The first and last position inside the cell: one at 10 with a nodeSize of 8 gives 11 and 17.
  const [start, end] = [$cell.pos + 1, $cell.pos + $cell.nodeAfter!.nodeSize - 1];
  const { pos = end } = view.posAtCoords({ left: press.clientX, top: press.clientY }) ?? {};
  const $place = doc.resolve(Math.min(Math.max(pos, start), end));
  // At the very end the search goes backwards; forwards it could land in the next cell.
  view.dispatch(tr.setSelection(Selection.near($place, pos < end ? 1 : -1)));
  view.focus();
}

/** Columns are made wider and narrower by their borders; others have their widths written here, too. */
export function columnResizing(kind: TableKind): Plugin<ResizeState> {
  const key = resizeKeys[kind.type];
  const isPlain = kind.type === 'table';
  // Plain tables on a mobile client don't answer the mouse handlers here, whereas smart tables do.
  const isOurs = (view: EditorView, event: Event) =>
    !(isPlain && platform.getIsMobileClient()) && view.editable && isInside(event.target as Node, kind.tag);
  const cursor = isPlain ? 'resize-cursor' : 'resize-ver-cursor';

  return new Plugin<ResizeState>({
    key,
    state: {
      init: () => ({ decos: DecorationSet.empty, activeHandle: -1, dragging: null }),
      apply(tr, before, _old, state) {
        const meta: ResizeMeta | undefined = tr.getMeta(key);
        // Handing back the same object spares the work for transactions that concern no border,
        // such as typing while none is held.
        if (!meta && (before.activeHandle === -1 || !tr.docChanged)) return before;
        let { activeHandle, dragging } = before;
        if (meta?.setHandle !== undefined) {
          // A newly set handle also ends a drag, which is how finish() drops one that can't be
          // completed.
          activeHandle = meta.setHandle;
          dragging = null;
        } else if (meta?.setDragging !== undefined) dragging = meta.setDragging;
        if (tr.docChanged && activeHandle > -1 && meta?.setHandle === undefined) {
          // Changes elsewhere in the note move the cell, so its position is followed through them.
          // If the cell was deleted, or the position no longer points at one, the handle becomes
          // -1 while dragging stays, and the next finish() clears that up.
          const { pos, isGone } = followNode(tr, activeHandle);
          activeHandle = !isGone && pointsAtCell(state.doc.resolve(pos)) ? pos : -1;
        }
        if (activeHandle === -1) return { activeHandle, dragging, decos: DecorationSet.empty };
        const { pos, table, rect } = tableOfCell(state, activeHandle);
        // Always a new object, by which the table view can tell the move from typing. Without
        // widths in the metadata both stay undefined.
        const spec = {
          resizing: true,
          column: rect.right - 1,
          width: meta?.resizingWidth,
          nextWidth: meta?.resizingNextWidth ?? undefined,
        };
        const deco = Decoration.node(pos, pos + table.nodeSize, { class: 'resizing' }, spec);
        return { activeHandle, dragging, decos: DecorationSet.create(state.doc, [deco]) };
      },
    },
    appendTransaction(transactions, _old, state) {
      let result: Transaction | null = null;
      for (const transaction of transactions) {
        const { setColumnSizeChanges, pos = -1 }: ResizeMeta = transaction.getMeta(key) ?? {};
        // The position comes from when the table was measured; if no table of this kind is found
        // there now, the widths are dropped.
        if (!setColumnSizeChanges || state.doc.nodeAt(pos)?.type.name !== kind.type) continue;
        // Several requests in one round go into the same transaction, each resolved in the
        // document as the one before left it.
        const tr: Transaction = result ?? state.tr;
        applyColumnWidths(tr, tr.doc.resolve(pos), setColumnSizeChanges);
        // The table fits its content by itself: nobody has changed the note.
        if (tr.docChanged) result = asUpkeep(tr);
      }
      return result;
    },
    props: {
      // The class is put on the whole editor, so the cursor keeps its shape when the pointer slips
      // off the border during a drag.
      attributes: (state): { [name: string]: string } =>
        (key.getState(state)?.activeHandle ?? -1) > -1 ? { class: cursor } : {},
      decorations: state => key.getState(state)?.decos,
      handleDOMEvents: {
        mousemove(view, event) {
          const resizer = columnResizer(view, kind);
          // If no button is down any more, the release happened where mouseup couldn't be seen,
          // such as outside the window. The drag is then finished at this position; without a
          // drag, finish() returns false and the border under the pointer is looked up.
          if (event.buttons) resizer.move(event.clientX, event.target);
          else if (!resizer.finish(event.clientX))
            resizer.hold(isOurs(view, event) ? handleAt(view, event) : -1);
          return false;
        },
        mouseleave(view) {
          // A drag goes on outside the editor and needs its handle for that.
          if (!key.getState(view.state)?.dragging) columnResizer(view, kind).hold(-1);
          return false;
        },
        mousedown(view, event) {
          // With Shift a press selects up to its cell.
          if (event.button || event.shiftKey || !isOurs(view, event)) return false;
          const resizer = columnResizer(view, kind);
          // The table may have come under the pointer since that last moved.
          resizer.hold(handleAt(view, event));
          if (!resizer.begin(event.clientX)) return false;
          // Keeps the browser from selecting text along the drag; returning true keeps ProseMirror
          // from handling the press as well.
          event.preventDefault();
          return true;
        },
        mouseup(view, event) {
          // Has to be read before finish(), which clears it.
          const dragging = key.getState(view.state)?.dragging;
          if (!columnResizer(view, kind).finish(event.clientX)) return false;
          if (dragging && dragging.startX === event.clientX) writeInPressed(view, event);
          return true;
        },
      },
    },
  });
}
