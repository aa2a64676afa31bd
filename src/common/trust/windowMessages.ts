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
  receive: (message: Record<string, unknown>) => void,
): () => void {
  const listener = (event: MessageEvent) => {
    if (typeof event.data === 'object' && event.data !== null && isExpected(event)) receive(event.data);
  };
  window.addEventListener('message', listener);
  return () => window.removeEventListener('message', listener);
}

/**
 * Lets the expected sender drive a command object: a message's `name` is one of the listed operations, its
 * `opt` the JSON text of an object whose values are the arguments.
 */
export function receiveCalls(
  isExpected: ExpectedSender,
  operations: readonly string[],
  commands: () => object,
): () => void {
  return receiveMessages(isExpected, ({ name, opt }) => {
    if (typeof name !== 'string' || !operations.includes(name)) return;
    let args: unknown[];
    try {
      args = Object.values(opt ? JSON.parse(String(opt)) : {});
    } catch {
      return;
    }
    (commands() as Record<string, ((...args: unknown[]) => unknown) | undefined>)[name]?.(...args);
  });
}
