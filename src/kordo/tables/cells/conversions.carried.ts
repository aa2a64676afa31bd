import * as piece from './convertCell';

/** What brings a cell into another type. */
export const conversions = () => piece;
