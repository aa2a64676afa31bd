import type { Plugin } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';

export interface RealtimeParams {
  noteGuid: string;
  shardID: string;
  authToken: string;
  noteDoc: any;
  commentingDelegator: any;
  userID: string | number;
  formalName: string;
  userDeviceID?: string;
  /** The base address of the collaboration service. */
  websocketUrl?: string;
}

/** One concern of the connection; it writes only while started. */
export interface ProtocolPlugin {
  start(): void;
  stop(): void;
  /** Asks the other side what is missing here, and tells what is there. */
  onOpen(): void;
  destroy(): void;
}

export interface WebsocketProvider {
  connect(): void;
  disconnect(): void;
  /** Tells the connection's next state, "disconnected" among them. */
  onceStatus(callback: (status: string) => void): void;
  /** Closes the connection and ends every protocol. */
  destroy(): void;
}

type CommentUpdateListener = (update: Uint8Array, noteGuid: string, origin: any) => void;

/** What the collaboration feature brings. Without it a real-time note can't be opened. */
export interface CollabServices {
  createNoteDoc(): any;
  createCommentDoc(): any;
  /** Owns the comment document; the listener hears of every change of it. */
  createCommentingDelegator(
    meta: { guid: string; shard: number; userId: string | number },
    commentDoc: any,
  ): { registerUpdateListner(listener: CommentUpdateListener): unknown };
  /** Refreshes the lists of comments after a change of the comment document. */
  commentsUpdated: CommentUpdateListener;
  /** `onSynced` runs whenever the service has told all that it has of the note. */
  createNoteSync(noteDoc: any, autoStart: boolean, onSynced?: () => void): ProtocolPlugin;
  createAwarenessProtocol(
    noteDoc: any,
    autoStart: boolean,
  ): ProtocolPlugin & { awarenessController: { setLocalStateField(field: string, value: unknown): void } };
  createOnlineCheck(
    userDeviceID: string | undefined,
    clientID: number,
    userID: number,
    onUsers: (userList: unknown[]) => void,
    autoStart: boolean,
  ): ProtocolPlugin;
  createCommentSync(commentingDelegator: any, autoStart: boolean): ProtocolPlugin;
  /** Turns the note into a real-time note on the service; calls back with the reply's code. */
  createConvert(noteDoc: any, onComplete: (code: number) => void): ProtocolPlugin;
  createProvider(
    address: string,
    path: string,
    options: { params: Record<string, unknown>; wsStateChangeCallback: (state: object) => void },
    protocols: ProtocolPlugin[],
  ): WebsocketProvider;
  convertAnnotations(view: EditorView): void;
  /**
   * The note's plugins, with the binding of its document to the shared one. `onContentLoading` runs when the
   * host has handed over all that it kept of the note.
   */
  notePlugins(noteDoc: any, onContentLoading: () => void, plugins: Plugin[]): Plugin[];
}

/** Filled in by the list of features. */
export const collab: { services?: CollabServices } = {};

export function collabServices(): CollabServices {
  if (!collab.services) throw new Error('this page has no real-time editing');
  return collab.services;
}
