import * as piece from './bookmarkCommand';

/** What puts the cards of web pages into the note. */
export const bookmarks = () => piece;
