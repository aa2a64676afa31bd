import type { Transaction } from 'prosemirror-state';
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

/** The transaction shows what stands in the shared document already: it is no change by this user. */
export function showsShared(tr: Transaction): boolean {
  const meta: { forceSyncPNode?: boolean } | undefined = tr.getMeta(pluginKeys.ySync);
  return Boolean(meta) && !meta?.forceSyncPNode;
}
