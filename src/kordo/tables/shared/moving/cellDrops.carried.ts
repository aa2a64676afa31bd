import * as piece from './dropCells';

/** What moves the cells, columns and rows that are dropped. */
export const cellDrops = () => piece;
