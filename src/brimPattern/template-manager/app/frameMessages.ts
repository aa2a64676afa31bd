import type { Mediator } from '../../../common/host/mediator/Mediator';
import { localPageOrigins } from '../../shell/localPageOrigins';

/**
 * Lets the app drive the manager by messages: `name` is an operation of `TM`, `opt` the JSON text of an
 * object whose values are its arguments. Frames inside the page, which may show anybody's content, are
 * not listened to.
 */
export function receiveFrameMessages(commands: Mediator): void {
  window.addEventListener('message', ({ data, origin, source }) => {
    const { name = '', opt = '' } = data ?? {};
    const isOwnFrame = source !== null && source !== window && source !== window.parent;
    if (isOwnFrame || !localPageOrigins.includes(origin)) return;
    const operation = (commands as unknown as Record<string, unknown>)[name];
    if (typeof operation !== 'function' || name === 'constructor') return;
    let args: object;
    try {
      args = opt ? JSON.parse(opt) : {};
    } catch {
      return;
    }
    operation.apply(commands, Object.values(args));
  });
}
