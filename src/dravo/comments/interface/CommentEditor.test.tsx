/*
 * Mounts the comment box in a browser again and again to check that its text outlives it. Only the
 * drafts pass from one box to the next, as each gets its own React root. The mocked execCommand
 * decides whether sending succeeds and records what was asked for. The steps of the test build on
 * each other, so their order matters.
 */
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { CommentDrafts } from '../../../common/collab/CommentDrafts';
import { loc } from '../../base/l10n/loc';
import { ColumnContext } from './ColumnContext';
import { CommentEditor, type CommentEditorProps } from './CommentEditor';

const execCommand = vi.fn<(name: string, request: unknown) => boolean>(() => true);
beforeEach(() => {
  loc.setLocale('en');
  localStorage.clear();
  execCommand.mockReset().mockReturnValue(true);
  vi.stubGlobal('VQ', { execCommand, notify() {}, notifyAsync() {} });
});
afterEach(() => vi.unstubAllGlobals());

/**
 * Shared by all boxes here, so that a later one can find what an earlier one left.
 */
const drafts = new CommentDrafts<string>('n1 me');
const context = { drafts, findMentions: () => [] };
const field = page.getByRole('textbox');

/** The box comes and goes, as when the caret leaves its thread. Answers what it held when it came. */
async function inNewBox(props: CommentEditorProps, act?: () => Promise<unknown>): Promise<string> {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  root.render(
    <ColumnContext value={context}>
      <CommentEditor {...props} />
    </ColumnContext>,
  );
  // Rendering doesn't finish within the call of render, so the box is awaited before its value is
  // read. The value is taken before the action, which may change it.
  await expect.element(field).toBeInTheDocument();
  const { value } = field.element() as HTMLTextAreaElement;
  await act?.();
  root.unmount();
  return value;
}

/**
 * The second props stand for a box that must not see the first one's draft: a reply in the same
 * thread as a new one, a reply in another thread, or another comment's edit.
 */
const kinds: [
  string,
  CommentEditorProps,
  CommentEditorProps,
  start: string,
  request: object,
  button: string,
][] = [
  [
    'a new thread',
    { threadId: 't1', creating: true, initiater: true },
    { threadId: 't1', creating: true },
    '',
    { action: 'insert', threadId: 't1' },
    'Post',
  ],
  [
    'a reply',
    { threadId: 't1', creating: true },
    { threadId: 't2', creating: true },
    '',
    { action: 'insert', threadId: 't1' },
    'Post',
  ],
  [
    'a changed comment',
    { threadId: 't1', id: 'c1', text: 'old', editing: true },
    { threadId: 't1', id: 'c2', text: '', editing: true },
    'old',
    { action: 'edit', id: 'c1' },
    'Save Changes',
  ],
];

test.each(kinds)(
  'what is written as %s stays until it is sent or given up, however often its box goes',
  async (_, props, other, start, request, button) => {
    // Answers a function, so that the typing starts only once inNewBox has mounted the box.
    const write = (words: string) => () => userEvent.fill(field, words);
    const pressEnter = () => userEvent.type(field, '{Control>}{Enter}{/Control}');
    const press = (name: string) => () => userEvent.click(page.getByRole('button', { name, exact: true }));
    // Requests such as highlight and canceledit carry no text and are left out. Object() turns a
    // missing request into an empty object, on which "in" doesn't throw.
    const sent = () => execCommand.mock.calls.filter(([, each]) => 'text' in Object(each));

    expect(await inNewBox(props, write(`${start}half`))).toBe(start);
    expect(await inNewBox(other)).toBe('');
    const text = `${start}half done\nx`;
    expect(await inNewBox(props, write(text))).toBe(`${start}half`);
    expect(sent()).toEqual([]);
    // Both ways of sending are refused first, and each next box must still hold the full text.
    execCommand.mockReturnValue(false);
    expect(await inNewBox(props, pressEnter)).toBe(text);
    expect(await inNewBox(props, press(button))).toBe(text);
    execCommand.mockReturnValue(true);
    expect(await inNewBox(props, press(button))).toBe(text);
    // Two refused requests and one accepted make three, all alike. The line break that was typed
    // is sent as <br>.
    expect(sent()).toEqual(Array(3).fill(['comment', { ...request, text: text.replace('\n', '<br>') }]));
    // The accepted request has removed the draft, so the box starts from the original text again.
    // Cancel must do the same without a fourth request.
    expect(await inNewBox(props, write(`${start}no`))).toBe(start);
    expect(await inNewBox(props, press('Cancel'))).toBe(`${start}no`);
    expect(await inNewBox(props)).toBe(start);
    expect(sent()).toHaveLength(3);
  },
);
