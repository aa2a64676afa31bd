import * as piece from './changeCaseCommand';

/** What writes words in capitals or in small letters. */
export const letterCase = () => piece;
