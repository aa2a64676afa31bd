/*
 * Asks the host to open or close a full-size view and keeps the state of that request in
 * context.fullsize. Opening marks it pending and not yet enabled; closing goes ahead only when it
 * is enabled and nothing is pending. Neither function turns enabled on or pending off.
 */
import { pageCommands } from '../host/pageCommands';
import { EditorLogger } from '../log/editorLog';
import type { Editor } from './Editor';

const log = new EditorLogger('dravo.Editor');
const pendingWarning = 'Fullsize request is pending, blocking redundant request.';

interface FullSizeData {
  hash?: string;
  url?: string;
  filename?: string;
  name?: string;
  type?: string;
}

/** Asks the host for all of the screen; it answers with a command. */
export function openFullSize({ config, context }: Editor, owner: string, data: FullSizeData = {}): void {
  // On mac a new request replaces the state of the one before instead of being blocked.
  const isMac = config.client === 'mac';
  const { enabled, pending } = context.fullsize ?? {};
  if (!isMac && (enabled || pending)) {
    log.warning(enabled ? 'Fullsize mode is already opened, blocking redundant request.' : pendingWarning);
    return;
  }
  const { hash, url, filename, name, type = 'image' } = data;
  const isShownByHost = isMac && Boolean(hash && url);
  // Set before the host is told, so a second request meets the pending mark.
  context.fullsize = { scrollY: window.scrollY, enabled: false, pending: true, owner, isShownByHost };
  if (isShownByHost)
    pageCommands().notifyAsync('attachmentPreview', { hash, url, name: filename || name || '', type });
  else pageCommands().notifyAsync('fullsize', { ...data, action: 'open', sender: owner });
}

export function closeFullSize({ context: { fullsize } }: Editor, owner: string): void {
  if (!fullsize?.enabled || fullsize.pending) {
    log.warning(fullsize?.enabled ? pendingWarning : 'Fullsize mode is not enabled, blocking wrong request.');
    return;
  }
  fullsize.pending = true;
  // A preview that the host shows by itself gets no close message.
  if (!fullsize.isShownByHost) pageCommands().notifyAsync('fullsize', { action: 'close', sender: owner });
}
