/*
 * Runs the real editor in a browser and follows links into cards and back into the saved note.
 * Each test opens a note with a token function of its own, which decides whether the service
 * answers, refuses or stays silent, and fetch is replaced where an answer matters. Cards change
 * after several asynchronous steps, so their later states are polled, while the saved note is
 * compared directly.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { Auth } from '../../../common/host/Auth';
import type { Editor } from '../../base/editor/Editor';
import { setDarkmode } from '../../base/store/actions';
import { dispatch } from '../../base/store/pageStore';
import { placeCaret, savedContent, startEditor } from '../../shell/testing/startEditor';

let editor: Editor;
// The dark mode lives in a store outside the editor, so it is reset here or the next test would
// start with it.
afterEach(() => {
  dispatch(setDarkmode(false));
  editor?.cleanup();
  vi.restoreAllMocks();
});

const href = 'https://docs.google.com/document/d/1AbCdEfGhIjKlM/edit';
const link = (rev: string, text = 'Plan') => `<a rev="${rev}" href="${href}">${text}</a>`;

/**
 * The list returned is fixed at the time of the call: cards made later have to be looked up again.
 */
const open = async (content: string, token: () => Promise<string>) => {
  editor = await startEditor(`<vq-note>${content}</vq-note>`, {
    rte: { richLinks: true },
    auth: { getTokenAsync: token, getLastErrorCode: () => null } as unknown as Auth,
  });
  return editor.field.querySelectorAll<HTMLElement>('.vq-richlink');
};

test('a link to a document is a card here, and a link in the note', async () => {
  // A host that has kept the answer writes null for what was not in it.
  const answer = { title: 'Plan B', mimeType: 'application/vnd.google-apps.document', modifiedDate: null };
  // Builds a new Response per call, as a body can be read only once and two cards ask here.
  const request = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => Response.json(answer));
  // The third link has an empty rev and a text that is not its address, so it stays a link and
  // others is empty.
  const content = `<div>${link('vq_rl_small')}</div><div>see ${link('vq_rl_minimal')}</div><div>${link('', 'other')}</div>`;
  const [card, minimal, ...others] = await open(content, async () => 'secret');
  expect(others).toHaveLength(0);
  expect(card.matches('img[src^="data:image/png"]')).toBe(true);
  await expect.poll(() => card.dataset.line1).toBe('Plan B');
  // With modifiedDate null there is no ": Modified" part.
  expect(card.dataset.line2).toBe('Document');
  expect(minimal.textContent).toBe('Plan B');
  const [address, options] = request.mock.calls[0];
  expect(String(address)).toMatch(/\/drive\/v2\/files\/1AbCdEfGhIjKlM$/);
  expect(options?.headers).toEqual({ Authorization: 'Bearer secret' });
  const saved = new DOMParser().parseFromString(savedContent(editor), 'text/html');
  const links = Array.from(saved.querySelectorAll('a'), ({ rev, textContent }) => [rev, textContent]);
  expect(links).toEqual([
    ['vq_rl_small', 'Plan B'],
    ['vq_rl_minimal', 'Plan B'],
    ['', 'other'],
  ]);
  // Neither the picture, nor the data attributes, nor the token may get into the note.
  expect(savedContent(editor)).not.toMatch(/<img|data-|secret/);
});

test('Backspace after a click on a card deletes that', async () => {
  const [card] = await open(`<div>ab</div><div>c${link('vq_rl_small')}</div>`, async () => 'secret');
  editor.field.focus();
  // The caret starts in the other line, so the result shows that Backspace took the clicked card
  // and nothing near the old caret.
  placeCaret(editor, 'ab');
  await userEvent.click(card);
  await userEvent.keyboard('{Backspace}');
  expect(savedContent(editor)).toBe('<div>ab</div><div>c</div>');
});

// getLastErrorCode gives null, so the first refusal counts as an outdated token and one call with
// refresh true follows. That one fails as well and the text to connect appears.
test('who is not signed in is asked to, after one more try', async () => {
  const token = vi.fn(() => Promise.reject(Object.assign(new Error('no'), { errorCode: 2001 })));
  const [card] = await open(`<div>${link('vq_rl_small')}</div>`, token);
  await expect.poll(() => card.dataset.connectText).toBe('Connect to see more');
  expect(token.mock.calls).toEqual([
    ['google-drive', false],
    ['google-drive', true],
  ]);
});

/**
 * A token that does not come keeps a card in its first state, drawn from the link alone.
 */
const never = () => new Promise<string>(() => {});
const answerWith = (record: object) =>
  vi.spyOn(globalThis, 'fetch').mockImplementation(async () => Response.json(record));

test('each display type shows what belongs to it', async () => {
  answerWith({
    title: 'Sums',
    mimeType: 'application/vnd.google-apps.spreadsheet',
    modifiedDate: '2020-02-02',
  });
  const content = ['small', 'text', 'minimal'].map(type => `<div>${link(`vq_rl_${type}`)}</div>`).join('');
  const [small, text, minimal] = await open(content, async () => 'secret');
  await expect
    .poll(() => [small.dataset.line1, text.dataset.line1, minimal.textContent])
    .toEqual(['Sums', 'Sums', 'Sums']);
  // The date is written as the browser's locale has it, so only the part before it is compared.
  expect(small.dataset.line2).toMatch(/^Spreadsheet: Modified /);
  expect(small.dataset.icon).toBe('images/vq-attach-icon-excel.svg');
  // A text card gets no more than the title from the record: its second line falls back to the
  // service's name and its icon stays the loading one.
  expect(text.dataset).toMatchObject({ line2: 'Google Drive', icon: 'images/loading.svg' });
  // The path of the link says document and the record says spreadsheet. The exact class list shows
  // that the icon guessed from the link was taken off again.
  expect(minimal.className).toBe('vq-richlink google-drive-minimal-title vq-attach-icon-excel');
});

test.each(['small', 'minimal'])('a %s card is saved with all that its link had', async type => {
  // Title, style and nested markup must all survive: a small card keeps them as attributes and in
  // data-content, a minimal one is the link itself.
  const content = `<div><a rev="vq_rl_${type}" href="${href}" title="Tip" style="color: red;">Our <span style="color: red; font-weight: bold;">plan</span></a></div>`;
  expect(await open(content, never)).toHaveLength(1);
  expect(savedContent(editor)).toBe(content);
});

test.each([
  ['dark', false],
  ['light', true],
])('on a page that turns %s a card does too, and is saved as it was', async (_, wasDark) => {
  dispatch(setDarkmode(wasDark));
  const content = `<div>${link('vq_rl_small', 'Our <span style="color: red;">plan</span>')}</div>`;
  const [card] = await open(content, never);
  const drawn = card.getAttribute('src');
  dispatch(setDarkmode(!wasDark));
  editor.undoRedo!.followDarkmode();
  // Compared without polling, since the first drawing is made before anything is awaited.
  expect(card.getAttribute('src')).not.toBe(drawn);
  // On a page that started dark this also shows that the link's content was kept in light colours.
  expect(savedContent(editor)).toBe(content);
});

test('what a person writes in a minimal card stays, whatever the service says', async () => {
  // Holds back the token, so that the person writes before the service has answered.
  let grant = (_: string) => {};
  const request = answerWith({ title: 'Other' });
  const [card] = await open(
    `<div>${link('vq_rl_minimal')}</div>`,
    () => new Promise(resolve => (grant = resolve)),
  );
  editor.field.focus();
  placeCaret(editor, 'Pl');
  await userEvent.keyboard('x');
  grant('secret');
  // The title arrives in the dataset, yet the text stays: "Plxan" differs from the "Plan" in
  // data-line1, which marks it as rewritten.
  await expect.poll(() => card.dataset.title).toBe('Other');
  expect(request).toHaveBeenCalledOnce();
  // The rev is gone too, so the next load leaves this link alone instead of giving it the file's
  // title.
  expect(savedContent(editor)).toBe(`<div><a href="${href}">Plxan</a></div>`);
});

// The two commands reach decorate by different ways: createlink through the LINKS_CREATED event,
// paste through the filter, which waits 400 ms. Both links have their address as text, so they
// qualify without a rev.
test.each([
  ['createlink', href],
  ['paste', `<a href="${href}">${href}</a>`],
])('a bare address by %s becomes a card, and writing goes on after it', async (command, value) => {
  await open('<div><br/></div>', never);
  editor.field.focus();
  editor.selection.placeCursorAtEnd();
  editor.execCommand(command, value);
  await expect.poll(() => editor.field.querySelector('img.vq-richlink')).not.toBeNull();
  await userEvent.keyboard('x');
  // The x directly after the closing tag shows that the caret was moved behind the card.
  expect(savedContent(editor)).toMatch(/<\/a>x/);
});

test.each(['paste', 'content'])('markup by %s cannot pass for a card', async command => {
  await open('<div><br/></div>', never);
  editor.selection.placeCursorAtEnd();
  // These are the marks that undecorate goes by. If they got through, the picture would be saved
  // as a link built from them, with the title t.
  const marks =
    'class="vq-richlink" data-provider="google-drive" data-href="javascript:alert(1)" data-title="t"';
  const value = `<a ${marks} href="https://a.example">a</a><img ${marks} src="https://a.example/a.png"/>`;
  editor.execCommand(command, command === 'paste' ? value : { type: 'clienthtml', content: value });
  expect(savedContent(editor)).toContain('<a href="https://a.example">a</a>');
  expect(savedContent(editor)).not.toContain('javascript');
});

test('a document’s link in running text is a plain one once it leads elsewhere', async () => {
  await open(`<div>see ${link('vq_rl_minimal')} now</div>`, async () => 'secret');
  editor.field.focus();
  placeCaret(editor, 'Pl');
  editor.execCommand('createlink', 'https://a.b/');
  // Looks at the field and not at the saved note: rev, class and data attributes have to go while
  // editing, not only on saving.
  expect(editor.field.innerHTML).toBe('<div>see <a href="https://a.b/">Plan</a> now</div>');
});

test('a click on a card opens the file, once for two clicks, or asks for a new token where it says to connect', async () => {
  const token = vi.fn(() => Promise.reject(Object.assign(new Error('no'), { errorCode: 2001 })));
  const [card] = await open(`<div>${link('vq_rl_small')}</div>`, token);
  await expect.poll(() => card.dataset.connectBox).not.toBe('');
  const opened = vi.fn();
  editor.on('linkclick', ({ data }: { data: { href: string } }) => opened(data.href));
  // The box reaches from top 29 to 48, so y 38 with x 20 past its left edge lies on the text to
  // connect.
  await userEvent.click(card, { position: { x: JSON.parse(card.dataset.connectBox!).left + 20, y: 38 } });
  // Two calls come from opening the note, the third from the click. It asks with refresh true and
  // is therefore not repeated.
  expect(token).toHaveBeenCalledTimes(3);
  // This point is left of the text to connect and of the menu, so the first click opens the file.
  // The second has detail 2 and opens nothing.
  await userEvent.dblClick(card, { position: { x: 30, y: 20 } });
  expect(opened.mock.calls).toEqual([[href]]);
});
