import { deliver, type InfoOf, jsonChannel } from '../../common/host/hostSender';
import { log } from './log';
import { supportWebGL } from './platform';

const channels = [
  jsonChannel('corvantaClient', 'postNotification'),
  jsonChannel('noteEditor', 'handlePageEvent'),
];

/** What the host app reads of the notifications that it acts on. Each may carry more. */
export interface GraphNotifications {
  openLink: { href: string };
  showLinkInfo: { href: string };
  showAddBiDiLink: {
    sourceNodeGuid: string;
    sourceNodeTitle?: string | null;
    destinationNodeGuid: string;
    destinationNodeTitle?: string | null;
  };
}

/** Hands the host a notification; false when no host object is there to take it. */
export function notify<Name extends string, Info extends InfoOf<GraphNotifications, Name>>(
  name?: Name,
  info?: Info,
): boolean;
export function notify(name = '', info: unknown = { version: '1.0' }): boolean {
  const taken = deliver(channels, name, info);
  log.info(`notification ${name}${taken ? '' : ' found no host'}`);
  return taken;
}

const retryDelay = 100;

/** Announces the page until a host object takes the announcement. */
export function announceReady(): void {
  if (!notify('ready', { supportWebGL: supportWebGL() })) setTimeout(announceReady, retryDelay);
}
