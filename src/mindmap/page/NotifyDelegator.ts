import { deliver, type HostChannel, jsonChannel } from '../../common/host/hostSender';
import { log, redact } from './pageLog';

const corvantaClient = jsonChannel('corvantaClient', 'postNotification');
const channels = [
  corvantaClient,
  jsonChannel('noteEditor', 'handlePageEvent'),
  jsonChannel('Corvanta', 'handlePageEvent'),
];

function send(through: readonly HostChannel[], label: string, name: string, info: object): void {
  if (deliver(through, name, info)) log.info(label, name, redact(name, info));
}

/** Tells the host what happens in the page. */
export class NotifyDelegator {
  notify(name = '', info: object = {}): void {
    send(channels, '[NOTIFY CLIENT]', name, info);
  }

  asyncNotify(name = '', info: object = {}): void {
    setTimeout(() => send([corvantaClient], '[ASYNC NOTIFY CLIENT]', name, info));
  }
}
