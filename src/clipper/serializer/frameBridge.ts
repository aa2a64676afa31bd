import type { Bridge, MessageHandlers } from '../page/clipperWindow';

/** The bridge of a frame: its messages go to the parent window, which alone may answer. */
export function createFrameBridge(): Bridge {
  const msgMap: MessageHandlers = Object.create(null);
  window.addEventListener('message', ({ source, data }) => {
    const name: unknown = data?.name;
    if (source === window.parent && typeof name === 'string') msgMap[name]?.(data);
  });
  return {
    addMessageHandlers(handlers) {
      Object.assign(msgMap, handlers);
    },
    sendToExtension(message) {
      window.parent.postMessage(message, '*');
    },
  };
}
