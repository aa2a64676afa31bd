import { hostChannel, jsonChannel } from '../../common/host/hostSender';
import { getLogger } from '../../common/log/loggers';

const channels = [
  hostChannel('brimPattern', 'handlePageEvent', (name, info) => [name, JSON.stringify({ name, info })]),
  jsonChannel('brimPattern', 'postNotification'),
];

export const TemplateGalleryBridge = {
  /** Tells the app. One that has both methods hears it twice, and knows so. */
  notify(name: string, info: object = {}): void {
    getLogger('brimPattern').debug('notify:', name);
    for (const send of channels) send(name, info);
  },
};

/** The host's object is also where the page puts the operations by which the host drives it. */
export function offerToHost(operations: object): void {
  const page = globalThis as { brimPattern?: object };
  page.brimPattern ??= {};
  Object.assign(page.brimPattern, operations);
}

export const closeGallery = (): void => TemplateGalleryBridge.notify('closeTemplate');

export function sendGalleryAnalytics(action = '', label = '', category = 's_Templates'): void {
  getLogger('analytics').debug(category, action, label);
  TemplateGalleryBridge.notify('analytics', { action, label, category });
}
