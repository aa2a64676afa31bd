import * as piece from './convertBlock';

/** What turns a block into another kind. */
export const converting = () => piece;
