/*
 * Fills the registry of shared documents with Yjs functions, so its readers can encode, apply and
 * compare documents through plain entries. Nothing is available there until provideSharedDocuments
 * has run.
 */
import {
  applyUpdate,
  decodeSnapshot,
  emptySnapshot,
  encodeSnapshot,
  encodeStateAsUpdate,
  snapshot,
} from 'yjs';
import { pluginKeys } from '../base/editor/pluginKeys';
import { sharedDocuments } from '../base/editor/sharedDocuments';
import { applyKeptUpdate } from './moves/incoming';
import { editorCursorOf } from './presence/awarenessDecorations';
import { AwarenessController } from './socket/AwarenessController';

/** Lets the other features read shared documents without knowing their library. */
export function provideSharedDocuments(): void {
  sharedDocuments.codec = {
    encode: encodeStateAsUpdate,
    apply: (doc, update, origin) => applyUpdate(doc, update, origin),
    // The controller is fetched at each call, because a new awareness protocol replaces the
    // instance.
    applyOwn: (doc, update, origin) =>
      applyKeptUpdate(doc, update, origin, AwarenessController.getInstance().hasState),
  };
  sharedDocuments.versions = {
    encodeCurrent: doc => encodeSnapshot(snapshot(doc)),
    decode: decodeSnapshot,
    empty: emptySnapshot,
  };
  // Gives null until the sync plugin has a binding and the client has an awareness state.
  sharedDocuments.cursorOf = (state, clientID) => {
    const binding = pluginKeys.ySync.getState(state)?.binding;
    const participant = AwarenessController.getInstance().getState(clientID);
    return binding && participant ? editorCursorOf(binding, participant) : null;
  };
}
