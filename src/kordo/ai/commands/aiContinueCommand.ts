import { closeHistory } from 'prosemirror-history';
import { TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { AIErrorCode } from '../../../common/ai/AIErrorCode';
import type { CommandModule } from '../../base/commands/commandModule';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { noteLives } from '../../base/editor/noteLives';
import { asNoChange } from '../../base/editor/sharedMetas';
import { HostNotifier } from '../../base/host/hostNotifier';
import { isPanelInUse } from '../context/aiContext';
import type { AIWriter } from '../gateway/AIWriter';
import { AIWriteStatus } from '../gateway/aiConstants';
import '../gateway/viewAIHelper';

/** The host draws the assistant: it hears how the answer fares. */
export function tellHost(writer: AIWriter): void {
  for (const event of ['writing', 'writeComplete', 'writeError', 'removed']) writer.remove(event);
  const stop = () => {
    const { requestId, status } = writer;
    // The host may have stopped it before, or have heard that it is complete.
    if (status !== AIWriteStatus.Requesting) return;
    void writer.setUserCancelCount();
    writer.stop(false, false);
    HostNotifier.send('aiStatusChange', { status: 'stop', requestId });
  };
  // An answer that is still being typed ends with the leave to write.
  const { edits, access } = noteLives.current;
  const ties = [edits.open({ close: stop }), access.onChange(stop)];
  const untie = () => {
    for (const each of ties) each();
  };
  writer.on('removed', () => {
    untie();
    stop();
  });
  writer.on('writing', () => {
    if (writer.isFollowed) writer.follow?.();
  });
  writer.on('writeComplete', () => {
    untie();
    HostNotifier.send('aiStatusChange', { status: 'complete', requestId: writer.requestId });
  });
  writer.on('writeError', ({ message, code }: { message: string; code: number }) => {
    untie();
    const { requestId } = writer;
    writer.stop(false, false);
    HostNotifier.send('aiStatusChange', { status: 'error', requestId });
    HostNotifier.send('aiError', { message, code });
  });
}

/** Makes an empty line for the answer, as a step to undo, which takes the answer away with it. */
export function makeRoom(view: EditorView): void {
  const before = view.state.doc;
  getEditorInstance()?.execCommand('placeinsertblock');
  const { tr, selection, schema, doc } = view.state;
  const { $from } = selection;
  if (doc !== before || $from.depth !== 1 || $from.parent.content.size) return;
  const at = $from.before();
  tr.replaceWith(at, $from.after(), schema.nodes.p.create($from.parent.attrs));
  // The step stays one, though the note is the same after it.
  view.dispatch(closeHistory(asNoChange(tr.setSelection(TextSelection.create(tr.doc, at + 1)))));
  view.AIHelper!.room.unchanged = view.state.doc;
}

/** The same between two blocks. */
function makeRoomAt(view: EditorView, pos: number): void {
  const { tr, doc, schema } = view.state;
  const isEmptyNote = doc.childCount === 1 && doc.firstChild?.isTextblock && !doc.firstChild.content.size;
  const at = isEmptyNote ? 0 : pos;
  tr.replaceWith(at, isEmptyNote ? doc.content.size : at, schema.nodes.p.create());
  view.dispatch(closeHistory(tr.setSelection(TextSelection.create(tr.doc, at + 1))));
}

export const aiContinueCommand: CommandModule = {
  execCommand({ dispatch, view }) {
    const writer = view.AIHelper;
    const last = writer?.prevRequestInfo;
    const record = writer?.aiWriteRecordList.at(-1);
    if (!writer || !last || writer.eventSource || isPanelInUse() || !view.editable) return false;
    // A refused answer has left no record, only its notice.
    const wasRefused = last.errorCode === AIErrorCode.AUDIT_FAILED;
    if (!record && !wasRefused) return false;
    if (!dispatch) return true;
    const hasNotice = wasRefused && writer._findCurrentAIBlockInfo(last.requestId ?? '');
    if (hasNotice) makeRoomAt(view, writer.deleteAIBlock(last.requestId));
    else makeRoom(view);
    tellHost(writer);
    const { input, continueAfter: _, ...others } = last.description ?? {};
    // One that failed or was stopped before its first word has nothing to go on from.
    const written = writer.aiWriteRecordList.findLast(({ originMessageText }) => originMessageText);
    const continueAfter = written?.originMessageText ?? '';
    writer.request({
      scenarioName: last.scenarioName,
      description: { input, continueAfter, ...others },
      writeToView: true,
    });
    return true;
  },
};
