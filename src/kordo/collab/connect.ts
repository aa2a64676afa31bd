import type { Node } from 'prosemirror-model';
import type { Plugin } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { Doc } from 'yjs';
import { NoteSyncProtocol } from '../../common/collab/NoteSyncProtocol';
import type { ProtocolPlugin } from '../../common/collab/ProtocolPlugin';
import { documentProtocols, isTrafficLogged, logFrame } from '../../common/collab/trafficLog';
import { WebsocketProvider } from '../../common/collab/WebsocketProvider';
import { errorText } from '../../common/log/errorText';
import { getLogger } from '../../common/log/loggers';
import type { NoteLife } from '../../common/note/NoteLife';
import { editorConfig } from '../base/config/editorConfig';
import { eventBus } from '../base/config/eventBus';
import { platform } from '../base/config/platform';
import { getEditorInstance } from '../base/editor/editorInstance';
import { takeInTypedText } from '../base/editor/frameworkInternals';
import { noteLives } from '../base/editor/noteLives';
import { pluginKeys } from '../base/editor/pluginKeys';
import { popupHelpers } from '../base/editor/popupHelpers';
import { HostNotifier } from '../base/host/hostNotifier';
import { kordoL10n } from '../base/l10n/localizer';
import { type RealtimeState, setComments } from '../base/store/actions';
import { dispatchToStore, editorStore } from '../base/store/editorStore';
import { cutHiddenElements } from '../base/vqml/staging/hiddenElements';
import { vqmlWriter } from '../base/vqml/vqmlWriter';
import { writeFirstVersion } from './binding/joining/firstVersion';
import { noteVersion } from './binding/joining/sharedVersions';
import { hiddenElementsOf, type Mapping, noteFragment } from './binding/sharedTypes';
import { versionColors, ySyncPlugin } from './binding/ySyncPlugin';
import { yUndoPlugin } from './binding/yUndoPlugin';
import { annotationConverter } from './comments/AnnotationConverter';
import { commentingDelegator, createCommentDoc } from './comments/commentDocument';
import type { CommentChangeOrigin } from './comments/commentOrigin';
import type { ThreadInfo } from './comments/threadRecords';
import { applyOthersUpdate } from './moves/incoming';
import { deviceColors } from './presence/awarenessColors';
import { remoteCursorPlugin } from './presence/remoteCursorPlugin';
import { provideSharedDocuments } from './sharedDocumentCodec';
import { AwarenessProtocol } from './socket/AwarenessProtocol';
import { CommentSyncProtocol } from './socket/CommentSyncProtocol';
import { ConvertProtocol, convertTimedOut } from './socket/ConvertProtocol';
import { OnlineCheckProtocol } from './socket/OnlineCheckProtocol';
import { installSuspension } from './suspension';
import { unconfirmedNote } from './unconfirmedNote';

const log = getLogger('realtime');

/** Refreshes the lists of comments, and lets the note follow, after every change of the comment document. */
function commentsUpdated(update: Uint8Array, noteGuid: string, origin: CommentChangeOrigin): void {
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
  view.someProp('onCommentYDocUpdate', handle => handle(view, update, noteGuid, origin));
}

/** Logs which changes of the shared documents really leave the page; the provider may have dropped others. */
class DebugWebSocket extends WebSocket {
  private readonly isLogged = isTrafficLogged();

  override send(data: Parameters<WebSocket['send']>[0]): void {
    if (this.isLogged && data instanceof Uint8Array && documentProtocols.includes(data[0]))
      logFrame('on the wire', data);
    super.send(data);
  }
}

/** What all who have a real-time note open share of it. */
export interface SharedNote {
  noteDoc: Doc;
  commentYDoc: Doc;
  commentingDelegator: commentingDelegator;
}

export interface RealtimeParams extends Omit<SharedNote, 'commentYDoc'> {
  noteGuid: string;
  shardID: string;
  authToken: string;
  userID: string | number;
  formalName: string;
  userDeviceID?: string;
  /** The base address of the collaboration service. */
  websocketUrl?: string;
}

provideSharedDocuments();

const listColors = deviceColors();
const cursorColors = deviceColors();

/** Until the note that the service has just taken in has settled. */
const beforeAnnotations = 100;
/** Old comments are threads by then. */
const beforeJoining = 200;
const triesOfOthers = 25;

export function createSharedNote(guid: string): SharedNote {
  const commentYDoc = createCommentDoc();
  const { userID } = editorStore.getState().user;
  const delegator = new commentingDelegator({ guid, shard: 0, userId: userID }, commentYDoc);
  delegator.registerUpdateListner(commentsUpdated);
  // Versions of the note, and words that have lost their line, are read from what a collection would drop.
  return { noteDoc: new Doc({ gc: false }), commentYDoc, commentingDelegator: delegator };
}

/** What the note holds unseen is in no block, but belongs to what each of them saves. */
function shareHiddenElements(noteDoc: Doc, isConverted: boolean | undefined): void {
  const shared = hiddenElementsOf(noteDoc);
  const write = () => {
    const { hiddenElementString } = vqmlWriter;
    if (hiddenElementString === (shared.get('elements') ?? '')) return;
    // It is undone together with the text that it came with.
    noteDoc.transact(() => shared.set('elements', hiddenElementString), pluginKeys.ySync);
  };
  if (isConverted) write();
  const read = () => {
    const elements = shared.get('elements');
    vqmlWriter.setHiddenElementString(typeof elements === 'string' ? cutHiddenElements(elements).hidden : '');
  };
  read();
  shared.observe(read);
  eventBus.on('contentReplaced', write);
  noteLives.current.onEnd(() => {
    shared.unobserve(read);
    eventBus.off('contentReplaced', write);
  });
}

function createProtocols(params: RealtimeParams, view: EditorView, autoStart: boolean) {
  const { noteDoc, commentingDelegator, formalName, userDeviceID, userID } = params;
  const { clientID } = noteDoc;
  const life = noteLives.current;
  life.setTimeout(() => HostNotifier.send('yDocClientID', { clientID }));
  const noteSync = new NoteSyncProtocol(noteDoc, autoStart);
  noteSync.beforeUpdate = () => takeInTypedText(view);
  const awareness = new AwarenessProtocol(noteDoc, autoStart);
  const { awarenessController } = awareness;
  noteSync.applyUpdate = (doc, update, origin) =>
    applyOthersUpdate(doc, update, origin, awarenessController.hasState);
  noteSync.beforeAnswer = state =>
    pluginKeys.ySync.getState(view.state)?.binding?.beforeAnswer(state, awarenessController.hasState);
  awarenessController.on('change', ({ removed }) => {
    // When the note closes, it is this page that leaves.
    if (removed.length && !life.isOver) pluginKeys.ySync.getState(view.state)?.binding?.othersLeft(removed);
  });
  awarenessController.setLocalStateField('user', {
    name: formalName || `defaultUser-${Math.round(Math.random() * 10_000)}`,
    id: userID || '12345',
    userDeviceID,
  });
  const onlineCheck = new OnlineCheckProtocol(
    userDeviceID ?? String(clientID),
    clientID,
    Number(userID),
    listColors,
    userList => HostNotifier.send('awarenessChange', { userList }),
    autoStart,
  );
  const commentSync = new CommentSyncProtocol(commentingDelegator, autoStart);
  // The others hear first that a thread is deleted, and then that its words have lost it: they would give it back.
  commentingDelegator.removeUpdateListeners(commentsUpdated);
  commentingDelegator.registerUpdateListner(commentsUpdated);
  return { noteSync, awareness, onlineCheck, commentSync };
}

function openSocket(
  params: RealtimeParams,
  view: EditorView,
  protocols: ProtocolPlugin[],
): WebsocketProvider {
  const { noteGuid, shardID, authToken, noteDoc, websocketUrl = '' } = params;
  const provider = new WebsocketProvider(
    websocketUrl,
    `${noteGuid}/${shardID}/${authToken}`,
    {
      params: { clientID: noteDoc.clientID },
      WebSocketPolyfill: DebugWebSocket,
      wsStateChangeCallback: state => HostNotifier.send('rteWebsocketStatus', state),
      installSuspension,
    },
    protocols,
  );
  provider.connect();
  noteLives.current.listen(document, 'visibilitychange', () => {
    if (!document.hidden) return;
    // The app may end a page in the background without a word.
    takeInTypedText(view);
    eventBus.trigger('takeInTypedText');
    provider.sendRest();
  });
  return provider;
}

/** Two devices may have shared different versions of the note. */
function joinVersionsSoon(life: NoteLife, view: EditorView, tries = 0): void {
  life.setTimeout(() => {
    const binding = pluginKeys.ySync.getState(view.state)?.binding;
    if (binding?.joinVersions(tries < triesOfOthers)) return;
    const tryAgain = () => joinVersionsSoon(life, view, tries + 1);
    if (life.access.canWrite) return tryAgain();
    const forget = life.access.onChange(() => {
      forget();
      tryAgain();
    });
  }, beforeJoining);
}

/** What the host hands over before the service has told what it has may be the same note. */
function noteEarlyContent(life: NoteLife, noteDoc: Doc): void {
  const isAlone = () => noteDoc.store.clients.size === 1;
  const note = () => {
    if (noteDoc.isSynced || !isAlone()) return;
    noteDoc.once('sync', () => {
      if (!isAlone()) noteVersion(noteDoc, noteDoc.clientID, [], []);
    });
  };
  eventBus.on('contentReplaced', note);
  life.onEnd(() => eventBus.off('contentReplaced', note));
}

/** `onSynced` runs when the note's shared document holds all that the service has. */
function enableCommonRte(params: RealtimeParams, view: EditorView, onSynced: () => void): WebsocketProvider {
  const life = noteLives.current;
  const { noteSync, awareness, onlineCheck, commentSync } = createProtocols(params, view, true);
  noteEarlyContent(life, params.noteDoc);
  noteSync.onSynced = () => {
    joinVersionsSoon(life, view);
    unconfirmedNote.forget(params.noteGuid);
    onSynced();
  };
  return openSocket(params, view, [noteSync, awareness, onlineCheck, commentSync]);
}

/** The host may open the note anew as soon as it hears: nobody would do it then. */
function turnAnnotationsSoon(life: NoteLife, view: EditorView): void {
  const turn = () => {
    forgetEnd();
    stopTimer();
    annotationConverter.convertAnnotateToCommentByRte(view);
  };
  const forgetEnd = life.beforeEnd(turn);
  const stopTimer = life.setTimeout(turn, beforeAnnotations);
}

/** Makes a real-time note of an ordinary one, and then goes on as with any other. */
function enableConvertRte(params: RealtimeParams, view: EditorView): WebsocketProvider {
  const life = noteLives.current;
  const { commentingDelegator: comments } = params;
  comments.upload = 'due';
  const { noteSync, awareness, onlineCheck, commentSync } = createProtocols(params, view, false);
  noteSync.onSynced = () => joinVersionsSoon(life, view);
  const convert = new ConvertProtocol(params.noteDoc, code => {
    if (code === convertTimedOut) {
      provider.destroy();
      comments.upload = 'failed';
    } else {
      comments.upload = 'sent';
      unconfirmedNote.forget(params.noteGuid);
      convert.destroy();
      for (const protocol of [noteSync, awareness, onlineCheck, commentSync]) {
        protocol.start();
        // What was written while the service took the note in would wait for the next connection.
        protocol.onOpen();
      }
    }
    HostNotifier.send('rteConvertFinished', { code });
    // Threads are only in the service: a note that stays an ordinary one would lose what its annotations say.
    if (code === convertTimedOut) return;
    turnAnnotationsSoon(life, view);
  });
  convert.onSent = state => {
    comments.upload = 'sent';
    unconfirmedNote.keep(params.noteGuid, state);
  };
  const provider = openSocket(params, view, [awareness, convert, noteSync, onlineCheck, commentSync]);
  return provider;
}

/** An ordinary note that becomes a shared one. */
export interface OwnNote {
  note: Node;
  /** What each page makes of the host's copy. */
  readSaved(): Node;
  /** The same of what this page had read, or saved, before that. */
  readOlder(): Node[];
}

function writeOwnNote(
  noteDoc: Doc,
  guid: string,
  { note, readSaved, readOlder }: OwnNote,
): Mapping | undefined {
  try {
    return writeFirstVersion(noteDoc, note, readSaved(), unconfirmedNote.find(guid), readOlder());
  } catch (error) {
    // The binding writes it then, as blocks that are this page's alone.
    log.error('The note is shared without what others may have of it:', errorText(error));
    const fragment = noteFragment(noteDoc);
    fragment.delete(0, fragment.length);
  }
}

function onBehind(isBehind: boolean): void {
  if (isBehind) popupHelpers.notifyAction({ type: 'rte-behind', messageText: kordoL10n.t('Shared behind') });
}

/**
 * Connects a note with the others who edit it. The plugins bind the view to the shared document; they stand
 * behind the note's own, in place of its history. `onShown` runs when the service, or the host, has handed
 * over all that it has of the note. `own` is there when an ordinary note becomes a shared one.
 */
export function connect(
  view: EditorView,
  noteGuid: string,
  realtime: RealtimeState,
  onShown: () => void,
  own?: OwnNote,
): { provider: WebsocketProvider; plugins: Plugin[] } {
  const { noteDoc, commentingDelegator, convertToRTE } = realtime as RealtimeState & Partial<SharedNote>;
  if (!noteDoc || !commentingDelegator) throw new Error('the note has no shared document');
  const { shardID, authToken, userID, formalName } = editorStore.getState().user;
  const { env, rteUrl } = editorConfig.getConfig();
  const params: RealtimeParams = {
    noteGuid,
    shardID,
    authToken,
    noteDoc,
    commentingDelegator,
    userID,
    formalName,
    userDeviceID: env.userDeviceID,
    websocketUrl: rteUrl,
  };
  const written = own && writeOwnNote(noteDoc, noteGuid, own);
  shareHiddenElements(noteDoc, convertToRTE);
  const provider = convertToRTE ? enableConvertRte(params, view) : enableCommonRte(params, view, onShown);
  const fragment = noteFragment(noteDoc);
  const getFallbackNode = () => view.state.schema.nodes.fallback.create();
  const plugins = [
    yUndoPlugin(fragment),
    ySyncPlugin(fragment, {
      colors: versionColors,
      getFallbackNode,
      onContentLoading: onShown,
      onBehind,
      written,
    }),
    remoteCursorPlugin(cursorColors),
  ];
  return { provider, plugins };
}
