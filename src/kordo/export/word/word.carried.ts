import * as piece from './wordExport';

/** What writes Word documents. */
export const word = () => piece;
