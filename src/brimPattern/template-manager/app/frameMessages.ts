import type { Mediator } from '../../../common/host/mediator/Mediator';
import { receiveCalls } from '../../../common/trust/windowMessages';
import { localPageOrigins } from '../../shell/localPageOrigins';

const operations = [
  'init',
  'setup',
  'cleanup',
  'execCommand',
  'queryCommandValue',
  'queryCommandState',
  'queryCommandEnabled',
  'run',
  'query',
];

/** Frames inside the page, which may show anybody's content, are not the app. */
const isFromApp = ({ origin, source }: MessageEvent) =>
  (source === null || source === window || source === window.parent) && localPageOrigins.includes(origin);

/** Lets the app drive the manager by messages. */
export function receiveFrameMessages(commands: Mediator): void {
  receiveCalls(isFromApp, operations, () => commands);
}
