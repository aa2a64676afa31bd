import { Axis, type AxisValue } from '../../base/structure/tableDefs';

interface GridPlace {
  axis: AxisValue;
  index: number;
}

const axisOf = (element: Element): AxisValue =>
  element.closest('.columns') ? Axis.VERTICAL : Axis.HORIZONTAL;

const positionOf = (element: Element) => [...element.parentElement!.children].indexOf(element);

export const handleToObject = (handle: Element): GridPlace => ({
  axis: axisOf(handle),
  index: positionOf(handle),
});

/** The boundary at which the mark stands: one stands alone, before the first row or column. */
export const insertionToObject = (mark: Element): GridPlace => ({
  axis: axisOf(mark),
  index: mark.closest('.insertions') ? positionOf(mark) + 1 : 0,
});
