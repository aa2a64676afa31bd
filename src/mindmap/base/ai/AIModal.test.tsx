/*
 * Runs the dialog in a real browser page with EventSource replaced by a stub, so that each test
 * plays the service. `open` renders the dialog, a click on its send button makes the dialog
 * construct the stub, and `send` then feeds events to the newest one. The tests follow an answer
 * from the first piece to insertion and rewriting, and a refusal to the host's notice.
 */
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '../../../common/ui/tokens.css';
import { AIModal, type AIModalProps } from './AIModal';

/**
 * Set by the stub's constructor, so `send` only reaches a dialog that has already asked for
 * something; a second request replaces the first.
 */
let stream: { url: string; onmessage?: (event: { data: string }) => void; close(): void };
let root: Root;

afterEach(() => {
  root.unmount();
  vi.unstubAllGlobals();
});

function open(props: Partial<AIModalProps> = {}) {
  vi.stubGlobal(
    'EventSource',
    class {
      close() {}
      constructor(readonly url: string) {
        stream = this;
      }
    },
  );
  const host = document.createElement('div');
  document.body.append(host);
  root = createRoot(host);
  root.render(
    <AIModal aiConfig={{ notice: '' }} i18n={{ getString: key => key }} platform="mac" {...props} />,
  );
}

const send = (event: string, data = {}, code = 8200) =>
  stream.onmessage?.({ data: JSON.stringify({ event, status: { code }, data }) });
/**
 * atob knows only the standard alphabet, so the URL-safe signs are turned back first.
 */
const inputOf = (address: string) =>
  JSON.parse(
    atob(new URL(address).searchParams.get('description')!.replaceAll('-', '+').replaceAll('_', '/')),
  );

test('an answer grows piece by piece, goes on, and is handed over whole', async () => {
  const onConfirm = vi.fn();
  open({ onConfirm });
  const prompt = page.getByRole('textbox');
  await expect.element(page.getByLabelText('send')).toBeDisabled();
  await userEvent.fill(prompt, 'tea');
  await userEvent.click(page.getByLabelText('send'));
  // The list is still open and carries a handler and an image: the filter has to cope with
  // unfinished markup.
  send('CONTENT', { text: '<ol><li onclick="x">Green<img src=x></li>' });
  await expect.element(page.getByText('AI.modal.insert')).toBeDisabled();
  // A finish reason ends the answer without a DONE event.
  send('CONTENT', { text: '</ol>', finish_reason: 'stop' });
  await expect.element(page.getByRole('listitem')).toHaveTextContent('Green');
  expect(document.querySelector('#AI-Modal li')!.outerHTML).toBe('<li>Green</li>');
  await expect.element(prompt).toBeDisabled();

  await userEvent.click(page.getByText('AI.modal.continue'));
  const first = '<ol><li onclick="x">Green<img src=x></li></ol>';
  // What goes back to the service is the text as it came, not the filtered list on screen.
  expect(inputOf(stream.url)).toEqual({ input: 'tea', continueAfter: first });
  send('CONTENT', { text: '<ol><li>Black</li></ol>' });
  send('DONE');
  await userEvent.click(page.getByText('AI.modal.insert'));
  expect(onConfirm).toHaveBeenCalledWith(`${first}<ol><li>Black</li></ol>`, 'leftbar');

  await userEvent.click(page.getByText('AI.modal.rewrite'));
  await expect.element(prompt).toBeEnabled();
  await expect.element(prompt).toHaveValue('tea');
});

test('a refusal is told by the host where the page shows no messages', async () => {
  const dispatch = vi.fn();
  open({ platform: 'zentova', eventManager: { dispatch } });
  await userEvent.fill(page.getByRole('textbox'), 'tea');
  await userEvent.click(page.getByLabelText('send'));
  send('CONTENT', {}, 6403);
  // "Last", because sending the prompt has already dispatched a click event through the same
  // function.
  expect(dispatch).toHaveBeenLastCalledWith('notify', { info: 'AI.service.sensitive' });
});
