import * as piece from './newerCopy';

/** What lays the host's copy of a note over the one that is shown. */
export const newerCopies = () => piece;
