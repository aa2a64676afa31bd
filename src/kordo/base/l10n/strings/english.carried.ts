import * as piece from './en';

/** The English texts. */
export const english = () => piece;
