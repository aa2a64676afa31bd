import { ChangeNotice } from '../../common/note/ChangeNotice';
import type { EventManager } from './events/EventManager';
import { noteLives } from './noteLives';

/** What hasn't been told of the open note. The view that it was changed in says "updated", once for a burst. */
export const noteChanges = new ChangeNotice<EventManager | undefined>(
  noteLives,
  views => {
    for (const events of views) events?.dispatch('updated');
  },
  { wait: 1000, maxWait: 10_000 },
);
