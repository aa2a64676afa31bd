import { BinaryNativeTransport } from './BinaryNativeTransport';
import { BinaryProtocol } from './BinaryProtocol';
import { hostNotifier } from './hostNotifier';
import { makeClient, makeProcessor, type Operations, type Service } from './service';

export interface Bridge<Calls extends Service, Serves extends Service> {
  /** The host's service: each call sends one message at once. */
  client: Operations<Calls>;
  /** Takes the page's service, gives the function that takes the base64 text of one host message. */
  makeServer(handler: Operations<Serves>): (message: string) => void;
}

export function build<Calls extends Service, Serves extends Service>(
  name: string,
  clientService: Calls,
  servedService: Serves,
): Bridge<Calls, Serves> {
  const transport = new BinaryNativeTransport(hostNotifier(name));
  const protocol = new BinaryProtocol(transport);
  return {
    client: makeClient(clientService, protocol),
    makeServer(handler) {
      const process = makeProcessor(servedService, handler, protocol);
      // A host in the same page may call back while it is being called: its message waits until the
      // one at hand is done.
      const waiting: string[] = [];
      let busy = false;
      const handleWaiting = () => {
        busy = true;
        try {
          for (let next = waiting.shift(); next !== undefined; next = waiting.shift()) {
            transport.receive(next);
            process();
          }
        } finally {
          busy = false;
          if (waiting.length > 0) handleWaiting();
        }
      };
      return message => {
        waiting.push(message);
        if (!busy) handleWaiting();
      };
    },
  };
}
