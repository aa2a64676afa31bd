import { isDeleted, type UndoManager } from 'yjs';
import { type LetterId, sharedId } from '../letters';

/** One step of this user's history. */
export type Step = UndoManager['undoStack'][number];
export type Ranges = Step['insertions'];

export const covers = (ranges: Ranges, id: LetterId) => isDeleted(ranges, sharedId(id));

/** What this page alone knows about a letter. */
export interface Knowledge {
  /** The threads that it has had. */
  threadsOf(id: LetterId): readonly string[];
  /** Where it stands by now, as this user has cut and pasted it. */
  pastedAs(id: LetterId): LetterId | undefined;
}
