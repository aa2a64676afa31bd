import { Axis, type AxisValue } from '../../base/structure/tableDefs';
import { type Matrix, matrix } from '../model/matrix';

export interface DropZone {
  /** In the coordinates of the table's container. */
  start: number;
  end: number;
  /** The boundary of the grid at which the block would go in. */
  index: number;
}

/** How far a zone reaches beyond the table, and into what moves itself. */
const outside = 34;
const inside = 16;

/** A boundary that cuts a merged cell takes nothing. */
function isCut(grid: Matrix, boundary: number, axis: AxisValue): boolean {
  const isColumn = axis === Axis.VERTICAL;
  const line = isColumn ? grid.map(row => row[boundary]) : (grid[boundary] ?? []);
  return line.some(slot => {
    const info = slot?.info;
    return info && (isColumn ? info.startColIndex : info.startRowIndex) < boundary;
  });
}

/** Where rows or columns can be dropped; `moved` are those that come from this table. */
export function dropZones(vqTable: Element, axis: AxisValue, moved: number[]): DropZone[] {
  const grid = matrix(vqTable);
  if (!grid?.[0]) return [];
  const isColumn = axis === Axis.VERTICAL;
  const count = isColumn ? grid[0].length : grid.length;
  const isSequence = moved.length > 0 && moved.at(-1)! - moved[0] === moved.length - 1;
  const place = (at: number) => {
    const node = (isColumn ? grid[0][at] : grid[at]?.[0])?.info?.node;
    if (!node) return { position: 0, size: 0 };
    return isColumn
      ? { position: node.offsetLeft, size: node.offsetWidth }
      : { position: node.offsetTop, size: node.offsetHeight };
  };
  const zones: DropZone[] = [];
  for (let index = 0; index <= count; index++) {
    const [isAfterMoved, isBeforeMoved] = [moved.includes(index - 1), moved.includes(index)];
    if (isSequence ? isAfterMoved || isBeforeMoved : isAfterMoved && isBeforeMoved) continue;
    if (index > 0 && index < count && isCut(grid, index, axis)) continue;
    const { position, size } = place(Math.min(index, count - 1));
    const edge = index === count ? position + size : position;
    const before = index > 0 ? place(index - 1).size : 0;
    zones.push({
      index,
      start: index === 0 ? -outside : edge - (isAfterMoved ? inside : Math.ceil(before / 2)),
      end: index === count ? edge + outside : edge + (isBeforeMoved ? inside : Math.ceil(size / 2)),
    });
  }
  return zones;
}
