import { ChangeNotice } from '../../../common/note/ChangeNotice';
import { noteLives } from '../editor/noteLives';
import type { EditableField } from './EditableField';
import { EventType } from './eventTypes';

/** Fields that have changed since their last delayed event, which follows the last change of a burst. */
export const changeNotice = new ChangeNotice<EditableField>(
  noteLives,
  fields => {
    for (const field of fields) field.dispatchEvent(EventType.DELAYEDCHANGE);
  },
  { wait: 250 },
);
