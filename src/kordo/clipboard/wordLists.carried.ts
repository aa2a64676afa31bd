import * as piece from './wordLists';

/** What finds the lists in a word processor's text. */
export const wordLists = () => piece;
