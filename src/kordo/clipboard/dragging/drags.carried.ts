import * as piece from './drags';

/** What takes up a part of the note to drag it, and puts down what is dropped. */
export const drags = () => piece;
