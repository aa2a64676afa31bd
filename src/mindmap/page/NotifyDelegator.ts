import { deliver, type HostChannel, type InfoOf, jsonChannel } from '../../common/host/hostSender';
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

/** What the host app reads of the notifications that it acts on. Each may carry more. */
export interface MindMapNotifications {
  contentChanged: object;
  titleChanged: { title: string };
  editorMode: { mode: string };
  /** What may be done with the selected node. */
  toolbarStatus: Record<string, unknown>;
  createlink: object;
  openLink: { type?: string; href?: string };
  openNodeLink: { type?: string; href?: string };
  insertImage: object;
  editImage: object;
  previewImage: { hash: string };
  deleteImage: { resourceGuid?: string };
  exportImageFinish: { success: boolean; result: string };
}

/** Tells the host what happens in the page. */
export class NotifyDelegator {
  notify<Name extends string, Info extends InfoOf<MindMapNotifications, Name>>(
    name?: Name,
    info?: Info,
  ): void;
  notify(name = '', info: object = {}): void {
    send(channels, '[NOTIFY CLIENT]', name, info);
  }

  asyncNotify(name = '', info: object = {}): void {
    setTimeout(() => send([corvantaClient], '[ASYNC NOTIFY CLIENT]', name, info));
  }
}
