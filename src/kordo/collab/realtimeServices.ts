/*
 * Assembles real-time editing for the shell: one object that makes the documents, the socket
 * protocols, the provider that carries them, and the editor plugins. Most entries only construct
 * something and pass their arguments on. The note sync also gets two hooks, so typed text enters
 * the editor before a received update is applied. The plugin list binds one shared fragment to the
 * view for both syncing and undo, and leaves out the editor's own history.
 */
import { Doc } from 'yjs';
import { getEditorInstance } from '../base/editor/editorInstance';
import type { CollabServices, ProtocolPlugin as Protocol } from '../shell/editor/collabServices';
import { noteFragment } from './binding/sharedTypes';
import { versionColors, ySyncPlugin } from './binding/ySyncPlugin';
import { yUndoPlugin } from './binding/yUndoPlugin';
import { annotationConverter } from './comments/AnnotationConverter';
import { commentingDelegator, createCommentDoc } from './comments/commentDocument';
import { commentsUpdated } from './comments/commentsUpdated';
import { deviceColors } from './presence/awarenessColors';
import { remoteCursorPlugin } from './presence/remoteCursorPlugin';
import { AwarenessProtocol } from './socket/AwarenessProtocol';
import { CommentSyncProtocol } from './socket/CommentSyncProtocol';
import { ConvertProtocol } from './socket/ConvertProtocol';
import { NoteSyncProtocol } from './socket/NoteSyncProtocol';
import { OnlineCheckProtocol } from './socket/OnlineCheckProtocol';
import type { ProtocolPlugin } from './socket/ProtocolPlugin';
import { WebsocketProvider } from './socket/WebsocketProvider';

/**
 * Made once when the module loads, so all online checks share one colour function and all cursor
 * plugins the other.
 */
const listColors = deviceColors();
const cursorColors = deviceColors();

/** The history of a note that isn't shared would take back what others wrote. */
const isOwnHistory = ({ key }: { key?: string }) => key?.startsWith('history$');

/** Text that an input method has just left in the page, but not yet in the editor's document. */
function takeInTypedText(): void {
  // The cast is needed because domObserver is internal to ProseMirror's view and not in its types.
  // Without an editor, nothing happens.
  const view = getEditorInstance()?.view as unknown as { domObserver?: { flush(): void } } | undefined;
  // Flushing makes ProseMirror read pending page changes now; a remote update that redraws the
  // same text first could lose them.
  view?.domObserver?.flush();
}

/** Real-time editing, as the shell uses it. */
export const realtimeServices: CollabServices = {
  createNoteDoc: () => new Doc(),
  createCommentDoc: () => createCommentDoc(),
  createCommentingDelegator: (meta, commentDoc) => new commentingDelegator(meta, commentDoc),
  commentsUpdated,
  createNoteSync(noteDoc, autoStart, onSynced) {
    const protocol = new NoteSyncProtocol(noteDoc, autoStart);
    protocol.onSynced = onSynced;
    protocol.beforeUpdate = takeInTypedText;
    return protocol;
  },
  createAwarenessProtocol: (noteDoc, autoStart) => new AwarenessProtocol(noteDoc, autoStart),
  // Without a device ID the document's client ID stands in for it, so two tabs count as two
  // participants. With a shared device ID, each tab ignores the other as its own device.
  createOnlineCheck: (deviceID, clientID, userID, onUsers, autoStart) =>
    new OnlineCheckProtocol(deviceID ?? String(clientID), clientID, userID, listColors, onUsers, autoStart),
  createCommentSync: (delegator, autoStart) => new CommentSyncProtocol(delegator, autoStart),
  createConvert: (noteDoc, onComplete) => new ConvertProtocol(noteDoc, onComplete),
  createProvider: (address, path, options, protocols: Protocol[]) =>
    new WebsocketProvider(address, path, options, protocols as ProtocolPlugin[]),
  convertAnnotations: view => annotationConverter.convertAnnotateToCommentByRte(view),
  notePlugins(noteDoc, onContentLoading, plugins) {
    const fragment = noteFragment(noteDoc);
    // The editor is looked up only when a fallback node is wanted, so the plugins can be listed
    // before it exists; the call itself needs a mounted editor.
    const getFallbackNode = () => getEditorInstance()!.view.state.schema.nodes.fallback.create();
    return [
      ...plugins.filter(plugin => !isOwnHistory(plugin as unknown as { key: string })),
      yUndoPlugin(fragment),
      ySyncPlugin(fragment, { colors: versionColors, getFallbackNode, onContentLoading }),
      remoteCursorPlugin(cursorColors),
    ];
  },
};
