import * as piece from './toBlockNoteDocument';

/** What writes the markup of the desktop hosts' presentation. */
export const blockNote = () => piece;
