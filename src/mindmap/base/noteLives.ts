import { NoteLives } from '../../common/note/NoteLives';

/** Whatever works for the open note ties itself to `noteLives.current`. It outlasts a change of view. */
export const noteLives = new NoteLives();
