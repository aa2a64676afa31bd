import * as piece from './markdownSlice';

/** The markdown parser, with its table of emoji. */
export const markdown = () => piece;
