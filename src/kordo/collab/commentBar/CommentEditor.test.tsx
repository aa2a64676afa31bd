import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { setCommentContacts } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { CommentEditor } from './CommentEditor';

test.each([
  ['at the end', 'Ask ', '', 'Ask @Ann'],
  ['before other words', 'Ask ', ' and Bob', 'Ask @Ann  and Bob'],
  ['on a line of its own', 'Who?{Shift>}{Enter}{/Shift}', 'Today', 'Who?\n@Ann Today'],
])('who is picked %s is mentioned there, and all around the name stays', async (_, before, behind, text) => {
  dispatchToStore(setCommentContacts([{ userId: 1, nickname: 'Ann', avatarUrl: '', email: '' }]));
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  const onSend = vi.fn();
  root.render(<CommentEditor draftKey={text} placeholder="Write" onSend={onSend} />);
  const back = '{ArrowLeft}'.repeat(behind.length);
  await userEvent.type(page.getByPlaceholder('Write'), `${before}${behind}${back}@an{Enter}{Enter}`);
  expect(onSend).toHaveBeenCalledWith(text, [expect.objectContaining({ nickname: 'Ann' })]);
  root.unmount();
});
