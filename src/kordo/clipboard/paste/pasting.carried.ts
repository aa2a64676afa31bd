import * as piece from './insertSlice';

/** Puts pasted content where it fits. */
export const pasting = () => piece;
