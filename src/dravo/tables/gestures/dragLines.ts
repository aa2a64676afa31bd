/*
 * Lets selected rows or columns be dragged by their handle to a place in the same table or
 * another. prepare() notes the press, tryStart() makes a drag of it, move() follows the pointer
 * and finds the drop zone, and end() hands the block to moveLines(). The state passes from
 * `prepared` to `running`, and cancel() empties both and removes the preview and the line.
 */
import { getContainer } from '../../base/dom/tools';
import { getZoom, noteRect, windowRect } from '../../base/dom/zoom';
import type { EditorMultiRange } from '../../base/plugins/EditorMultiRange';
import { Axis, type AxisValue, State } from '../../base/structure/tableDefs';
import { setLine } from '../adornments/adornments';
import { handleToObject } from '../adornments/handles';
import { exists, getColumnIndexes, getRowIndexes } from '../selection/cellSelection';
import { type DropZone, dropZones } from './dropZones';
import { moveLines } from './moveLines';

interface Prepared {
  vqTable: HTMLElement;
  baseX: number;
  baseY: number;
  baseIndex: number;
  baseAxis: AxisValue;
}

interface Drag {
  vqTable: HTMLElement;
  preview: HTMLElement;
  axis: AxisValue;
  indexes: number[];
  offsetX: number;
  offsetY: number;
  /** The table under the pointer, with what it offers. */
  over: { vqTable: HTMLElement; container: Element; zones: DropZone[]; current?: DropZone } | null;
  /** Where the pointer was last, for a table that scrolls meanwhile. */
  clientX: number;
  clientY: number;
  frame: number;
}

let prepared: Prepared | null = null;
let running: Drag | null = null;

const draggable = (axis: AxisValue) =>
  (axis === Axis.VERTICAL ? getColumnIndexes : getRowIndexes)(State.DRAGGABLE);

/** A press on the handle of what is selected may become a drag. */
export function prepare(vqTable: HTMLElement, event: MouseEvent): void {
  const handle = event.target as Element;
  if (prepared || running || !handle.classList.contains('handle')) return;
  const { axis, index } = handleToObject(handle);
  // The handle must belong to a line that is itself part of the draggable selection.
  if (!exists(vqTable) || !draggable(axis).includes(index)) return;
  prepared = { vqTable, baseX: event.clientX, baseY: event.clientY, baseIndex: index, baseAxis: axis };
}

export function tryStart(vqTable: HTMLElement | null, event: MouseEvent): boolean {
  if (!prepared || !vqTable || prepared.vqTable !== vqTable || !exists(vqTable)) return false;
  if (event.ctrlKey || event.shiftKey || event.metaKey || event.altKey) return false;
  const { baseX, baseY, baseAxis, baseIndex } = prepared;
  const distance = Math.hypot(event.clientX - baseX, event.clientY - baseY);
  // Small movements remain a click: 3 across and 4 down is exactly 5 and does not start a drag.
  // Events other than mousemove skip this threshold.
  if (event.type === 'mousemove' && distance <= 5) return false;
  // Asked again, because the selection may have changed since the press.
  const indexes = draggable(baseAxis);
  if (!indexes.includes(baseIndex)) return false;
  start(vqTable, event.clientX, event.clientY, indexes, baseAxis);
  return true;
}

const clamp = (value: number, low: number, high: number) => Math.min(Math.max(value, low), high);

function start(
  vqTable: HTMLElement,
  clientX: number,
  clientY: number,
  indexes: number[],
  axis: AxisValue,
): void {
  // This empties `prepared` too; tryStart() has already copied what it needs from it.
  cancel();
  const isColumn = axis === Axis.VERTICAL;
  const { width, height } = windowRect(vqTable.querySelector('.container')!);
  const preview = document.createElement('div');
  preview.className = 'vq-drag-colrow';
  preview.dataset.count = String(indexes.length);
  preview.style.width = `${isColumn ? 48 : clamp(width, 48, 200)}px`;
  // The preview follows the size of the table within limits: for columns, a height of 600 becomes
  // 150.
  preview.style.height = `${isColumn ? clamp(height, 40, 150) : 40}px`;
  getContainer().append(preview);
  document.documentElement.classList.add('table-dragging');
  running = {
    vqTable,
    preview,
    axis,
    indexes,
    offsetX: isColumn ? 24 : 10,
    offsetY: isColumn ? 10 : 20,
    over: null,
    clientX,
    clientY,
    frame: 0,
  };
  // Puts the preview in place and looks for a zone at once, without waiting for the next event.
  move(vqTable, clientX, clientY);
}

function findZone({ over, axis, clientX, clientY }: Drag): void {
  if (!over) return;
  const { left, top } = noteRect(over.container);
  const zoom = getZoom();
  // Converts the pointer to the coordinates of the zones. With zoom 2, clientX 400, left 50 and
  // scrollLeft 30, this is 200 - 50 + 30 = 180.
  const at =
    axis === Axis.VERTICAL ? clientX / zoom - left + over.container.scrollLeft : clientY / zoom - top;
  const holds = (zone?: DropZone) => zone && at >= zone.start && at < zone.end;
  // Zones may overlap, so the current one is kept while the pointer is still in it and the line
  // does not jump. Otherwise the last match wins.
  const found = holds(over.current) ? over.current : [...over.zones].reverse().find(holds);
  if (found === over.current) return;
  over.current = found;
  setLine(over.vqTable, found?.index, found && axis);
}

/** The nearer the pointer to the edge, the faster the table scrolls. */
function scrollAtEdge(drag: Drag, then: number): void {
  // Each pointer move comes through here, and without this several scrolling loops would run at
  // once.
  cancelAnimationFrame(drag.frame);
  const { over, axis, clientX } = drag;
  if (!over || axis !== Axis.VERTICAL) return;
  const { container } = over;
  const { left, right } = windowRect(container);
  // Negative near the left edge, positive near the right, zero between. With the left edge at 100,
  // a pointer at 120 gives -30.
  const pull = clientX < left + 50 ? clientX - left - 50 : Math.max(clientX - right + 50, 0);
  const hidden = container.scrollWidth - container.clientWidth - container.scrollLeft;
  if (!pull || (pull < 0 ? container.scrollLeft <= 0 : hidden < 1)) return;
  // In pixels per second: the full pull of 50 gives 100 to the power of 1.7, about 2512.
  const speed = (2 * clamp(Math.abs(pull), 1, 50)) ** 1.7;
  drag.frame = requestAnimationFrame(now => {
    // A frame that was requested for an earlier drag must not scroll any more.
    if (running !== drag) return;
    // The frame's time can lie before `then`, hence the floor of zero. Rounding up makes slow
    // scrolling advance by at least a pixel once time has passed.
    container.scrollLeft += Math.sign(pull) * Math.ceil((speed * Math.max(now - then, 0)) / 1000);
    // The pointer has stayed where it was but the table has moved beneath it, so another zone may
    // apply.
    findZone(drag);
    scrollAtEdge(drag, now);
  });
}

export function move(vqTable: HTMLElement | null, clientX: number, clientY: number): void {
  const drag = running;
  if (!drag) return;
  Object.assign(drag, { clientX, clientY });
  // The zones are measured only when the pointer enters another table, not at each move.
  if (vqTable !== (drag.over?.vqTable ?? null)) {
    if (drag.over) setLine(drag.over.vqTable);
    const container = vqTable?.querySelector('.container');
    const moved = vqTable === drag.vqTable ? drag.indexes : [];
    drag.over =
      vqTable && container ? { vqTable, container, zones: dropZones(vqTable, drag.axis, moved) } : null;
  }
  findZone(drag);
  scrollAtEdge(drag, performance.now());
  // The scroll offset of the window turns the pointer's position into one on the page.
  drag.preview.style.left = `${clientX - drag.offsetX + window.scrollX}px`;
  drag.preview.style.top = `${clientY - drag.offsetY + window.scrollY}px`;
}

/** True: the block has moved. */
export function end(multirange: EditorMultiRange): boolean {
  const drag = running;
  // The drag is held in a local variable because this empties `running`. The preview and the line
  // are gone before the tables are rebuilt.
  cancel();
  const zone = drag?.over?.current;
  if (!drag?.over || !zone) return false;
  moveLines(drag.vqTable, drag.over.vqTable, drag.axis, drag.indexes, zone.index, multirange);
  return true;
}

export function cancel(): void {
  prepared = null;
  if (!running) return;
  cancelAnimationFrame(running.frame);
  running.preview.remove();
  if (running.over) setLine(running.over.vqTable);
  document.documentElement.classList.remove('table-dragging');
  running = null;
}
