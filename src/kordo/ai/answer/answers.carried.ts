import * as piece from './readAnswers';

/** What makes blocks of the assistant's markdown, and puts them into the note. */
export const answers = () => piece;
