import * as piece from './doSnapshot';

/** What draws a note as pictures. */
export const snapshots = () => piece;
