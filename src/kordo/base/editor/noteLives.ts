import { fieldInUse } from '../../../common/dom/fieldInUse';
import { NoteLives } from '../../../common/note/NoteLives';

/** Pickers take what is typed in them when they close: they go at once, while it can still be written. */
const isInField = () => fieldInUse()?.closest('[data-picker]') === null;

/** Whatever works for the open note ties itself to `noteLives.current`. */
export const noteLives = new NoteLives(isInField);

/** Whether a person may write in the open note. Components ask `useCanWrite`. */
export const canWrite = (): boolean => noteLives.current.access.canWrite;
