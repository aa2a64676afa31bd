import { fromWindow, receiveMessages } from '../../common/trust/windowMessages';
import type { Bridge, MessageHandlers } from '../page/clipperWindow';

/** The bridge of a frame: its messages go to the parent window, which alone may answer. */
export function createFrameBridge(): Bridge {
  const msgMap: MessageHandlers = Object.create(null);
  receiveMessages(
    fromWindow(() => window.parent),
    message => {
      if (typeof message.name === 'string') msgMap[message.name]?.(message);
    },
  );
  return {
    addMessageHandlers(handlers) {
      Object.assign(msgMap, handlers);
    },
    sendToExtension(message) {
      window.parent.postMessage(message, '*');
    },
  };
}
