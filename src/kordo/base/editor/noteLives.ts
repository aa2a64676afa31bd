import { isInLastingField } from '../../../common/dom/fieldInUse';
import { NoteLives } from '../../../common/note/NoteLives';

/** Whatever works for the open note ties itself to `noteLives.current`. */
export const noteLives = new NoteLives(isInLastingField);

/** Whether a person may write in the open note. Components ask `useCanWrite`. */
export const canWrite = (): boolean => noteLives.current.access.canWrite;
