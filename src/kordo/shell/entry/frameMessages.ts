const operations = [
  'initializeKordo',
  'setup',
  'cleanup',
  'execCommand',
  'queryCommandValue',
  'queryCommandState',
  'queryCommandEnabled',
  'run',
  'query',
];

/**
 * Lets the page that frames this one drive it by messages: `name` is an operation of `VQ`, `opt` the
 * JSON text of an object whose values are the operation's arguments. No other window is listened to.
 */
export function receiveFrameMessages(): void {
  if (window.parent === window) return;
  window.addEventListener('message', event => {
    const { name, opt } = event.data ?? {};
    if (event.source !== window.parent || !operations.includes(name)) return;
    const commands = (globalThis as Record<string, any>).VQ;
    commands[name]?.(...Object.values(opt ? JSON.parse(opt) : {}));
  });
}
