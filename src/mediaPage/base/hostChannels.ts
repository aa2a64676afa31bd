import { deliver, jsonChannel } from '../../common/host/hostSender';
import { getLogger } from '../../common/log/loggers';
import { describePayload } from './describePayload';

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

/** Sends a notification of the page. */
export function notifyHost(name: string, info: object = {}): void {
  getLogger('media').info('notifyHost', name, describePayload(info));
  if (sender) sender({ name, info });
  else if (!deliver([client, app, note], name, info)) window.parent.postMessage({ name, info }, '*');
}
