import { getLogger } from '../log/loggers';
import { localStore } from '../storage/localStore';

const log = getLogger('websocket');
const steps = ['step 1', 'step 2', 'update'];
export const documentProtocols = [0, 7];

/** Off only where local storage says so. */
export const isTrafficLogged = (): boolean => localStore.getItem('websocketDebug') !== 'false';

/** What travels, but never its bytes: they hold the note's text. */
export function logFrame(direction: 'sent' | 'on the wire' | 'received', frame: Uint8Array): void {
  const step = documentProtocols.includes(frame[0]) ? (steps[frame[1]] ?? 'unknown step') : '';
  log.debug(direction, `protocol ${frame[0]}`, step, `${frame.length} bytes`);
}
