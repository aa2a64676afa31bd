import type { Node } from 'prosemirror-model';
import { EditorState, type Transaction } from 'prosemirror-state';
import { pluginKeys } from './pluginKeys';

/** What features tell each other on a transaction. */

/** The page fits, folds or draws something: nothing that the host should save. */
export const asNoChange = (tr: Transaction): Transaction =>
  tr.setMeta(pluginKeys.changes, { ignoreChanged: true });

/** The same, and undo passes it over. */
export const asUpkeep = (tr: Transaction): Transaction => asNoChange(tr).setMeta('addToHistory', false);

export const isNoChange = (tr: Transaction): boolean => !!tr.getMeta(pluginKeys.changes)?.ignoreChanged;

/** The host has something to save though the text on show is the same: a comment, or what others write below a version. */
export const asUnshownChange = (tr: Transaction): Transaction =>
  tr.setMeta(pluginKeys.changes, { unshown: true });

export const isUnshownChange = (tr: Transaction): boolean => !!tr.getMeta(pluginKeys.changes)?.unshown;

const resourcesUpdated = 'resources-updated';

/** `isToBeFitted`: what was pasted takes on the looks of the note. */
export const asPaste = (tr: Transaction, isToBeFitted = false): Transaction =>
  tr.setMeta('paste', true).setMeta('naturalizePasting', isToBeFitted);
export const isPaste = (tr: Transaction): boolean => tr.getMeta('paste') === true;
export const isToBeFitted = (tr: Transaction): boolean => tr.getMeta('naturalizePasting') === true;

export const asDrop = (tr: Transaction): Transaction => tr.setMeta('uiEvent', 'drop');
export const isDrop = (tr: Transaction): boolean => tr.getMeta('uiEvent') === 'drop';

/** As the framework marks its own. */
export const asCut = (tr: Transaction): Transaction => tr.setMeta('uiEvent', 'cut');
export const isCut = (tr: Transaction): boolean => tr.getMeta('uiEvent') === 'cut';

/** Records of the host have come into the note. */
export const asResourceUpdate = (tr: Transaction): Transaction => tr.setMeta(resourcesUpdated, true);
export const isResourceUpdate = (tr: Transaction): boolean => tr.getMeta(resourcesUpdated) === true;

/** What was dropped, or asked of the host, has found its place. */
export const bringsDropped = (tr: Transaction): boolean => isPaste(tr) || isResourceUpdate(tr) || isDrop(tr);

/** What features tell the binding of a real-time note, and what it tells them. */
const contentLoading = 'content_loading';
const forceRender = 'yForceRender';

/** The blocks that the change puts somewhere are written anew, and their threads learn the place. */
export const writeBlocksAnew = (tr: Transaction): Transaction =>
  tr.setMeta(pluginKeys.ySync, { forceSyncPNode: true });

/** Text is locked, or what was locked stands in its place for good. */
export const asLock = (tr: Transaction): Transaction => tr.setMeta('lock', true);
export const isLock = (tr: Transaction): boolean => tr.getMeta('lock') === true;

/** The assistant has written this: letters that old words had, too, are others. */
export const asAnswer = (tr: Transaction): Transaction => tr.setMeta('answer', true);
export const isAnswer = (tr: Transaction): boolean => tr.getMeta('answer') === true;

/** The host has handed over all that it kept of the note. */
export const endContentLoading = (tr: Transaction): Transaction =>
  tr.setMeta(pluginKeys.ySync, contentLoading);

export const endsContentLoading = (tr: Transaction): boolean =>
  tr.getMeta(pluginKeys.ySync) === contentLoading;

/** The whole note is built anew from the shared document. */
export const markForcedRender = (tr: Transaction): Transaction => tr.setMeta(forceRender, true);

export const isForcedRender = (tr: Transaction): boolean => tr.getMeta(forceRender) === true;

export interface FollowedPlace {
  pos: number;
  /** What stood there has been deleted. */
  isGone: boolean;
}

/** Where others have left what the note held before the transaction. */
export interface SharedPlaces {
  /** Where a node stands now; null for nowhere, and nothing for one that the shared document never had. */
  ofNode(node: Node): number | null | undefined;
  /** Where the letter or chip stands that was right behind a place in a line, or with -1 right before it. */
  ofText(pos: number, side: 1 | -1): FollowedPlace | undefined;
}

/** The shared document knows nodes and letters themselves, where positions only tell what stands in their place. */
export const knowsPlaces = (tr: Transaction, places: SharedPlaces): Transaction =>
  tr.setMeta('sharedPlaces', places);

export const sharedPlacesOf = (tr: Transaction): SharedPlaces | undefined => tr.getMeta('sharedPlaces');

/** An older version of a real-time note is on show. It can't be written in, and isn't the note. */
export function showsVersion(state: EditorState): boolean {
  const { snapshot, prevSnapshot } = pluginKeys.ySync.getState(state) ?? {};
  return Boolean(snapshot || prevSnapshot);
}

/** The view lacks what the shared document holds, since it couldn't be shown, or what only the service has yet. */
export function lacksShared(state: EditorState): boolean {
  const { binding, type, doc } = pluginKeys.ySync.getState(state) ?? {};
  return Boolean(binding?.isBehind || (type?._start === null && !doc?.isSynced));
}

/** The view is just taking in what has changed in the shared document. */
export const showsOthersChange = (state: EditorState): boolean =>
  Boolean(pluginKeys.ySync.getState(state)?.binding?.isRendering);

/** What the host saves, counts and compares: the note as it is, whatever version of it is on show. */
export function savedState(state: EditorState): EditorState {
  const binding = showsVersion(state) && pluginKeys.ySync.getState(state)?.binding;
  return binding ? EditorState.create({ doc: binding.noteNow() }) : state;
}

/** The transaction shows what stands in the shared document already: it is no change by this user. */
export function showsShared(tr: Transaction): boolean {
  const meta: { forceSyncPNode?: boolean } | undefined = tr.getMeta(pluginKeys.ySync);
  return Boolean(meta) && !meta?.forceSyncPNode;
}
