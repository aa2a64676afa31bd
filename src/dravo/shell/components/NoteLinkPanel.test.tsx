/*
 * Runs the panel with a real framed page and follows the messages between them through to
 * `notify`.
 */
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { NoteLinkPanel } from './NoteLinkPanel';

/**
 * Announces that it is ready, then sends back whatever it is given as the `info` of `getLinkInfo`,
 * so the test can read from `notify` what the frame received.
 */
const page = `<script>
  onmessage = ({ data }) => parent.postMessage({ origin: 'bidi', name: 'getLinkInfo', info: data }, '*');
  parent.postMessage({ origin: 'bidi', name: 'biDiReady' }, '*');
</script>`;

test('the framed page gets the graph once it is ready, and others are not listened to', async () => {
  const notify = vi.fn();
  const url = URL.createObjectURL(new Blob([page], { type: 'text/html' }));
  const container = document.body.appendChild(document.createElement('div'));
  const root = createRoot(container);
  const state = { visible: true, type: 'setup', currentNodeGuid: 'g1', nodes: [1], edges: [] };
  root.render(
    <NoteLinkPanel state={state} url={url} graphConfig={{ locale: 'en' }} client="web" notify={notify} />,
  );
  await expect
    .poll(() => notify.mock.lastCall?.[1])
    .toMatchObject({
      name: 'loadListAndGraph',
      info: { currentNodeGuid: 'g1', nodes: [1], graphConfig: { locale: 'en' }, client: 'web' },
    });
  window.dispatchEvent(new CustomEvent('showLinkInfo', { detail: { title: 'a' } }));
  await expect.poll(() => notify.mock.lastCall?.[1]).toEqual({ name: 'linkInfo', info: { title: 'a' } });
  notify.mockClear();
  // The same kind of message, but posted by the window itself and not by the frame.
  window.postMessage({ origin: 'bidi', name: 'getLinkInfo', info: {} }, '*');
  // Messages are delivered later. Checked before this one arrived, `notify` would be unused in any
  // case.
  await new Promise(resolve => window.addEventListener('message', resolve, { once: true }));
  expect(notify).not.toHaveBeenCalled();
  root.unmount();
});
