import * as piece from './tidyNote';

/** What gives a plain text its headings and indents. */
export const tidying = () => piece;
