import { hostChannel, jsonChannel } from '../../common/host/hostSender';
import { getLogger } from '../../common/log/loggers';

const channels = [
  hostChannel('brimPattern', 'handlePageEvent', (name, info) => [name, JSON.stringify({ name, info })]),
  jsonChannel('brimPattern', 'postNotification'),
];

/** Tells the app. One that has both methods hears it twice, and knows so. */
export function notifyHost(name: string, info: object = {}): void {
  getLogger('brimPattern').debug('notify:', name);
  for (const send of channels) send(name, info);
}

export function sendGalleryAnalytics(action = '', label = '', category = 's_Templates'): void {
  notifyHost('analytics', { action, label, category });
}
