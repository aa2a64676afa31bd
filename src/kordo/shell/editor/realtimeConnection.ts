import type { EditorView } from 'prosemirror-view';
import { HostNotifier } from '../../base/host/hostNotifier';
import {
  type CollabServices,
  collabServices,
  type ProtocolPlugin,
  type RealtimeParams,
  type WebsocketProvider,
} from './collabServices';

interface Connection {
  awareness: any;
  provider: WebsocketProvider;
}

/** The code by which the conversion says that nobody answered. */
const timedOut = 102;

interface Parts {
  services: CollabServices;
  awareness: any;
  noteSync: ProtocolPlugin;
  awarenessProtocol: ReturnType<CollabServices['createAwarenessProtocol']>;
  onlineCheck: ProtocolPlugin;
  commentSync: ProtocolPlugin;
}

function makeParts(params: RealtimeParams, started: boolean): Parts {
  const services = collabServices();
  const { noteDoc, commentingDelegator, userDeviceID, userID } = params;
  // Versions of the note are read from what a collection would throw away.
  noteDoc.gc = false;
  setTimeout(() => HostNotifier.send('yDocClientID', { clientID: noteDoc.clientID }));
  const awareness = services.createAwareness(noteDoc);
  return {
    services,
    awareness,
    noteSync: services.createNoteSync(noteDoc, started),
    awarenessProtocol: services.createAwarenessProtocol(noteDoc, awareness, started),
    onlineCheck: services.createOnlineCheck(
      userDeviceID,
      noteDoc.clientID,
      Number(userID),
      userList => HostNotifier.send('awarenessChange', { userList }),
      started,
    ),
    commentSync: services.createCommentSync(commentingDelegator, started),
  };
}

function connect(params: RealtimeParams, parts: Parts, protocols: ProtocolPlugin[]): Connection {
  const { noteGuid, shardID, authToken, noteDoc, formalName, userID, userDeviceID, websocketUrl } = params;
  const provider = parts.services.createProvider(
    websocketUrl ?? '',
    `${noteGuid}/${shardID}/${authToken}`,
    {
      params: { clientID: noteDoc.clientID },
      wsStateChangeCallback: state => HostNotifier.send('rteWebsocketStatus', state),
    },
    protocols,
  );
  parts.awarenessProtocol.awarenessController.setLocalStateField('user', {
    name: formalName || `defaultUser-${Math.round(Math.random() * 10_000)}`,
    id: userID || '12345',
    userDeviceID,
  });
  provider.connect();
  return { awareness: parts.awareness, provider };
}

export function enableCommonRte(params: RealtimeParams): Connection {
  const parts = makeParts(params, true);
  const { noteSync, awarenessProtocol, onlineCheck, commentSync } = parts;
  return connect(params, parts, [noteSync, awarenessProtocol, onlineCheck, commentSync]);
}

/** Makes a real-time note of an ordinary one, and then goes on as with any other. */
export function enableConvertRte(params: RealtimeParams, view: EditorView): Connection {
  const parts = makeParts(params, false);
  const { services, noteSync, awarenessProtocol, onlineCheck, commentSync } = parts;
  const convert = services.createConvert(params.noteDoc, code => {
    if (code === timedOut) connection.provider.destroy();
    else {
      convert.stop();
      for (const protocol of [noteSync, awarenessProtocol, onlineCheck, commentSync]) protocol.start();
    }
    HostNotifier.send('rteConvertFinished', { code });
    setTimeout(() => services.convertAnnotations(view), 100);
  });
  const connection = connect(params, parts, [awarenessProtocol, convert, noteSync, onlineCheck, commentSync]);
  return connection;
}
