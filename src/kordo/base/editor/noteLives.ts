import { NoteLives } from '../../../common/note/NoteLives';

/** Whatever works for the open note ties itself to `noteLives.current`. */
export const noteLives = new NoteLives();
