/*
 * Checks how declared capability versions are matched and how a host's answer finds the callback
 * that waits for it. Each test gets its own app, already set up, and plays the host by reading a
 * correlation id from the mocked `notify` and sending it back through `execCommand`.
 */
import { expect, test, vi } from 'vitest';
import { getLogger } from '../log/loggers';
import { PlatformCapabilitiesApp } from './PlatformCapabilitiesApp';

const appWith = (declared: Record<string, unknown>) => {
  const notify = vi.fn();
  const app = new PlatformCapabilitiesApp({ log: getLogger('test'), notify, declared: () => declared });
  app.setup();
  return { app, notify };
};

test('only versions that the page knows count, and they are texts', async () => {
  // '3' isn't among the popup's versions, and the number 1 isn't the text '1', so both become
  // null, like the undeclared date picker.
  const { app } = appWith({ formDialog: '2', optionsPopup: '3', confirmAlert: 1 });
  expect(
    ['formDialog', 'optionsPopup', 'confirmAlert', 'datePicker'].map(name => app.versionFor(name as any)),
  ).toEqual(['2', null, null, null]);
  await expect(app.query('other', 'datePicker')).rejects.toThrow('unknown query other');
});

test('an answer reaches the one who asked, once', () => {
  const { app, notify } = appWith({});
  const [first, second] = [vi.fn(), vi.fn()];
  app.run('platform-use', { type: 'datePicker', payload: { date: 1 }, callback: first });
  app.run('platform-use', { type: 'confirmAlert', callback: second });
  expect(notify).toHaveBeenCalledWith('showDatePicker', { date: 1, correlationId: expect.any(String) });
  const answer = { correlationId: notify.mock.calls[1][1].correlationId, result: 'ok' };
  // An unknown command is turned away before the id is looked up, so the callback still waits for
  // the next line.
  expect(app.execCommand('bold', answer)).toBe(false);
  expect(app.execCommand('resolveConfirmAlert', answer)).toBe(true);
  expect(app.execCommand('resolveConfirmAlert', answer)).toBe(false);
  expect(app.execCommand('resolveConfirmAlert')).toBe(false);
  expect(second).toHaveBeenCalledExactlyOnceWith(answer);
  expect(first).not.toHaveBeenCalled();
});
