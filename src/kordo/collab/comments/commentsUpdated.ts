/*
 * Asks the open editor for its thread list and passes the answer on: on the desktop it goes into
 * the store, elsewhere the host gets only the guids of the unresolved threads. The raw update is
 * then offered to the view's plugins, even when the query gave no list.
 */
import { platform } from '../../base/config/platform';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { HostNotifier } from '../../base/host/hostNotifier';
import { setComments } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import type { CommentChangeOrigin } from './commentOrigin';
import type { ThreadInfo } from './threadRecords';

/** Refreshes the lists of comments, and lets the note follow, after every change of the comment document. */
export function commentsUpdated(update: Uint8Array, noteGuid: string, origin: CommentChangeOrigin): void {
  const editor = getEditorInstance();
  if (!editor) return;
  const isDesktop = platform.getIsDesktop();
  const answer = editor.queryCommandValue('getThreadList', {
    type: [isDesktop ? 'undeleted' : 'unresolved'],
  });
  if (answer && typeof answer === 'object') {
    if (isDesktop) dispatchToStore(setComments(answer));
    else {
      const { unresolved = [] } = answer as { unresolved?: ThreadInfo[] };
      HostNotifier.send('threadListUpdated', { threads: unresolved.map(({ guid }) => guid) });
    }
  }
  const { view } = editor;
  // someProp stops at the first handler that returns something truthy, so later ones would not see
  // this update.
  view.someProp('onCommentYDocUpdate', handle => handle(view, update, noteGuid, origin));
}
