import type { EditorView } from 'prosemirror-view';
import { ChangeNotice } from '../../../common/note/ChangeNotice';
import { noteLives } from '../../base/editor/noteLives';
import { savedState } from '../../base/editor/sharedMetas';
import { HostNotifier } from '../../base/host/hostNotifier';

/** Where a change came from, by the name under which the host hears of it. */
export type ChangeSource = 'fromSyncYDoc' | 'fromInitYDoc' | 'fromLocalUser';

/** The view whose note the host is told of. */
let shown: EditorView | undefined;

export function tellChangesOf(view: EditorView): void {
  shown = view;
}

function isEmpty(): boolean {
  const doc = shown && savedState(shown.state).doc;
  return doc?.childCount === 1 && !doc.firstChild?.childCount;
}

const quarterSecond = { wait: 250, maxWait: 250 };

/** The host is told once for all changes of a quarter of a second. */
export const changeNotice = new ChangeNotice<ChangeSource>(
  noteLives,
  sources => {
    // What the page has only drawn anew from the shared document, nobody has to save.
    if (sources.has('fromInitYDoc') && !sources.has('fromLocalUser')) return;
    HostNotifier.send('contentChanged', {
      isEmpty: isEmpty(),
      module: 'content',
      fromSyncYDoc: sources.has('fromSyncYDoc'),
      fromInitYDoc: false,
      fromLocalUser: sources.has('fromLocalUser'),
    });
  },
  quarterSecond,
);
