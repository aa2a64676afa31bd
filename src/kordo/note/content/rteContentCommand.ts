/*
 * Applies the updates that a host kept for a shared note: comments first, then the remote
 * document, then the local one. Each is decoded from Base64 and fed to the documents in the note's
 * real-time state, and the first failure ends the run with an answer that names its source. Once
 * all are in, change tracking is reset with the resulting document, and a last transaction ends
 * the loading.
 */
import { getLogger } from '../../../common/log/loggers';
import type { CommandModule } from '../../base/commands/commandModule';
import { editorConfig } from '../../base/config/editorConfig';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { sharedDocumentCodec } from '../../base/editor/sharedDocuments';
import { endContentLoading } from '../../base/editor/sharedMetas';
import { HostNotifier } from '../../base/host/hostNotifier';
import type { RealtimeState } from '../../base/store/actions';
import { editorStore } from '../../base/store/editorStore';
import { base64ToBytes } from '../../base/text/base64';

const log = getLogger('rtecontent');

interface KeptUpdates {
  yDocRemoteBase64?: string;
  yDocLocalBase64?: string;
  commentYDocBase64?: string;
}

interface Update {
  from: 'commentYDoc' | 'remoteYDoc' | 'localYDoc';
  base64?: string;
  failure: string;
  apply(bytes: Uint8Array): void;
}

/** Feeds a real-time note with the updates that the host kept. */
export const rteContentCommand: CommandModule<KeptUpdates> = {
  execCommand({ value, dispatch, view }) {
    if (!dispatch) return true;
    const { realtime } = editorStore.getState().noteInformation;
    if (!realtime) return false;
    const { yDocRemoteBase64, yDocLocalBase64, commentYDocBase64 } = value ?? {};
    // Its documents are made at setup.
    const { noteDoc, commentingDelegator } = realtime as Required<RealtimeState>;
    // Tells the binding to render the whole document at once.
    const intoNote = (bytes: Uint8Array) =>
      sharedDocumentCodec().apply(noteDoc, bytes, { deferredRender: false });
    // In history mode the kept comments become undefined here, so the loop below passes over them.
    const isHistory = editorConfig.getConfig()?.mode === 'history';
    const updates: Update[] = [
      {
        from: 'commentYDoc',
        base64: isHistory ? undefined : commentYDocBase64,
        failure: 'rtecontent: 应用评论YDoc更新失败',
        // It may hold what was said on a train, and the service has asked by now.
        apply: bytes => commentingDelegator.applyUpdateMessage(bytes, undefined, 'LOCAL'),
      },
      {
        from: 'remoteYDoc',
        base64: yDocRemoteBase64,
        failure: 'rtecontent: 应用远程YDoc更新失败',
        apply: intoNote,
      },
      {
        from: 'localYDoc',
        base64: yDocLocalBase64,
        failure: 'rtecontent: 应用本地YDoc更新失败',
        apply: bytes => sharedDocumentCodec().applyOwn(noteDoc, bytes, { deferredRender: false }),
      },
    ];
    // Whatever was applied before a failure stays in the documents, and the steps after the loop
    // are not reached.
    for (const { from, base64, failure, apply } of updates) {
      // A missing or empty text is no failure: the host may have kept one kind of update only.
      if (!base64) continue;
      try {
        apply(base64ToBytes(base64));
      } catch (error) {
        log.error(failure, error);
        return { applySuccess: false, from, message: error instanceof Error ? error.message : String(error) };
      }
    }
    // Measured after the updates, since one can be applied and still leave the note without a
    // block.
    const isEmpty = noteDoc.getXmlFragment('prosemirror').length === 0;
    // With comments alone there is no update for the note, so the notice goes out whatever the
    // note holds.
    if (isEmpty || !(yDocRemoteBase64 || yDocLocalBase64)) HostNotifier.send('rteContentLoaded');
    pluginKeys.changes.getState(view.state)?.reset?.(view.state.doc);
    // Begun only now: ProseMirror refuses a transaction that starts from another document than the
    // view's current one.
    const { tr } = view.state;
    const darkmode = pluginKeys.darkmode.getState(view.state);
    if (darkmode) tr.setMeta(pluginKeys.darkmode, darkmode);
    view.dispatch(endContentLoading(tr));
    return { applySuccess: true };
  },
};
