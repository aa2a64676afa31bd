import type { Logger } from 'loglevel';
import { localStore } from '../storage/localStore';
import { appChannels } from './appChannels';
import { deliver } from './hostSender';

/** What differs between the editors' notifications. */
interface Sender {
  log: Logger;
  filterLogObject(key: string, value: unknown): unknown;
  /** Hears of the notification as it goes out. */
  report?(name: string, info: object): void;
  /** The page around this one asked for it, and waits: an app that is in every frame must not hear in its place. */
  isForParent?: boolean;
}

/**
 * Sends an editor's notification to the native host, or to the parent window when the page has no host.
 * True when a host object took it.
 */
export function notifyHost(
  { log, filterLogObject, report, isForParent }: Sender,
  name: string,
  given: object,
): boolean {
  // What is told may be a record that the page goes on with. A list has no version.
  const info = Array.isArray(given)
    ? given
    : { ...given, version: (given as { version?: string }).version || '1.0' };
  // Some notifications go out at every key press: nothing is spelt out that nobody reads.
  if (log.getLevel() <= log.levels.INFO && localStore.getItem('wj_logNotify') !== 'false')
    log.info(
      `NOTIFICATION : ${name} : ${JSON.stringify(filterLogObject(`noti_${name}`, info), null, 2)}\n\n\n`,
    );
  report?.(name, info);
  if (!isForParent && deliver(appChannels, name, info)) return true;
  window.parent.postMessage({ name, info: JSON.stringify(info) }, '*');
  return false;
}
