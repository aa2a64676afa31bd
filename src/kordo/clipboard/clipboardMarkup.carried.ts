import * as piece from './clipboardMarkup';

/** What writes the clipboard's markup, and makes that of other programs the note's own. */
export const clipboardMarkup = () => piece;
