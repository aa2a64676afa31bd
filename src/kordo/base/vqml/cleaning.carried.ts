import * as piece from './cleaning';

/** What cleans markup that no editor of ours has written. */
export const cleaning = () => piece;
