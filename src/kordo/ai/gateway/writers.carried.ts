import * as piece from './AIWriter';

/** What asks the assistant, and types its answer. */
export const writers = () => piece;
