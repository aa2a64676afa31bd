/*
 * Tries a few behaviours of a started editor and its page: how writing goes on after an inserted
 * node, the flag for large notes, and where a toast is shown. The toast test replaces the global
 * VQ, whose answer to query decides between the host and the page's own store, and the stubs are
 * removed after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { store } from '../../base/store/pageStore';
import { showToast } from '../../base/store/uiHelpers';
import { placeCaret, savedContent, startEditor } from '../testing/startEditor';

afterEach(() => void vi.unstubAllGlobals());

test.each([
  [{ selectNode: true }, '<i>new</i><span style="font-weight: bold;">!</span></div>'],
  [{ selectNode: true, removePendingStyle: true }, '<i>new!</i></div>'],
])('after a node that is inserted with %j, the writing goes on as %s', async (options, expected) => {
  const editor = await startEditor('<vq-note><div><b>ab</b></div></vq-note>');
  editor.field.focus();
  placeCaret(editor, 'ab');
  editor.selection.insertNodeAtCursor(
    Object.assign(document.createElement('i'), { textContent: 'new' }),
    options,
  );
  await userEvent.keyboard('!');
  expect(savedContent(editor)).toContain(expected);
});

test('a long note asks for quick answers', async () => {
  const editor = await startEditor(`<vq-note>${'<div>line</div>'.repeat(1000)}</vq-note>`);
  // Polled, since the flag need not be set yet when startEditor returns.
  await expect.poll(() => editor.context.isLargeNote).toBe(true);
});

test('a toast is the host’s where the host has one', async () => {
  await startEditor();
  const run = vi.fn();
  const actionCallback = vi.fn();
  vi.stubGlobal('VQ', { query: async () => '1', run });
  await showToast({ type: 'info', messageText: 'Hello', actionCallback });
  const [[name, request]] = run.mock.calls;
  // The callback is not part of the payload. It stays here and is reached through
  // request.callback.
  expect([name, request.type, request.payload]).toEqual([
    'platform-use',
    'actionNotification',
    { type: 'info', messageText: 'Hello' },
  ]);
  // Three answers, one call: no answer and a timeout must not count as a press.
  for (const answer of [undefined, { result: 'timeout' }, { result: 'action' }]) request.callback(answer);
  expect(actionCallback).toHaveBeenCalledOnce();
  expect(store.getState().toast.toasts).toEqual({});

  vi.stubGlobal('VQ', { query: async () => null });
  await showToast({ messageText: 'Hello' });
  expect(Object.values(store.getState().toast.toasts)).toMatchObject([{ messageText: 'Hello' }]);
});
