import * as piece from './cellGrid';

/** What puts pasted and dragged cells into a table. */
export const cellGrids = () => piece;
