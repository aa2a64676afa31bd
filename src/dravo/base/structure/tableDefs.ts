/** Pixels. */
export const CELL_WIDTH = 264;
export const CELL_MIN_WIDTH = 40;
export const CELL_PADDING = 10;

export const BORDER_COLOR = '#d3d3d3';
export const BORDER_COLOR_DARK = '#4a4a4a';

/** What an empty cell holds: one empty line. */
export const CELL_HTML = '<div><br></div>';

/** Bits that say how a cell, or the handle of a row or column, stands. */
export const State = {
  SELECTED: 1,
  MERGED: 2,
  MERGE_CANDIDATE: 4,
  WHOLE_SELECTED: 8,
  DRAGGABLE: 16,
} as const;

/** Rows lie along the first, columns along the second; class names are made of the values. */
export const Axis = { HORIZONTAL: 'x', VERTICAL: 'y' } as const;
export type AxisValue = (typeof Axis)[keyof typeof Axis];
