import type { EditorView } from 'prosemirror-view';
import { HostNotifier } from '../../base/host/hostNotifier';
import {
  type CollabServices,
  collabServices,
  type ProtocolPlugin,
  type RealtimeParams,
  type WebsocketProvider,
} from './collabServices';

/** The code by which the conversion says that nobody answered. */
const timedOut = 102;

interface Parts {
  services: CollabServices;
  noteSync: ProtocolPlugin;
  awarenessProtocol: ReturnType<CollabServices['createAwarenessProtocol']>;
  onlineCheck: ProtocolPlugin;
  commentSync: ProtocolPlugin;
}

function makeParts(params: RealtimeParams, started: boolean, onSynced?: () => void): Parts {
  const services = collabServices();
  const { noteDoc, commentingDelegator, userDeviceID, userID } = params;
  // Versions of the note are read from what a collection would throw away.
  noteDoc.gc = false;
  setTimeout(() => HostNotifier.send('yDocClientID', { clientID: noteDoc.clientID }));
  return {
    services,
    noteSync: services.createNoteSync(noteDoc, started, onSynced),
    awarenessProtocol: services.createAwarenessProtocol(noteDoc, started),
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

function connect(params: RealtimeParams, parts: Parts, protocols: ProtocolPlugin[]): WebsocketProvider {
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
  return provider;
}

/** `onSynced` runs when the note's shared document holds all that the service has. */
export function enableCommonRte(params: RealtimeParams, onSynced: () => void): WebsocketProvider {
  const parts = makeParts(params, true, onSynced);
  const { noteSync, awarenessProtocol, onlineCheck, commentSync } = parts;
  return connect(params, parts, [noteSync, awarenessProtocol, onlineCheck, commentSync]);
}

/** Makes a real-time note of an ordinary one, and then goes on as with any other. */
export function enableConvertRte(params: RealtimeParams, view: EditorView): WebsocketProvider {
  const parts = makeParts(params, false);
  const { services, noteSync, awarenessProtocol, onlineCheck, commentSync } = parts;
  const convert = services.createConvert(params.noteDoc, code => {
    if (code === timedOut) provider.destroy();
    else {
      convert.destroy();
      for (const protocol of [noteSync, awarenessProtocol, onlineCheck, commentSync]) {
        protocol.start();
        // What was written while the service took the note in would wait for the next connection.
        protocol.onOpen();
      }
    }
    HostNotifier.send('rteConvertFinished', { code });
    setTimeout(() => services.convertAnnotations(view), 100);
  });
  const protocols = [awarenessProtocol, convert, noteSync, onlineCheck, commentSync];
  const provider = connect(params, parts, protocols);
  return provider;
}
