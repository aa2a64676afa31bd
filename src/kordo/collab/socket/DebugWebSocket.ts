import { documentProtocols, isTrafficLogged, logFrame } from '../../../common/collab/trafficLog';

/** Logs which changes of the shared documents really leave the page; the provider may have dropped others. */
export class DebugWebSocket extends WebSocket {
  private readonly isLogged = isTrafficLogged();

  override send(data: Parameters<WebSocket['send']>[0]): void {
    if (this.isLogged && data instanceof Uint8Array && documentProtocols.includes(data[0]))
      logFrame('on the wire', data);
    super.send(data);
  }
}
