/** Asked for each message, since a frame may come later than its listener, or be replaced. */
export type ExpectedSender = (event: MessageEvent) => boolean;

/** The usual sender: one window, such as the parent or a frame of ours. */
export const fromWindow =
  (expected: () => Window | null | undefined): ExpectedSender =>
  ({ source }) =>
    source !== null && source === expected();

/** Hands on the records that the expected sender posts, until the function that it returns is called. */
export function receiveMessages(
  isExpected: ExpectedSender,
  receive: (message: Record<string, unknown>, event: MessageEvent) => void,
): () => void {
  const listener = (event: MessageEvent) => {
    if (typeof event.data === 'object' && event.data !== null && isExpected(event))
      receive(event.data, event);
  };
  window.addEventListener('message', listener);
  return () => window.removeEventListener('message', listener);
}

/** What every command object takes by message. */
export const commandOperations = [
  'setup',
  'cleanup',
  'execCommand',
  'queryCommandValue',
  'queryCommandState',
  'queryCommandEnabled',
  'run',
  'query',
] as const;

/**
 * Lets the expected sender drive a command object: a message's `name` is one of the listed operations, its
 * `opt` the JSON text of an object whose values are the arguments. Where a page has two command objects, a
 * call is that of the first one that takes it.
 */
export function receiveCalls(
  isExpected: ExpectedSender,
  operations: readonly string[],
  commands: () => object,
): () => void {
  return receiveMessages(isExpected, ({ name, opt }, event) => {
    if (typeof name !== 'string' || !operations.includes(name)) return;
    event.stopImmediatePropagation();
    let args: unknown[];
    try {
      args = Object.values(opt ? JSON.parse(String(opt)) : {});
    } catch {
      return;
    }
    (commands() as Record<string, ((...args: unknown[]) => unknown) | undefined>)[name]?.(...args);
  });
}
