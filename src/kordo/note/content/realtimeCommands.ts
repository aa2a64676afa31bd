/*
 * Commands for notes that several people edit at once: one shows a version of the note with what
 * has changed since an earlier one, and gives the current version as base64 when queried; the
 * other scrolls to a collaborator's caret. Both reach the real-time code through
 * `sharedDocuments`, whose parts may be absent.
 */
import type { EditorView } from 'prosemirror-view';
import type { CommandModule } from '../../base/commands/commandModule';
import { noteLives } from '../../base/editor/noteLives';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { sharedDocuments } from '../../base/editor/sharedDocuments';
import { scrollTopFor } from '../../base/geometry/scrollingWindow';
import { scrollToMovingPlace } from '../../base/geometry/scrollToMovingPlace';
import { editorStore } from '../../base/store/editorStore';
import { storeSelectors } from '../../base/store/storeSelectors';
import { base64ToBytes, bytesToBase64 } from '../../base/text/base64';

function versions() {
  if (!sharedDocuments.versions) throw new Error('this page has no real-time editing');
  return sharedDocuments.versions;
}

/** A real-time note as it was, with what has changed since a version before. */
export const rteVersionCommand: CommandModule<{ snapshot: string; prevSnapshot?: string }> = {
  execCommand({ value, dispatch, view }) {
    if (!dispatch) return true;
    if (!value || !storeSelectors.isNoteShared()) return false;
    // Both snapshots are decoded before the open edits are closed, so an error thrown here leaves
    // those as they were.
    const { decode, empty } = versions();
    const snapshot = decode(base64ToBytes(value.snapshot));
    // Without an earlier version the comparison starts from the empty one.
    const prevSnapshot = value.prevSnapshot ? decode(base64ToBytes(value.prevSnapshot)) : empty;
    // What is being written goes into the note, as long as that takes it.
    noteLives.current.edits.close();
    // The state is read only after the edits are closed, as ProseMirror refuses a transaction that
    // was begun on another document.
    dispatch(view.state.tr.setMeta(pluginKeys.ySync, { snapshot, prevSnapshot }));
    return true;
  },
  queryCommandValue() {
    const noteDoc = editorStore.getState().noteInformation.realtime?.noteDoc;
    return noteDoc ? bytesToBase64(versions().encodeCurrent(noteDoc)) : '';
  },
};

/** How far below the window's top a collaborator's caret comes. */
const roomAbove = 200;

/**
 * Gives 0 if no caret is known for that client, which both callers take as nothing to scroll to.
 */
function caretTop(view: EditorView, clientID: number): number {
  const cursor = sharedDocuments.cursorOf?.(view.state, clientID);
  return cursor ? view.coordsAtPos(Math.min(cursor.anchor, cursor.head)).top : 0;
}

export const locateAwarenessCommand: CommandModule<{ clientID: number }> = {
  execCommand({ value, dispatch, view }) {
    const top = value && caretTop(view, value.clientID);
    if (!top) return false;
    if (!dispatch) return true;
    scrollToMovingPlace(
      view,
      () => {
        // Measured anew at each call, as the caret may move or vanish while the page scrolls.
        const now = caretTop(view, value.clientID);
        return now ? scrollTopFor(now - roomAbove) : undefined;
      },
      'instant',
    );
    return true;
  },
};
