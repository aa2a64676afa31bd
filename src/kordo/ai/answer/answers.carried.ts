import * as piece from './readAnswers';

/** What makes blocks of the assistant's markdown. */
export const answers = () => piece;
