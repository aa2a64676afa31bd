import type { NoteLife } from '../../common/note/NoteLife';
import { debounce } from '../../common/timing/debounce';
import { deleteInitialCreationFlag } from './store/actions';
import { appStore } from './store/appStore';
import { treeOfNote } from './store/OutlineState';
import { report, track } from './store/report';

const { dispatch, getState } = appStore;

/** Tells the page of every change from now on: once for all that happens in one turn. */
export function reportChanges(life: NoteLife): void {
  let told = getState();
  // The host saves what `getData` answers: it must hear of a text before its writing ends.
  const reportWriting = debounce(() => report('updated'), 1000, { leading: true, maxWait: 10_000 });

  const tell = life.guard(() => {
    const before = told;
    const isChanged = treeOfNote(getState()) !== treeOfNote(before);
    if (isChanged && getState().past.length > 0) dispatch(deleteInitialCreationFlag());
    told = getState();
    if (told.nodeAmount !== before.nodeAmount) track('node_statistics', String(told.nodeAmount));
    if (isChanged) {
      reportWriting.cancel();
      report('updated');
    } else if (told.writings !== before.writings) reportWriting();
  });

  life.onEnd(appStore.subscribe(() => queueMicrotask(tell)));
  life.onEnd(reportWriting.cancel);
}
