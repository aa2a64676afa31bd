/*
 * Checks the comment field in a real browser: mentioning people, keeping the send button in sight,
 * growing with the text and keeping drafts. Each test mounts CommentEditor in a div of its own,
 * types into it and unmounts it at the end. Drafts outlive the component under their draftKey, so
 * the tests use different keys, lest one find what another has left.
 */
import { createRoot } from 'react-dom/client';
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { setCommentContacts, setNoteInformation } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { standingNote } from '../../base/testing/standingNote';
import { CommentEditor } from './CommentEditor';

beforeEach(standingNote);

// Picking adds a blank behind the name: sending trims it at the end of the text, but before " and
// Bob" it makes two.
test.each([
  ['at the end', 'Ask ', '', 'Ask @Ann'],
  ['before other words', 'Ask ', ' and Bob', 'Ask @Ann  and Bob'],
  ['behind words without blanks', '请看，你好', '', '请看，你好@Ann'],
  ['on a line of its own', 'Who?{Shift>}{Enter}{/Shift}', 'Today', 'Who?\n@Ann Today'],
])('who is picked %s is mentioned there, and all around the name stays', async (_, before, behind, text) => {
  dispatchToStore(setCommentContacts([{ userId: 1, nickname: 'Ann', avatarUrl: '', email: '' }]));
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  const onSend = vi.fn();
  root.render(<CommentEditor draftKey={text} placeholder="Write" onSend={onSend} />);
  const back = '{ArrowLeft}'.repeat(behind.length);
  // The first Enter picks Ann, who is offered for "an"; the second finds no name being typed and
  // sends.
  await userEvent.type(page.getByPlaceholder('Write'), `${before}${behind}${back}@an{Enter}{Enter}`);
  expect(onSend).toHaveBeenCalledWith(text, [expect.objectContaining({ nickname: 'Ann' })]);
  root.unmount();
});

test('what sends a text on the lower edge comes into sight with its first letter, and stays there', async () => {
  const list = document.body.appendChild(document.createElement('div'));
  const root = createRoot(list);
  root.render(<CommentEditor draftKey="low" placeholder="Write" onSend={vi.fn()} />);
  const field = page.getByPlaceholder('Write');
  await expect.element(field).toBeVisible();
  // The height is frozen while the empty field has no button yet, so the one that comes with the
  // first letter fits only by scrolling.
  list.style.cssText = `height: ${list.offsetHeight}px; padding-top: 40px; overflow: auto`;
  const bottom = () => page.getByRole('button').element().getBoundingClientRect().bottom;
  for (const keys of ['a', '{Shift>}{Enter}{Enter}{/Shift}b']) {
    await userEvent.type(field, keys);
    await expect.poll(bottom).toBeLessThanOrEqual(list.getBoundingClientRect().bottom);
  }
  root.unmount();
});

test('the field grows with its text', async () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  root.render(<CommentEditor draftKey="high" placeholder="Write" onSend={vi.fn()} />);
  const field = page.getByPlaceholder('Write');
  const heights: number[] = [];
  for (const text of ['one', 'one\n\n', 'w'.repeat(100)]) {
    await field.fill(text);
    const { clientHeight, scrollHeight } = field.element();
    expect(clientHeight).toBe(scrollHeight);
    heights.push(clientHeight);
  }
  // Two line breaks make three lines. This holds only while the field has no vertical padding,
  // which clientHeight would include.
  expect(heights[1]).toBe(3 * heights[0]);
  root.unmount();
});

test('what is written stays until it is sent or given up, however often its field goes', async () => {
  const field = page.getByPlaceholder('Write');
  const onSend = vi.fn<(text: string) => string | undefined>();
  // Answers what the field held when it was mounted, before act runs, so each expectation shows
  // what the call before it left behind.
  const inNewField = async (act: () => Promise<unknown>, note = 'one') => {
    dispatchToStore(setNoteInformation({ guid: note }));
    const root = createRoot(document.body.appendChild(document.createElement('div')));
    root.render(<CommentEditor draftKey="reply" placeholder="Write" onSend={onSend} onCancel={() => {}} />);
    await expect.element(field).toBeVisible();
    const found = (field.element() as HTMLTextAreaElement).value;
    await act();
    root.unmount();
    return found;
  };
  const look = async () => {};
  const type = (keys: string) => () => userEvent.type(field, `{Control>}{End}{/Control}${keys}`);

  await inNewField(type('half'));
  // A draft belongs to its note: "half" doesn't show here, yet is found again in the next call.
  expect(await inNewField(look, 'another')).toBe('');
  expect(await inNewField(type(' done{Shift>}{Enter}{/Shift}x'))).toBe('half');
  // Refused once, the text stays; the second Enter gets undefined from the mock, which counts as
  // sent.
  onSend.mockReturnValueOnce('The thread is gone');
  expect(await inNewField(type('{Enter}'))).toBe('half done\nx');
  expect(await inNewField(type('{Enter}'))).toBe('half done\nx');
  expect(onSend.mock.calls.map(([text]) => text)).toEqual(['half done\nx', 'half done\nx']);
  // The empty field proves the sending. Escape doesn't discard "no", so the next call finds it and
  // presses Cancel, the first button.
  expect(await inNewField(type('no{Escape}'))).toBe('');
  expect(await inNewField(() => userEvent.click(page.getByRole('button').first()))).toBe('no');
  expect(await inNewField(look)).toBe('');
});
