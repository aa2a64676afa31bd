import type { InfoOf } from '../../common/host/hostSender';
import { deliver, jsonChannel } from '../../common/host/hostSender';
import { withoutSecrets } from '../../common/host/redaction';
import { getLogger } from '../../common/log/loggers';

const client = jsonChannel('corvantaClient', 'postNotification');
const note = jsonChannel('noteEditor', 'handlePageEvent');
const app = jsonChannel('Corvanta', 'handlePageEvent');

/** Every host object that is there gets the notification. */
export function sendToAll(name: string, info: object): void {
  for (const channel of [client, note, app]) channel(name, info);
}

let sender: ((notification: { name: string; info: object }) => void) | undefined;

/** The page's bridge takes over what the page sends. */
export function connectSender(send: typeof sender): void {
  sender = send;
}

/** What the host app reads of the notifications that it acts on. Each may carry more. */
export interface MediaNotifications {
  mediaPageReady: object;
  startMediaConvert: object;
  renameSpeaker: { speakerId: number; speakerName: string };
}

/** Sends a notification of the page. */
export function notifyHost<Name extends string, Info extends InfoOf<MediaNotifications, Name>>(
  name: Name,
  info?: Info,
): void;
export function notifyHost(name: string, info: object = {}): void {
  getLogger('media').info('notifyHost', name, withoutSecrets(info));
  if (sender) sender({ name, info });
  else if (!deliver([client, app, note], name, info)) window.parent.postMessage({ name, info }, '*');
}
