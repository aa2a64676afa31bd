/*
 * Posts made-up message events to `receiveCalls` and checks which of them reach the command
 * object.
 */
import { expect, test, vi } from 'vitest';
import { fromWindow, receiveCalls } from './windowMessages';

test('only the expected window calls, and only what is listed', () => {
  const frame = document.body.appendChild(document.createElement('iframe'));
  const commands = { setup: vi.fn(), readToken: vi.fn() };
  const stop = receiveCalls(
    fromWindow(() => frame.contentWindow),
    ['setup'],
    () => commands,
  );
  const post = (source: Window | null, data: unknown) =>
    window.dispatchEvent(new MessageEvent('message', { source, data }));
  const call = { name: 'setup', opt: '{"a":1,"b":"two"}' };

  post(window, call);
  // Only the last gets through: two aren't records, `readToken` isn't listed and `{` doesn't
  // parse.
  for (const data of [null, 'setup', { name: 'readToken' }, { name: 'setup', opt: '{' }, call])
    post(frame.contentWindow, data);
  frame.remove();
  // A removed frame has no window, so sender and expected window are both null here.
  post(null, call);
  stop();

  expect(commands.setup.mock.calls).toEqual([[1, 'two']]);
  expect(commands.readToken).not.toHaveBeenCalled();
});
