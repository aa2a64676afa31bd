import type { Node } from 'prosemirror-model';
import { EditorState, type Transaction } from 'prosemirror-state';
import { pluginKeys } from './pluginKeys';

/** What features tell the binding of a real-time note on a transaction, and what it tells them. */
const contentLoading = 'content_loading';
const forceRender = 'yForceRender';

/** The blocks that the change puts somewhere are written anew, and their threads learn the place. */
export const writeBlocksAnew = (tr: Transaction): Transaction =>
  tr.setMeta(pluginKeys.ySync, { forceSyncPNode: true });

/** The host has handed over all that it kept of the note. */
export const endContentLoading = (tr: Transaction): Transaction =>
  tr.setMeta(pluginKeys.ySync, contentLoading);

export const endsContentLoading = (tr: Transaction): boolean =>
  tr.getMeta(pluginKeys.ySync) === contentLoading;

/** The whole note is built anew from the shared document. */
export const markForcedRender = (tr: Transaction): Transaction => tr.setMeta(forceRender, true);

export const isForcedRender = (tr: Transaction): boolean => tr.getMeta(forceRender) === true;

/** An older version of a real-time note is on show. It can't be written in, and isn't the note. */
export function showsVersion(state: EditorState): boolean {
  const { snapshot, prevSnapshot } = pluginKeys.ySync.getState(state) ?? {};
  return Boolean(snapshot || prevSnapshot);
}

/** The view lacks what the shared document holds, since it couldn't be shown. */
export const lacksShared = (state: EditorState): boolean =>
  Boolean(pluginKeys.ySync.getState(state)?.binding?.isBehind);

/** What the host saves, counts and compares: the note as it is, whatever version of it is on show. */
export function savedState(state: EditorState): EditorState {
  const binding: { noteNow(): Node } | undefined =
    showsVersion(state) && pluginKeys.ySync.getState(state).binding;
  return binding ? EditorState.create({ doc: binding.noteNow() }) : state;
}

/** The transaction shows what stands in the shared document already: it is no change by this user. */
export function showsShared(tr: Transaction): boolean {
  const meta: { forceSyncPNode?: boolean } | undefined = tr.getMeta(pluginKeys.ySync);
  return Boolean(meta) && !meta?.forceSyncPNode;
}
