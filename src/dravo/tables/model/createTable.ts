/*
 * Builds the DOM of a new table from a few options: a colgroup with one col per column, and rows
 * of empty cells that share one style string. The finished table goes through setAlignment and
 * then attachAdornments, whose return value is what the caller has to insert.
 */
import { parseColour, toHex } from '../../../common/colour/parseColour';
import { scaleLightness } from '../../base/colours/scaleLightness';
import { BORDER_COLOR, CELL_WIDTH } from '../../base/structure/tableDefs';
import { attachAdornments } from '../adornments/adornments';
import { markCompatible } from '../normalizing/isCompatible';
import { type Alignment, setAlignment } from './alignment';
import { createEmptyTd } from './cells';

/**
 * Whatever is left out gets a default, and so does a count of 0: two rows, two columns, aligned
 * left.
 */
export interface TableOptions {
  rows?: number;
  columns?: number;
  align?: Alignment;
  cellColor?: string;
  borderColor?: string;
}

/** The borders of a coloured cell are a darker shade, unless they have a colour of their own. */
function cellStyle({ cellColor, borderColor }: TableOptions): string {
  const colour = parseColour(cellColor);
  const cell = colour && toHex(colour).toLowerCase();
  // A border colour that can't be parsed, or that equals BORDER_COLOR, counts as none, so a
  // coloured cell then gets its own colour scaled by 0.8.
  let border = parseColour(borderColor) && borderColor !== BORDER_COLOR ? borderColor : undefined;
  if (cell && !border) border = scaleLightness(cell, 0.8);
  return [border && `border-color: ${border}`, cell && `background-color: ${cell}`]
    .filter(Boolean)
    .join('; ');
}

/** A new table as it is edited. It isn't in the document yet. */
export function createTable(options: TableOptions = {}): HTMLElement {
  const { rows, columns, align } = options;
  const style = cellStyle(options);
  const table = document.createElement('table');
  const colgroup = table.appendChild(document.createElement('colgroup'));
  const body = table.createTBody();
  markCompatible(table, true);
  for (let column = 0; column < (columns || 2); column++) {
    const col = document.createElement('col');
    col.setAttribute('style', `width: ${CELL_WIDTH}px;`);
    colgroup.append(col);
  }
  for (let row = 0; row < (rows || 2); row++) {
    const cells = Array.from({ length: columns || 2 }, () => createEmptyTd({ style }));
    body.insertRow().append(...cells);
  }
  setAlignment(table, align || 'left');
  return attachAdornments(table);
}
