/*
 * Loads notes with document links while fetch or the token is faked, and checks the cards, the
 * requests and the saved links. The editor variable is shared and filled by open. Cards fill in
 * after loading, so the tests poll a data attribute before they compare.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { Editor } from '../../base/editor/Editor';
import { savedContent, startEditor } from '../../shell/testing/startEditor';

let editor: Editor;
// Puts the real fetch back as well, so a fake answer can't leak into the next test.
afterEach(() => {
  editor?.cleanup();
  vi.restoreAllMocks();
});

/**
 * The id in this path has to be the one the request is checked for below.
 */
const href = 'https://docs.google.com/document/d/1AbCdEfGhIjKlM/edit';
const link = (rev: string, text = 'Plan') => `<a rev="${rev}" href="${href}">${text}</a>`;

const open = async (content: string, token: () => Promise<string>) => {
  editor = await startEditor(`<vq-note>${content}</vq-note>`, {
    rte: { richLinks: true },
    auth: { getTokenAsync: token, getLastErrorCode: () => 2001 },
  });
  return editor.field.querySelectorAll<HTMLElement>('.vq-richlink');
};

test('a link to a document is a card here, and a link in the note', async () => {
  const answer = { title: 'Plan B', mimeType: 'application/vnd.google-apps.document' };
  // Builds a new Response on each call, because a body can be read only once and two links ask for
  // the same document.
  const request = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => Response.json(answer));
  const content = `<div>${link('vq_rl_small')}</div><div>see ${link('vq_rl_minimal')}</div><div>${link('', 'other')}</div>`;
  const [card, minimal, ...others] = await open(content, async () => 'secret');
  // The third link has an empty rev and has to stay an ordinary link, even though its address fits
  // the pattern.
  expect(others).toHaveLength(0);
  expect(card.matches('img[src^="data:image/png"]')).toBe(true);
  // decorate doesn't wait for the service, so the title arrives some time after open returns.
  await expect.poll(() => card.dataset.line1).toBe('Plan B');
  expect(minimal.textContent).toBe('Plan B');
  const [address, options] = request.mock.calls[0];
  expect(String(address)).toMatch(/\/drive\/v2\/files\/1AbCdEfGhIjKlM$/);
  expect(options?.headers).toEqual({ Authorization: 'Bearer secret' });
  const saved = new DOMParser().parseFromString(savedContent(editor), 'text/html');
  const links = Array.from(saved.querySelectorAll('a'), ({ rev, textContent }) => [rev, textContent]);
  // The title from the service replaces the text of both cards in the saved note, while the plain
  // link keeps its own.
  expect(links).toEqual([
    ['vq_rl_small', 'Plan B'],
    ['vq_rl_minimal', 'Plan B'],
    ['', 'other'],
  ]);
  // Neither the card's picture, its data attributes nor the token may end up in the note.
  expect(savedContent(editor)).not.toMatch(/<img|data-|secret/);
});

test('who is not signed in is asked to, after one more try', async () => {
  // Fails before any request is made, so the error reaches update straight from the token call.
  const token = vi.fn(() => Promise.reject(Object.assign(new Error('no'), { errorCode: 2001 })));
  const [card] = await open(`<div>${link('vq_rl_small')}</div>`, token);
  await expect.poll(() => card.dataset.connectText).toBe('Connect to see more');
  // The first pass accepts a stored token, the second insists on a new one, and there is no third.
  expect(token.mock.calls).toEqual([
    ['google-drive', false],
    ['google-drive', true],
  ]);
});
