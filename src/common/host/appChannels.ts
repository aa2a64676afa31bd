import { type HostChannel, hostChannel, jsonChannel } from './hostSender';

/** The ways from an editor page to the app around it, in the order in which they are tried. */
export const appChannels: readonly HostChannel[] = [
  hostChannel('Corvanta', 'handlePageEvent', (name, info) => [name, JSON.stringify({ name, info })]),
  jsonChannel('corvantaClient', 'postNotification'),
  jsonChannel('noteEditor', 'handlePageEvent'),
  hostChannel('corvantaClient', 'handleNotificationInfo', (name, info) => [
    name,
    JSON.parse(JSON.stringify(info)),
  ]),
];
