import type { NoteLife } from '../../common/note/NoteLife';
import { noteChanges } from '../base/noteChanges';
import { noteLives } from '../base/noteLives';
import { deleteInitialCreationFlag } from './store/actions';
import { appStore } from './store/appStore';
import { treeOfNote } from './store/OutlineState';
import { track } from './store/report';

const { dispatch, getState } = appStore;

/** Tells the page of every change from now on: once for all that happens in one turn. */
export function reportChanges(life: NoteLife): void {
  let told = getState();

  const tell = life.guard(() => {
    const before = told;
    const isChanged = treeOfNote(getState()) !== treeOfNote(before);
    if (isChanged && getState().past.length > 0) dispatch(deleteInitialCreationFlag());
    told = getState();
    if (told.nodeAmount !== before.nodeAmount) track('node_statistics', String(told.nodeAmount));
    const { text, eventManager } = told;
    const isWritten = text && text.writings > 0 && text.writings !== before.text?.writings;
    if (isChanged || isWritten) noteChanges.note(eventManager);
    // The first letter is told at once too: from then on there is something to save.
    if (isChanged || (isWritten && !before.text?.writings)) noteChanges.flush();
  });

  life.onEnd(appStore.subscribe(() => queueMicrotask(tell)));
  // What happened in the turn that ends the note.
  const untie = noteLives.current.beforeEnd(() => {
    tell();
    noteChanges.flush();
  });
  life.onEnd(untie);
}
